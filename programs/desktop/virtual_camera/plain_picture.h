#pragma once

#include <QTimer>
#include <QVideoFrame>
#include <functional>
#include <memory>
#include <vector>

namespace Webcam {

class CameraPreviewer;
class VirtualCameraZeruzezera;

/// The preview without effects and overlays, for whoever needs to see the room itself. The service gives such
/// pictures to this program beside the virtual camera's stream, which goes on with all that others see.
class PlainPicture : public QObject {
public:
    /// Gets the first plain picture; an invalid one when none came in time.
    using Ready = std::function<void(const QVideoFrame& first)>;

    PlainPicture(VirtualCameraZeruzezera& effects, CameraPreviewer& previewer);

    /// The preview shows plain pictures, and Previewer::plainFrame() has them, until everybody has let go of
    /// what this returned. Who lets go earlier isn't called any more.
    [[nodiscard]] std::shared_ptr<void> request(Ready ready);

private:
    void pause();
    void onFrame(const QVideoFrame& frame);
    void tell(const QVideoFrame& first);
    void endIfUnused();

    VirtualCameraZeruzezera& effects_;
    CameraPreviewer& previewer_;
    std::vector<std::weak_ptr<Ready>> requests_;
    QTimer renewal_;  ///< Runs while somebody needs plain pictures: the service ends what nobody renews.
    QTimer limit_;    ///< Runs while somebody waits for the first one.
};

}  // namespace Webcam

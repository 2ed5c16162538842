#pragma once

#include <QObject>

namespace Webcam {

class BoundCamera;
class CameraPreviewer;
class LiveScene;

/// Decides whether overlays are on: when the user wants them, and somebody sees the virtual camera's picture.
/// Only the wish is stored.
class OverlaySwitch : public QObject {
public:
    OverlaySwitch(LiveScene& scene, CameraPreviewer& previewer, const BoundCamera& camera);

    /// The user's wish. Switching them on takes the preview to the virtual camera.
    void setEnabled(bool enable);
    /// A camera's scene was loaded, or that of no camera: takes up the wish that is stored for it.
    void restore();
    /// Selects an item, which switches overlays on, or with kNoOverlay none.
    void selectAndActivate(int id);
    /// The wish or the picture is another one. Works out what follows, and tells the service and the views.
    void follow();

private:
    void showVirtualCamera();
    void persistOverlayEnabled(bool enabled);

    LiveScene& scene_;
    CameraPreviewer& previewer_;
    const BoundCamera& camera_;
};

}  // namespace Webcam

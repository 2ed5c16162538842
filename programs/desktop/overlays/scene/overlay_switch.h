#pragma once

#include <QObject>

namespace Webcam {

class BoundCamera;
class CameraPreviewer;
class LiveScene;

/// Decides whether overlays are on. They need the preview to show the virtual camera: switching them on takes
/// the preview there, and when it leaves they are off until it returns. Only the user's own choice is stored.
class OverlaySwitch : public QObject {
public:
    OverlaySwitch(LiveScene& scene, CameraPreviewer& previewer, const BoundCamera& camera);

    /// The user's choice.
    void setEnabled(bool enable);
    /// A camera's scene was loaded, or that of no camera: takes up the choice that is stored for it.
    void restore();
    /// Selects an item, which switches overlays on, or with kNoOverlay none.
    void selectAndActivate(int id);

private:
    void setEnabledInternal(bool enable);
    void showVirtualCamera();
    void persistOverlayEnabled(bool enabled);
    void onPreviewerVirtualChanged();
    void updateAvailability();

    LiveScene& scene_;
    CameraPreviewer& previewer_;
    const BoundCamera& camera_;
};

}  // namespace Webcam

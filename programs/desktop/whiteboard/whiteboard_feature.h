#pragma once

#include "desktop/whiteboard/smart_whiteboard_surface.h"

namespace Webcam {

class VirtualCameraZeruzezera;

/// The smart whiteboard, joined to all that ends its set-up: the preview and the active camera.
class WhiteboardFeature : public QObject {
public:
    WhiteboardFeature(CameraZeruzezera& cameras, CameraPreviewer& previewer, VirtualCameraZeruzezera& effects,
                      PlainPicture& plainPicture);

    [[nodiscard]] SmartWhiteboardSurface& surface() { return surface_; }

private:
    void setCamera(CameraKorva* camera);
    void followPrivacy();
    /// The window was closed by something else than its buttons, or by the end of the program. The camera
    /// would go on looking for a board, with no window to end that.
    void endLostSearch();

    SmartWhiteboardSurface surface_;
    QPointer<CameraKorva> camera_;
};

}  // namespace Webcam

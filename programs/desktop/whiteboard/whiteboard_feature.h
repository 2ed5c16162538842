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

    SmartWhiteboardSurface surface_;
    QPointer<CameraKorva> camera_;
};

}  // namespace Webcam

#pragma once

#include "desktop/whiteboard/smart_whiteboard_surface.h"

namespace Webcam {

class VirtualCameraZeruzezera;

/// The smart whiteboard, joined to all that feeds it or ends it: the preview, the active camera and the
/// service.
class WhiteboardFeature : public QObject {
public:
    WhiteboardFeature(CameraZeruzezera& cameras, CameraPreviewer& previewer, VirtualCameraZeruzezera& effects,
                      PlainPicture& plainPicture);

    [[nodiscard]] SmartWhiteboardSurface& surface() { return surface_; }

private:
    void followPreview(const CameraPreviewer& previewer);
    void followService(const VcamClient& service);
    [[nodiscard]] bool boardInUse() const;
    void setCamera(CameraKorva* camera);
    void followMirrors();
    void followPrivacy();
    void followMode();
    void setInMode(bool inMode);

    VirtualCameraZeruzezera& effects_;
    SmartWhiteboardSurface surface_;
    QPointer<CameraKorva> camera_;
    bool mirrored_ = false;
    bool flipped_ = false;
    bool inMode_ = false;  ///< The active camera is in the smart whiteboard's mode.
    bool serviceRuns_ = false;
    int statusesWithoutBoard_ = 0;  ///< In a row, while a board is in use.
};

}  // namespace Webcam

#pragma once

#include "desktop/virtual_camera/color_picker.h"
#include "desktop/virtual_camera/hand_over/preview_hand_over.h"
#include "desktop/virtual_camera/plain_picture.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

namespace Webcam {

class CameraZeruzezera;

/// Joins the virtual camera's effects to the cameras and the preview. The effects hear of another camera
/// before the preview does: a service that the preview starts takes the camera and its effects from their
/// file.
class VirtualCameraFeature : public QObject {
public:
    VirtualCameraFeature(VirtualCameraZeruzezera& effects, CameraZeruzezera& cameras,
                         CameraPreviewer& previewer);

    [[nodiscard]] PlainPicture& plainPicture() { return plainPicture_; }
    [[nodiscard]] ColorPicker& colorPicker() { return colorPicker_; }

    /// The user pressed a mouse button or a key in this window. Escape, and a click beside the picture, end
    /// the picking of a colour.
    void onAppMousePressEvent(QObject* window, QEvent* event);

private:
    void followGreenScreen(bool personCutOut);

    VirtualCameraZeruzezera& effects_;
    PreviewHandOver handOver_;
    PlainPicture plainPicture_;
    ColorPicker colorPicker_;
    int statusesWithoutScreen_ = 0;
};

}  // namespace Webcam

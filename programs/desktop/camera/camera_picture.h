#pragma once

namespace Webcam {

class CameraKorva;

/// Exposure, focus, white balance and colours, as the camera last took them.
class CameraPicture {
public:
    explicit CameraPicture(CameraKorva& camera) : camera_(camera) {}

    /// Reads every parameter and its range; false when one that must be known couldn't be read.
    bool Init();
    /// Reads every parameter again, after something changed many of them at once.
    void RefreshImageParamsFromCamera();
    void resetImageSettings(bool is_h5);

    bool autoFocusChecked() const { return auto_focus_; }
    void setAutoFocusCheckedImp(bool on, bool apply_preset);
    void setManualFocusValueImp(long value, bool apply_preset);

    /// HDR takes the exposure over, or gives it back.
    void hdrSwitched(bool on);

    /// Groups of parameters, by their flag in the camera's report.
    enum Group {
        WhiteBalance = 0,
        Brightness = 1,
        Contrast = 2,
        Saturation = 3,
        Sharpness = 4,
        Compensation = 5,
        Iso = 6,
        Exposure = 7,
        Focus = 10,
        ManualFocus = 11,
    };
    /// Somebody else changed the group: reads it and tells what is new. False when the camera didn't answer.
    bool reread(Group group);

private:
    CameraKorva& camera_;
    bool auto_focus_ = false;
};

}  // namespace Webcam

#pragma once

#include <QList>
#include <QTimer>
#include <array>
#include <optional>

#include "uvc/camera_records.h"

namespace Webcam {

class CameraKorva;

/// Exposure, focus, white balance and levels, as the camera last took them. A value that the camera refuses
/// leaves no trace but a line in the log.
///
/// Setters know who asks: with `is_h5` it is the remote control, with `apply_preset` a preset that is being
/// brought back. Only other changes make the picture another one than that of the preset in use.
class CameraPicture {
public:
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

    explicit CameraPicture(CameraKorva& camera);

    /// Reads every parameter and its range; false when one that must be known couldn't be read.
    bool Init();
    /// Reads every parameter again, after something changed many of them at once.
    void RefreshImageParamsFromCamera();
    void resetImageSettings(bool is_h5);

    bool autoExposure() const { return auto_exposure_; }
    void setAutoExposure(bool on, bool is_h5, bool apply_preset);
    /// In EV, for automatic exposure.
    float compensation() const { return compensation_; }
    void setCompensation(float ev, bool is_h5, bool apply_preset);
    /// ISO and shutter, for manual exposure, are chosen from lists.
    QList<int> isoList() const;
    int isoIndex() const { return iso_index_; }
    int iso() const { return isoList().value(iso_index_); }
    void setIso(int index, bool is_h5, bool apply_preset);
    /// Denominators of a second.
    const QList<double>& shutterList() const { return shutter_list_; }
    int shutterIndex() const { return shutter_index_; }
    int shutter() const { return static_cast<int>(shutter_list_.value(shutter_index_)); }
    void setShutter(int index, bool is_h5, bool apply_preset);

    bool autoWhiteBalance() const { return auto_white_balance_; }
    void setAutoWhiteBalance(bool on, bool is_h5, bool apply_preset);
    /// In kelvin.
    int whiteBalance() const { return white_balance_; }
    int whiteBalanceMin() const { return white_balance_range_.min; }
    int whiteBalanceMax() const { return white_balance_range_.max; }
    void setWhiteBalance(int kelvin, bool is_h5, bool apply_preset);

    /// From 0 to 1 of what the model can.
    double brightness() const { return level(Brightness).value; }
    double contrast() const { return level(Contrast).value; }
    double saturation() const { return level(Saturation).value; }
    double sharpeningLevel() const { return level(Sharpness).value; }
    void setBrightness(double v, bool is_h5, bool preset) { setLevel(Brightness, v, is_h5, preset); }
    void setContrast(double v, bool is_h5, bool preset) { setLevel(Contrast, v, is_h5, preset); }
    void setSaturation(double v, bool is_h5, bool preset) { setLevel(Saturation, v, is_h5, preset); }
    void setSharpeningLevel(double v, bool is_h5, bool preset) { setLevel(Sharpness, v, is_h5, preset); }

    bool autoFocusChecked() const { return auto_focus_; }
    void setAutoFocusCheckedImp(bool on, bool apply_preset);
    double manualFocusValue() const { return manual_focus_; }
    double minManualFocusValue() const { return focus_range_.min; }
    double maxManualFocusValue() const { return focus_range_.max; }
    void setManualFocusValueImp(int value, bool apply_preset);

    /// HDR takes the exposure over, or gives it back.
    void hdrSwitched(bool on);

    /// Somebody else changed the group: reads it and tells what is new. False when the camera didn't answer.
    bool reread(Group group);

private:
    using Signal = void (CameraKorva::*)();
    struct Level {
        double value = 0.5;
        uvc::UVCControlRange range;
    };

    bool initExposure();
    bool initFocus();
    bool initWhiteBalance();

    const Level& level(Group group) const { return levels_[group - Brightness]; }
    void setLevel(Group group, double value, bool is_h5, bool apply_preset);

    // As the camera has them now; nothing when it doesn't answer.
    std::optional<int> getIsoFromCamera() const;
    std::optional<int> getShutterFromCamera() const;
    std::optional<int> getWhiteBalanceFromCamera() const;
    std::optional<double> getLevelFromCamera(Group group);
    /// What goes with automatic or with manual exposure.
    bool rereadExposureValues();

    void changed(Signal signal, bool is_h5, bool apply_preset);
    void focusChanged(bool apply_preset);
    void leavePreset(bool apply_preset);
    template <class T>
    void takeOver(T& value, T now, Signal signal);

    CameraKorva& camera_;
    bool auto_exposure_ = true;
    float compensation_ = 0;
    int iso_index_ = 0;
    QList<double> shutter_list_;
    int shutter_index_ = 0;
    bool auto_white_balance_ = true;
    int white_balance_ = 0;
    uvc::UVCControlRange white_balance_range_;
    std::array<Level, 4> levels_;
    bool auto_focus_ = false;
    int manual_focus_ = 0;
    uvc::UVCControlRange focus_range_;
    QTimer report_;
};

}  // namespace Webcam

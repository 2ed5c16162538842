#pragma once

#include <QList>
#include <array>
#include <optional>

#include "desktop/camera/camera_part.h"

namespace Webcam {

/// Exposure, focus, white balance and levels, as the camera last took them. A value that the camera refuses
/// leaves no trace but a line in the log.
class CameraPicture : public CameraPart {
    Q_OBJECT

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

    struct Level {
        double value = 0.5;
        uvc::UVCControlRange range;
    };
    /// All that this part knows of the camera.
    struct Values {
        bool autoExposure = true;
        float compensation = 0;
        int isoIndex = 0;
        QList<double> shutterList;
        int shutterIndex = 0;
        bool autoWhiteBalance = true;
        int whiteBalance = 0;
        uvc::UVCControlRange whiteBalanceRange;
        std::array<Level, 4> levels;
        bool autoFocus = false;
        int manualFocus = 0;
        uvc::UVCControlRange focusRange;
    };

    explicit CameraPicture(const CameraLink& link) : CameraPart(link) {}

    [[nodiscard]] const Values& values() const { return values_; }
    /// Takes these values as the camera's without sending them, and tells them all.
    void adopt(const Values& values);

    /// Reads every parameter and its range; false when one that must be known couldn't be read.
    [[nodiscard]] bool Init();
    /// Reads every parameter again, after something changed many of them at once.
    void RefreshImageParamsFromCamera();
    void resetImageSettings(Asker asker = Asker::User);

    bool autoExposure() const { return values_.autoExposure; }
    void setAutoExposure(bool on, Asker asker = Asker::User);
    /// In EV, for automatic exposure.
    float compensation() const { return values_.compensation; }
    void setCompensation(float ev, Asker asker = Asker::User);
    /// ISO and shutter, for manual exposure, are chosen from lists.
    QList<int> isoList() const;
    int isoIndex() const { return values_.isoIndex; }
    int iso() const { return isoList().value(values_.isoIndex); }
    void setIso(int index, Asker asker = Asker::User);
    /// Denominators of a second.
    const QList<double>& shutterList() const { return values_.shutterList; }
    int shutterIndex() const { return values_.shutterIndex; }
    int shutter() const { return static_cast<int>(values_.shutterList.value(values_.shutterIndex)); }
    void setShutter(int index, Asker asker = Asker::User);

    bool autoWhiteBalance() const { return values_.autoWhiteBalance; }
    void setAutoWhiteBalance(bool on, Asker asker = Asker::User);
    /// In kelvin.
    int whiteBalance() const { return values_.whiteBalance; }
    int whiteBalanceMin() const { return values_.whiteBalanceRange.min; }
    int whiteBalanceMax() const { return values_.whiteBalanceRange.max; }
    void setWhiteBalance(int kelvin, Asker asker = Asker::User);

    /// From 0 to 1 of what the model can.
    double brightness() const { return level(Brightness).value; }
    double contrast() const { return level(Contrast).value; }
    double saturation() const { return level(Saturation).value; }
    double sharpeningLevel() const { return level(Sharpness).value; }
    void setBrightness(double value, Asker asker = Asker::User) { setLevel(Brightness, value, asker); }
    void setContrast(double value, Asker asker = Asker::User) { setLevel(Contrast, value, asker); }
    void setSaturation(double value, Asker asker = Asker::User) { setLevel(Saturation, value, asker); }
    void setSharpeningLevel(double value, Asker asker = Asker::User) { setLevel(Sharpness, value, asker); }

    bool autoFocusChecked() const { return values_.autoFocus; }
    void setAutoFocusCheckedImp(bool on, Asker asker = Asker::User);
    double manualFocusValue() const { return values_.manualFocus; }
    double minManualFocusValue() const { return values_.focusRange.min; }
    double maxManualFocusValue() const { return values_.focusRange.max; }
    void setManualFocusValueImp(int value, Asker asker = Asker::User);

    /// HDR takes the exposure over, or gives it back.
    void hdrSwitched(bool on);

    /// Somebody else changed the group: reads it and tells what is new. False when the camera didn't answer.
    [[nodiscard]] bool reread(Group group);

signals:
    void autoExposureChanged();
    void compensationChanged();
    void isoChanged();
    void shutterChanged();
    void autoWhiteBalanceChanged();
    void whiteBalanceChanged();
    void brightnessChanged();
    void contrastChanged();
    void saturationChanged();
    void sharpeningLevelChanged();
    void autoFocusCheckStateChanged();
    void manualFocusValueChanged();

    /// The tone curve must be read from the camera again.
    void toneCurveOutdated();
    /// The tone curve is to become a straight line.
    void toneCurvePointsReset();
    /// Every parameter was read again.
    void refreshed();
    /// Somebody at this PC adjusted the exposure, the white balance or a level.
    void imageAdjusted();
    /// Somebody at this PC reset the picture.
    void imageReset();

private:
    using Signal = void (CameraPicture::*)();

    bool initExposure();
    bool initFocus();
    bool initWhiteBalance();

    const Level& level(Group group) const { return values_.levels[group - Brightness]; }
    void setLevel(Group group, double value, Asker asker);

    // As the camera has them now; nothing when it doesn't answer.
    std::optional<int> getIsoFromCamera() const;
    std::optional<int> getShutterFromCamera() const;
    std::optional<int> getWhiteBalanceFromCamera() const;
    std::optional<double> getLevelFromCamera(Group group);
    /// What goes with automatic or with manual exposure.
    bool rereadExposureValues();

    void changed(Signal signal, Asker asker);
    void focusChanged(Asker asker);
    void tellParameters();

    Values values_;
};

}  // namespace Webcam

/*
 * Gives views the picture settings as Qt properties over one store, the active camera's settings.
 * A getter reads through value() or told() and a setter writes through set(); the change signal
 * comes from the camera by way of the connections that setCamera() makes, not from the setter.
 * Getters that use value() also name the answer for the time without a camera. The add and reduce
 * methods are built on these pairs and stop at the end of the range they move towards.
 */
#pragma once

#include <QObject>
#include <algorithm>
#include <cmath>

#include "desktop/camera/presets/preset_scene.h"
#include "desktop/camera/settings/setting.h"
#include "desktop/camera_controls/active_camera.h"
#include "desktop/camera_controls/picture/img_filter_manager.h"

namespace Webcam {

// A declaration is enough here, as the class keeps only a reference.
class SplineManager;

/// The picture settings of whichever camera is active. It keeps no values; without a camera it answers with
/// fixed ones and does nothing.
class ImageParamZeruzezera : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool autoExposure READ autoExposure WRITE setAutoExposure NOTIFY autoExposureChanged)
    /// Places in isoList and shutterList.
    Q_PROPERTY(int iso READ iso WRITE setIso NOTIFY isoChanged)
    Q_PROPERTY(int shutter READ shutter WRITE setShutter NOTIFY shutterChanged)
    /// In EV.
    Q_PROPERTY(float compensation READ compensation WRITE setCompensation NOTIFY compensationChanged)
    Q_PROPERTY(QList<int> isoList READ isoList NOTIFY isoListChanged)
    /// Denominators of a second.
    Q_PROPERTY(QList<double> shutterList READ shutterList NOTIFY shutterListChanged)
    Q_PROPERTY(
        bool autoWhiteBalance READ autoWhiteBalance WRITE setAutoWhiteBalance NOTIFY autoWhiteBalanceChanged)
    /// In kelvin.
    Q_PROPERTY(int whiteBalance READ whiteBalance WRITE setWhiteBalance NOTIFY whiteBalanceChanged)
    Q_PROPERTY(int whiteBalanceMin READ whiteBalanceMin NOTIFY whiteBalanceMinChanged)
    Q_PROPERTY(int whiteBalanceMax READ whiteBalanceMax NOTIFY whiteBalanceMaxChanged)
    /// These four go from 0 to 1.
    Q_PROPERTY(double brightness READ brightness WRITE setBrightness NOTIFY brightnessChanged)
    Q_PROPERTY(double contrast READ contrast WRITE setContrast NOTIFY contrastChanged)
    Q_PROPERTY(double saturation READ saturation WRITE setSaturation NOTIFY saturationChanged)
    Q_PROPERTY(
        double sharpeningLevel READ sharpeningLevel WRITE setSharpeningLevel NOTIFY sharpeningLevelChanged)
    Q_PROPERTY(bool autoFocusChecked READ autoFocusChecked WRITE setAutoFocusChecked NOTIFY
                   autoFocusCheckStateChanged)
    Q_PROPERTY(double manualFocusValue READ manualFocusValue WRITE setManualFocusValue NOTIFY
                   manualFocusValueChanged)
    Q_PROPERTY(double minManualFocusValue READ minManualFocusValue NOTIFY minManualFocusValueChanged)
    Q_PROPERTY(double maxManualFocusValue READ maxManualFocusValue NOTIFY maxManualFocusValueChanged)
    Q_PROPERTY(bool hdrChecked READ hdrChecked WRITE setHdrChecked NOTIFY hdrCheckedStateChanged)

public:
    // `curve` is kept by reference and has to outlive this object.
    explicit ImageParamZeruzezera(SplineManager& curve);

    // Null is allowed and leaves the object without a camera.
    void setCamera(std::shared_ptr<CameraKorva> camera);

    // Without a camera exposure reads as automatic, by the fallback 1.
    [[nodiscard]] bool autoExposure() const { return value(CameraSetting::AutoExposure, 1) != 0; }
    // Settings are passed as numbers, so true goes out as 1 and false as 0.
    void setAutoExposure(bool on) { set(CameraSetting::AutoExposure, on); }
    // A place in isoList(), not the ISO number; 0 fits the one-entry list given without a camera.
    [[nodiscard]] int iso() const { return static_cast<int>(value(CameraSetting::Iso, 0)); }
    // A number that the user typed has to go through isoIndexFor() first.
    void setIso(int value) { set(CameraSetting::Iso, value); }
    [[nodiscard]] int shutter() const { return static_cast<int>(value(CameraSetting::Shutter, 0)); }
    void setShutter(int value) { set(CameraSetting::Shutter, value); }
    [[nodiscard]] float compensation() const {
        return static_cast<float>(value(CameraSetting::Compensation, 0));
    }
    void setCompensation(float value) { set(CameraSetting::Compensation, value); }
    [[nodiscard]] QList<int> isoList() const;
    [[nodiscard]] QList<double> shutterList() const;
    [[nodiscard]] bool autoWhiteBalance() const { return value(CameraSetting::AutoWhiteBalance, 1) != 0; }
    void setAutoWhiteBalance(bool on) { set(CameraSetting::AutoWhiteBalance, on); }
    [[nodiscard]] int whiteBalance() const { return static_cast<int>(value(CameraSetting::WhiteBalance, 0)); }
    void setWhiteBalance(int value) { set(CameraSetting::WhiteBalance, value); }
    // The limits come with the reading of the setting itself, so they may differ by camera;
    // without one, a default Reading answers.
    [[nodiscard]] int whiteBalanceMin() const {
        return static_cast<int>(told(CameraSetting::WhiteBalance).least);
    }
    [[nodiscard]] int whiteBalanceMax() const {
        return static_cast<int>(told(CameraSetting::WhiteBalance).most);
    }
    // 0.5 is the middle of the range from 0 to 1, so a control rests there without a camera.
    [[nodiscard]] double brightness() const { return value(CameraSetting::Brightness, 0.5); }
    void setBrightness(double value) { set(CameraSetting::Brightness, value); }
    [[nodiscard]] double contrast() const { return value(CameraSetting::Contrast, 0.5); }
    void setContrast(double value) { set(CameraSetting::Contrast, value); }
    [[nodiscard]] double saturation() const { return value(CameraSetting::Saturation, 0.5); }
    void setSaturation(double value) { set(CameraSetting::Saturation, value); }
    [[nodiscard]] double sharpeningLevel() const { return value(CameraSetting::Sharpness, 0.5); }
    void setSharpeningLevel(double value) { set(CameraSetting::Sharpness, value); }
    // Unlike exposure and white balance, focus reads as manual without a camera.
    [[nodiscard]] bool autoFocusChecked() const { return value(CameraSetting::AutoFocus, 0) != 0; }
    void setAutoFocusChecked(bool on) { set(CameraSetting::AutoFocus, on); }
    [[nodiscard]] double manualFocusValue() const { return value(CameraSetting::ManualFocus, 0); }
    // Cuts off the fraction towards zero: 12.7 goes out as 12.
    void setManualFocusValue(double value) { set(CameraSetting::ManualFocus, std::trunc(value)); }
    [[nodiscard]] double minManualFocusValue() const { return told(CameraSetting::ManualFocus).least; }
    [[nodiscard]] double maxManualFocusValue() const { return told(CameraSetting::ManualFocus).most; }
    [[nodiscard]] bool hdrChecked() const { return value(CameraSetting::Hdr, 0) != 0; }
    void setHdrChecked(bool on) { set(CameraSetting::Hdr, on); }

    /// The places in the lists for values that the user typed.
    Q_INVOKABLE int isoIndexFor(int iso) const;
    // Takes the number below the line: 60 for 1/60 s.
    Q_INVOKABLE int shutterIndexFor(int denominator) const;

    // Reads, subtracts and writes back, with 0 as the floor: 0.05 less 0.1 gives 0. The amount has
    // to be positive, as the other end isn't checked here.
    Q_INVOKABLE void reduceBrightness(double reduce_v) {
        setBrightness(std::max(brightness() - reduce_v, 0.0));
    }
    // The counterpart stops at 1: 0.95 plus 0.1 gives 1.
    Q_INVOKABLE void addBrightness(double add_v) { setBrightness(std::min(brightness() + add_v, 1.0)); }
    // Without a camera this works out 0.5 less the amount, and set() then drops it.
    Q_INVOKABLE void reduceContrast(double reduce_v) { setContrast(std::max(contrast() - reduce_v, 0.0)); }
    Q_INVOKABLE void addContrast(double add_v) { setContrast(std::min(contrast() + add_v, 1.0)); }
    Q_INVOKABLE void reduceSaturation(double reduce_v) {
        setSaturation(std::max(saturation() - reduce_v, 0.0));
    }
    Q_INVOKABLE void addSaturation(double add_v) { setSaturation(std::min(saturation() + add_v, 1.0)); }
    Q_INVOKABLE void reduceSharpness(double reduce_v) {
        setSharpeningLevel(std::max(sharpeningLevel() - reduce_v, 0.0));
    }
    Q_INVOKABLE void addSharpness(double add_v) {
        setSharpeningLevel(std::min(sharpeningLevel() + add_v, 1.0));
    }
    Q_INVOKABLE void resetImageSettings();

    // The reference is to a member, so it is valid only as long as this object; setCamera() keeps
    // its camera in step.
    [[nodiscard]] ImgFilterManager& filters() { return filters_; }
    [[nodiscard]] int filterMode() const { return filters_.filterMode(); }

    /// Hears what the camera refused, by the keys of its names.
    using Refused = std::function<void(const QStringList& names)>;

    /// Brings back the picture's part of a preset; the tone curve follows when the camera has settled.
    void useImageInfo(const ImageInfo& info, const Refused& refused);
    // By default refusals go unheard. A negative id does nothing.
    void useImageTemplate(
        int id, const Refused& refused = [](const QStringList&) {});

signals:
    // Comes on the camera's own change and once when a camera is set, like the other signals that
    // kRelayed lists.
    void autoExposureChanged();
    void isoChanged();
    void shutterChanged();
    // Belongs to the ranges: emitted when a camera is set, ahead of the values.
    void shutterListChanged();
    void compensationChanged();
    void autoWhiteBalanceChanged();
    void whiteBalanceChanged();
    void brightnessChanged();
    void contrastChanged();
    void saturationChanged();
    void sharpeningLevelChanged();
    void autoFocusCheckStateChanged();
    void manualFocusValueChanged();
    void hdrCheckedStateChanged();
    // Passed on from filters_, not from the camera directly.
    void filterModeChanged();
    void imageTemplateInfoChanged();
    // The limits have to arrive before whiteBalanceChanged(), or a view could cut the new value to
    // the old camera's range.
    void whiteBalanceMinChanged();
    void whiteBalanceMaxChanged();
    void isoListChanged();
    void minManualFocusValueChanged();
    void maxManualFocusValueChanged();

private:
    // `otherwise` is the answer without a camera. The camera is looked up at each call, so two
    // calls in a row may find different states.
    [[nodiscard]] double value(CameraSetting setting, double otherwise) const;
    void set(CameraSetting setting, double value);
    /// With the setting's limits.
    [[nodiscard]] Reading told(CameraSetting setting) const;

    ActiveCamera camera_;
    SplineManager& curve_;
    ImgFilterManager filters_;
};

}  // namespace Webcam

#pragma once

#include <QObject>
#include <algorithm>

#include "desktop/camera/presets/preset_scene.h"
#include "desktop/camera_controls/active_camera.h"
#include "desktop/camera_controls/picture/img_filter_manager.h"

namespace Webcam {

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
    explicit ImageParamZeruzezera(SplineManager& curve);

    void setCamera(std::shared_ptr<CameraKorva> camera);

    [[nodiscard]] bool autoExposure() const;
    void setAutoExposure(bool on);
    [[nodiscard]] int iso() const;
    void setIso(int index);
    [[nodiscard]] int shutter() const;
    void setShutter(int index);
    [[nodiscard]] float compensation() const;
    void setCompensation(float value);
    [[nodiscard]] QList<int> isoList() const;
    [[nodiscard]] QList<double> shutterList() const;
    [[nodiscard]] bool autoWhiteBalance() const;
    void setAutoWhiteBalance(bool on);
    [[nodiscard]] int whiteBalance() const;
    void setWhiteBalance(int value);
    [[nodiscard]] int whiteBalanceMin() const;
    [[nodiscard]] int whiteBalanceMax() const;
    [[nodiscard]] double brightness() const;
    void setBrightness(double value);
    [[nodiscard]] double contrast() const;
    void setContrast(double value);
    [[nodiscard]] double saturation() const;
    void setSaturation(double value);
    [[nodiscard]] double sharpeningLevel() const;
    void setSharpeningLevel(double value);
    [[nodiscard]] bool autoFocusChecked() const;
    void setAutoFocusChecked(bool on);
    [[nodiscard]] double manualFocusValue() const;
    void setManualFocusValue(double value);
    [[nodiscard]] double minManualFocusValue() const;
    [[nodiscard]] double maxManualFocusValue() const;
    [[nodiscard]] bool hdrChecked() const;
    void setHdrChecked(bool on);

    /// The places in the lists for values that the user typed.
    Q_INVOKABLE int isoIndexFor(int iso) const;
    Q_INVOKABLE int shutterIndexFor(int denominator) const;

    Q_INVOKABLE void reduceBrightness(double reduce_v) {
        setBrightness(std::max(brightness() - reduce_v, 0.0));
    }
    Q_INVOKABLE void addBrightness(double add_v) { setBrightness(std::min(brightness() + add_v, 1.0)); }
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

    [[nodiscard]] ImgFilterManager& filters() { return filters_; }
    [[nodiscard]] int filterMode() const { return filters_.filterMode(); }
    void useFilterImp(int filter_id, Asker asker) { filters_.useFilterImp(filter_id, asker); }

    /// The picture's part of a preset. A camera that has templates stores its settings in the one of this id.
    [[nodiscard]] ImageInfo addCurrentImageInfo(int id, const QString& name);
    /// Brings that back; the tone curve follows when the camera has settled.
    void useImageInfo(const ImageInfo& info);
    bool useImageTemplate(int id);
    void removeImageTemplate(int id);

signals:
    void autoExposureChanged();
    void isoChanged();
    void shutterChanged();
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
    void filterModeChanged();
    void imageTemplateInfoChanged();
    void whiteBalanceMinChanged();
    void whiteBalanceMaxChanged();
    void isoListChanged();
    void minManualFocusValueChanged();
    void maxManualFocusValueChanged();

private:
    [[nodiscard]] bool storeTemplate(CameraKorva& camera, int id, const QString& name);

    ActiveCamera camera_;
    SplineManager& curve_;
    ImgFilterManager filters_;
};

}  // namespace Webcam

#include "desktop/camera/picture/camera_picture.h"

#include <algorithm>
#include <cmath>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/log.h"

namespace Webcam {

namespace {

using Standard = uvc::UVCCameraZeruzezera;

const QList<int> kIsoList{100, 125, 160,  200,  250,  320,  400,  500,
                          640, 800, 1000, 1250, 1600, 2000, 2500, 3200};

template <auto set>
bool send(Standard& camera, int value) {
    return (camera.*set)(value);
}

struct LevelControl {
    const char* name;
    bool (Standard::*range)(uvc::UVCControlRange&);
    bool (*set)(Standard&, int);
    void (CameraKorva::*changed)();
};

/// From CameraPicture::Brightness on.
constexpr LevelControl kLevelControls[] = {
    {"brightness", &Standard::GetBrightnessRange, &send<&Standard::SetBrightness>,
     &CameraKorva::brightnessChanged},
    {"contrast", &Standard::GetContrastRange, &send<&Standard::SetContrast>, &CameraKorva::contrastChanged},
    {"saturation", &Standard::GetSaturationRange, &send<&Standard::SetSaturation>,
     &CameraKorva::saturationChanged},
    {"sharpening_level", &Standard::GetSharpnessRange, &send<&Standard::SetSharpness>,
     &CameraKorva::sharpeningLevelChanged},
};

const LevelControl& control(CameraPicture::Group group) {
    return kLevelControls[group - CameraPicture::Brightness];
}

/// The entry nearest to the value, the later one of two; `outside` for a value beyond the list.
template <class T>
int nearest(const QList<T>& list, double value, int outside) {
    if (list.isEmpty()) return 0;
    const auto [low, high] = std::minmax(list.first(), list.last());
    if (value < low || value > high) return outside;
    int best = 0;
    for (int i = 1; i < list.size(); ++i) {
        if (std::abs(list[i] - value) <= std::abs(list[best] - value)) best = i;
    }
    return best;
}

}  // namespace

CameraPicture::CameraPicture(CameraKorva& camera) : camera_(camera), report_(&camera) {
    report_.setSingleShot(true);
    report_.setInterval(3000);
    report_.callOnTimeout(&camera, [this] { camera_.events().imageSettingsAdjusted(false); });
}

// At the start

bool CameraPicture::Init() {
    bool complete = initExposure();
    complete &= initFocus();
    complete &= initWhiteBalance();
    for (const Group group : {Brightness, Contrast, Saturation, Sharpness}) {
        const std::optional<double> level = getLevelFromCamera(group);
        if (!level) LOG_E() << "failed to get " << control(group).name << " value from uvc";
        levels_[group - Brightness].value = level.value_or(0);
        complete &= level.has_value();
    }
    return complete;
}

/// Automatic exposure and focus are switched to what they are: only that brings the camera's other values in
/// line.
bool CameraPicture::initExposure() {
    std::vector<std::int32_t> speeds;
    const bool listed = camera_.link().standard->GetShutterSpeedList(speeds);
    if (!listed) LOG_E() << "failed to get shutter list from camera";
    shutter_list_ = QList<double>(speeds.begin(), speeds.end());
    iso_index_ = getIsoFromCamera().value_or(iso_index_);

    bool automatic = true;
    if (!camera_.link().vendor->GetAutoExposure(automatic)) {
        LOG_E() << "failed to get auto exposure status";
        return false;
    }
    auto_exposure_ = !automatic;
    setAutoExposure(automatic, false, true);
    return listed;
}

bool CameraPicture::initFocus() {
    Standard& standard = *camera_.link().standard;
    bool complete = true;
    if (!standard.GetFocusRange(focus_range_)) {
        LOG_E() << "failed to get manual focus range from uvc";
        complete = false;
    }
    bool automatic = false;
    if (standard.GetAutoFocus(automatic)) {
        auto_focus_ = !automatic;
        setAutoFocusCheckedImp(automatic, true);
    } else {
        LOG_E() << "failed to get auto focus status";
        complete = false;
    }
    if (automatic) return complete;

    std::int32_t position = 0;
    if (!standard.GetFocus(position)) {
        LOG_E() << "failed to get manual focus value";
        return false;
    }
    manual_focus_ = -1;
    setManualFocusValueImp(position, true);
    return complete;
}

bool CameraPicture::initWhiteBalance() {
    Standard& standard = *camera_.link().standard;
    if (!standard.GetWhiteBalanceRange(white_balance_range_)) {
        LOG_W() << "failed to get white balance range from uvc, some values may be wrong!";
    }
    const bool mode_known = standard.GetAutoWhiteBalance(auto_white_balance_);
    if (!mode_known) LOG_E() << "failed to get white balance mode from uvc";
    const std::optional<int> kelvin = getWhiteBalanceFromCamera();
    if (!kelvin) LOG_E() << "failed to get white balance value from uvc";
    white_balance_ = kelvin.value_or(white_balance_);
    return mode_known && kelvin;
}

// What the camera has

std::optional<int> CameraPicture::getIsoFromCamera() const {
    std::int32_t iso = 0;
    if (!camera_.link().vendor->GetIso(iso)) return std::nullopt;
    return nearest(kIsoList, iso, 0);
}

std::optional<int> CameraPicture::getShutterFromCamera() const {
    std::int32_t speed = 0;
    if (!camera_.link().standard->GetShutterSpeed(speed)) return std::nullopt;
    return nearest(shutter_list_, speed, static_cast<int>(shutter_list_.size()) - 1);
}

std::optional<int> CameraPicture::getWhiteBalanceFromCamera() const {
    std::uint16_t kelvin = 0;
    if (!camera_.link().standard->GetWhiteBalance(kelvin)) return std::nullopt;
    return kelvin / 50 * 50;
}

std::optional<double> CameraPicture::getLevelFromCamera(Group group) {
    uvc::UVCControlRange& range = levels_[group - Brightness].range;
    if (!(*camera_.link().standard.*control(group).range)(range)) return std::nullopt;
    if (range.max == range.min) return 0;
    return static_cast<double>(range.value - range.min) / (range.max - range.min);
}

void CameraPicture::RefreshImageParamsFromCamera() {
    const CameraLink& link = camera_.link();
    // What can't be read stays as it was.
    link.vendor->GetAutoExposure(auto_exposure_);
    link.vendor->GetExposureCompensation(compensation_);
    iso_index_ = getIsoFromCamera().value_or(iso_index_);
    shutter_index_ = getShutterFromCamera().value_or(shutter_index_);
    link.standard->GetAutoWhiteBalance(auto_white_balance_);
    white_balance_ = getWhiteBalanceFromCamera().value_or(white_balance_);
    for (const Group group : {Brightness, Contrast, Saturation, Sharpness}) {
        double& value = levels_[group - Brightness].value;
        value = getLevelFromCamera(group).value_or(value);
    }

    emit camera_.autoExposureChanged();
    emit camera_.isoChanged();
    emit camera_.shutterChanged();
    emit camera_.autoWhiteBalanceChanged();
    emit camera_.whiteBalanceChanged();
    for (const LevelControl& level : kLevelControls)
        emit(camera_.*level.changed)();
    emit camera_.compensationChanged();
}

bool CameraPicture::rereadExposureValues() {
    if (auto_exposure_) {
        if (!camera_.link().vendor->GetExposureCompensation(compensation_)) return false;
        emit camera_.compensationChanged();
        return true;
    }
    const std::optional<int> iso = getIsoFromCamera();
    const std::optional<int> shutter = iso ? getShutterFromCamera() : std::nullopt;
    if (!shutter) return false;
    iso_index_ = *iso;
    shutter_index_ = *shutter;
    emit camera_.isoChanged();
    emit camera_.shutterChanged();
    return true;
}

// Changes that the program asks for

void CameraPicture::changed(Signal signal, bool is_h5, bool apply_preset) {
    emit(camera_.*signal)();
    // One usage event for all that the user tries in a while.
    const bool reported = camera_.initialized() && !camera_.resetting() && !is_h5;
    if (reported && !report_.isActive()) report_.start();
    leavePreset(apply_preset);
}

void CameraPicture::leavePreset(bool apply_preset) {
    if (!apply_preset) emit camera_.presetSceneCancelSelected();
}

void CameraPicture::setAutoExposure(bool on, bool is_h5, bool apply_preset) {
    if (on == auto_exposure_) return;
    if (!on) {  // Manual exposure begins with what the camera was using.
        if (const auto iso = getIsoFromCamera()) setIso(*iso, is_h5, apply_preset);
        if (const auto shutter = getShutterFromCamera()) setShutter(*shutter, is_h5, apply_preset);
    }
    if (!camera_.link().vendor->SetAutoExposure(on)) {
        LOG_E() << "failed to set auto exposure status";
        return;
    }
    LOG_I() << "set auto exposure: " << on;
    auto_exposure_ = on;
    emit camera_.toneCurveOutdated();
    if (on) rereadExposureValues();
    changed(&CameraKorva::autoExposureChanged, is_h5, apply_preset);
}

void CameraPicture::setCompensation(float ev, bool is_h5, bool apply_preset) {
    if (std::abs(compensation_ - ev) <= 0.1) return leavePreset(apply_preset);
    if (!camera_.link().vendor->SetExposureCompensation(ev)) {
        LOG_E() << "failed to set compensation";
        return;
    }
    LOG_V() << "set compensation: " << ev;
    compensation_ = ev;
    changed(&CameraKorva::compensationChanged, is_h5, apply_preset);
}

QList<int> CameraPicture::isoList() const {
    return kIsoList;
}

void CameraPicture::setIso(int index, bool is_h5, bool apply_preset) {
    if (index < 0 || index >= kIsoList.size()) {
        LOG_E() << "invalid iso";
        return leavePreset(apply_preset);
    }
    if (!camera_.link().vendor->SetIso(kIsoList[index])) {
        LOG_E() << "failed to set iso";
        return;
    }
    LOG_V() << "set iso to " << kIsoList[index];
    iso_index_ = index;
    changed(&CameraKorva::isoChanged, is_h5, apply_preset);
}

void CameraPicture::setShutter(int index, bool is_h5, bool apply_preset) {
    if (index < 0 || index >= shutter_list_.size()) {
        LOG_E() << "invalid shutter";
        return leavePreset(apply_preset);
    }
    const int speed = static_cast<int>(shutter_list_[index]);
    if (!camera_.link().standard->SetShutterSpeed(speed)) {
        LOG_E() << "failed to set shutter speed";
        return;
    }
    LOG_V() << "set shutter to " << speed;
    shutter_index_ = index;
    changed(&CameraKorva::shutterChanged, is_h5, apply_preset);
}

void CameraPicture::setAutoWhiteBalance(bool on, bool is_h5, bool apply_preset) {
    if (!camera_.link().standard->SetAutoWhiteBalance(on)) {
        LOG_E() << "failed to set white balance mode";
        return;
    }
    LOG_V() << "set auto white balance " << on;
    auto_white_balance_ = on;
    if (!on) {  // The camera stays at the temperature that it had found.
        white_balance_ = getWhiteBalanceFromCamera().value_or(white_balance_);
        emit camera_.whiteBalanceChanged();
    }
    changed(&CameraKorva::autoWhiteBalanceChanged, is_h5, apply_preset);
}

void CameraPicture::setWhiteBalance(int kelvin, bool is_h5, bool apply_preset) {
    if (kelvin < white_balance_range_.min || kelvin > white_balance_range_.max) {
        LOG_E() << "invalid white balance value: " << kelvin;  // The slider must hear that nothing changed.
    } else if (camera_.link().standard->SetWhiteBalance(kelvin)) {
        LOG_V() << "set white balance to " << kelvin;
        white_balance_ = kelvin;
    } else {
        LOG_E() << "failed to set white balance: " << kelvin;
        return;
    }
    changed(&CameraKorva::whiteBalanceChanged, is_h5, apply_preset);
}

void CameraPicture::setLevel(Group group, double value, bool is_h5, bool apply_preset) {
    Level& level = levels_[group - Brightness];
    if (value == level.value) return leavePreset(apply_preset);
    // A camera that didn't tell its range at the start is asked again.
    const bool known = level.range.max > level.range.min || getLevelFromCamera(group);
    const int wanted = static_cast<int>((level.range.max - level.range.min) * value + level.range.min);
    if (!known || !control(group).set(*camera_.link().standard, wanted)) {
        LOG_E() << "failed to set " << control(group).name << ": " << value;
        return;
    }
    LOG_V() << "set " << control(group).name << " to " << value;
    level.value = value;
    changed(control(group).changed, is_h5, apply_preset);
}

void CameraPicture::setAutoFocusCheckedImp(bool on, bool apply_preset) {
    if (on == auto_focus_) return;
    Standard& standard = *camera_.link().standard;
    if (!standard.EnableAutoFocus(on)) {
        LOG_E() << "failed to set AF: " << on;
        return;
    }
    LOG_V() << "set AF: " << on;
    camera_.update(auto_focus_, on, &CameraKorva::autoFocusCheckStateChanged);
    std::int32_t position = manual_focus_;
    if (!on && !standard.GetFocus(position)) LOG_E() << "failed to get manual focus from uvc";
    camera_.update(manual_focus_, position, &CameraKorva::manualFocusValueChanged);
    focusChanged(apply_preset);
}

void CameraPicture::setManualFocusValueImp(int value, bool apply_preset) {
    if (value == manual_focus_) return;
    if (!camera_.link().standard->SetFocus(value)) {
        LOG_E() << "failed to set Manual focus value: " << value;
        return;
    }
    LOG_V() << "set Manual Focus: " << value;
    camera_.update(manual_focus_, value, &CameraKorva::manualFocusValueChanged);
    focusChanged(apply_preset);
}

void CameraPicture::focusChanged(bool apply_preset) {
    if (!camera_.initialized()) return;
    camera_.events().settingsAdjusted(false);
    leavePreset(apply_preset);
}

void CameraPicture::hdrSwitched(bool on) {
    if (!on) {
        if (camera_.link().vendor->GetAutoExposure(auto_exposure_)) {
            emit camera_.autoExposureChanged();
        } else {
            LOG_I() << "failed to get exposure status";
        }
        rereadExposureValues();
    } else if (!camera_.isVzt3()) {
        compensation_ = 0;
        emit camera_.compensationChanged();
    }
}

void CameraPicture::resetImageSettings(bool is_h5) {
    LOG_V() << "RESET ImageSettings";
    const auto resetting = camera_.beginReset();
    setAutoWhiteBalance(true, false, false);
    setAutoExposure(true, false, false);
    setCompensation(0, false, false);
    for (const Group group : {Brightness, Contrast, Saturation, Sharpness})
        setLevel(group, 0.5, false, false);
    setAutoFocusCheckedImp(true, false);
    emit camera_.toneCurvePointsReset();
    if (!is_h5) camera_.events().imageSettingsAdjusted(true);
    emit camera_.presetSceneCancelSelected();
}

// Changes that the camera reports

template <class T>
void CameraPicture::takeOver(T& value, T now, Signal signal) {
    if (camera_.update(value, now, signal)) emit camera_.presetSceneCancelSelected();
}

bool CameraPicture::reread(Group group) {
    const CameraLink& link = camera_.link();
    switch (group) {
        case WhiteBalance: {
            bool automatic = false;
            if (!link.standard->GetAutoWhiteBalance(automatic)) return false;
            takeOver(auto_white_balance_, automatic, &CameraKorva::autoWhiteBalanceChanged);
            const std::optional<int> kelvin = getWhiteBalanceFromCamera();
            if (kelvin) takeOver(white_balance_, *kelvin, &CameraKorva::whiteBalanceChanged);
            return kelvin.has_value();
        }
        case Brightness:
        case Contrast:
        case Saturation:
        case Sharpness: {
            const std::optional<double> level = getLevelFromCamera(group);
            if (level) takeOver(levels_[group - Brightness].value, *level, control(group).changed);
            return level.has_value();
        }
        case Compensation: {
            float ev = 0;
            if (!link.vendor->GetExposureCompensation(ev)) return false;
            takeOver(compensation_, ev, &CameraKorva::compensationChanged);
            return true;
        }
        case Iso: {
            const std::optional<int> iso = getIsoFromCamera();
            if (iso) takeOver(iso_index_, *iso, &CameraKorva::isoChanged);
            return iso.has_value();
        }
        case Exposure: {
            bool automatic = false;
            if (!link.vendor->GetAutoExposure(automatic)) return false;
            takeOver(auto_exposure_, automatic, &CameraKorva::autoExposureChanged);
            const float before = compensation_;
            if (!rereadExposureValues()) return false;
            if (!automatic || compensation_ != before) emit camera_.presetSceneCancelSelected();
            return true;
        }
        case Focus: {
            bool automatic = false;
            if (!link.standard->GetAutoFocus(automatic)) return false;
            takeOver(auto_focus_, automatic, &CameraKorva::autoFocusCheckStateChanged);
            return reread(ManualFocus);
        }
        case ManualFocus: {
            std::int32_t position = manual_focus_;
            if (!auto_focus_ && !link.standard->GetFocus(position)) return false;
            takeOver(manual_focus_, position, &CameraKorva::manualFocusValueChanged);
            return true;
        }
    }
    return true;
}

}  // namespace Webcam

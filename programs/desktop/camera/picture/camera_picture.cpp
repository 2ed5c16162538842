/*
 * Keeps the camera's exposure, focus, white balance and picture levels in values_ and passes
 * changes both ways. Init() reads them from the camera; the setters send a value first, store it
 * only when the camera takes it, and then tell listeners through changed() or focusChanged().
 * reread() goes the other way for a single group, and adopt() replaces all values without sending
 * anything. Levels are numbers from 0 to 1 here and whole numbers of the camera's own range when
 * sent; ISO and shutter are kept as positions in a list.
 */
#include "desktop/camera/picture/camera_picture.h"

#include <algorithm>
#include <cmath>

#include "desktop/common/log.h"

namespace Webcam {

namespace {

using Standard = uvc::UVCCameraZeruzezera;

// isoIndex counts in this list: 3 is ISO 200.
const QList<int> kIsoList{100, 125, 160,  200,  250,  320,  400,  500,
                          640, 800, 1000, 1250, 1600, 2000, 2500, 3200};

// Makes a plain function of a setter, so setters with different integer parameters fit the one
// pointer type in LevelControl.
template <auto set>
bool send(Standard& camera, int value) {
    return (camera.*set)(value);
}

// One row per level, so that reading, sending and signalling are written once for all four. range
// is called on the camera object, set gets it as an argument.
struct LevelControl {
    const char* name;
    bool (Standard::*range)(uvc::UVCControlRange&);
    bool (*set)(Standard&, int);
    void (CameraPicture::*changed)();
};

// These must follow one another in the enum without gaps, Brightness first, because control() and
// values_.levels are indexed by the distance from Brightness.
constexpr CameraPicture::Group kLevels[] = {CameraPicture::Brightness, CameraPicture::Contrast,
                                            CameraPicture::Saturation, CameraPicture::Sharpness};

/// In the order of kLevels.
constexpr LevelControl kLevelControls[] = {
    {"brightness", &Standard::GetBrightnessRange, &send<&Standard::SetBrightness>,
     &CameraPicture::brightnessChanged},
    {"contrast", &Standard::GetContrastRange, &send<&Standard::SetContrast>, &CameraPicture::contrastChanged},
    {"saturation", &Standard::GetSaturationRange, &send<&Standard::SetSaturation>,
     &CameraPicture::saturationChanged},
    {"sharpening_level", &Standard::GetSharpnessRange, &send<&Standard::SetSharpness>,
     &CameraPicture::sharpeningLevelChanged},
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
        // ISO 180 is 20 away from both 160 and 200; the equal distance moves best on, so the
        // result is index 3.
        if (std::abs(list[i] - value) <= std::abs(list[best] - value)) best = i;
    }
    return best;
}

/// The nearest value of the range for a level from 0 to 1; the lower one of two.
int valueIn(const uvc::UVCControlRange& range, double level) {
    // Taking off 0.5 before rounding up sends halves down: in a range from 0 to 255, level 0.5 is
    // 127.5 and gives 127.
    return static_cast<int>(std::ceil(range.min + (range.max - range.min) * level - 0.5));
}

/// At least one step of 0.1 EV apart, which floats can't say exactly.
bool aStepApart(float ev, float otherEv) {
    // Counted in rounded hundredths: a gap of 0.0999 gives 10 and passes, one of 0.05 gives 5 and
    // doesn't.
    return std::lround(std::abs(ev - otherEv) * 100) >= 10;
}

}  // namespace

void CameraPicture::adopt(const Values& values) {
    // Compared before values_ is overwritten, as the tone curve is only outdated when the exposure
    // mode differs.
    const bool exposureSwitched = values.autoExposure != values_.autoExposure;
    values_ = values;
    if (exposureSwitched) emit toneCurveOutdated();
    tellParameters();
    emit autoFocusCheckStateChanged();
    emit manualFocusValueChanged();
}

// At the start

bool CameraPicture::Init() {
    bool complete = initExposure();
    // With &= each step runs even after an earlier one has failed, so one unreadable value doesn't
    // keep the rest from being set up.
    complete &= initFocus();
    complete &= initWhiteBalance();
    for (const Group group : kLevels) {
        const std::optional<double> level = getLevelFromCamera(group);
        if (!level) LOG_E() << "failed to get " << control(group).name << " value from uvc";
        values_.levels[group - Brightness].value = level.value_or(0);
        complete &= level.has_value();
    }
    return complete;
}

/// Automatic exposure and focus are switched to what they are: only that brings the camera's other values in
/// line.
bool CameraPicture::initExposure() {
    std::vector<std::int32_t> speeds;
    const bool listed = link_.standard->GetShutterSpeedList(speeds);
    if (!listed) LOG_E() << "failed to get shutter list from camera";
    values_.shutterList = QList<double>(speeds.begin(), speeds.end());
    values_.isoIndex = getIsoFromCamera().value_or(values_.isoIndex);
    link_.vendor->GetExposureCompensation(values_.compensation);

    bool automatic = true;
    if (!link_.vendor->GetAutoExposure(automatic)) {
        LOG_E() << "failed to get auto exposure status";
        return false;
    }
    // The opposite is stored first, since setAutoExposure() returns at once when the mode already
    // matches: for a camera in automatic mode, false is stored and true is sent.
    values_.autoExposure = !automatic;
    setAutoExposure(automatic, Asker::Camera);
    return listed;
}

bool CameraPicture::initFocus() {
    Standard& standard = *link_.standard;
    bool complete = true;
    if (!standard.GetFocusRange(values_.focusRange)) {
        LOG_E() << "failed to get manual focus range from uvc";
        complete = false;
    }
    bool automatic = false;
    if (standard.GetAutoFocus(automatic)) {
        values_.autoFocus = !automatic;
        setAutoFocusCheckedImp(automatic, Asker::Camera);
    } else {
        LOG_E() << "failed to get auto focus status";
        complete = false;
    }
    // An automatic camera is done here; only a manual one has its position read and sent back.
    if (automatic) return complete;

    std::int32_t position = 0;
    if (!standard.GetFocus(position)) {
        LOG_E() << "failed to get manual focus value";
        return false;
    }
    // No position from 0 upwards equals this, so setManualFocusValueImp() doesn't skip the one
    // just read.
    values_.manualFocus = -1;
    setManualFocusValueImp(position, Asker::Camera);
    return complete;
}

bool CameraPicture::initWhiteBalance() {
    Standard& standard = *link_.standard;
    if (!standard.GetWhiteBalanceRange(values_.whiteBalanceRange)) {
        LOG_W() << "failed to get white balance range from uvc, some values may be wrong!";
    }
    const bool modeKnown = standard.GetAutoWhiteBalance(values_.autoWhiteBalance);
    if (!modeKnown) LOG_E() << "failed to get white balance mode from uvc";
    const std::optional<int> kelvin = getWhiteBalanceFromCamera();
    if (!kelvin) LOG_E() << "failed to get white balance value from uvc";
    values_.whiteBalance = kelvin.value_or(values_.whiteBalance);
    return modeKnown && kelvin;
}

// What the camera has

std::optional<int> CameraPicture::getIsoFromCamera() const {
    std::int32_t iso = 0;
    if (!link_.vendor->GetIso(iso)) return std::nullopt;
    // A value beyond either end of the list becomes index 0: 6400 gives 0, not the position of
    // 3200.
    return nearest(kIsoList, iso, 0);
}

std::optional<int> CameraPicture::getShutterFromCamera() const {
    std::int32_t speed = 0;
    if (!link_.standard->GetShutterSpeed(speed)) return std::nullopt;
    // Beyond the list this takes the last entry, unlike ISO. The list must have been filled by
    // initExposure(); with an empty one the index is 0.
    return nearest(values_.shutterList, speed, static_cast<int>(values_.shutterList.size()) - 1);
}

std::optional<int> CameraPicture::getWhiteBalanceFromCamera() const {
    std::uint16_t kelvin = 0;
    if (!link_.standard->GetWhiteBalance(kelvin)) return std::nullopt;
    // Whole division rounds down to steps of 50: 5230 becomes 5200.
    return kelvin / 50 * 50;
}

std::optional<double> CameraPicture::getLevelFromCamera(Group group) {
    // A reference, so the call also stores the camera's range in values_, where setLevel() needs
    // it.
    uvc::UVCControlRange& range = values_.levels[group - Brightness].range;
    if (!(*link_.standard.*control(group).range)(range)) return std::nullopt;
    // A range without width would divide by zero below. Otherwise a value of 50 between 0 and 200
    // gives 0.25.
    if (range.max == range.min) return 0;
    return static_cast<double>(range.value - range.min) / (range.max - range.min);
}

// Reads exposure, white balance and levels again, but not the focus, and emits their signals
// whether or not a value changed.
void CameraPicture::RefreshImageParamsFromCamera() {
    // What can't be read stays as it was.
    link_.vendor->GetAutoExposure(values_.autoExposure);
    link_.vendor->GetExposureCompensation(values_.compensation);
    values_.isoIndex = getIsoFromCamera().value_or(values_.isoIndex);
    values_.shutterIndex = getShutterFromCamera().value_or(values_.shutterIndex);
    link_.standard->GetAutoWhiteBalance(values_.autoWhiteBalance);
    values_.whiteBalance = getWhiteBalanceFromCamera().value_or(values_.whiteBalance);
    for (const Group group : kLevels) {
        double& value = values_.levels[group - Brightness].value;
        value = getLevelFromCamera(group).value_or(value);
    }
    tellParameters();
    emit refreshed();
}

// The focus signals are left out; adopt() emits them itself.
void CameraPicture::tellParameters() {
    emit autoExposureChanged();
    emit isoChanged();
    emit shutterChanged();
    emit autoWhiteBalanceChanged();
    emit whiteBalanceChanged();
    for (const LevelControl& level : kLevelControls)
        emit(this->*level.changed)();
    emit compensationChanged();
}

bool CameraPicture::rereadExposureValues() {
    // Compensation belongs to automatic exposure, ISO and shutter to manual exposure, so only the
    // values of the present mode are read.
    if (values_.autoExposure) {
        if (!link_.vendor->GetExposureCompensation(values_.compensation)) return false;
        emit compensationChanged();
        return true;
    }
    const std::optional<int> iso = getIsoFromCamera();
    // Both are read before either is stored, so a failure leaves the old pair together.
    const std::optional<int> shutter = iso ? getShutterFromCamera() : std::nullopt;
    if (!shutter) return false;
    values_.isoIndex = *iso;
    values_.shutterIndex = *shutter;
    emit isoChanged();
    emit shutterChanged();
    return true;
}

// Changes that the program asks for

void CameraPicture::changed(Signal signal, Asker asker) {
    emit(this->*signal)();
    if (countsAsAdjustment(asker)) emit imageAdjusted();
    leavePreset(asker);
}

void CameraPicture::setAutoExposure(bool on, Asker asker) {
    if (on == values_.autoExposure) return;
    if (!on) {  // Manual exposure begins with what the camera was using.
        // Sent before the camera is switched to manual; a value that can't be read is skipped and
        // doesn't stop the switch.
        if (const auto iso = getIsoFromCamera()) setIso(*iso, asker);
        if (const auto shutter = getShutterFromCamera()) setShutter(*shutter, asker);
    }
    if (!link_.vendor->SetAutoExposure(on)) {
        LOG_E() << "failed to set auto exposure status";
        return;
    }
    LOG_I() << "set auto exposure: " << on;
    values_.autoExposure = on;
    emit toneCurveOutdated();
    // In automatic mode the compensation counts again and is fetched before listeners hear of the
    // switch.
    if (on) rereadExposureValues();
    changed(&CameraPicture::autoExposureChanged, asker);
}

void CameraPicture::setCompensation(float ev, Asker asker) {
    // A smaller move isn't sent, but leavePreset() is still called: from 0.3 to 0.35 nothing goes
    // out.
    if (!aStepApart(values_.compensation, ev)) return leavePreset(asker);
    if (!link_.vendor->SetExposureCompensation(ev)) {
        LOG_E() << "failed to set compensation";
        return;
    }
    LOG_V() << "set compensation: " << ev;
    values_.compensation = ev;
    changed(&CameraPicture::compensationChanged, asker);
}

QList<int> CameraPicture::isoList() const {
    return kIsoList;
}

void CameraPicture::setIso(int index, Asker asker) {
    if (index < 0 || index >= kIsoList.size()) {
        LOG_E() << "invalid iso";
        return leavePreset(asker);
    }
    if (!link_.vendor->SetIso(kIsoList[index])) {
        LOG_E() << "failed to set iso";
        return;
    }
    LOG_V() << "set iso to " << kIsoList[index];
    values_.isoIndex = index;
    changed(&CameraPicture::isoChanged, asker);
}

void CameraPicture::setShutter(int index, Asker asker) {
    if (index < 0 || index >= values_.shutterList.size()) {
        LOG_E() << "invalid shutter";
        return leavePreset(asker);
    }
    const int speed = static_cast<int>(values_.shutterList[index]);
    if (!link_.standard->SetShutterSpeed(speed)) {
        LOG_E() << "failed to set shutter speed";
        return;
    }
    LOG_V() << "set shutter to " << speed;
    values_.shutterIndex = index;
    changed(&CameraPicture::shutterChanged, asker);
}

void CameraPicture::setAutoWhiteBalance(bool on, Asker asker) {
    // Sent even when the mode is already the same, unlike automatic exposure and focus.
    if (!link_.standard->SetAutoWhiteBalance(on)) {
        LOG_E() << "failed to set white balance mode";
        return;
    }
    LOG_V() << "set auto white balance " << on;
    values_.autoWhiteBalance = on;
    if (!on) {  // The camera stays at the temperature that it had found.
        values_.whiteBalance = getWhiteBalanceFromCamera().value_or(values_.whiteBalance);
        emit whiteBalanceChanged();
    }
    changed(&CameraPicture::autoWhiteBalanceChanged, asker);
}

void CameraPicture::setWhiteBalance(int kelvin, Asker asker) {
    if (kelvin < values_.whiteBalanceRange.min || kelvin > values_.whiteBalanceRange.max) {
        LOG_E() << "invalid white balance value: " << kelvin;  // The slider must hear that nothing changed.
    } else if (link_.standard->SetWhiteBalance(kelvin)) {
        LOG_V() << "set white balance to " << kelvin;
        values_.whiteBalance = kelvin;
    } else {
        LOG_E() << "failed to set white balance: " << kelvin;
        return;
    }
    changed(&CameraPicture::whiteBalanceChanged, asker);
}

void CameraPicture::setLevel(Group group, double value, Asker asker) {
    Level& level = values_.levels[group - Brightness];
    if (value == level.value) return leavePreset(asker);
    // A camera that didn't tell its range at the start is asked again.
    const bool known = level.range.max > level.range.min || getLevelFromCamera(group);
    // Must follow the line above, which may have filled the range just now.
    const int wanted = valueIn(level.range, value);
    if (!known || !control(group).set(*link_.standard, wanted)) {
        LOG_E() << "failed to set " << control(group).name << ": " << value;
        return;
    }
    LOG_V() << "set " << control(group).name << " to " << value;
    // Keeps the value as asked, not as rounded: in a range from 0 to 10, 0.33 is sent as 3 but
    // stays 0.33 here.
    level.value = value;
    changed(control(group).changed, asker);
}

void CameraPicture::setAutoFocusCheckedImp(bool on, Asker asker) {
    if (on == values_.autoFocus) return;
    Standard& standard = *link_.standard;
    if (!standard.EnableAutoFocus(on)) {
        LOG_E() << "failed to set AF: " << on;
        return;
    }
    LOG_V() << "set AF: " << on;
    update(values_.autoFocus, on, &CameraPicture::autoFocusCheckStateChanged);
    // Starts from the known value, so switching automatic focus on leaves the manual one as it is;
    // switching it off takes the camera's present position.
    std::int32_t position = values_.manualFocus;
    if (!on && !standard.GetFocus(position)) LOG_E() << "failed to get manual focus from uvc";
    update(values_.manualFocus, position, &CameraPicture::manualFocusValueChanged);
    focusChanged(asker);
}

void CameraPicture::setManualFocusValueImp(int value, Asker asker) {
    if (value == values_.manualFocus) return;
    if (!link_.standard->SetFocus(value)) {
        LOG_E() << "failed to set Manual focus value: " << value;
        return;
    }
    LOG_V() << "set Manual Focus: " << value;
    update(values_.manualFocus, value, &CameraPicture::manualFocusValueChanged);
    focusChanged(asker);
}

// Stands in for changed() after update(), which is handed the signal itself.
void CameraPicture::focusChanged(Asker asker) {
    tellAdjusted(asker);
    leavePreset(asker);
}

// With HDR off, the camera's exposure mode and values are read anew. With HDR on, a camera without
// HdrWithExposure gets its compensation set to 0 in values_ only, with nothing sent.
void CameraPicture::hdrSwitched(bool on) {
    if (!on) {
        if (link_.vendor->GetAutoExposure(values_.autoExposure)) {
            emit autoExposureChanged();
        } else {
            LOG_I() << "failed to get exposure status";
        }
        rereadExposureValues();
    } else if (!link_.can(Capability::HdrWithExposure)) {
        values_.compensation = 0;
        emit compensationChanged();
    }
}

void CameraPicture::resetImageSettings(Asker asker) {
    LOG_V() << "RESET ImageSettings";
    setAutoWhiteBalance(true, Asker::Reset);
    setAutoExposure(true, Asker::Reset);
    // Follows setAutoExposure(), which rereads the compensation when it switches; the comparison
    // with 0 then uses the camera's own value.
    setCompensation(0, Asker::Reset);
    for (const Group group : kLevels)
        setLevel(group, 0.5, Asker::Reset);
    setAutoFocusCheckedImp(true, Asker::Reset);
    emit toneCurvePointsReset();
    if (asker != Asker::RemoteControl) emit imageReset();
    emit presetLeft();
}

// Changes that the camera reports

bool CameraPicture::reread(Group group) {
    // False means that a value couldn't be read; what was read before it has been taken over
    // already, as the white balance mode is when the temperature fails.
    switch (group) {
        case WhiteBalance: {
            bool automatic = false;
            if (!link_.standard->GetAutoWhiteBalance(automatic)) return false;
            takeOver(values_.autoWhiteBalance, automatic, &CameraPicture::autoWhiteBalanceChanged);
            const std::optional<int> kelvin = getWhiteBalanceFromCamera();
            if (kelvin) takeOver(values_.whiteBalance, *kelvin, &CameraPicture::whiteBalanceChanged);
            return kelvin.has_value();
        }
        case Brightness:
        case Contrast:
        case Saturation:
        case Sharpness: {
            const std::optional<double> level = getLevelFromCamera(group);
            if (level) takeOver(values_.levels[group - Brightness].value, *level, control(group).changed);
            return level.has_value();
        }
        case Compensation: {
            float ev = 0;
            if (!link_.vendor->GetExposureCompensation(ev)) return false;
            takeOver(values_.compensation, ev, &CameraPicture::compensationChanged);
            return true;
        }
        case Iso: {
            const std::optional<int> iso = getIsoFromCamera();
            if (iso) takeOver(values_.isoIndex, *iso, &CameraPicture::isoChanged);
            return iso.has_value();
        }
        case Exposure: {
            bool automatic = false;
            if (!link_.vendor->GetAutoExposure(automatic)) return false;
            takeOver(values_.autoExposure, automatic, &CameraPicture::autoExposureChanged);
            const float before = values_.compensation;
            if (!rereadExposureValues()) return false;
            // In manual mode each such report leaves the preset; in automatic mode only a
            // different compensation does, say 0 becoming 0.3.
            if (!automatic || values_.compensation != before) emit presetLeft();
            return true;
        }
        case Focus: {
            bool automatic = false;
            if (!link_.standard->GetAutoFocus(automatic)) return false;
            takeOver(values_.autoFocus, automatic, &CameraPicture::autoFocusCheckStateChanged);
            // The mode has to be taken over first, as the case below decides by values_.autoFocus
            // whether to ask for a position.
            return reread(ManualFocus);
        }
        case ManualFocus: {
            std::int32_t position = values_.manualFocus;
            // In automatic focus the camera isn't asked and the known position stays, which counts
            // as success.
            if (!values_.autoFocus && !link_.standard->GetFocus(position)) return false;
            takeOver(values_.manualFocus, position, &CameraPicture::manualFocusValueChanged);
            return true;
        }
    }
    return true;
}

}  // namespace Webcam

#include "moc_camera_picture.cpp"

#include "desktop/camera/device/camera_switches.h"

#include <algorithm>
#include <utility>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/log.h"

namespace Webcam {

using uvc::ExtendFunc;

namespace {

using Signal = void (CameraKorva::*)();

struct Function {
    const char* name = nullptr;  // None: the program doesn't follow this bit.
    Signal changed = nullptr;
};

constexpr std::array<Function, 16> kFunctions = [] {
    std::array<Function, 16> functions;
    const auto add = [&](ExtendFunc function, const char* name, Signal changed) {
        functions[static_cast<std::size_t>(function)] = {name, changed};
    };
    add(ExtendFunc::AiZoom, "ai zoom", &CameraKorva::aiZoomCheckedChanged);
    add(ExtendFunc::Hdr, "HDR", &CameraKorva::hdrCheckedStateChanged);
    add(ExtendFunc::Mirror, "mirror", &CameraKorva::mirrorCheckedChanged);
    add(ExtendFunc::AllGestures, "enable all gestures", &CameraKorva::enableAllGesturesChanged);
    add(ExtendFunc::VerticalMode, "vertical mode", &CameraKorva::verticalModeChanged);
    add(ExtendFunc::StartupParameters, "startup params", &CameraKorva::enableStartupParamsChanged);
    add(ExtendFunc::SingleTapTracking, "enable_single_tap_tracking",
        &CameraKorva::enableSingleTapTrackingChanged);
    add(ExtendFunc::AutoTracking, "enable_auto_tracking", &CameraKorva::enableAutoTrackingChanged);
    add(ExtendFunc::SmartAdjustment, "smart Adjustment", &CameraKorva::smartAdjustmentCheckStateChanged);
    add(ExtendFunc::ForcedVertical, "forced vertical", &CameraKorva::forcedVerticalChanged);
    add(ExtendFunc::UltimatePrivacy, "ExtremePrivacy", &CameraKorva::ultiPrivacyModeChanged);
    add(ExtendFunc::VerticalMirror, "vertical mirror", &CameraKorva::verticallyMirrorCheckedChanged);
    add(ExtendFunc::LowResolution, "low resolution mode", &CameraKorva::lowResolutionChanged);
    add(ExtendFunc::TrackForbiddenArea, "track forbidden area", nullptr);
    return functions;
}();

const Function& description(ExtendFunc function) {
    return kFunctions[static_cast<std::size_t>(function)];
}

/// In the order of HandGesture.
constexpr std::array<Signal, 5> kGestureChanged{
    &CameraKorva::useGestureOKChanged, &CameraKorva::useGesturePalmChanged, &CameraKorva::useGestureLChanged,
    &CameraKorva::useGestureVChanged, &CameraKorva::useGestureRockChanged};

/// The gestures that the master switch stands for.
constexpr HandGesture kMasterGestures[] = {HandGesture::L, HandGesture::V, HandGesture::Palm};

/// The camera calls "automatic" 0 or 3.
int antiFlashFromCamera(std::int32_t value) {
    return value == 3 ? 0 : value;
}

}  // namespace

CameraSwitches::CameraSwitches(CameraKorva& camera) : camera_(camera), after_privacy_(&camera) {
    after_privacy_.setSingleShot(true);
    after_privacy_.setInterval(1000);
}

bool CameraSwitches::Init() {
    const CameraLink& link = camera_.link();
    bool complete = true;

    std::map<int, bool> word;
    if (link.vendor->GetExtendFuncStatus(word)) {
        for (const auto& [bit, on] : word) {
            if (kFunctions[bit].name == nullptr) continue;
            functions_[bit] = on;
            LOG_I() << "init " << kFunctions[bit].name << ": " << on;
        }
    } else {
        LOG_E() << "failed to get extend func status";
        complete = false;
    }

    std::map<int, bool> gestures;
    if (!link.vendor->GetGestureStatus(gestures)) {
        LOG_E() << "failed to get gesture status";
        complete = false;
    }
    for (std::size_t i = 0; i < gestures_.size(); ++i)
        gestures_[i] = gestures[static_cast<int>(i)];

    if (on(ExtendFunc::AiZoom)) {
        if (!link.vendor->GetCompositionType(composition_type_)) composition_type_ = 1;
        if (link.isHost() && composition_type_ == 3) composition_type_ = 1;
    }
    if (!link.isFirstModel()) readHorizontalCorrection();
    std::int32_t frequency = 0;
    if (link.standard->GetPowerLineFrequency(frequency)) anti_flash_ = antiFlashFromCamera(frequency);
    link.vendor->GetTrackingSpeed(tracking_speed_);
    return complete;
}

void CameraSwitches::switchOffOrphanedGestures() {
    if (on(ExtendFunc::AllGestures)) return;
    LOG_I() << "disable all gestures";
    for (const HandGesture gesture : kMasterGestures)
        setGesture(gesture, false);
}

bool CameraSwitches::send(ExtendFunc function, bool on) {
    const char* name = description(function).name;
    if (!camera_.link().vendor->SetExtendFuncStatus(function, on)) {
        LOG_E() << "failed to set " << name << ": " << on;
        return false;
    }
    LOG_V() << "set " << name << ": " << on;
    return true;
}

bool CameraSwitches::store(ExtendFunc function, bool on) {
    return camera_.update(functions_[static_cast<std::size_t>(function)], on, description(function).changed);
}

void CameraSwitches::set(ExtendFunc function, bool on) {
    if (this->on(function) == on || !send(function, on)) return;
    store(function, on);
    if (function != ExtendFunc::StartupParameters) camera_.events().settingsAdjusted(false);
}

void CameraSwitches::setAiZoom(bool on, bool is_h5, bool apply_preset) {
    bool& stored = functions_[static_cast<std::size_t>(ExtendFunc::AiZoom)];
    if (stored == on || !send(ExtendFunc::AiZoom, on)) return;
    stored = on;
    if (on) {
        // The camera chose a composition of its own.
        if (!camera_.link().vendor->GetCompositionType(composition_type_)) composition_type_ = 1;
        if (camera_.isHostCamera() && !apply_preset && composition_type_ == 2) composition_type_ = 1;
        emit camera_.compositionTypeChanged();
    }
    emit camera_.aiZoomCheckedChanged();
    if (!apply_preset) emit camera_.presetSceneCancelSelected();
    if (!is_h5) camera_.events().settingsAdjusted(false);
}

void CameraSwitches::setHdr(bool on, bool is_h5, bool apply_preset) {
    if (this->on(ExtendFunc::Hdr) == on || !send(ExtendFunc::Hdr, on)) return;
    store(ExtendFunc::Hdr, on);
    if (!is_h5) camera_.events().settingsAdjusted(false);
    if (!apply_preset) emit camera_.presetSceneCancelSelected();
    camera_.picture().hdrSwitched(on);
}

void CameraSwitches::setAndTell(ExtendFunc function, bool on) {
    if (this->on(function) != on) return set(function, on);
    emit(camera_.*description(function).changed)();
    camera_.events().settingsAdjusted(false);
}

void CameraSwitches::setSmartAdjustment(bool on) {
    if (this->on(ExtendFunc::SmartAdjustment) == on) return;
    if (camera_.supportSmartAdjustment() && !send(ExtendFunc::SmartAdjustment, on)) return;
    store(ExtendFunc::SmartAdjustment, on);
    camera_.events().settingsAdjusted(false);
}

void CameraSwitches::setLowResolution(bool on) {
    if (this->on(ExtendFunc::LowResolution) != on) return set(ExtendFunc::LowResolution, on);
    camera_.events().settingsAdjusted(false);
}

void CameraSwitches::mirrorSwitched(bool on) {
    store(ExtendFunc::Mirror, on);
}

void CameraSwitches::setGesture(HandGesture gesture, bool on) {
    const auto index = static_cast<std::size_t>(gesture);
    if (gestures_[index] == on) return;
    if (!camera_.link().vendor->SetGestureEnabled(static_cast<int>(gesture), on)) {
        LOG_E() << "failed to set gesture";
        return;
    }
    LOG_V() << "set gesture to " << on;
    camera_.update(gestures_[index], on, kGestureChanged[index]);
    camera_.events().settingsAdjusted(false);
}

void CameraSwitches::setTrackingSpeed(int speed, bool is_h5) {
    if (tracking_speed_ == speed) return;
    if (!camera_.link().vendor->SetTrackingSpeed(speed)) {
        LOG_E() << "failed to set tracking speed: " << speed;
        return;
    }
    LOG_V() << "set tracking speed: " << speed;
    camera_.update(tracking_speed_, speed, &CameraKorva::trackingSpeedChanged);
    if (!is_h5) camera_.events().settingsAdjusted(false);
}

void CameraSwitches::setCompositionType(int type, bool apply_preset) {
    if (composition_type_ != type) {
        if (!camera_.link().vendor->SetCompositionType(type)) {
            LOG_E() << "failed to set composition type: " << type;
            return;
        }
        LOG_V() << "set composition style: " << type;
        camera_.update(composition_type_, type, &CameraKorva::compositionTypeChanged);
        camera_.events().settingsAdjusted(false);
    }
    if (!apply_preset) emit camera_.presetSceneCancelSelected();
}

void CameraSwitches::setAntiFlash(int type) {
    if (anti_flash_ == type) return;
    const int frequency = type == 0 ? 3 : type;
    if (!camera_.link().standard->SetPowerLineFrequency(frequency)) {
        LOG_E() << "failed to set power line frequency: " << frequency;
        return;
    }
    LOG_V() << "set power line frequency: " << frequency;
    camera_.update(anti_flash_, type, &CameraKorva::antiFlashChanged);
    camera_.events().settingsAdjusted(false);
}

void CameraSwitches::setHorizontalCorrection(bool on) {
    if (horizontal_correction_ == on) return;
    if (camera_.supportHorizontalCorrection()) {
        if (!camera_.link().vendor->SetHorizontalCorrection(on)) {
            LOG_E() << "failed to set horizontal correction: " << on;
            return;
        }
        LOG_V() << "set horizontal correction: " << on;
    }
    warn_of_horizontal_limit_ = on;
    camera_.update(horizontal_correction_, on, &CameraKorva::horizontalCorrectionCheckStateChanged);
    camera_.events().settingsAdjusted(false);
}

void CameraSwitches::horizontalCorrectionExceeded() {
    if (!horizontal_correction_ || !warn_of_horizontal_limit_) return;
    warn_of_horizontal_limit_ = false;
    emit camera_.showHorizontalCorrectionErrorToast();
}

void CameraSwitches::readHorizontalCorrection() {
    if (!camera_.link().vendor->GetHorizontalCorrection(horizontal_correction_)) {
        LOG_I() << "failed to init horizontal correction";
    }
    warn_of_horizontal_limit_ = horizontal_correction_;
}

void CameraSwitches::setPrivacy(bool on) {
    if (privacy_ == on) return;
    if (!camera_.link().vendor->SetPrivacyMode(on)) {
        LOG_E() << "failed to set Privacy: " << on;
        return;
    }
    camera_.monitor().outdateReports();
    next_privacy_is_old_ = true;
    if (!on) after_privacy_.start();
    LOG_I() << "setPrivacyModeChecked:" << on;
    camera_.update(privacy_, on, &CameraKorva::privacyModeChanged);
}

void CameraSwitches::privacyReported(bool on) {
    const bool old = std::exchange(next_privacy_is_old_, false);
    if (!old && !after_privacy_.isActive()) camera_.update(privacy_, on, &CameraKorva::privacyModeChanged);
}

bool CameraSwitches::takeOver(ExtendFunc function, const std::map<int, bool>& word) {
    const auto bit = word.find(static_cast<int>(function));
    return store(function, bit != word.end() && bit->second);
}

bool CameraSwitches::rereadGestures() {
    std::map<int, bool> gestures;
    if (!camera_.link().vendor->GetGestureStatus(gestures)) return false;
    for (std::size_t i = 0; i < gestures_.size(); ++i) {
        camera_.update(gestures_[i], gestures[static_cast<int>(i)], kGestureChanged[i]);
    }
    const bool any = std::ranges::any_of(kMasterGestures, [this](HandGesture used) { return gesture(used); });
    set(ExtendFunc::AllGestures, any);
    return true;
}

bool CameraSwitches::rereadTrackingSpeed() {
    std::int32_t speed = 0;
    if (!camera_.link().vendor->GetTrackingSpeed(speed)) return false;
    if (camera_.update(tracking_speed_, speed, &CameraKorva::trackingSpeedChanged)) {
        emit camera_.presetSceneCancelSelected();
    }
    return true;
}

bool CameraSwitches::rereadCompositionType() {
    std::int32_t type = 0;
    if (!camera_.link().vendor->GetCompositionType(type)) return false;
    if (camera_.update(composition_type_, type, &CameraKorva::compositionTypeChanged)) {
        emit camera_.presetSceneCancelSelected();
    }
    return true;
}

bool CameraSwitches::rereadAntiFlash() {
    std::int32_t frequency = 0;
    if (!camera_.link().standard->GetPowerLineFrequency(frequency)) return false;
    if (camera_.update(anti_flash_, antiFlashFromCamera(frequency), &CameraKorva::antiFlashChanged)) {
        emit camera_.presetSceneCancelSelected();
    }
    return true;
}

bool CameraSwitches::rereadHorizontalCorrection() {
    bool on = false;
    if (!camera_.link().vendor->GetHorizontalCorrection(on)) return false;
    warn_of_horizontal_limit_ = on;
    camera_.update(horizontal_correction_, on, &CameraKorva::horizontalCorrectionCheckStateChanged);
    return true;
}

}  // namespace Webcam

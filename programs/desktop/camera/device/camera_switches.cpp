/*
 * Keeps the program's copy of the camera's switches in values_ and signals its changes. Init and
 * the reread methods fill it from the camera, while a setter sends its command first and stores
 * the value once that is accepted. adopt and mirrorSwitched store without sending. Setters skip a
 * value that equals the copy, so the copy has to be filled by Init or adopt before they are used,
 * or needed commands are left out. Privacy is also followed through the regular reports, which are
 * ignored for a while after each switch.
 */
#include "desktop/camera/device/camera_switches.h"

#include <algorithm>
#include <utility>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/picture/camera_picture.h"
#include "desktop/common/log.h"

namespace Webcam {

using uvc::ExtendFunc;

namespace {

/// The bits of the camera's word that the program follows, with their names for the log.
const std::map<ExtendFunc, const char*> kFunctionNames{
    {ExtendFunc::AiZoom, "ai zoom"},
    {ExtendFunc::Hdr, "HDR"},
    {ExtendFunc::Mirror, "mirror"},
    {ExtendFunc::AllGestures, "enable all gestures"},
    {ExtendFunc::VerticalMode, "vertical mode"},
    {ExtendFunc::StartupParameters, "startup params"},
    {ExtendFunc::SingleTapTracking, "enable_single_tap_tracking"},
    {ExtendFunc::AutoTracking, "enable_auto_tracking"},
    {ExtendFunc::SmartAdjustment, "smart Adjustment"},
    {ExtendFunc::ForcedVertical, "forced vertical"},
    {ExtendFunc::UltimatePrivacy, "ExtremePrivacy"},
    {ExtendFunc::VerticalMirror, "vertical mirror"},
    {ExtendFunc::LowResolution, "low resolution mode"},
    {ExtendFunc::TrackForbiddenArea, "track forbidden area"},
};

/// The gestures that the master switch stands for.
constexpr HandGesture kMasterGestures[] = {HandGesture::L, HandGesture::V, HandGesture::Palm};

/// The camera calls "automatic" 0 or 3.
int antiFlashFromCamera(std::int32_t value) {
    return value == 3 ? 0 : value;
}

}  // namespace

void CameraSwitches::adopt(const Values& values) {
    // Only the functions named in kFunctionNames are copied; any other slot keeps its value.
    for (const auto& [function, name] : kFunctionNames)
        store(function, values.functions[static_cast<std::size_t>(function)]);
    for (const HandGesture gesture : kHandGestures)
        storeGesture(gesture, values.gestures[static_cast<std::size_t>(gesture)]);
    update(values_.trackingSpeed, values.trackingSpeed, &CameraSwitches::trackingSpeedChanged);
    update(values_.compositionType, values.compositionType, &CameraSwitches::compositionTypeChanged);
    update(values_.antiFlash, values.antiFlash, &CameraSwitches::antiFlashChanged);
    storeHorizontalCorrection(values.horizontalCorrection);
    // Checked here because storePrivacy also outdates reports and starts a wait, which an
    // unchanged value must not do.
    if (values_.privacy != values.privacy) storePrivacy(values.privacy);
}

// A failed read doesn't stop the rest. Only the word of switches and the gestures decide the
// result; the other values fall back or keep what they had. Composition, power line frequency and
// tracking speed are written without a signal.
bool CameraSwitches::Init() {
    bool complete = true;

    std::map<int, bool> word;
    if (link_.vendor->GetExtendFuncStatus(word)) {
        for (const auto& [function, name] : kFunctionNames) {
            takeFunction(function, word);
            LOG_I() << "init " << name << ": " << on(function);
        }
    } else {
        LOG_E() << "failed to get extend func status";
        complete = false;
    }

    std::map<int, bool> gestures;
    if (!link_.vendor->GetGestureStatus(gestures)) {
        LOG_E() << "failed to get gesture status";
        complete = false;
    }
    // A gesture that is missing from the map counts as off, because operator[] adds it as false.
    for (const HandGesture gesture : kHandGestures)
        storeGesture(gesture, gestures[static_cast<int>(gesture)]);

    // Also while AI zoom is off: a preset or a reset sends only what differs from what is known.
    if (!link_.vendor->GetCompositionType(values_.compositionType)) values_.compositionType = Head;
    if (link_.can(Capability::MovableWindow) && values_.compositionType == WholeBody)
        values_.compositionType = Head;
    if (link_.can(Capability::ExtendedSettings)) readHorizontalCorrection();
    std::int32_t frequency = 0;
    if (link_.standard->GetPowerLineFrequency(frequency)) values_.antiFlash = antiFlashFromCamera(frequency);
    link_.vendor->GetTrackingSpeed(values_.trackingSpeed);
    return complete;
}

void CameraSwitches::switchOffOrphanedGestures() {
    // Ok and Rock don't hang on the master switch and stay as they are.
    if (on(ExtendFunc::AllGestures)) return;
    LOG_I() << "disable all gestures";
    for (const HandGesture gesture : kMasterGestures)
        setGesture(gesture, false);
}

// Sends and logs only; storing is left to the caller. The function must be listed in
// kFunctionNames, or at() throws.
bool CameraSwitches::send(ExtendFunc function, bool on) {
    const char* name = kFunctionNames.at(function);
    if (!link_.vendor->SetExtendFuncStatus(function, on)) {
        LOG_E() << "failed to set " << name << ": " << on;
        return false;
    }
    LOG_V() << "set " << name << ": " << on;
    return true;
}

bool CameraSwitches::store(ExtendFunc function, bool on) {
    // Writes and compares in one step, so the new value is already in place when the signal goes
    // out.
    if (std::exchange(values_.functions[static_cast<std::size_t>(function)], on) == on) return false;
    emit functionChanged(function);
    return true;
}

void CameraSwitches::set(ExtendFunc function, bool on) {
    if (this->on(function) == on || !send(function, on)) return;
    store(function, on);
    if (function != ExtendFunc::StartupParameters) tellAdjusted();
}

void CameraSwitches::setAiZoom(bool on, Asker asker) {
    // Written through a reference instead of store, which would emit functionChanged at once. That
    // signal waits until the composition has been read again, so whoever hears it finds both
    // values up to date.
    bool& stored = values_.functions[static_cast<std::size_t>(ExtendFunc::AiZoom)];
    if (stored == on || !send(ExtendFunc::AiZoom, on)) return;
    stored = on;
    if (on) {
        // The camera chose a composition of its own.
        if (!link_.vendor->GetCompositionType(values_.compositionType)) values_.compositionType = Head;
        if (link_.can(Capability::MovableWindow) && asker != Asker::Preset &&
            values_.compositionType == HalfBody)
            values_.compositionType = Head;
        // Emitted even if the composition turned out the same as before.
        emit compositionTypeChanged();
    }
    emit functionChanged(ExtendFunc::AiZoom);
    leavePreset(asker);
    tellAdjusted(asker);
}

void CameraSwitches::setHdr(bool on, Asker asker) {
    if (this->on(ExtendFunc::Hdr) == on || !send(ExtendFunc::Hdr, on)) return;
    store(ExtendFunc::Hdr, on);
    tellAdjusted(asker);
    leavePreset(asker);
    // Told last, when on(Hdr) already gives the new state.
    picture_.hdrSwitched(on);
}

void CameraSwitches::setAndTell(ExtendFunc function, bool on) {
    // Switching vertical mode on twice sends one command, but the second call still emits
    // functionChanged.
    if (this->on(function) != on) return set(function, on);
    emit functionChanged(function);
    tellAdjusted();
}

void CameraSwitches::setSmartAdjustment(bool on) {
    if (this->on(ExtendFunc::SmartAdjustment) == on) return;
    // For a camera without this capability the switch is kept in the program alone, and no command
    // is sent.
    if (link_.can(Capability::SmartAdjustment) && !send(ExtendFunc::SmartAdjustment, on)) return;
    store(ExtendFunc::SmartAdjustment, on);
    tellAdjusted();
}

void CameraSwitches::setLowResolution(bool on) {
    // A repeated value sends nothing and emits no functionChanged, but still counts as an
    // adjustment.
    if (this->on(ExtendFunc::LowResolution) != on) return set(ExtendFunc::LowResolution, on);
    tellAdjusted();
}

void CameraSwitches::mirrorSwitched(bool on) {
    store(ExtendFunc::Mirror, on);
}

void CameraSwitches::storeGesture(HandGesture gesture, bool on) {
    // Shared by the setter, adopt, Init and rereadGestures, so each of them signals just the
    // gestures that differ.
    if (std::exchange(values_.gestures[static_cast<std::size_t>(gesture)], on) != on)
        emit gestureChanged(gesture);
}

void CameraSwitches::setGesture(HandGesture gesture, bool on) {
    if (this->gesture(gesture) == on) return;
    if (!link_.vendor->SetGestureEnabled(static_cast<int>(gesture), on)) {
        LOG_E() << "failed to set gesture";
        return;
    }
    LOG_V() << "set gesture to " << on;
    storeGesture(gesture, on);
    tellAdjusted();
}

void CameraSwitches::setTrackingSpeed(int speed, Asker asker) {
    if (values_.trackingSpeed == speed) return;
    if (!link_.vendor->SetTrackingSpeed(speed)) {
        LOG_E() << "failed to set tracking speed: " << speed;
        return;
    }
    LOG_V() << "set tracking speed: " << speed;
    update(values_.trackingSpeed, speed, &CameraSwitches::trackingSpeedChanged);
    tellAdjusted(asker);
}

void CameraSwitches::setCompositionType(int type, Asker asker) {
    if (values_.compositionType != type) {
        if (!link_.vendor->SetCompositionType(type)) {
            LOG_E() << "failed to set composition type: " << type;
            return;
        }
        LOG_V() << "set composition style: " << type;
        update(values_.compositionType, type, &CameraSwitches::compositionTypeChanged);
        tellAdjusted(asker);
    }
    // Reached also when the type was already set: choosing it again leaves the preset. A refused
    // command returns earlier and leaves the preset alone.
    leavePreset(asker);
}

void CameraSwitches::setAntiFlash(int type) {
    if (values_.antiFlash == type) return;
    // The reverse of antiFlashFromCamera: 0 goes out as 3, while 1 and 2 pass unchanged. Reading
    // the 3 back gives 0 again.
    const int frequency = type == 0 ? 3 : type;
    if (!link_.standard->SetPowerLineFrequency(frequency)) {
        LOG_E() << "failed to set power line frequency: " << frequency;
        return;
    }
    LOG_V() << "set power line frequency: " << frequency;
    update(values_.antiFlash, type, &CameraSwitches::antiFlashChanged);
    tellAdjusted();
}

void CameraSwitches::setHorizontalCorrection(bool on) {
    if (values_.horizontalCorrection == on) return;
    if (link_.can(Capability::HorizontalCorrection)) {
        if (!link_.vendor->SetHorizontalCorrection(on)) {
            LOG_E() << "failed to set horizontal correction: " << on;
            return;
        }
        LOG_V() << "set horizontal correction: " << on;
    }
    storeHorizontalCorrection(on);
    tellAdjusted();
}

void CameraSwitches::storeHorizontalCorrection(bool on) {
    // Set even if the value itself doesn't change, so every store of `true` allows one more
    // warning, also after a mere reread.
    warnOfHorizontalLimit_ = on;
    update(values_.horizontalCorrection, on, &CameraSwitches::horizontalCorrectionChanged);
}

void CameraSwitches::horizontalCorrectionExceeded() {
    if (!values_.horizontalCorrection || !warnOfHorizontalLimit_) return;
    // Disarmed before the signal: further reports stay quiet until storeHorizontalCorrection runs
    // again with `true`.
    warnOfHorizontalLimit_ = false;
    emit horizontalLimitReached();
}

void CameraSwitches::readHorizontalCorrection() {
    // A failed read leaves the stored value and the warning as they were.
    if (!rereadHorizontalCorrection()) LOG_I() << "failed to init horizontal correction";
}

void CameraSwitches::setPrivacy(bool on) {
    if (values_.privacy == on) return;
    if (!link_.vendor->SetPrivacyMode(on)) {
        LOG_E() << "failed to set Privacy: " << on;
        return;
    }
    LOG_I() << "setPrivacyModeChecked:" << on;
    storePrivacy(on);
}

void CameraSwitches::storePrivacy(bool on) {
    // Reports made before the switch must not undo it, so the monitor's are outdated and the next
    // privacy value is dropped. Leaving the mode adds a second of deafness. Switched off at 0 s, a
    // first report at 0.4 s falls to the flag, one at 0.9 s to the timer, and one at 1.2 s is
    // believed.
    monitor_.outdateReports();
    nextPrivacyIsOld_ = true;
    if (!on) privacyIgnored_.setRemainingTime(std::chrono::seconds(1));
    update(values_.privacy, on, &CameraSwitches::privacyChanged);
}

void CameraSwitches::privacyReported(bool on) {
    // The flag is used up by one report, even if the timer would have blocked that one too. A
    // timer that was never set has already expired, so it holds nothing back. The value goes
    // through update, not storePrivacy, or a report would start the wait anew.
    const bool old = std::exchange(nextPrivacyIsOld_, false);
    if (!old && privacyIgnored_.hasExpired()) update(values_.privacy, on, &CameraSwitches::privacyChanged);
}

bool CameraSwitches::takeFunction(ExtendFunc function, const std::map<int, bool>& word) {
    const auto bit = word.find(static_cast<int>(function));
    // A bit that the camera left out of its word counts as off.
    return store(function, bit != word.end() && bit->second);
}

bool CameraSwitches::rereadGestures() {
    std::map<int, bool> gestures;
    if (!link_.vendor->GetGestureStatus(gestures)) return false;
    for (const HandGesture gesture : kHandGestures)
        storeGesture(gesture, gestures[static_cast<int>(gesture)]);
    // Runs after the gestures are stored, because it reads them back. The master switch follows
    // them: if V was switched on elsewhere while the master was off, set sends the master switch
    // to the camera as on.
    const bool any = std::ranges::any_of(kMasterGestures, [this](HandGesture used) { return gesture(used); });
    set(ExtendFunc::AllGestures, any);
    return true;
}

bool CameraSwitches::rereadTrackingSpeed() {
    // Read into a local, so a failed read can't touch the stored speed.
    std::int32_t speed = 0;
    if (!link_.vendor->GetTrackingSpeed(speed)) return false;
    takeOver(values_.trackingSpeed, speed, &CameraSwitches::trackingSpeedChanged);
    return true;
}

bool CameraSwitches::rereadCompositionType() {
    std::int32_t type = 0;
    if (!link_.vendor->GetCompositionType(type)) return false;
    takeOver(values_.compositionType, type, &CameraSwitches::compositionTypeChanged);
    return true;
}

bool CameraSwitches::rereadAntiFlash() {
    std::int32_t frequency = 0;
    if (!link_.standard->GetPowerLineFrequency(frequency)) return false;
    // Translated first, so that the camera's 3 arrives as the program's 0.
    takeOver(values_.antiFlash, antiFlashFromCamera(frequency), &CameraSwitches::antiFlashChanged);
    return true;
}

bool CameraSwitches::rereadHorizontalCorrection() {
    bool on = false;
    if (!link_.vendor->GetHorizontalCorrection(on)) return false;
    storeHorizontalCorrection(on);
    return true;
}

}  // namespace Webcam

#include "moc_camera_switches.cpp"

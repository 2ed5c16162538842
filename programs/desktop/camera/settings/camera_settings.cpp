#include "desktop/camera/settings/camera_settings.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>
#include <utility>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/common/log.h"

namespace Webcam {
namespace {

constexpr CameraSetting kMasterGestures[] = {CameraSetting::LGesture, CameraSetting::VGesture,
                                             CameraSetting::PalmGesture};

/// Between a number as the program has it and the same from a camera.
constexpr double kRounding = 0.000001;

/// Of what has decimals, a change is at least a tenth; floats can't say that exactly.
bool same(const SettingRow& row, double one, double other) {
    return row.unit == SettingRow::Decimal ? std::lround(std::abs(one - other) * 100) < 10 : one == other;
}

bool isOutside(const SettingRow& row, const Reading& limits, double value) {
    return row.unit != SettingRow::Level && limits.least < limits.most &&
           (value < limits.least || value > limits.most);
}

}  // namespace

CameraSettings::CameraSettings(const CameraLink& link, CameraMonitor& monitor)
    : CameraPart(link), monitor_(monitor) {
    for (const SettingRow& row : settingRows())
        states_.push_back({row.factory.value_or(0), {0, row.limits.least, row.limits.most}});
}

bool CameraSettings::isThere(const SettingRow& row) const {
    return !row.needs || link_.can(*row.needs);
}

bool CameraSettings::isTold(const SettingRow& row) const {
    return row.access.read && isThere(row);
}

/// Automatic exposure and focus are switched to what they are: only that brings the camera's other values in
/// line.
bool CameraSettings::Init() {
    bool complete = true;
    CameraAnswers camera(link_);
    for (const SettingRow& row : settingRows()) {
        State& state = at(row.setting);
        if (!isTold(row)) {
            state.value = 0;
        } else if (const std::optional<Reading> reading = row.read(camera)) {
            state.camera = *reading;
            state.value = reading->value;
            LOG_I() << "init " << row.name << ": " << state.value;
        } else {
            LOG_E() << "failed to get " << row.name;
            complete &= !row.access.inAllCameras;
        }
    }
    const auto sendAgain = [this](CameraSetting setting) {
        const State& state = at(setting);
        rowOf(setting).access.send(link_, state.value, state.camera);
    };
    warnOfHorizontalLimit_ = on(CameraSetting::HorizontalCorrection);
    sendAgain(CameraSetting::AutoExposure);
    sendAgain(CameraSetting::AutoFocus);
    if (!on(CameraSetting::AutoFocus)) sendAgain(CameraSetting::ManualFocus);
    if (!on(CameraSetting::AllGestures)) switchOffMasterGestures();
    return complete;
}

void CameraSettings::switchOffMasterGestures() {
    LOG_I() << "disable all gestures";
    for (const CameraSetting gesture : kMasterGestures) {
        State& state = at(gesture);
        if (state.value != 0 && rowOf(gesture).access.send(link_, 0, state.camera)) state.value = 0;
    }
}

// Changes that the program asks for

void CameraSettings::set(CameraSetting setting, double value, Asker asker) {
    const SettingRow& row = rowOf(setting);
    const State& state = at(setting);
    if (row.unit == SettingRow::Level) value = std::clamp(value, 0.0, 1.0);
    if (isOutside(row, state.camera, value)) {
        LOG_E() << "invalid " << row.name << ": " << value;
        emit changed(setting);  // The slider must hear that nothing changed.
        return leavePreset(asker);
    }
    if (!row.has(SettingRow::SentAlways) && same(row, state.value, value)) return answerUnchanged(row, asker);
    send(row, value, asker);
}

void CameraSettings::answerUnchanged(const SettingRow& row, Asker asker) {
    if (row.has(SettingRow::ToldAlways)) emit changed(row.setting);
    if (row.has(SettingRow::AskingAdjusts)) emit taken(row.setting, asker);
    if (row.has(SettingRow::AskingLeavesPreset)) leavePreset(asker);
}

void CameraSettings::send(const SettingRow& row, double value, Asker asker) {
    if (!monitor_.running()) return;
    // Whoever ends privacy goes on only if the camera agrees.
    if (row.setting == CameraSetting::Privacy && !isStep(asker)) {
        if (!row.access.send(link_, value, {})) return emit refused(row.setting, asker);
        count(row, value, asker);
        return noteTaken(row, value, asker);
    }
    monitor_.follow(
        row.name,
        [&link = link_, send = row.access.send, value, known = at(row.setting).camera] {
            return send(link, value, known);
        },
        [this, &row, value, asker](bool done) {
            if (done) return noteTaken(row, value, asker);
            store(row.setting, at(row.setting).camera.value);
            emit refused(row.setting, asker);
        });
    count(row, value, asker);
}

void CameraSettings::count(const SettingRow& row, double value, Asker asker) {
    if (!store(row.setting, value)) emit changed(row.setting);
    if (row.has(SettingRow::UserLeavesPreset)) leavePreset(asker);
    if (row.setting == CameraSetting::Privacy) {
        monitor_.outdateReports();
        nextPrivacyIsOld_ = true;
        if (value == 0) privacyIgnored_.setRemainingTime(std::chrono::seconds(1));
    }
}

void CameraSettings::noteTaken(const SettingRow& row, double value, Asker asker) {
    LOG_V() << "set " << row.name << ": " << value;
    at(row.setting).camera.value = value;
    emit taken(row.setting, asker);
    if (row.setting == CameraSetting::AutoExposure) emit toneCurveOutdated();
    if (row.setting == CameraSetting::Hdr && value != 0 && !link_.can(Capability::HdrWithExposure))
        assume(CameraSetting::Compensation, 0);
    if (row.setting == CameraSetting::AiZoom) {
        if (value != 0) readComposition(asker);
    } else {
        readAgain(broughtBy(row.setting), asker);
    }
}

void CameraSettings::assume(CameraSetting setting, double value) {
    at(setting).camera.value = value;
    store(setting, value);
}

bool CameraSettings::store(CameraSetting setting, double value) {
    State& state = at(setting);
    ++state.changes;
    if (setting == CameraSetting::HorizontalCorrection) warnOfHorizontalLimit_ = value != 0;
    if (std::abs(std::exchange(state.value, value) - value) < kRounding) return false;
    emit changed(setting);
    return true;
}

void CameraSettings::reset(CameraSetting setting) {
    const SettingRow& row = rowOf(setting);
    const bool kept = row.has(SettingRow::KeptByFirstModel) && !link_.can(Capability::ExtendedSettings);
    if (!row.factory || kept || !isThere(row)) return;
    row.has(SettingRow::HiddenByHdr) ? send(row, *row.factory, Asker::Reset)
                                     : set(setting, *row.factory, Asker::Reset);
}

void CameraSettings::resetImageSettings(Asker asker) {
    LOG_V() << "RESET ImageSettings";
    for (const SettingRow& row : pictureRows())
        reset(row.setting);
    emit toneCurvePointsReset();
    if (asker != Asker::RemoteControl) emit imageReset();
    emit presetLeft();
}

// What the camera changes

void CameraSettings::readAgain(const std::vector<CameraSetting>& settings, Asker changedBy,
                               std::function<void(const QStringList& untold)> ended) {
    struct Question {
        CameraAnswers camera;
        std::vector<std::optional<Reading>> readings;
    };
    const auto question = std::make_shared<Question>(Question{CameraAnswers(link_), {}});
    std::vector<std::pair<CameraSetting, unsigned>> asked;
    Series series;
    for (const CameraSetting setting : settings) {
        const SettingRow& row = rowOf(setting);
        const bool automatic = setting == CameraSetting::ManualFocus && on(CameraSetting::AutoFocus);
        if (automatic || !isTold(row)) continue;
        series.steps.push_back({row.name, [question, &row, i = asked.size()] {
                                    std::optional<Reading>& reading = question->readings[i];
                                    reading = row.read(question->camera);
                                    if (!reading) question->camera.forget();
                                    return reading.has_value();
                                }});
        asked.emplace_back(setting, at(setting).changes);
    }
    if (asked.empty()) return;
    question->readings.resize(asked.size());
    series.ended = [this, question, asked, changedBy, ended = std::move(ended)](const QStringList& untold) {
        for (std::size_t i = 0; i < asked.size(); ++i) {
            const auto& [setting, changes] = asked[i];
            if (question->readings[i] && at(setting).changes == changes)
                takeOver(setting, *question->readings[i], changedBy);
        }
        ended(untold);
    };
    monitor_.perform(std::move(series));
}

void CameraSettings::takeOver(CameraSetting setting, const Reading& reading, Asker changedBy) {
    at(setting).camera = reading;
    const bool changes = store(setting, reading.value);
    if (changedBy != Asker::Camera) return;
    if (changes && rowOf(setting).has(SettingRow::CameraLeavesPreset)) emit changedByCamera();
    if (setting == CameraSetting::RockGesture) alignMasterGesture();  // The last one of them.
    readAgain(broughtBy(setting), Asker::Camera);
}

/// What the camera changes along with a setting.
std::vector<CameraSetting> CameraSettings::broughtBy(CameraSetting setting) const {
    using enum CameraSetting;
    switch (setting) {
        case AutoWhiteBalance:
            return {WhiteBalance};
        case AutoExposure:
            return on(AutoExposure) ? std::vector{Compensation} : std::vector{Iso, Shutter};
        case AutoFocus:
            return {ManualFocus};
        case Hdr:
            return on(Hdr) ? std::vector<CameraSetting>()
                           : std::vector{AutoExposure, Compensation, Iso, Shutter};
        case AiZoom:
            return {Composition};
        default:
            return {};
    }
}

void CameraSettings::readPictureAgain() {
    std::vector<CameraSetting> settings;
    for (const SettingRow& row : pictureRows())
        settings.push_back(row.setting);
    readAgain(settings, Asker::User, [this](const QStringList&) { emit pictureRefreshed(); });
}

/// The camera chooses one when AI zoom is switched on.
void CameraSettings::readComposition(Asker asker) {
    readAgain({CameraSetting::Composition}, asker, [this, asker](const QStringList& untold) {
        const bool ofGimbal = number(CameraSetting::Composition) == HalfBody && asker != Asker::Preset &&
                              link_.can(Capability::MovableWindow);
        if (ofGimbal || !untold.isEmpty()) assume(CameraSetting::Composition, Head);
    });
}

void CameraSettings::alignMasterGesture() {
    set(CameraSetting::AllGestures,
        std::ranges::any_of(kMasterGestures, [this](CameraSetting each) { return on(each); }), Asker::Camera);
}

void CameraSettings::privacyReported(bool on) {
    const bool old = std::exchange(nextPrivacyIsOld_, false);
    if (!old && privacyIgnored_.hasExpired()) assume(CameraSetting::Privacy, on);
}

void CameraSettings::horizontalCorrectionExceeded() {
    if (!on(CameraSetting::HorizontalCorrection) || !std::exchange(warnOfHorizontalLimit_, false)) return;
    emit horizontalLimitReached();
}

}  // namespace Webcam

#include "moc_camera_settings.cpp"

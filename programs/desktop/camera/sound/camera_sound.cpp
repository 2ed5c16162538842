/*
 * Follows the stream's format with the camera's audio mode and tells the camera whether the PC may
 * set its volume. On entering 4K portrait, GetResolutionText remembers the user's mode and has the
 * settings assume the one of that format; on leaving, it puts the remembered mode back.
 * modeBefore4kPortrait_ is filled only in between, and the constructor's listener uses it to hold
 * the assumed mode against late reports.
 */
#include "desktop/camera/sound/camera_sound.h"

#include <utility>

#include "desktop/camera/settings/camera_settings.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/computations.h"
#include "desktop/common/log.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {

namespace {

constexpr int kLiveBroadcast = 2;
constexpr int kMusic = 3;

}  // namespace

CameraSound::CameraSound(const CameraLink& link, CameraSettings& settings)
    : CameraPart(link), settings_(settings) {
    // The camera may still tell the mode that the user chose before.
    connect(&settings, &CameraSettings::changed, this, [this](CameraSetting setting) {
        if (modeBefore4kPortrait_ && setting == mode()) settings_.assume(mode(), modeOf4kPortrait());
    });
}

CameraSetting CameraSound::mode() const {
    return link_.can(Capability::SoundWall) ? CameraSetting::DirectionMode : CameraSetting::CaptureMode;
}

int CameraSound::modeOf4kPortrait() const {
    return mode() == CameraSetting::DirectionMode ? kMusic : kLiveBroadcast;
}

bool CameraSound::UpdateAudioVolumeSetting() {
    const bool allowed = AppSettings::instance()->enableHostAdjustMicrophoneVolume();
    const bool taken = link_.vendor->SetExtendFuncStatus(uvc::ExtendFunc::HostVolume, allowed);
    if (!taken) LOG_E() << "failed to set audio system volume: " << allowed;
    return taken;
}

QString CameraSound::GetResolutionText(const QString& format) {
    const bool directed = mode() == CameraSetting::DirectionMode;
    if (format == QLatin1String("2176x3840P30")) {
        const int before = settings_.number(mode());
        // Nothing to remember or restore when the mode already fits, so there is no tip either.
        // From mode 1 on a camera with DirectionMode, 1 is remembered and 3 assumed.
        if (before == modeOf4kPortrait()) return {};
        modeBefore4kPortrait_ = before;
        settings_.assume(mode(), modeOf4kPortrait());
        emit presetLeft();
        return Helper::Get4K30AudioModeTip(true, directed, before);
    }

    // Emptied before the old mode is assumed, or the listener in the constructor could answer that
    // change by assuming the portrait mode again.
    const std::optional<int> before = std::exchange(modeBefore4kPortrait_, std::nullopt);
    if (before) settings_.assume(mode(), *before);
    settings_.readAgain({mode()});
    if (!before) return {};
    emit presetLeft();
    return Helper::Get4K30AudioModeTip(false, directed, *before);
}

}  // namespace Webcam

#include "moc_camera_sound.cpp"

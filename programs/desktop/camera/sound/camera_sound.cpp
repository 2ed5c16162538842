#include "desktop/camera/sound/camera_sound.h"

#include "desktop/common/app_settings.h"
#include "desktop/common/computations.h"
#include "desktop/common/log.h"

namespace Webcam {

namespace {

constexpr int kLiveBroadcast = 2;
constexpr int kMusic = 3;

}  // namespace

void CameraSound::adopt(const Values& values) {
    update(values_.denoise, values.denoise, &CameraSound::audioDenoiseChanged);
    update(values_.captureMode, values.captureMode, &CameraSound::audioCaptureModeChanged);
    update(values_.directionMode, values.directionMode, &CameraSound::audioDirectionModeChanged);
}

void CameraSound::Init() {
    link_.vendor->GetAudioDenoise(values_.denoise);
    if (link_.can(Capability::AudioCaptureMode)) rereadCaptureMode();
    if (link_.can(Capability::SoundWall)) UpdateAudioDirectionMode();
    UpdateAudioVolumeSetting();
}

void CameraSound::setDenoise(bool on) {
    if (values_.denoise == on) return;
    if (!link_.vendor->SetAudioDenoise(on)) {
        LOG_E() << "failed to set audio denoise: " << on;
        return;
    }
    LOG_V() << "change audio denoise : " << on;
    update(values_.denoise, on, &CameraSound::audioDenoiseChanged);
}

void CameraSound::setCaptureMode(int mode, Asker asker) {
    if (values_.captureMode == mode) return;
    if (!link_.vendor->SetAudioCaptureMode(mode)) {
        LOG_E() << "failed to set audio capture mode: " << mode;
        return;
    }
    LOG_V() << "set audio capture mode: " << mode;
    update(values_.captureMode, mode, &CameraSound::audioCaptureModeChanged);
    if (asker == Asker::Preset) return;
    emit presetLeft();
    emit captureModeChosen(mode);
}

void CameraSound::rereadCaptureMode() {
    if (const auto mode = link_.vendor->GetAudioCaptureMode())
        update(values_.captureMode, *mode, &CameraSound::audioCaptureModeChanged);
}

void CameraSound::setDirectionMode(int mode, Asker asker) {
    if (values_.directionMode == mode) return;
    if (!link_.vendor->SetAudioDirectionMode(mode)) {
        LOG_E() << "failed to set audio direction mode: " << mode;
        return;
    }
    LOG_V() << "set audio direction mode: " << mode;
    update(values_.directionMode, mode, &CameraSound::audioDirectionModeChanged);
    if (asker == Asker::Preset) return;
    emit presetLeft();
    emit directionModeChosen(mode);
}

void CameraSound::UpdateAudioDirectionMode() {
    if (const auto mode = link_.vendor->GetAudioDirectionMode())
        update(values_.directionMode, *mode, &CameraSound::audioDirectionModeChanged);
}

void CameraSound::UpdateAudioVolumeSetting() {
    const bool allowed = AppSettings::instance()->enableHostAdjustMicrophoneVolume();
    if (!link_.vendor->SetExtendFuncStatus(uvc::ExtendFunc::HostVolume, allowed)) {
        LOG_E() << "failed to set audio system volume: " << allowed;
    }
}

QString CameraSound::GetResolutionText(const QString& format) {
    const bool directed = link_.can(Capability::SoundWall);
    int& mode = directed ? values_.directionMode : values_.captureMode;
    const auto changed =
        directed ? &CameraSound::audioDirectionModeChanged : &CameraSound::audioCaptureModeChanged;

    if (format == QLatin1String("2176x3840P30")) {
        const int before = mode;
        if (!update(mode, directed ? kMusic : kLiveBroadcast, changed)) return {};
        forcedBy4kPortrait_ = true;
        emit presetLeft();
        return Helper::Get4K30AudioModeTip(true, directed, before);
    }

    directed ? UpdateAudioDirectionMode() : rereadCaptureMode();
    if (!std::exchange(forcedBy4kPortrait_, false)) return {};
    emit presetLeft();
    return Helper::Get4K30AudioModeTip(false, directed, mode);
}

}  // namespace Webcam

#include "moc_camera_sound.cpp"

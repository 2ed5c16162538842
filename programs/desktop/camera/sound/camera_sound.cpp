#include "desktop/camera/sound/camera_sound.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/computations.h"
#include "desktop/common/log.h"

namespace Webcam {

namespace {

constexpr int kLiveBroadcast = 2;
constexpr int kMusic = 3;

}  // namespace

void CameraSound::Init() {
    uvc::UVCCameraExtendZeruzezera& camera = *camera_.link().vendor;
    camera.GetAudioDenoise(denoise_);
    if (camera_.supportAudioCaptureMode()) capture_mode_ = camera.GetAudioCaptureMode();
    if (camera_.supportSoundWall()) direction_mode_ = camera.GetAudioDirectionMode();
    UpdateAudioVolumeSetting();
}

void CameraSound::setDenoise(bool on) {
    if (denoise_ == on) return;
    if (!camera_.link().vendor->SetAudioDenoise(on)) {
        LOG_E() << "failed to set audio denoise: " << on;
        return;
    }
    LOG_V() << "change audio denoise : " << on;
    camera_.update(denoise_, on, &CameraKorva::audioDenoiseChanged);
}

void CameraSound::setCaptureMode(int mode, bool apply_preset) {
    if (capture_mode_ == mode) return;
    if (!camera_.link().vendor->SetAudioCaptureMode(mode)) {
        LOG_E() << "failed to set audio capture mode: " << mode;
        return;
    }
    LOG_V() << "set audio capture mode: " << mode;
    camera_.update(capture_mode_, mode, &CameraKorva::audioCaptureModeChanged);
    if (apply_preset) return;
    emit camera_.presetSceneCancelSelected();
    camera_.events().audioCaptureSwitched(mode);
}

void CameraSound::rereadCaptureMode() {
    camera_.update(capture_mode_, camera_.link().vendor->GetAudioCaptureMode(),
                   &CameraKorva::audioCaptureModeChanged);
}

void CameraSound::setDirectionMode(int mode, bool apply_preset) {
    if (direction_mode_ == mode) return;
    if (!camera_.link().vendor->SetAudioDirectionMode(mode)) {
        LOG_E() << "failed to set audio direction mode: " << mode;
        return;
    }
    LOG_V() << "set audio direction mode: " << mode;
    camera_.update(direction_mode_, mode, &CameraKorva::audioDirectionModeChanged);
    if (apply_preset) return;
    emit camera_.presetSceneCancelSelected();
    camera_.events().audioDirectionSwitched(mode);
}

void CameraSound::UpdateAudioDirectionMode() {
    camera_.update(direction_mode_, camera_.link().vendor->GetAudioDirectionMode(),
                   &CameraKorva::audioDirectionModeChanged);
}

void CameraSound::UpdateAudioVolumeSetting() {
    const bool allowed = AppSettings::instance()->enableHostAdjustMicrophoneVolume();
    if (!camera_.link().vendor->SetExtendFuncStatus(uvc::ExtendFunc::HostVolume, allowed)) {
        LOG_E() << "failed to set audio system volume: " << allowed;
    }
}

QString CameraSound::GetResolutionText(const QString& format) {
    const bool vzt3 = camera_.isVzt3();
    int& mode = vzt3 ? direction_mode_ : capture_mode_;
    const auto changed =
        vzt3 ? &CameraKorva::audioDirectionModeChanged : &CameraKorva::audioCaptureModeChanged;

    if (format == QLatin1String("2176x3840P30")) {
        const int before = mode;
        if (!camera_.update(mode, vzt3 ? kMusic : kLiveBroadcast, changed)) return {};
        forced_by_4k_portrait_ = true;
        emit camera_.presetSceneCancelSelected();
        return Helper::Get4K30AudioModeTip(true, vzt3, before);
    }

    vzt3 ? UpdateAudioDirectionMode() : rereadCaptureMode();
    if (!std::exchange(forced_by_4k_portrait_, false)) return {};
    emit camera_.presetSceneCancelSelected();
    return Helper::Get4K30AudioModeTip(false, vzt3, mode);
}

}  // namespace Webcam

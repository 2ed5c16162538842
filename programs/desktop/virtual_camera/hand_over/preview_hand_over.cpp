#include "desktop/virtual_camera/hand_over/preview_hand_over.h"

#include "desktop/common/app_settings.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"
#include "foundation/log.h"

namespace Webcam {

PreviewHandOver::PreviewHandOver(CameraPreviewer& previewer, VirtualCameraZeruzezera& effects)
    : previewer_(previewer), effects_(effects), alg_fps_monitor_([&previewer] {
          return previewer.isVirtual() && !previewer.resolutionSwitching() && previewer.previewing();
      }) {
    followService();
    followPreview();
    followInstallation();
    connect(&effects_, &VirtualCameraZeruzezera::virtualPreviewNeeded, this,
            [this] { previewer_.setVirtualImp(true, /*keepPresetSelection=*/true); });
    connect(&alg_fps_monitor_, &AlgFpsMonitor::lowFpsDetected, &previewer_, &CameraPreviewer::promptFPSToLow);
}

void PreviewHandOver::followService() {
    const VcamClient* const client = &effects_.client();
    connect(client, &VcamClient::requestOpenVirtualCamera, this,
            &PreviewHandOver::onRequestOpenVirtualCamera);
    connect(client, &VcamClient::notifyVirtualNoRunning, this, &PreviewHandOver::onNotifyVirtualNoRunning);
    connect(client, &VcamClient::notifyCall, this, [this](bool running) { inCall_ = running; });
    connect(client, &VcamClient::updateAlgFps, &alg_fps_monitor_, &AlgFpsMonitor::setFps);
    connect(client, &VcamClient::updateAlgFps, &previewer_, &CameraPreviewer::setAlgFps);
}

void PreviewHandOver::followPreview() {
    for (const auto changed : {&CameraPreviewer::isVirtualChanged, &CameraPreviewer::is4kChanged,
                               &CameraPreviewer::isVerticalResolutionChanged})
        connect(&previewer_, changed, this, &PreviewHandOver::tellEffects);
    connect(&previewer_, &CameraPreviewer::stateChanged, this,
            [this] { effects_.setEnableManualColorPicking(false); });
    connect(&previewer_, &CameraPreviewer::preventRepeateOpen, this,
            [this] { auto_virtual_blocked_ = true; });
}

void PreviewHandOver::followInstallation() {
    const VirtualCamInstallZeruzezera* const installation = &effects_.virtualCamInstallZeruzezera();
    connect(installation, &VirtualCamInstallZeruzezera::requestDirectPreview, this, [this] {
        previewer_.setVirtual(false);
        auto_virtual_blocked_ = true;
    });
    connect(installation, &VirtualCamInstallZeruzezera::virtualCameraUnInstallStatus, &previewer_,
            &CameraPreviewer::startPreview);
}

void PreviewHandOver::setCamera(CameraKorva* camera) {
    if (camera_) camera_->disconnect(this);
    camera_ = camera;
    // A running service follows to the new camera, and may be there before the preview.
    switchedWithService_ = virtual_camera_opened_ || switchedWithService_;
    previewer_.setServiceMayHoldCamera(switchedWithService_ && camera_ &&
                                       camera_->can(Capability::VirtualCamera));
    if (camera_)
        connect(camera_, &CameraKorva::videoAuxdataChanged, this, &PreviewHandOver::onVideoModeChanged);
}

void PreviewHandOver::tellEffects() {
    effects_.setPreview({.isVirtual = previewer_.isVirtual(),
                         .is4k = previewer_.is4k(),
                         .vertical = previewer_.isVerticalResolution()});
}

void PreviewHandOver::onRequestOpenVirtualCamera(const QString& cameraName, bool device_occupied,
                                                 bool device_opened) {
    virtual_camera_opened_ = device_opened;
    if (!camera_) return;
    if (AppSettings::instance()->userUnInstallVcam()) return previewer_.setVirtual(false);
    // A service that had only the preview to serve is about to end; the next status tells.
    if (std::exchange(switchedWithService_, false) && previewer_.state() == PreviewState::PreviewNull) return;
    if (cameraName != camera_->devicePath()) return;  // It is still on its way, or can't open this model.
    if (device_occupied) previewer_.setServiceMayHoldCamera(false);
    previewer_.isVirtual() ? previewer_.setVirtualStreamOccupied(device_occupied) : joinVirtualStream();
    previewer_.setServiceMayHoldCamera(false);
}

void PreviewHandOver::joinVirtualStream() {
    const PreviewState state = previewer_.state();
    const bool othersHaveCamera = state == PreviewState::PreviewOccupied && !virtual_camera_opened_;
    if (state == PreviewState::PreviewClosed || state == PreviewState::PreviewClosing || othersHaveCamera)
        return;
    if (std::exchange(ignoreNextRequest_, false) || auto_virtual_blocked_) return;
    LOG_I() << "[test virtual] virtual camera is " << previewer_.isVirtual();
    previewer_.setVirtualStatus(true);
    previewer_.setVirtual(true);
}

void PreviewHandOver::onNotifyVirtualNoRunning() {
    previewer_.setVirtualStatus(false);
    previewer_.setServiceMayHoldCamera(false);
    switchedWithService_ = false;
    inCall_ = false;
    virtual_camera_opened_ = false;
    auto_virtual_blocked_ = false;
    ignoreNextRequest_ = false;
}

/// The camera still has its old mode when it tells the new one.
void PreviewHandOver::onVideoModeChanged(VideoMode mode) {
    if (mode == camera_->modes().mode()) return;
    switch (mode) {
        case VideoMode::WhiteBoard:
        case VideoMode::SmartWhiteBoardQuery:
            return effects_.onPauseApplyEffect();
        case VideoMode::DeskView:
            if (previewer_.isVirtual()) effects_.onPauseApplyEffect();
            return;
        case VideoMode::SmartWhiteBoard:
            if (camera_->smartWhiteMode()) return;  // Its set-up has ended; the board stays.
            [[fallthrough]];
        default:
            if (camera_->specSceneMode()) effects_.onResumeApplyEffect();
    }
}

}  // namespace Webcam

#include "moc_preview_hand_over.cpp"

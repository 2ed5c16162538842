#include "desktop/virtual_camera/hand_over/preview_hand_over.h"

#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

namespace Webcam {

PreviewHandOver::PreviewHandOver(CameraPreviewer& previewer, VirtualCameraZeruzezera& effects)
    : previewer_(previewer), effects_(effects), alg_fps_monitor_([&previewer] {
          return previewer.isVirtual() && !previewer.resolutionSwitching() && previewer.previewing();
      }) {
    followService();
    followPreview();
    connect(&previewer_, &CameraPreviewer::virtualRecordingBegins, &effects_.client(),
            &VcamClient::awaitEffects);
    connect(&effects_.client(), &VcamClient::effectsShown, &previewer_, &CameraPreviewer::takePictures);
    connect(&effects_, &VirtualCameraZeruzezera::virtualPreviewNeeded, this,
            [this] { previewer_.setVirtualImp(true, /*keepPresetSelection=*/true); });
    connect(&alg_fps_monitor_, &AlgFpsMonitor::lowFpsDetected, &previewer_, &CameraPreviewer::promptFPSToLow);
    const VirtualCamInstallZeruzezera* const installation = &effects_.virtualCamInstallZeruzezera();
    connect(installation, &VirtualCamInstallZeruzezera::requestDirectPreview, this,
            [this] { previewer_.setVirtual(false); });
    const auto tellInstalled = [this] { previewer_.setVirtualCameraInstalled(effects_.hasVirtualCamera()); };
    connect(installation, &VirtualCamInstallZeruzezera::hasVirtualCameraChanged, this, tellInstalled);
    tellInstalled();
}

void PreviewHandOver::followService() {
    const VcamClient* const client = &effects_.client();
    // Each status brings all of these, the last of them last.
    connect(client, &VcamClient::notifyCall, this, [this](bool running) { service_.inCall = running; });
    connect(client, &VcamClient::cameraResolutionChanged, this, [this](int width, int height, float rate) {
        service_.picture = makeViewData(width, height, qRound(rate));
    });
    connect(client, &VcamClient::requestOpenVirtualCamera, this,
            [this](const QString& camera, bool occupied, bool opened) {
                // Until the service has followed to another camera, the rest is about the one before.
                const bool here = camera_ && camera == camera_->devicePath();
                service_.running = true;
                service_.opened = here && opened;
                service_.occupied = here && occupied;
                previewer_.setService(service_);
            });
    connect(client, &VcamClient::notifyVirtualNoRunning, this, [this] {
        service_ = {};
        previewer_.setService(service_);
    });
    connect(client, &VcamClient::updateAlgFps, &alg_fps_monitor_, &AlgFpsMonitor::setFps);
    connect(client, &VcamClient::updateAlgFps, &previewer_, &CameraPreviewer::setAlgFps);
}

void PreviewHandOver::followPreview() {
    for (const auto changed : {&CameraPreviewer::isVirtualChanged, &CameraPreviewer::is4kChanged,
                               &CameraPreviewer::isVerticalResolutionChanged})
        connect(&previewer_, changed, this, &PreviewHandOver::tellEffects);
    connect(&previewer_, &CameraPreviewer::stateChanged, this,
            [this] { effects_.setEnableManualColorPicking(false); });
}

void PreviewHandOver::tellEffects() {
    effects_.setPreview({.isVirtual = previewer_.isVirtual(),
                         .is4k = previewer_.is4k(),
                         .vertical = previewer_.isVerticalResolution()});
}

}  // namespace Webcam

#include "moc_preview_hand_over.cpp"

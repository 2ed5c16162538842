/*
 * Connects the camera preview with the virtual camera's client, installation and effects; after
 * the constructor everything runs by signals. followService() lets the preview query and follow
 * the service, while followPreview() passes the preview's format on to the effects. A recording
 * that needs the effects asks the client to wait for them, and the client's answer lets it take
 * pictures.
 */
#include "desktop/virtual_camera/hand_over/preview_hand_over.h"

#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

namespace Webcam {

PreviewHandOver::PreviewHandOver(CameraPreviewer& previewer, VirtualCameraZeruzezera& effects)
    : previewer_(previewer), effects_(effects), alg_fps_monitor_([&previewer] {
          // While this is false, the rate says nothing about how smooth the effects look to the
          // user, so the monitor sets its count back to zero.
          return previewer.isVirtual() && !previewer.resolutionSwitching() && previewer.previewing();
      }) {
    followService();
    followPreview();
    connect(&previewer_.recording(), &VideoRecording::effectsAwaited, &effects_.client(),
            &VcamClient::awaitEffects);
    // The client emits this from a thread of its own, so the call is queued to the recording's
    // thread. It carries the number that the recording gave with its question.
    connect(&effects_.client(), &VcamClient::effectsShown, &previewer_.recording(),
            &VideoRecording::takePictures);
    connect(&effects_, &VirtualCameraZeruzezera::virtualPreviewNeeded, this,
            [this] { previewer_.setVirtualImp(true, /*keepPresetSelection=*/true); });
    connect(&alg_fps_monitor_, &AlgFpsMonitor::lowFpsDetected, &previewer_, &CameraPreviewer::promptFPSToLow);
}

void PreviewHandOver::followService() {
    VcamClient& client = effects_.client();
    VirtualCamInstallZeruzezera& installation = effects_.virtualCamInstallZeruzezera();
    // The three lookups hold references, so the client and the installation must live as long as
    // the preview may ask.
    previewer_.setVirtualCamera({.service = [&client] { return client.status(); },
                                 .installed = [&installation] { return installation.hasVirtualCamera(); },
                                 .stillInstalled = [&installation] { return installation.lookForDevice(); }});
    connect(&client, &VcamClient::requestOpenVirtualCamera, &previewer_, &CameraPreviewer::followService);
    connect(&client, &VcamClient::notifyVirtualNoRunning, &previewer_, &CameraPreviewer::followService);
    connect(&client, &VcamClient::updateAlgFps, &alg_fps_monitor_, &AlgFpsMonitor::setFps);
    connect(&client, &VcamClient::updateAlgFps, &previewer_, &CameraPreviewer::setAlgFps);
    connect(&installation, &VirtualCamInstallZeruzezera::hasVirtualCameraChanged, &previewer_,
            &CameraPreviewer::follow);
    connect(&installation, &VirtualCamInstallZeruzezera::requestDirectPreview, &previewer_,
            [this] { previewer_.setVirtual(false); });
}

void PreviewHandOver::followPreview() {
    // tellEffects() reads all three values afresh, so it doesn't matter which signal comes first.
    // The list has a single element type: a signal with other parameters needs its own connection.
    for (const auto changed : {&CameraPreviewer::isVirtualChanged, &CameraPreviewer::virtualPictureChanged,
                               &CameraPreviewer::is4kChanged, &CameraPreviewer::isVerticalResolutionChanged})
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

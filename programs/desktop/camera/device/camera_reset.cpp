#include "desktop/camera/camera_korva.h"
#include "desktop/common/log.h"

// Newer cameras go back to their factory settings by themselves. For the others each setting is put back
// here; those that are at their default cost nothing.

namespace Webcam {

namespace {

void resetCommonSettings(CameraKorva& camera) {
    camera.setAiZoomChecked(false);
    camera.setTrackingSpeed(1);
    camera.setAntiFlash(0);
    camera.setAudioDenoise(true);
    camera.setCompositionType(1);
    camera.setHdrChecked(false);
    camera.setMirrorChecked(false);
    camera.setForcedVertical(false);
    camera.setSmartAdjustmentChecked(false);
}

void resetFirstModel(CameraKorva& camera) {
    LOG_V() << "RESET Ostrel1 CameraSettings";
    camera.resetImageSettings();
    camera.setEnableAllGestures(true);
    for (const auto gesture : {HandGesture::Palm, HandGesture::L, HandGesture::V, HandGesture::Ok}) {
        camera.switches().setGesture(gesture, true);
    }
    resetCommonSettings(camera);
    camera.setRoll(0);
    camera.setVerticalModeEnabled(false);
}

void resetOlderVzt2(CameraKorva& camera) {
    uvc::UVCCameraExtendZeruzezera& vendor = *camera.link().vendor;
    vendor.SetLowerResolutionMode(1);
    camera.setAudioCaptureMode(1);
    camera.setAutoFocusChecked(true);
    camera.setHdrChecked(false);
    camera.resetImageSettings();
    emit camera.virtualCameraResetRequested();
    vendor.SetVideoMode(static_cast<int>(VideoMode::Normal), {});

    camera.setAutoTrackingEnabled(false);
    camera.setHorizontalCorrectionChecked(false);
    camera.setSingleTapTrackingEnabled(true);
    camera.looks().setFilterMode(0, true);
    camera.looks().ClearTemplate();
    camera.setUltiPrivacyModeChecked(false);
    camera.setEnableAllGestures(true);
    for (const auto gesture :
         {HandGesture::Palm, HandGesture::L, HandGesture::V, HandGesture::Ok, HandGesture::Rock}) {
        camera.switches().setGesture(gesture, true);
    }
    camera.setPrivacyModeChecked(false);
    resetCommonSettings(camera);
    camera.setVerticallyMirrorChecked(false);

    camera.resetPTZ();
    camera.setZoom(1);
    camera.setRoll(0);
    camera.setPitch(45, "reset");
    if (camera.isHostCamera()) {
        camera.setVideoModeToCamera(VideoMode::Normal);
    } else {
        camera.setDefaultTrackMode(0);
        camera.setVideoModeToCamera(VideoMode::AutoTracking);
    }
    camera.setVerticalModeEnabled(false);
    camera.setLowResolution(false);
    vendor.SetLowerResolutionMode(0);
}

}  // namespace

void CameraKorva::resetCameraSettings() {
    LOG_V() << "RESET CameraSettings";
    const auto resetting = beginReset();
    if (isOstrel()) {
        resetFirstModel(*this);
    } else {
        emit toneCurveResetRequested(link_.serial);
        if (isVzt3() || link_.newerThan("v2.5.6.8_build6")) {
            emit virtualCameraResetRequested();
            if (!link_.vendor->ResetCameraParams()) LOG_E() << "failed to reset the camera";
        } else {
            resetOlderVzt2(*this);
        }
    }
    presets_.clear();
}

}  // namespace Webcam

/*
 * Ties the virtual camera's effects to the camera list, the preview and the service client. The
 * constructor makes the connections through which a change of camera, a reset or a call reaches
 * the effects and the colour picker. Beyond that, the code ends manual colour picking on a click
 * outside the picture or on Escape, and counts service statuses to notice that the green screen
 * isn't found.
 */
#include "desktop/virtual_camera/virtual_camera_feature.h"

#include <QQuickItem>
#include <QQuickWindow>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/preview/camera_previewer.h"

namespace Webcam {
namespace {

// Expects a key press or a mouse event, since whatever isn't a key press is cast to QMouseEvent. A
// window without the picture counts as a click outside it.
bool endsPicking(const QObject& window, const QEvent& event) {
    if (event.type() == QEvent::KeyPress) return static_cast<const QKeyEvent&>(event).key() == Qt::Key_Escape;
    const auto* const picture = window.findChild<QQuickItem*>("defCamera");
    return !picture ||
           !picture->contains(picture->mapFromScene(static_cast<const QMouseEvent&>(event).position()));
}

}  // namespace

VirtualCameraFeature::VirtualCameraFeature(VirtualCameraZeruzezera& effects, CameraZeruzezera& cameras,
                                           CameraPreviewer& previewer)
    : effects_(effects),
      handOver_(previewer, effects),
      plainPicture_(effects, previewer),
      colorPicker_(effects, previewer, plainPicture_) {
    connect(&cameras, &CameraZeruzezera::cameraChanged, this, [this, &cameras] {
        // The effects move to the new camera first; pickers that belong to the old one are then
        // destroyed before the colour picker is given the new one.
        effects_.setCamera(cameras.activeCamera());
        colorPicker_.destroyAll();
        colorPicker_.setCamera(cameras.activeCamera());
    });
    connect(&cameras, &CameraZeruzezera::cameraUsed, &effects, &VirtualCameraZeruzezera::confirmCamera);
    // The list asks through this function whenever it needs the kept cameras, so it sees the
    // latest status and not a copy from start-up. callChanged tells it when to look again.
    cameras.setCall([&client = effects.client()] { return client.status().keptCameras; });
    connect(&effects.client(), &VcamClient::callChanged, &cameras, &CameraZeruzezera::followCall);
    // Any camera can be reset, not only the active one.
    connect(&cameras, &CameraZeruzezera::cameraFound, this, [this](CameraKorva& camera) {
        connect(&camera.reset(), &CameraReset::virtualCameraResetRequested, this,
                [this, &camera] { effects_.resetRecordOf(camera); });
    });
    connect(&cameras, &CameraZeruzezera::resetStarted, this, [this] {
        effects_.resetVirtualCameraParams();
        colorPicker_.destroyAll();
    });
    connect(&previewer, &CameraPreviewer::isVirtualChanged, this, [this, &previewer] {
        // Colour pickers don't outlast the virtual picture; switching to it creates none.
        if (!previewer.isVirtual()) colorPicker_.destroyAll();
    });
    connect(&effects, &VirtualCameraZeruzezera::keyColorNeeded, &colorPicker_, &ColorPicker::autoPickColor);
    connect(&effects.client(), &VcamClient::notifyPersonCutOut, this,
            &VirtualCameraFeature::followGreenScreen);
    connect(&effects, &VirtualCameraZeruzezera::showToast, &cameras, &CameraZeruzezera::showToast);
    connect(&effects.backgroundBlurViewModel(), &BackgroundBlurViewModel::showMainWindow, &cameras,
            &CameraZeruzezera::onShowMainWindow);
}

void VirtualCameraFeature::onAppMousePressEvent(QObject* window, QEvent* event) {
    // Outside manual picking, events pass without any effect here.
    if (!effects_.enableManualColorPicking() || !endsPicking(*window, *event)) return;
    // While a colour is picked, the settings of the green screen stay open. This key must not close them too.
    const auto when = event->type() == QEvent::KeyPress ? Qt::QueuedConnection : Qt::DirectConnection;
    // A click ends the picking before this function returns. Escape ends it from the event loop,
    // so whoever handles the same key press next still finds the picking active.
    QMetaObject::invokeMethod(
        &effects_, [this] { effects_.setEnableManualColorPicking(false); }, when);
}

/// The service cuts the person out where there is no screen of the key's colour. Its status may be two
/// seconds behind the user's choice.
void VirtualCameraFeature::followGreenScreen(bool personCutOut) {
    // Statuses come once a second, so three in a row reach past the delay.
    constexpr int kCertain = 3;
    const bool missing = personCutOut && effects_.isBackReplace() && effects_.chromaKeyEnabled();
    // One status that doesn't fit starts the count anew: missing, missing, found, missing gives 1,
    // 2, 0, 1 and no signal.
    statusesWithoutScreen_ = missing ? statusesWithoutScreen_ + 1 : 0;
    // Compared for equality so that one unbroken run tells it once: the count goes on to 4 and 5
    // in silence.
    if (statusesWithoutScreen_ == kCertain) emit colorPicker_.keyColorNotFound();
}

}  // namespace Webcam

#include "desktop/virtual_camera/virtual_camera_feature.h"

#include <QQuickItem>
#include <QQuickWindow>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"

namespace Webcam {
namespace {

bool endsPicking(const QObject& window, const QEvent& event) {
    if (event.type() == QEvent::KeyPress) return static_cast<const QKeyEvent&>(event).key() == Qt::Key_Escape;
    const auto* const picture = window.findChild<QQuickItem*>("defCamera");
    return !picture ||
           !picture->contains(picture->mapFromScene(static_cast<const QMouseEvent&>(event).position()));
}

}  // namespace

VirtualCameraFeature::VirtualCameraFeature(VirtualCameraZeruzezera& effects, CameraZeruzezera& cameras,
                                           CameraPreviewer& previewer)
    : effects_(effects), handOver_(previewer, effects) {
    connect(&cameras, &CameraZeruzezera::cameraChanged, this, [this, &cameras] {
        effects_.setCamera(cameras.activeCamera());
        handOver_.setCamera(cameras.camera());
    });
    connect(&cameras, &CameraZeruzezera::cameraListChanged, this,
            [this, &cameras] { followResets(cameras); });
    connect(&cameras, &CameraZeruzezera::resetStarted, this, [this] {
        effects_.resetVirtualCameraParams();
        handOver_.ignoreNextRequest();
    });
    connect(&effects, &VirtualCameraZeruzezera::showToast, &cameras, &CameraZeruzezera::showToast);
    connect(&effects.backgroundBlurViewModel(), &BackgroundBlurViewModel::showMainWindow, &cameras,
            &CameraZeruzezera::onShowMainWindow);
}

void VirtualCameraFeature::onAppMousePressEvent(QObject* window, QEvent* event) {
    if (!effects_.enableManualColorPicking() || !endsPicking(*window, *event)) return;
    if (event->type() == QEvent::KeyPress) effects_.setKeyColor(effects_.keyColor());
    effects_.setEnableManualColorPicking(false);
}

/// Any camera can be reset, not only the active one.
void VirtualCameraFeature::followResets(const CameraZeruzezera& cameras) {
    for (const CameraKorva* const camera : cameras.cameraList()) {
        camera->disconnect(this);
        connect(camera, &CameraKorva::virtualCameraResetRequested, this,
                [this, camera] { effects_.resetRecordOf(*camera); });
    }
}

}  // namespace Webcam

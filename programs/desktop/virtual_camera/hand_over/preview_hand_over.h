#pragma once

#include <QObject>
#include <QPointer>

#include "desktop/preview/preview_facts.h"
#include "desktop/virtual_camera/hand_over/alg_fps_monitor.h"

namespace Webcam {

class CameraKorva;
class CameraPreviewer;
class VirtualCameraZeruzezera;

/// Keeps the preview and the virtual camera in step: the preview hears of the service and of the
/// installation, the effects hear of the preview's format.
class PreviewHandOver : public QObject {
    Q_OBJECT

public:
    PreviewHandOver(CameraPreviewer& previewer, VirtualCameraZeruzezera& effects);

    /// The active camera is another one, or null.
    void setCamera(CameraKorva* camera) { camera_ = camera; }

private:
    void followService();
    void followPreview();
    void tellEffects();

    CameraPreviewer& previewer_;
    VirtualCameraZeruzezera& effects_;
    QPointer<CameraKorva> camera_;
    AlgFpsMonitor alg_fps_monitor_;
    ServiceFacts service_;
};

}  // namespace Webcam

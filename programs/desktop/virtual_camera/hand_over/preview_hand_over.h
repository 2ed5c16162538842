#pragma once

#include <QObject>

#include "desktop/virtual_camera/hand_over/alg_fps_monitor.h"

namespace Webcam {

class CameraPreviewer;
class VirtualCameraZeruzezera;

/// Keeps the preview and the virtual camera in step: the preview asks the service's client and the
/// installation, the effects hear of the preview's format.
class PreviewHandOver : public QObject {
    Q_OBJECT

public:
    PreviewHandOver(CameraPreviewer& previewer, VirtualCameraZeruzezera& effects);

private:
    void followService();
    void followPreview();
    void tellEffects();

    CameraPreviewer& previewer_;
    VirtualCameraZeruzezera& effects_;
    AlgFpsMonitor alg_fps_monitor_;
};

}  // namespace Webcam

#pragma once

#include <QTimer>

#include "desktop/areas/forbidden/track_forbidden_area_surface.h"
#include "desktop/areas/tracking/track_area_surface.h"

namespace Webcam {

class CameraZeruzezera;

/// The editors of the tracking area and of the forbidden areas, joined to all that feeds or ends them: the
/// preview, the active camera and its reset.
class AreasFeature : public QObject {
public:
    AreasFeature(CameraZeruzezera& cameras, CameraPreviewer& previewer);

    [[nodiscard]] TrackAreaSurface& trackingArea() { return trackingArea_; }
    [[nodiscard]] TrackForbiddenAreaSurface& forbiddenAreas() { return forbiddenAreas_; }
    [[nodiscard]] bool editorOpen() const;

    /// For the program's end: returns when the camera has its areas and its mirrors, and tracks again.
    void closeAndWait();

private:
    void followPreview(const CameraPreviewer& previewer);
    void setCamera(const std::shared_ptr<CameraKorva>& camera);
    void closeEditors();
    void followCamera();
    void takeReport(GimbalAngles angles);

    TrackAreaSurface trackingArea_;
    TrackForbiddenAreaSurface forbiddenAreas_;
    QPointer<CameraKorva> camera_;
    QTimer askPosition_;  ///< While an editor is open, each report starts it anew.
};

}  // namespace Webcam

#pragma once

#include <QTimer>

#include "desktop/areas/forbidden/track_forbidden_area_surface.h"
#include "desktop/areas/tracking/track_area_surface.h"

namespace Webcam {

class CameraZeruzezera;
class PlainPicture;

/// The editors of the tracking area and of the forbidden areas, joined to all that feeds or ends them: the
/// preview, the active camera and its reset. While one is open the preview shows the room itself, and a call
/// goes on with its background.
class AreasFeature : public QObject {
public:
    AreasFeature(CameraZeruzezera& cameras, CameraPreviewer& previewer, PlainPicture& plainPicture);

    [[nodiscard]] TrackAreaSurface& trackingArea() { return trackingArea_; }
    [[nodiscard]] TrackForbiddenAreaSurface& forbiddenAreas() { return forbiddenAreas_; }
    [[nodiscard]] bool editorOpen() const;

    /// For the program's end: returns when the camera has its areas and its mirrors, and tracks again.
    void closeAndWait();

private:
    void followPreview(const CameraPreviewer& previewer);
    void setCamera(const std::shared_ptr<CameraKorva>& camera);
    void followEditors();
    void closeEditors();
    void followCamera();
    void askPositionSoon();
    void takeReport(GimbalAngles angles);

    TrackAreaSurface trackingArea_;
    TrackForbiddenAreaSurface forbiddenAreas_;
    QPointer<CameraKorva> camera_;
    PlainPicture& plainPicture_;
    std::shared_ptr<void> plain_;  ///< Held while an editor is open.
    QTimer askPosition_;           ///< While an editor is open, each report starts it anew.
};

}  // namespace Webcam

#pragma once

#include <QList>
#include <QTimer>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "desktop/camera/camera_part.h"
#include "desktop/camera/motion/detected_rect.h"
#include "desktop/camera/preview_situation.h"

namespace Webcam {

class CameraMonitor;
class PanTiltZoom;
class VideoModes;

/// The people that the camera sees, and which of them it is to follow.
class PersonSelection : public CameraPart {
    Q_OBJECT

public:
    PersonSelection(const CameraLink& link, const PreviewSituation& preview, CameraMonitor& monitor,
                    VideoModes& modes, const PanTiltZoom& ptz);

    void Init();

    QList<DetectedRect*> people() const;
    /// For developers: the boxes that the camera draws, and those round the people whom it detects.
    QList<DetectedRect*> drawnBoxes() const;
    /// The user is to choose one of several people.
    bool selecting() const { return selecting_; }
    bool nobodyInView() const { return nobodyInView_; }
    /// The camera is asked for people, to start following one of them.
    bool looking() const { return looking_; }

    /// Tracking was asked for, and nobody is followed yet.
    bool modeChangePending() const { return startAskedBy_.has_value(); }
    /// As the camera had it when it was connected.
    bool trackAreaEnabled() const { return trackAreaEnabled_; }

    /// Tracking starts in two steps: a person is looked for, which needs a running stream, and then followed.
    /// While the camera follows somebody, or nobody is in view, this ends it instead.
    void toggleTracking(Asker asker);
    void cancelTrackStart();
    void stopLooking();
    /// Ends looking and choosing; the camera's mode stays.
    void StopSelectingPerson();
    /// Ends looking, choosing and following.
    void exitTracking();
    /// Of several people the user chooses one, as long as this says that he sees them. Without it the largest
    /// is taken.
    void setUserSeesPeople(std::function<bool()> userSeesPeople) {
        userSeesPeople_ = std::move(userSeesPeople);
    }
    /// Lets the camera follow the person with this centre, if it may look there.
    void select(int kind, float x, float y);

    void SetShowDrawRects(bool show);
    void SetShowDetectedRects(bool show);

    /// Asks the camera itself; any thread may call. True also when the camera doesn't answer.
    bool HasTrackObj() const;
    /// Whether the camera may look at this rectangle, given by its centre and size; or only at its centre.
    bool mayLookAt(const uvc::UVCTrackAreaInfo& area, const uvc::UVCRect& rect, bool centreOnly) const;

signals:
    void selectingPersonChanged();
    void trackNoFaceHintChanged();
    void trackingAreaExceeded();
    void rectsChanged();
    void drawRectsChanged();
    /// Tracking is about to start, and the smart whiteboard must give way.
    void trackingAsked();
    /// "single" or "multiple" tracking began, or the number of people in view changed.
    void trackingCounted(const std::string& kind, int people);

private:
    using Rects = std::vector<std::unique_ptr<DetectedRect>>;

    void startWhenStreaming();
    void startTracking();
    void countPeople(VideoMode mode);
    void found(const std::vector<uvc::UVCRect>& people);
    void stoppedByMonitor();
    void drawn(const std::vector<uvc::DrawBoxInfo>& boxes);
    void detect();
    void take(const std::vector<uvc::UVCRect>& people);
    void choose(const std::vector<uvc::UVCRect>& people);
    void follow(float x, float y);
    void tellCamera(float x, float y, const std::function<void()>& taken);
    void setSelecting(bool selecting);
    void setNobodyInView(bool nobody);

    const PreviewSituation& preview_;
    CameraMonitor& monitor_;
    VideoModes& modes_;
    const PanTiltZoom& ptz_;
    bool trackAreaEnabled_ = false;
    std::function<bool()> userSeesPeople_ = [] { return false; };
    std::optional<Asker> startAskedBy_;
    QTimer retry_;
    int retriesLeft_ = 0;
    Rects people_;
    Rects drawn_;
    Rects detected_;
    QTimer detection_;
    bool selecting_ = false;
    bool nobodyInView_ = false;
    bool looking_ = false;
    std::string reportedKind_;
    std::size_t reportedCount_ = 0;
};

}  // namespace Webcam

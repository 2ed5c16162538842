#pragma once

#include <QList>
#include <memory>
#include <string>
#include <vector>

#include "desktop/camera/motion/detected_rect.h"
#include "uvc/camera_records.h"

namespace Webcam {

class CameraKorva;

/// The people that the camera sees, and which of them it is to follow.
class PersonSelection {
public:
    explicit PersonSelection(CameraKorva& camera) : camera_(camera) {}

    QList<DetectedRect*> people() const;
    /// The boxes that the camera's own algorithm draws, for developers.
    QList<DetectedRect*> drawnBoxes() const;
    /// The user is to choose one of several people.
    bool selecting() const { return selecting_; }
    bool nobodyInView() const { return nobody_in_view_; }
    /// The camera is asked for people, to start following one of them.
    bool looking() const { return looking_; }

    void startLooking();
    void stopLooking();
    /// Ends looking and choosing; the camera's mode stays.
    void StopSelectingPerson();
    /// Ends looking, choosing and following.
    void exitTracking();
    /// Lets the camera follow the person with this centre, if it may look there.
    void select(int kind, float x, float y);

    void found(const std::vector<uvc::UVCRect>& people);
    void stoppedByMonitor();
    void drawn(const std::vector<uvc::DrawBoxInfo>& boxes);
    void SetShowDrawRects(bool show);

    /// Tells the usage statistics what kind of tracking began, and how many people are in view.
    void reportTracking(const std::string& kind);

    /// Asks the camera itself; any thread may call. True also when the camera doesn't answer.
    bool HasTrackObj() const;
    /// Whether the camera may look at this rectangle, given by its centre and size; or only at its centre.
    bool TrackAreaContainSelectedObj(const uvc::UVCRect& rect, bool centre_only) const;

private:
    using Rects = std::vector<std::unique_ptr<DetectedRect>>;

    bool readPeople(std::vector<uvc::UVCRect>& people) const;
    void take(const std::vector<uvc::UVCRect>& people);
    void choose(const std::vector<uvc::UVCRect>& people);
    void follow(float x, float y);
    void setSelecting(bool selecting);
    void setNobodyInView(bool nobody);

    CameraKorva& camera_;
    Rects people_;
    Rects drawn_;
    bool selecting_ = false;
    bool nobody_in_view_ = false;
    bool looking_ = false;
    std::string reported_kind_;
    std::size_t reported_count_ = 0;
};

}  // namespace Webcam

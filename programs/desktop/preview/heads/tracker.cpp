/*
 * Looks for the head at the selected point in frame after frame, then hands the frames to the head
 * tracker and tells the active camera each result. Each frame comes in through look(), which picks
 * the branch by following_ and needs no lock for it. The selected point and the camera come from
 * outside that path, so both are touched under mutex_ only.
 */
#include "desktop/preview/heads/tracker.h"

#include <QDateTime>
#include <QElapsedTimer>
#include <algorithm>
#include <cstdint>

#include <opencv2/core/mat.hpp>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/log.h"
#include "tracking/controllers/head/orq_head_tracker.h"
#include "uvc/uvc_camera_extend.h"
#include "vision/common/constants.h"

namespace Webcam {
namespace {

namespace status = vexa::status;

/// What the camera is told of the head.
enum TrackState : std::uint8_t { kHeld = 0, kUncertain = 1, kLost = 2 };

/// The camera gets this for every zoom that it has.
constexpr std::uint8_t kZoomLevel = 10;

TrackState stateOf(int result) {
    // A refused box is reported to the camera as lost, but unlike kTargetLost it doesn't stop
    // look() from following a head that it follows already.
    if (result == status::kTargetLost || result == status::kRefused) return kLost;
    return result == status::kTargetMissing ? kUncertain : kHeld;
}

/// From -32767 at the frame's left or upper edge to 32767 at the opposite one, and no further.
std::int16_t fromCentre(double place, int side) {
    // The far edge gives 0.5 * 65535 = 32767.5, which is clamped to 32767 so that the cast can't
    // overflow. In a frame 1920 wide, 480 gives -16383.75, which is cut to -16383.
    constexpr double kEdge = 32767;
    return static_cast<std::int16_t>(std::clamp((place / side - 0.5) * 65535, -kEdge, kEdge));
}

/// In 255ths of the frame's side.
std::uint8_t shareOf(double length, int side) {
    return static_cast<std::uint8_t>(std::clamp(length / side * 255, 0.0, 255.0));
}

}  // namespace

Tracker::Tracker(const CameraZeruzezera& cameras, QObject* parent) : HeadWatcher(parent) {
    const auto takeActive = [this, &cameras] {
        const CameraKorva* const active = cameras.camera();
        const std::lock_guard lock(mutex_);
        camera_ = active ? active->link().vendor : nullptr;
    };
    // The signal tells of later changes only, so the camera that is active now is taken by hand.
    takeActive();
    // A direct connection runs takeActive on the emitting thread, so camera_ is replaced before
    // the emit returns.
    connect(&cameras, &CameraZeruzezera::cameraChanged, this, takeActive, Qt::DirectConnection);
}

Tracker::~Tracker() = default;

void Tracker::setHeadTracker(std::shared_ptr<vexa::OrqHeadTracker> headTracker) {
    headTracker_ = std::move(headTracker);
}

void Tracker::select(QPointF point) {
    // While a head is followed nobody reads the point. It waits until that head is lost, unless a
    // later one replaces it.
    const std::lock_guard lock(mutex_);
    selected_ = point;
}

void Tracker::look(const cv::Mat& image) {
    int result = status::kOk;
    if (following_) {
        result = update(image);
        following_ = result != status::kTargetLost;
    } else {
        const std::vector<cv::Rect2d> heads = detect(image);
        const auto selected = takeSelected(heads, image.size());
        // Without a head at the point the camera isn't told anything, and the next frame is
        // searched again.
        if (!selected) return publishHeads(heads, image.size());
        result =
            headTracker_->Init(image, QDateTime::currentMSecsSinceEpoch(), *selected, vexa::label::kPerson);
        // takeSelected() has used up the point, so after a failed Init() the user has to select
        // again.
        following_ = result == status::kOk;
    }
    const cv::Rect2d box = shownBox();
    if (result == status::kRefused) {
        LOG_E() << "tracker input box invalid";
        LOG_I() << box.x << ", " << box.y << ", " << box.width << ", " << box.height << ", " << image.cols
                << ", " << image.rows;
    }
    if (tellCamera(result, image.size()))
        publishHeads({box}, image.size());
    else
        setHeads({}, {});
}

int Tracker::update(const cv::Mat& image) {
    QElapsedTimer elapsed;
    elapsed.start();
    // The box is worked out before Update() runs, so it is the one that the previous frame left.
    const int result = headTracker_->Update(image, QDateTime::currentMSecsSinceEpoch(), shownBox());
    LOG_I() << "Update took " << elapsed.elapsed() << " ms";
    return result;
}

std::optional<cv::Rect2d> Tracker::takeSelected(const std::vector<cv::Rect2d>& heads, cv::Size frame) {
    const std::lock_guard lock(mutex_);
    if (!selected_) return std::nullopt;
    // Fractions (0.5, 0.25) in a frame of 1920x1080 become the pixel (960, 270). Where heads
    // overlap, the first in the list wins.
    const cv::Point2d point(selected_->x() * frame.width, selected_->y() * frame.height);
    const auto found =
        std::ranges::find_if(heads, [&](const cv::Rect2d& head) { return head.contains(point); });
    if (found == heads.end()) return std::nullopt;
    selected_.reset();
    return *found;
}

/// The smoothed box of the head, or the followed box itself while there is any doubt.
cv::Rect2d Tracker::shownBox() const {
    const bool steady = headTracker_->isPersonHeld() && !headTracker_->isHeadMissing();
    return steady ? headTracker_->GetHeadBox() : headTracker_->GetTrackedBox();
}

bool Tracker::tellCamera(int result, cv::Size frame) {
    std::shared_ptr<uvc::UVCCameraExtendZeruzezera> camera;
    {
        // The copy keeps the camera alive during the call below, and select() needn't wait for the
        // transfer, as the lock is released first.
        const std::lock_guard lock(mutex_);
        camera = camera_;
    }
    if (!camera) {
        LOG_E() << "NULLPTR!!!";
        return false;
    }
    const cv::Rect2d box = headTracker_->GetSteeringBox();
    camera->SetClientTrackBox({.state = stateOf(result),
                               .center_x = fromCentre(box.x + box.width / 2, frame.width),
                               .center_y = fromCentre(box.y + box.height / 2, frame.height),
                               .zoom_level = kZoomLevel,
                               .width = shareOf(box.width, frame.width),
                               .height = shareOf(box.height, frame.height)});
    return true;
}

}  // namespace Webcam

#include "moc_tracker.cpp"

#include "desktop/camera/motion/person_selection.h"

#include <QQmlEngine>
#include <algorithm>
#include <chrono>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/computations.h"
#include "desktop/common/log.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {

using namespace std::chrono_literals;
using uvc::UVCRect;

namespace {

constexpr int kRetries = 10;
constexpr auto kRetryInterval = 700ms;
constexpr auto kDetectionInterval = 200ms;

/// Rectangles for QML, which must not delete them.
template <class Box>
std::vector<std::unique_ptr<DetectedRect>> rectsOf(const std::vector<Box>& boxes, DetectedRect::Kind kind) {
    std::vector<std::unique_ptr<DetectedRect>> rects;
    for (const Box& box : boxes) {
        rects.push_back(std::make_unique<DetectedRect>(box.x, box.y, box.width, box.height, kind));
        QQmlEngine::setObjectOwnership(rects.back().get(), QQmlEngine::CppOwnership);
    }
    return rects;
}

QList<DetectedRect*> pointers(const std::vector<std::unique_ptr<DetectedRect>>& rects) {
    QList<DetectedRect*> list;
    for (const auto& rect : rects)
        list.append(rect.get());
    return list;
}

/// Two cameras that are asked to track at the same moment would both follow: over all cameras, one start in
/// 500 ms.
bool mayStartTracking() {
    using Clock = std::chrono::steady_clock;
    static Clock::time_point lastStart = Clock::now() - 1h;
    if (Clock::now() - lastStart <= 500ms) return false;
    lastStart = Clock::now();
    return true;
}

}  // namespace

PersonSelection::PersonSelection(const CameraLink& link, const PreviewSituation& preview,
                                 CameraMonitor& monitor, VideoModes& modes, const PanTiltZoom& ptz)
    : CameraPart(link), preview_(preview), monitor_(monitor), modes_(modes), ptz_(ptz) {
    retry_.setSingleShot(true);
    retry_.setInterval(kRetryInterval);
    retry_.callOnTimeout(this, &PersonSelection::startWhenStreaming);
    detection_.setInterval(kDetectionInterval);
    detection_.callOnTimeout(this, &PersonSelection::detect);
    connect(&monitor, &CameraMonitor::peopleCounted, this, [this](std::size_t count) {
        if (std::exchange(reportedCount_, count) != count)
            emit trackingCounted(reportedKind_, static_cast<int>(count));
    });
    connect(&monitor, &CameraMonitor::gotRect, this, &PersonSelection::found);
    connect(&monitor, &CameraMonitor::checkTrackObjTimerStopped, this, &PersonSelection::stoppedByMonitor);
    connect(&monitor, &CameraMonitor::gotDrawRects, this, &PersonSelection::drawn);
    connect(&modes, &VideoModes::sent, this, &PersonSelection::countPeople);
    connect(&modes, &VideoModes::changed, this, [this](VideoMode before, VideoMode now) {
        if (before != VideoMode::AutoTracking && now != VideoMode::AutoTracking) return;
        stopLooking();
        cancelTrackStart();
    });
}

void PersonSelection::Init() {
    if (!link_.can(Capability::TrackAreaLimits)) return;
    uvc::UVCTrackAreaInfo area;
    if (!link_.vendor->GetTrackAreaInfo(area)) LOG_I() << "failed to init enable_track_area_info_";
    trackAreaEnabled_ = area.enabled;
}

QList<DetectedRect*> PersonSelection::people() const {
    return pointers(people_);
}
QList<DetectedRect*> PersonSelection::drawnBoxes() const {
    return pointers(drawn_) + pointers(detected_);
}

void PersonSelection::setSelecting(bool selecting) {
    update(selecting_, selecting, &PersonSelection::selectingPersonChanged);
}

void PersonSelection::setNobodyInView(bool nobody) {
    update(nobodyInView_, nobody, &PersonSelection::trackNoFaceHintChanged);
}

void PersonSelection::toggleTracking(Asker asker) {
    if (modes_.wanted() == VideoMode::AutoTracking || nobodyInView_) return exitTracking();
    startAskedBy_ = asker;
    emit trackingAsked();
    retry_.stop();
    retriesLeft_ = kRetries;
    startWhenStreaming();
}

void PersonSelection::startWhenStreaming() {
    const auto status = std::make_shared<uvc::UVCDeviceStatus>();
    const auto read = [status, &vendor = *link_.vendor] { return vendor.GetDeviceStatus(*status); };
    monitor_.follow("start of tracking", read, [this, status](bool told) {
        // Given up meanwhile, or about to begin.
        if (!startAskedBy_ || modes_.wanted() == VideoMode::AutoTracking) return;
        if (!told) return exitTracking();
        if (status->streaming && !preview_.opening) return startTracking();
        LOG_W() << "preview is closed! Waiting for opening...";
        if (retriesLeft_-- > 0) retry_.start();
    });
}

void PersonSelection::cancelTrackStart() {
    startAskedBy_.reset();
    retry_.stop();  // Another try would end the mode that the user chose instead.
}

void PersonSelection::startTracking() {
    if (modes_.wanted() > VideoMode::AutoTracking) {
        LOG_I() << "exit from video mode: " << static_cast<int>(modes_.wanted())
                << ", then enter tracking mode";
        modes_.send(VideoMode::Normal);
    }
    if (selecting_) return exitTracking();
    LOG_I() << "ready auto track";
    monitor_.SetCheckTrack(true);
    looking_ = true;
}

void PersonSelection::stopLooking() {
    monitor_.SetCheckTrack(false);
    looking_ = false;
    setSelecting(false);
}

void PersonSelection::StopSelectingPerson() {
    cancelTrackStart();
    stopLooking();
    setNobodyInView(false);
}

void PersonSelection::exitTracking() {
    LOG_I() << "exit track mode";
    StopSelectingPerson();
    modes_.send(VideoMode::Normal);
}

void PersonSelection::found(const std::vector<UVCRect>& people) {
    people_.clear();
    // Nobody is shown while the camera follows one of them.
    if (modes_.mode() != VideoMode::AutoTracking) take(people);
    emit rectsChanged();
}

void PersonSelection::take(const std::vector<UVCRect>& people) {
    const VideoMode mode = modes_.mode();
    const bool startsTracking = mode == VideoMode::Normal && startAskedBy_ && looking_;
    if (AppSettings::instance()->getPrintParams()) LOG_I() << "get head Rects size: " << people.size();
    setNobodyInView(startsTracking && people.empty());
    if (people.empty()) return;

    if (startsTracking) return choose(people);
    setSelecting(false);
    if (mode == VideoMode::AutoFraming) people_ = rectsOf(people, DetectedRect::Shown);
}

/// One person is followed at once. Of several the largest is taken, unless a user who sees them can choose:
/// one with a phone stands at the whiteboard.
void PersonSelection::choose(const std::vector<UVCRect>& people) {
    if (people.size() > 1 && startAskedBy_ != Asker::RemoteControl && userSeesPeople_()) {
        people_ = rectsOf(people, DetectedRect::Candidate);
        return setSelecting(true);
    }
    const UVCRect& person = *std::ranges::max_element(
        people, {}, [](const UVCRect& candidate) { return candidate.width * candidate.height; });
    select(DetectedRect::Shown, person.x + person.width / 2, person.y + person.height / 2);
}

void PersonSelection::select(int kind, float x, float y) {
    const VideoMode mode = modes_.mode();
    if (mode == VideoMode::AutoTracking) {
        if (kind == DetectedRect::Head) tellCamera(x, y, [] {});
    } else if (mode != VideoMode::AutoFraming) {
        follow(x, y);
    }
    setSelecting(false);
}

void PersonSelection::tellCamera(float x, float y, const std::function<void()>& taken) {
    const auto send = [=, &vendor = *link_.vendor] { return vendor.SelectTrackObject({x, y, 0, 0}); };
    monitor_.follow("person", send, [taken](bool done) {
        if (done) taken();
    });
}

void PersonSelection::follow(float x, float y) {
    stopLooking();                      // Or the camera's next answer would ask the user once more.
    if (startAskedBy_) retry_.start();  // The camera may not take this person.
    const auto area = std::make_shared<uvc::UVCTrackAreaInfo>();  // One that isn't told bounds nothing.
    const auto read = [area, &link = link_] {
        if (link.can(Capability::TrackAreaLimits)) std::ignore = link.vendor->GetTrackAreaInfo(*area);
        return true;
    };
    monitor_.follow("tracking area", read, [=, this, mode = modes_.wanted()](bool) {
        if (modes_.wanted() != mode) return;  // The user has chosen another one meanwhile.
        if (!mayLookAt(*area, {x, y, 0, 0}, /*centreOnly=*/true)) {
            cancelTrackStart();
            emit trackingAreaExceeded();
            return modes_.send(VideoMode::Normal);
        }
        LOG_I() << "select person at x: " << x << " y: " << y;
        tellCamera(x, y, [this] {
            if (startAskedBy_ && mayStartTracking()) modes_.send(VideoMode::AutoTracking);
        });
    });
}

void PersonSelection::stoppedByMonitor() {
    people_.clear();
    emit rectsChanged();
    setNobodyInView(false);
}

void PersonSelection::countPeople(VideoMode mode) {
    if (mode != VideoMode::AutoTracking && mode != VideoMode::AutoFraming) return;
    const auto count = std::make_shared<std::size_t>(1);  // Unless the camera says otherwise.
    const auto read = [count, &link = link_] {
        if (const auto people = link.readPeople()) *count = people->size();
        return true;
    };
    monitor_.follow("number of people", read, [=, this](bool) {
        reportedKind_ = mode == VideoMode::AutoTracking ? "single" : "multiple";
        reportedCount_ = *count;
        emit trackingCounted(reportedKind_, static_cast<int>(reportedCount_));
    });
}

bool PersonSelection::HasTrackObj() const {
    const auto people = link_.readPeople();
    return !people || !people->empty();
}

bool PersonSelection::mayLookAt(const uvc::UVCTrackAreaInfo& area, const UVCRect& rect,
                                bool centreOnly) const {
    if (!area.enabled) return true;
    const int rotation = modes_.cameraRotate();
    const bool onItsSide = rotation == 1 || rotation == 3;
    const double zoom = ptz_.zoom();
    // Half of what the camera sees: the area bounds the picture's middle.
    const double halfWidth = 357 / zoom;
    const double halfHeight = 284 / zoom;
    const double left = (onItsSide ? area.left1 : area.left0) - halfWidth;
    const double right = (onItsSide ? area.right1 : area.right0) + halfWidth;
    const double top = (onItsSide ? area.top1 : area.top0) + halfHeight;
    const double bottom = (onItsSide ? area.bottom1 : area.bottom0) - halfHeight;

    const uvc::VideoModeAuxiliaryData& report = modes_.report();
    const auto yaw = static_cast<qint16>(report.yaw);
    const auto pitch = static_cast<qint16>(report.pitch);
    std::vector<std::pair<float, float>> points{{rect.x, rect.y}};
    if (!centreOnly) {
        const float w = rect.width / 2;
        const float h = rect.height / 2;
        points = {{rect.x - w, rect.y - h},
                  {rect.x + w, rect.y - h},
                  {rect.x - w, rect.y + h},
                  {rect.x + w, rect.y + h}};
    }
    for (const auto& [x, y] : points) {
        qint16 targetX = 0;
        qint16 targetY = 0;
        if (Helper::ImagePointToGimbalAngle(yaw, pitch, x, y, rotation, preview_.vertical, targetX,
                                            targetY) != 0)
            return true;
        if (targetX <= left || targetX >= right || targetY <= bottom || targetY >= top) {
            LOG_W() << "target out of range: target_x=" << targetX << " target_y=" << targetY;
            return false;
        }
    }
    return true;
}

void PersonSelection::SetShowDrawRects(bool show) {
    monitor_.SetCheckDrawRects(show);
}

void PersonSelection::drawn(const std::vector<uvc::DrawBoxInfo>& boxes) {
    if (AppSettings::instance()->getPrintParams()) LOG_I() << "get draw Rects size: " << boxes.size();
    drawn_ = rectsOf(boxes, DetectedRect::Shown);
    emit drawRectsChanged();
}

void PersonSelection::SetShowDetectedRects(bool show) {
    if (show) return detection_.start();
    detection_.stop();
    detected_.clear();
    emit drawRectsChanged();
}

void PersonSelection::detect() {
    const auto people = std::make_shared<std::vector<UVCRect>>();
    const auto read = [people, &vendor = *link_.vendor] { return vendor.GetTrackObjects(*people); };
    monitor_.follow("detected people", read, [this, people](bool told) {
        if (!told || !detection_.isActive()) return;
        detected_ = rectsOf(*people, DetectedRect::Shown);
        emit drawRectsChanged();
    });
}

}  // namespace Webcam

#include "moc_person_selection.cpp"

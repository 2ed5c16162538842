#include "desktop/camera/motion/person_selection.h"

#include <QQmlEngine>
#include <algorithm>
#include <chrono>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/computations.h"
#include "desktop/common/log.h"

namespace Webcam {

using uvc::UVCRect;

namespace {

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
    static Clock::time_point last_start = Clock::now() - std::chrono::hours(1);
    if (Clock::now() - last_start <= std::chrono::milliseconds(500)) return false;
    last_start = Clock::now();
    return true;
}

}  // namespace

QList<DetectedRect*> PersonSelection::people() const {
    return pointers(people_);
}
QList<DetectedRect*> PersonSelection::drawnBoxes() const {
    return pointers(drawn_);
}

void PersonSelection::setSelecting(bool selecting) {
    camera_.update(selecting_, selecting, &CameraKorva::selectingPersonChanged);
}

void PersonSelection::setNobodyInView(bool nobody) {
    camera_.update(nobody_in_view_, nobody, &CameraKorva::trackNoFaceHintChanged);
}

void PersonSelection::startLooking() {
    LOG_I() << "ready auto track";
    camera_.monitor().SetCheckTrack(true);
    looking_ = true;
}

void PersonSelection::stopLooking() {
    camera_.monitor().SetCheckTrack(false);
    looking_ = false;
    setSelecting(false);
}

void PersonSelection::StopSelectingPerson() {
    stopLooking();
    setNobodyInView(false);
}

void PersonSelection::exitTracking() {
    LOG_I() << "exit track mode";
    StopSelectingPerson();
    camera_.modes().send(VideoMode::Normal);
    camera_.modes().cancelTrackStart();
}

void PersonSelection::found(const std::vector<UVCRect>& people) {
    people_.clear();
    // Nobody is shown while the camera follows one of them.
    if (camera_.modes().mode() != VideoMode::AutoTracking) take(people);
    emit camera_.rectsChanged();
}

void PersonSelection::take(const std::vector<UVCRect>& people) {
    const VideoMode mode = camera_.modes().mode();
    const bool starts_tracking = mode == VideoMode::Normal && camera_.modes().modeChangePending();
    if (AppSettings::instance()->getPrintParams()) LOG_I() << "get head Rects size: " << people.size();
    setNobodyInView(looking_ && starts_tracking && people.empty());
    if (people.empty()) return;

    if (std::exchange(reported_count_, people.size()) != people.size()) {
        camera_.events().trackingStarted(reported_kind_, static_cast<int>(people.size()));
    }
    if (starts_tracking) return choose(people);
    setSelecting(false);
    if (mode == VideoMode::AutoFraming) people_ = rectsOf(people, DetectedRect::Shown);
}

/// One person is followed at once. Of several the user chooses in the main window, and elsewhere the largest
/// is taken.
void PersonSelection::choose(const std::vector<UVCRect>& people) {
    if (people.size() > 1 && camera_.mainWindowShown()) {
        people_ = rectsOf(people, DetectedRect::Candidate);
        return setSelecting(true);
    }
    const UVCRect& person = *std::ranges::max_element(
        people, {}, [](const UVCRect& candidate) { return candidate.width * candidate.height; });
    select(DetectedRect::Shown, person.x + person.width / 2, person.y + person.height / 2);
}

void PersonSelection::select(int kind, float x, float y) {
    const VideoMode mode = camera_.modes().mode();
    if (mode == VideoMode::AutoTracking) {
        if (kind == DetectedRect::Head && !camera_.link().vendor->SelectTrackObject({x, y, 0, 0})) {
            LOG_E() << "failed to select another head";
        }
    } else if (mode != VideoMode::AutoFraming) {
        follow(x, y);
    }
    setSelecting(false);
}

void PersonSelection::follow(float x, float y) {
    VideoModes& modes = camera_.modes();
    if (!TrackAreaContainSelectedObj({x, y, 0, 0}, true)) {
        stopLooking();
        emit camera_.trackingAreaExceeded();
        modes.send(VideoMode::Normal);
        return;
    }
    LOG_I() << "select person at x: " << x << " y: " << y;
    if (!camera_.link().vendor->SelectTrackObject({x, y, 0, 0})) {
        LOG_E() << "cur video mode: " << camera_.videoMode() << ", failed to select obj";
        return;
    }
    if (camera_.preview().previewing) stopLooking();
    if (modes.modeChangePending() && mayStartTracking()) modes.send(VideoMode::AutoTracking);
}

void PersonSelection::stoppedByMonitor() {
    people_.clear();
    emit camera_.rectsChanged();
    setNobodyInView(false);
}

bool PersonSelection::readPeople(std::vector<UVCRect>& people) const {
    const CameraLink& link = camera_.link();
    return link.isFirstModel() ? link.vendor->GetTrackObjectsV1(people)
                               : link.vendor->GetTrackObjects(people);
}

void PersonSelection::reportTracking(const std::string& kind) {
    std::vector<UVCRect> people;
    reported_kind_ = kind;
    reported_count_ = readPeople(people) ? people.size() : 1;
    camera_.events().trackingStarted(kind, static_cast<int>(reported_count_));
}

bool PersonSelection::HasTrackObj() const {
    std::vector<UVCRect> people;
    return !readPeople(people) || !people.empty();
}

bool PersonSelection::TrackAreaContainSelectedObj(const UVCRect& rect, bool centre_only) const {
    uvc::UVCTrackAreaInfo area;
    if (!camera_.isVzt3() || !camera_.link().vendor->GetTrackAreaInfo(area) || !area.enabled) return true;

    const int rotation = camera_.cameraRotate();
    const bool on_its_side = rotation == 1 || rotation == 3;
    const double zoom = camera_.ptz().zoom();
    // Half of what the camera sees: the area bounds the picture's middle.
    const double half_width = 357 / zoom;
    const double half_height = 284 / zoom;
    const double left = (on_its_side ? area.left1 : area.left0) - half_width;
    const double right = (on_its_side ? area.right1 : area.right0) + half_width;
    const double top = (on_its_side ? area.top1 : area.top0) + half_height;
    const double bottom = (on_its_side ? area.bottom1 : area.bottom0) - half_height;

    const uvc::VideoModeAuxiliaryData& report = camera_.modes().report();
    const auto yaw = static_cast<qint16>(report.yaw);
    const auto pitch = static_cast<qint16>(report.pitch);
    std::vector<std::pair<float, float>> points{{rect.x, rect.y}};
    if (!centre_only) {
        const float w = rect.width / 2;
        const float h = rect.height / 2;
        points = {{rect.x - w, rect.y - h},
                  {rect.x + w, rect.y - h},
                  {rect.x - w, rect.y + h},
                  {rect.x + w, rect.y + h}};
    }
    for (const auto& [x, y] : points) {
        qint16 target_x = 0;
        qint16 target_y = 0;
        if (Helper::ImagePointToGimbalAngle(yaw, pitch, x, y, rotation, target_x, target_y) != 0) return true;
        if (target_x <= left || target_x >= right || target_y <= bottom || target_y >= top) {
            LOG_W() << "target out of range: target_x=" << target_x << " target_y=" << target_y;
            return false;
        }
    }
    return true;
}

void PersonSelection::SetShowDrawRects(bool show) {
    camera_.monitor().SetCheckDrawRects(show);
    if (show) return;
    drawn_.clear();
    emit camera_.drawRectsChanged();
}

void PersonSelection::drawn(const std::vector<uvc::DrawBoxInfo>& boxes) {
    drawn_ = rectsOf(boxes, DetectedRect::Shown);
    emit camera_.drawRectsChanged();
}

}  // namespace Webcam

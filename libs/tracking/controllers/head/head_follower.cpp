/*
 * Finds a person's head in each frame by running the detector on a window around the middle of the
 * person's upper edge and choosing the detection that best continues the last box. The longer the
 * head is missed, the looser the choice becomes. Meanwhile the box keeps its last size and its
 * offset from the person. A second box is estimated afresh from the person in each search and
 * gives way to the first when the two are close enough. `Start` has to come before `Update`, which
 * builds on the box and offset left by it.
 */
#include "tracking/controllers/head/head_follower.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include <opencv2/core.hpp>

#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa {
namespace {

constexpr double kContinuingIoU = 0.3f;
/// After so many misses, and again after twice as many, less is asked of a head.
constexpr int kFewMisses = 5;
constexpr int kSizeInterval = 5;
// A size is stored at every fifth update, so the average first serves in the search of the 26th.
constexpr std::size_t kFewestSizes = 5;
constexpr std::size_t kMostSizes = 10;

cv::Point2d topOf(const cv::Rect2d& person) {
    return {person.x + person.width / 2, person.y};
}

// A square with a fifth of its side above the person's upper edge. For a top at (300, 200) and a
// side of 300, it spans x from 150 to 450 and y from 140 to 440, before it is cut to the image.
cv::Rect searchWindow(const cv::Rect2d& person, double side, cv::Size image) {
    const cv::Point corner = topOf(person) - cv::Point2d(side * 0.5, side * 0.2);
    const cv::Point opposite = topOf(person) + cv::Point2d(side * 0.5, side * 0.8);
    return clippedTo(cv::Rect(corner, opposite), image);
}

/// Null if none is near enough to the person's top.
const ObjectDetection* findFirst(const std::vector<ObjectDetection>& heads, const cv::Rect2d& person) {
    const ObjectDetection* nearest = nullptr;
    // The limit is half the sum of the sides, so for a person of 100 by 300 a head's centre must
    // be less than 200 pixels away.
    double least = (person.width + person.height) / 2;
    for (const ObjectDetection& head : heads) {
        const double distance = cv::norm(centreOf(head.box) - topOf(person));
        if (distance >= least) continue;
        nearest = &head;
        least = distance;
    }
    return nearest;
}

}  // namespace

void HeadFollower::Start(const cv::Mat& image, Detector& detector, const cv::Rect2d& person) {
    *this = {};
    // The reset has emptied `box_`, which makes the search take the head nearest to the person's
    // top.
    search(image, detector, person, false);
    place_ = box_.tl() - topOf(person);
}

void HeadFollower::Update(const cv::Mat& image, Detector& detector, const cv::Rect2d& person,
                          bool amongOthers) {
    search(image, detector, person, amongOthers);
    if (isMissing())
        box_ = {topOf(person) + place_, box_.size()};
    else
        place_ = box_.tl() - topOf(person);

    // `search` has just set `plausibleBox_` to the estimate, so this is the middle of the
    // estimate's upper edge.
    const cv::Point2d expected(centreOf(plausibleBox_).x, plausibleBox_.y);
    const cv::Point2d off = centreOf(box_) - expected;
    const bool isClose = std::abs(off.x) < person.width / 2 && std::abs(off.y) < 1.5 * box_.height;
    // From the sixth hit in a row, the sideways limit is dropped and the vertical one grows from
    // 1.5 to 2 head heights.
    const bool isProven = hits_ > 5 && std::abs(off.y) < 2 * box_.height;
    if (isClose || isProven) plausibleBox_ = box_;

    if (++updates_ % kSizeInterval == 0) sizes_.push_back(box_.size());
    if (sizes_.size() > kMostSizes) sizes_.pop_front();
}

void HeadFollower::search(const cv::Mat& image, Detector& detector, const cv::Rect2d& person,
                          bool amongOthers) {
    const cv::Rect window = searchWindow(person, (amongOthers ? 1.5 : 3) * person.width, image.size());
    std::vector<ObjectDetection> heads;
    // A window wholly outside the image is empty. The detector isn't run then, and the search
    // counts as a miss.
    if (!window.empty() && detector.Detect(image(window), heads, true) != status::kOk)
        VEXA_LOG_E("OrqHeadTracker::CreateHeadBox Detect failed");
    const double narrowest = 0.1 * std::min(person.width, person.height);
    std::erase_if(heads, [&](const ObjectDetection& head) { return head.box.width < narrowest; });
    // The detector saw only the window, so its boxes are moved into image coordinates before they
    // are compared with `box_` or the person.
    for (ObjectDetection& head : heads)
        head.box += cv::Point2d(window.tl());

    const ObjectDetection* found = box_.empty() ? findFirst(heads, person) : findNext(heads, person);
    plausibleBox_ = estimate(person);
    if (found) box_ = found->box;
    // Happens only when the first search finds nothing. From then on there is a box for `findNext`
    // to compare with.
    if (box_.empty()) box_ = plausibleBox_;
    hits_ = found ? hits_ + 1 : 0;
    misses_ = found ? 0 : misses_ + 1;
}

/// The head that overlaps the last one most, or else the first that may be the same.
const ObjectDetection* HeadFollower::findNext(const std::vector<ObjectDetection>& heads,
                                              const cv::Rect2d& person) const {
    const ObjectDetection* best = nullptr;
    double greatest = kContinuingIoU;
    for (const ObjectDetection& head : heads) {
        const double iou = util::BoxIoU(head.box, box_);
        if (iou > greatest) {
            best = &head;
            // The second branch leaves `greatest` alone, so a later head with enough overlap still
            // replaces a substitute. After more than five misses, the first substitute ends the
            // loop instead. Right after a hit, only overlap counts.
            greatest = iou;
        } else if (!best && misses_ > 0 && mayBeSame(head.box, person)) {
            best = &head;
            if (misses_ > kFewMisses) break;
        }
    }
    return best;
}

/// Whether a head that hardly overlaps the last one may be it after the misses so far.
bool HeadFollower::mayBeSame(const cv::Rect2d& head, const cv::Rect2d& person) const {
    const double inPerson = util::BoxCoverRatio(head, person);
    // From the 11th miss on, the last box's place no longer matters, only its height: the head's
    // centre must be near the person's top. For 6 to 10 misses, size and cover within the person
    // decide, and before that, size and overlap with the last box.
    if (misses_ > 2 * kFewMisses) {
        const cv::Point2d off = centreOf(head) - topOf(person);
        return std::abs(off.x) < person.width / 2 && std::abs(off.y) < box_.height && inPerson > 0.5 &&
               head.width < 0.9 * person.width;
    }
    const double sizeRatio = util::BoxAreaRatio(head, box_);
    if (misses_ > kFewMisses) return sizeRatio < 1 / 0.6 && inPerson > 0.6;
    return sizeRatio < 1 / 0.64 && util::BoxIoU(head, box_) > 0.25;
}

/// Where a head should be, by the person's box and the size of the latest heads.
cv::Rect2d HeadFollower::estimate(const cv::Rect2d& person) const {
    // Until enough sizes are stored, a head is taken as a square of 0.3 person widths. A person
    // 100 wide with their top at (300, 200) gives a 30 by 30 box at (285, 210).
    cv::Size2d size(0.3 * person.width, 0.3 * person.width);
    if (sizes_.size() >= kFewestSizes)
        size =
            std::accumulate(sizes_.begin(), sizes_.end(), cv::Size2d()) / static_cast<double>(sizes_.size());
    return {topOf(person) + cv::Point2d(-size.width / 2, 0.1 * person.width), size};
}

}  // namespace vexa

/*
 * Turns boxes of a panorama into places in metres around the camera, filters those, and turns the
 * result back into a box. `placeOf` and `box` are the two directions of that conversion. The state
 * holds x, y, z and the width, then the speeds along the three axes, which are limited after each
 * step. Without a `Reset`, the first call starts the filter itself.
 */
#include "tracking/motion/box_kf_tracker_3d.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <opencv2/core/utils/logger.hpp>

namespace vexa {
namespace {

using std::numbers::pi;
using Vector = MotionFilter::Vector;

const Vector kProcessNoise(0.1, 0.1, 0.1, 0.1, 5, 5, 5);
const cv::Vec4d kMeasurementNoise(10, 10, 10, 1);
// The place is taken as nearly known and the speeds as unknown, so the first corrections after a
// prediction go largely into the speeds.
const Vector kFirstVariances(0.1, 0.1, 0.1, 0.1, 100, 100, 100);

constexpr double kPersonHeight = 1.75;
constexpr double kNearest = 0.3;
constexpr double kFastest = 0.3;  ///< In metres a frame, along each axis.
// Half of this is 81 degrees, which keeps the tangent of half the width positive and finite.
constexpr double kWidestAngle = 0.9 * pi;
/// Nobody stands in the rows outside these shares of the image.
constexpr double kTopRows = 0.1;
constexpr double kBottomRows = 0.95;

}  // namespace

BoxKFTracker3D::BoxKFTracker3D(cv::Size image) : image_(image), filter_(kProcessNoise, kMeasurementNoise) {}

cv::Rect2d BoxKFTracker3D::Reset(const cv::Rect2d& box) {
    filter_.start(placeOf(box), kFirstVariances);
    initialized_ = true;
    return this->box();
}

cv::Rect2d BoxKFTracker3D::Propagate() {
    if (!initialized_) {
        CV_LOG_WARNING(
            nullptr, "BoxKFTracker3D::Propagate: you must call BoxKFTracker3D::Reset() at the first frame.");
        // An empty box gives the filter a state to predict from. As this also sets `initialized_`,
        // the warning comes only once.
        Reset({});
    }
    filter_.predict();
    limitSpeed();
    return box();
}

cv::Rect2d BoxKFTracker3D::Update(const cv::Rect2d& measured) {
    if (!initialized_) {
        CV_LOG_WARNING(nullptr,
                       "BoxKFTracker3D::Update: you must call BoxKFTracker3D::Reset() at the first frame.");
        return Reset(measured);
    }
    // The difference needs no wrapping at the image's edge, because places in metres have no seam
    // there.
    filter_.correct(placeOf(measured) - filter_.measurable());
    limitSpeed();
    return box();
}

void BoxKFTracker3D::SetTransitionDiagonal(float a, float b, float c, float d) {
    // A share below 1 pulls the place towards the camera, which is the origin, or shrinks the
    // width.
    filter_.setKept({a, b, c, d});
}

cv::Vec4d BoxKFTracker3D::placeOf(const cv::Rect2d& box) const {
    // The limits keep both angles away from straight up and down, where the tangent has no bound.
    // The bottom is at least one row below the top, so that `rise - fall` isn't 0.
    const double top = std::max(std::min(box.y, kBottomRows * image_.height - 1), kTopRows * image_.height);
    const double bottom = std::max(std::min(top + box.height, kBottomRows * image_.height), top + 1);
    const double rise = std::tan(pi / 2 - top * pi / image_.height);
    const double fall = std::tan(pi / 2 - bottom * pi / image_.height);
    // In an image of 1000 rows, a box from row 500 to 750 reaches from the horizon to 45 degrees
    // below. So `rise` is 0 and `fall` is -1, the distance is 1.75 / 1 = 1.75, and the person's
    // middle lies 0.875 below the camera.
    const double distance = std::max(kPersonHeight / (rise - fall), kNearest);
    const double longitude = (box.x + box.width / 2) * 2 * pi / image_.width;
    const double halfWidth =
        std::min(std::abs(std::remainder(box.width * pi / image_.width, 2 * pi)), kWidestAngle / 2);
    return {distance * std::cos(longitude), distance * std::sin(longitude), distance * (rise + fall) / 2,
            2 * distance * std::tan(halfWidth)};
}

cv::Rect2d BoxKFTracker3D::box() const {
    const auto [x, y, z, width] = filter_.measurable().val;
    const double distance = std::hypot(x, y);
    const double angle = std::atan2(y, x);
    // `atan2` gives negative angles for the right half of the image, so those get a full turn
    // added.
    const double longitude = angle < 0 ? angle + 2 * pi : angle;
    const double halfWidth = std::atan2(width / 2, distance);
    const double top = std::atan2(z + kPersonHeight / 2, distance);
    const double bottom = std::atan2(z - kPersonHeight / 2, distance);
    const cv::Size2d pixels(image_.width / (2 * pi), image_.height / pi);  // In one radian.
    // Only the centre is brought into the image, so a box can reach over an edge. At 3600 columns,
    // a centre at 5 degrees with a half width of 10 gives x = -50 and a width of 200. `placeOf`
    // reads such a box correctly, as sine and cosine repeat.
    return {(longitude - halfWidth) * pixels.width, (pi / 2 - top) * pixels.height,
            2 * halfWidth * pixels.width, (top - bottom) * pixels.height};
}

void BoxKFTracker3D::limitSpeed() {
    // Values 4 to 6 are the speeds. Each axis is limited alone, so a diagonal movement can be
    // faster than the limit.
    for (int i = 4; i < 7; ++i)
        filter_.state[i] = std::clamp(filter_.state[i], -kFastest, kFastest);
}

}  // namespace vexa

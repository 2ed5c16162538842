/*
 * Filters the centre, area and aspect of a box in pixels, with speeds for the first three. `Reset`
 * sets the state, `Propagate` moves it on by a frame, and `Update` corrects it by the difference
 * to a measured box. If the image wraps, the differences take the short way round and the centre
 * is brought back into the image after each step.
 */
#include "tracking/motion/box_kf_tracker_pnm.h"

#include <cmath>

#include <opencv2/core/utils/logger.hpp>

#include "tracking/motion/box_shape.h"

namespace vexa {
namespace {

using Vector = MotionFilter::Vector;

const Vector kProcessNoise(1, 1, 1, 1, 1, 1, 0.01);
const Vector kSteadyProcessNoise(1, 1, 1, 1, 0.01, 0.01, 0.0001);
const cv::Vec4d kMeasurementNoise = cv::Vec4d::all(10);
// The speeds begin as unknown: after one prediction, a measurement noise of 10 gives them a gain
// of 10000 / 10021, so a centre found 20 pixels further on sets the speed to about 20.
const Vector kFirstVariances(10, 10, 10, 10, 10000, 10000, 10000);

}  // namespace

BoxKFTrackerPNM::BoxKFTrackerPNM(cv::Size image, Options options)
    : wrapWidth_(options.wraps ? image.width : 0),
      adapts_(options.adapts),
      filter_(options.steady ? kSteadyProcessNoise : kProcessNoise, kMeasurementNoise) {}

cv::Rect2d BoxKFTrackerPNM::Reset(const cv::Rect2d& box) {
    filter_.start(shapeOf(box), kFirstVariances);
    wrapCentre();
    initialized_ = true;
    return boxOf(filter_.measurable());
}

cv::Rect2d BoxKFTrackerPNM::Propagate() {
    if (!initialized_) {
        CV_LOG_WARNING(
            nullptr,
            "BoxKFTrackerPNM::Propagate: you must call BoxKFTrackerPNM::Reset() at the first frame.");
        Reset({});
    }
    auto& [x, y, area, aspect, xSpeed, ySpeed, growth] = filter_.state.val;
    // An area must not become negative: 100 with a growth of -150 would go to -50, so the growth
    // is dropped and the area stays 100.
    if (area + growth < 0) growth = 0;
    filter_.predict();
    wrapCentre();
    return boxOf(filter_.measurable());
}

cv::Rect2d BoxKFTrackerPNM::Update(const cv::Rect2d& measured) {
    if (!initialized_) {
        CV_LOG_WARNING(nullptr,
                       "BoxKFTrackerPNM::Update: you must call BoxKFTrackerPNM::Reset() at the first frame.");
        return Reset(measured);
    }
    cv::Vec4d difference = shapeOf(measured) - filter_.measurable();
    // In an image 1000 wide, going from 990 to 10 is a difference of -980, which becomes 20. This
    // must come before the noise is adapted, which uses the distance.
    if (wrapWidth_ > 0) difference[0] = std::remainder(difference[0], wrapWidth_);
    if (adapts_) adaptNoise(difference);
    filter_.correct(difference);
    wrapCentre();
    return boxOf(filter_.measurable());
}

// The state stays, but all that was learned about its certainty is replaced. A scale of 10 gives
// the same variances as `Reset`.
void BoxKFTrackerPNM::ResetCovariance(float scale) {
    const double velocity = 1000. * scale;
    filter_.setVariances({scale, scale, scale, scale, velocity, velocity, velocity});
}

void BoxKFTrackerPNM::SetTransitionDiagonal(float a, float b, float c, float d) {
    filter_.setKept({a, b, c, d});
}

void BoxKFTrackerPNM::adaptNoise(const cv::Vec4d& difference) {
    const double area = filter_.state[2];
    // Without an area there is no relative growth, so the noise of the last measurement stays in
    // use.
    if (area <= 0) return;
    const double growth = std::abs(difference[2] / area);
    const double distanceSquared = difference[0] * difference[0] + difference[1] * difference[1];
    // A centre off by 6 and 8 pixels with an area off by half gives 100 * 0.0625 * 0.02 = 0.125,
    // and the area's noise becomes 5. If the area is the same, all three are 0.
    const double centre = distanceSquared * std::pow(growth, 4) * 0.02;
    filter_.measurementNoise = {centre, centre, growth * 10, filter_.measurementNoise[3]};
}

void BoxKFTrackerPNM::wrapCentre() {
    double& x = filter_.state[0];
    // Rounding down also handles negative values: with a width of 1000, -5 becomes 995.
    if (wrapWidth_ > 0) x -= std::floor(x / wrapWidth_) * wrapWidth_;
}

}  // namespace vexa

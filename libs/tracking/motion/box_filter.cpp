/*
 * Runs four separate one-value Kalman filters over the shape of a box. Predicting only raises the
 * uncertainty, and updating moves each value towards the measured one by a share that grows with
 * that uncertainty.
 */
#include "tracking/motion/box_filter.h"

#include "tracking/motion/box_shape.h"

namespace vexa {
namespace {

constexpr double kFirstVariance = 1000;
constexpr double kProcessNoise = 1;

}  // namespace

void AmbaGeneralKalFlt::Restart(float noise) {
    SetNoise(noise, noise, noise, noise);
    // With no variance the gain is 0, so an `Update` right after this changes nothing until a
    // `Predict` has added some.
    variance_ = {};
}

void AmbaGeneralKalFlt::SetNoise(float centreX, float centreY, float area, float aspect) {
    measurementNoise_ = {centreX, centreY, area, aspect};
}

cv::Rect2d AmbaGeneralKalFlt::Init(const cv::Rect2d& box) {
    state_ = shapeOf(box);
    variance_ = cv::Vec4d::all(kFirstVariance);
    return boxOf(state_);
}

cv::Rect2d AmbaGeneralKalFlt::Predict() {
    variance_ += cv::Vec4d::all(kProcessNoise);
    return boxOf(state_);
}

cv::Rect2d AmbaGeneralKalFlt::Update(const cv::Rect2d& measured) {
    const cv::Vec4d innovation = shapeOf(measured) - state_;
    for (int i = 0; i < 4; ++i) {
        const double whole = variance_[i] + measurementNoise_[i];
        // After `Init` and one `Predict` with a noise of 10, the gain is 1001 / 1011, about 0.99,
        // and the variance falls to about 9.9. The test avoids dividing 0 by 0 when neither
        // variance nor noise is left.
        const double gain = whole > 0 ? variance_[i] / whole : 0;
        state_[i] += gain * innovation[i];
        variance_[i] *= 1 - gain;
    }
    return boxOf(state_);
}

}  // namespace vexa

/*
 * Keeps seven values and their covariance in step. `start` sets both, `predict` moves them on by
 * one step, and `correct` pulls them towards a measurement.
 */
#include "tracking/motion/motion_filter.h"

#include <opencv2/core.hpp>

namespace vexa {

MotionFilter::MotionFilter(const Vector& processNoise, const cv::Vec4d& measurementNoise)
    : measurementNoise(measurementNoise), processNoise_(Matrix::diag(processNoise)) {
    setKept(cv::Vec4d::all(1));
}

void MotionFilter::setKept(const cv::Vec4d& shares) {
    transition_ = Matrix::eye();
    for (int i = 0; i < 4; ++i)
        transition_(i, i) = shares[i];
    // Each step adds the speed to its value; the fourth has none. With a share of 1, 100 at a
    // speed of 5 becomes 105, with 0.5 it becomes 55.
    for (int i = 0; i < 3; ++i)
        transition_(i, 4 + i) = 1;
}

void MotionFilter::start(const cv::Vec4d& measured, const Vector& variances) {
    state = {measured[0], measured[1], measured[2], measured[3], 0, 0, 0};
    setVariances(variances);
}

void MotionFilter::predict() {
    state = transition_ * state;
    // This ties each value to its speed, and only through that tie can `correct` change a speed
    // that isn't measured.
    covariance_ = transition_ * covariance_ * transition_.t() + processNoise_;
}

/// A singular matrix has the inverse 0 here, so it changes nothing.
void MotionFilter::correct(const cv::Vec4d& difference) {
    // Only the first four values are measured, so blocks of the covariance replace products with a
    // measurement matrix.
    const cv::Matx44d spread = covariance_.get_minor<4, 4>(0, 0) + cv::Matx44d::diag(measurementNoise);
    const cv::Matx<double, 7, 4> gain = covariance_.get_minor<7, 4>(0, 0) * spread.inv(cv::DECOMP_LU);
    state += gain * difference;
    covariance_ -= gain * covariance_.get_minor<4, 7>(0, 0);
}

}  // namespace vexa

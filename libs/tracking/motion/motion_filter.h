#pragma once

#include <opencv2/core/matx.hpp>

namespace vexa {

/// A Kalman filter of seven values: four that are measured, and how fast the first three of them change.
class MotionFilter {
public:
    using Vector = cv::Vec<double, 7>;
    using Matrix = cv::Matx<double, 7, 7>;

    MotionFilter(const Vector& processNoise, const cv::Vec4d& measurementNoise);

    /// Nothing moves at first.
    void start(const cv::Vec4d& measured, const Vector& variances);
    void predict();
    /// `difference` is what was measured less the first four values.
    void correct(const cv::Vec4d& difference);

    void setVariances(const Vector& variances) { covariance_ = Matrix::diag(variances); }
    /// How much of the first four values each step keeps: all of them unless told otherwise.
    void setKept(const cv::Vec4d& shares);

    [[nodiscard]] cv::Vec4d measurable() const { return {state[0], state[1], state[2], state[3]}; }

    Vector state;
    cv::Vec4d measurementNoise;

private:
    Matrix transition_, covariance_, processNoise_;
};

}  // namespace vexa

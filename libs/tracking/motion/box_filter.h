#pragma once

#include <opencv2/core/matx.hpp>
#include <opencv2/core/types.hpp>

namespace vexa {

/// Smooths a box over time: a Kalman filter of its centre, area and aspect, none of which it expects to move.
/// Each call returns the box of the filter's state, which is of no size after an `Init` with such a box.
/// Without any `Init` the filter starts near the first measured box.
class AmbaGeneralKalFlt {
public:
    /// The higher the noise of the measurements, the slower the filter follows them.
    explicit AmbaGeneralKalFlt(float noise) {
        Restart(noise);
        Init({});
    }

    /// Keeps the state, and trusts it as if it were certain.
    void Restart(float noise);
    void SetNoise(float centreX, float centreY, float area, float aspect);

    cv::Rect2d Init(const cv::Rect2d& box);
    cv::Rect2d Predict();
    cv::Rect2d Update(const cv::Rect2d& measured);

private:
    // The four values don't influence each other, so each has a filter of its own.
    cv::Vec4d state_;
    cv::Vec4d variance_;
    cv::Vec4d measurementNoise_;
};

}  // namespace vexa

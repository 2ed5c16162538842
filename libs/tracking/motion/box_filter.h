#pragma once

#include <opencv2/core/matx.hpp>
#include <opencv2/core/types.hpp>

namespace vexa {

/// Smooths a box over time: a Kalman filter of its centre, area and aspect, none of which it expects to move.
/// Boxes need a width and a height. Each call returns the box of the filter's state.
class AmbaGeneralKalFlt {
public:
    /// The higher the noise of the measurements, the slower the filter follows them.
    explicit AmbaGeneralKalFlt(float noise) { Restart(noise); }

    /// As if made anew, except that the state stays.
    void Restart(float noise);
    void SetNoise(float centreX, float centreY, float area, float aspect);

    cv::Rect2d Init(const cv::Rect2d& box);
    cv::Rect2d Predict();
    cv::Rect2d Update(const cv::Rect2d& measured);

private:
    cv::Vec4d state_;
    cv::Matx44d covariance_;
    cv::Vec4d measurementNoise_;
};

}  // namespace vexa

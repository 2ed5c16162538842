#pragma once

#include "tracking/motion/motion_filter.h"
#include "tracking/motion/track_predictor.h"

namespace vexa {

/// Follows a person around a camera that sees all 360 degrees. It thinks in metres: the height of a box tells
/// how far away the person is.
class BoxKFTracker3D : public TrackPredictorBase {
public:
    /// The image's width spans 360 degrees, and its height 180.
    explicit BoxKFTracker3D(cv::Size image);

    cv::Rect2d Reset(const cv::Rect2d& box) override;
    cv::Rect2d Propagate() override;
    cv::Rect2d Update(const cv::Rect2d& measured) override;
    void ResetCovariance(float /*scale*/) override {}
    void SetTransitionDiagonal(float a, float b, float c, float d) override;

private:
    /// The place of the person's middle as seen from the camera, and the person's width.
    [[nodiscard]] cv::Vec4d placeOf(const cv::Rect2d& box) const;
    [[nodiscard]] cv::Rect2d box() const;
    void limitSpeed();

    cv::Size2d image_;
    bool initialized_ = false;
    MotionFilter filter_;
};

}  // namespace vexa

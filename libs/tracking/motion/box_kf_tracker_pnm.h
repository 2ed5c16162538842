#pragma once

#include "tracking/motion/motion_filter.h"
#include "tracking/motion/track_predictor.h"

namespace vexa {

/// Expects a box to go on as it moved and grew in the image, with the same aspect.
class BoxKFTrackerPNM : public TrackPredictorBase {
public:
    struct Options {
        bool wraps = false;   ///< The image's left and right edges meet.
        bool steady = false;  ///< The velocity changes little.
        bool adapts = false;  ///< A measurement counts the less, the further it is from the prediction.
    };

    BoxKFTrackerPNM(cv::Size image, Options options);

    cv::Rect2d Reset(const cv::Rect2d& box) override;
    cv::Rect2d Propagate() override;
    cv::Rect2d Update(const cv::Rect2d& measured) override;
    void ResetCovariance(float scale) override;
    void SetTransitionDiagonal(float a, float b, float c, float d) override;

private:
    void adaptNoise(const cv::Vec4d& difference);
    void wrapCentre();

    double wrapWidth_;  ///< 0 if the image doesn't wrap.
    bool adapts_;
    bool initialized_ = false;
    MotionFilter filter_;
};

}  // namespace vexa

#pragma once

#include <memory>

#include <opencv2/core/types.hpp>

namespace vexa {

/// Smooths the box of one track, and says where it will be in the next frame. Each frame calls `Propagate`,
/// and then `Update` if the track was seen in it. Each call returns the filter's own view of the box.
class TrackPredictorBase {
public:
    virtual ~TrackPredictorBase() = default;

    /// Starts anew from a box.
    virtual cv::Rect2d Reset(const cv::Rect2d& box) = 0;
    virtual cv::Rect2d Propagate() = 0;
    virtual cv::Rect2d Update(const cv::Rect2d& measured) = 0;
    virtual void ResetCovariance(float scale) = 0;
    /// How much of the first four values of the state each step keeps.
    virtual void SetTransitionDiagonal(float a, float b, float c, float d) = 0;
};

/// "Wrapping" ones know that the image's left and right edges meet.
enum class PredictorKind {
    None = -1,
    Wrapping = 0,
    Panorama = 1,  ///< Follows the place on the ground around a 360-degree camera.
    Plain = 2,
    SteadyWrapping = 3,
    Steady = 4,
    SteadyAdaptive = 5,
    Magnified = 7,
};

/// Null for `None` and for a number that isn't listed.
[[nodiscard]] std::shared_ptr<TrackPredictorBase> CreateTrackPredictor(cv::Size image,
                                                                       const cv::Rect2d& firstBox,
                                                                       PredictorKind kind);

}  // namespace vexa

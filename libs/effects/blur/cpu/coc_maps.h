#pragma once

#include <deque>
#include <span>

#include <opencv2/core/mat.hpp>

#include "effects/blur/bokeh_config.h"

/// From what the models say of a frame to its circle-of-confusion map, which tells the blur what to leave
/// sharp. Mattes, depths and maps are one channel of floats; each map is a new matrix.
namespace vexa::bokeh {

/// Places in a matte that show somebody for certain.
using Certain = std::span<const cv::Point>;

/// Keeps only the large blobs of a mask of the bytes 0 and 1, and those with a place that is certain. Large
/// are those of at least 3 % of the picture that can also compare with the second largest region, the
/// background among them.
void FilterMaskComponents(cv::Mat& mask, BlurMode mode, Certain certain = {});

/// The map of the person modes: the matte without its stray blobs.
[[nodiscard]] cv::Mat GetCocCuda(const cv::Mat& matte, BlurMode mode, Certain certain = {});

/// The maps of the depth mode: 0 on the person, and up to 1 the more the depth differs from the person's.
class KeyDepthMaps {
public:
    /// At the size of `depth`, which only each third call, a key frame, looks at.
    [[nodiscard]] cv::Mat GetCocKeyDepth(const cv::Mat& matte, const cv::Mat& depth, Certain certain = {});

private:
    void takeKeyDepth(const cv::Mat& depth);
    [[nodiscard]] cv::Mat gradeByDepth(const cv::Mat& matte) const;
    [[nodiscard]] cv::Mat SmoothCocTemporal(const cv::Mat& map);

    int callsSinceKeyFrame_ = 0;
    cv::Mat keyMatte_;
    double personDepthSum_ = 0;
    cv::Mat backgroundDepth_;      ///< Behind the person it is filled in from the surroundings.
    std::deque<cv::Mat> history_;  ///< The latest maps before smoothing, the oldest first.
};

/// The map in which all but the person is blurred at least so much.
[[nodiscard]] cv::Mat withLeastCoc(const cv::Mat& map, float least);

}  // namespace vexa::bokeh

#pragma once

#include <opencv2/core/mat.hpp>

#include "effects/blur/bokeh_config.h"
#include "image/status.h"

namespace qorm {

/// Blurs or replaces the background of I420 frames, in place. Masks and maps have one channel of floats and
/// any size, which must stay the same until the next Init. One thread at a time.
class ImageBlurBase {
public:
    virtual ~ImageBlurBase() = default;

    /// Comes first, and again for another size of frame, mode or `highlight`, which lets bright points
    /// outweigh dark ones.
    virtual Status Init(int width, int height, bool highlight, vexa::bokeh::BlurMode mode) = 0;

    /// `map` is 1 on the person and 0 elsewhere; in the depth mode it is 0 where the frame stays sharp and 1
    /// where it is blurred most. `radius` is at least 1 and counts pixels of the processing size.
    virtual Status BlurYUV(cv::Mat& frame, const cv::Mat& map, int radius) = 0;

    /// Lays the person over the background. `mask` is 1 on the person.
    virtual Status BackGroundCap(cv::Mat& frame, const cv::Mat& mask) = 0;

    /// `background` is an I420 picture, which is stretched to the frame. It also serves after the next Init.
    virtual Status UpdateBackGround(const cv::Mat& background) = 0;
};

}  // namespace qorm

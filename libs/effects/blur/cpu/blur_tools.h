#pragma once

#include <opencv2/core/mat.hpp>

#include "effects/blur/bokeh_config.h"

/// The blur kernels of the processor. Images are bytes. `weights` is one float for each pixel of the picture,
/// from 0 (sharp) to 1 (fully blurred); the radius is at least 1. `result` gets the image's size and must not
/// share its pixels.
namespace vexa::bokeh::BlurTools {

/// The mean of those pixels within the radius, in the same row, whose weight is above one half.
void BlurProcessDirectBGR(const cv::Mat& image, const cv::Mat& weights, int radius, cv::Mat& result);

/// The blur of a lens; see blurWithDiscs.
void BlurProcessOpt2BGR(const cv::Mat& image, const cv::Mat& weights, int radius, Weighting weighting,
                        cv::Mat& result);
void BlurProcessOpt2YUV420(const cv::Mat& image, const cv::Mat& weights, int radius, Weighting weighting,
                           cv::Mat& result);

}  // namespace vexa::bokeh::BlurTools

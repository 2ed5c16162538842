#pragma once

#include <opencv2/core.hpp>

#include "effects/blur/cpu/composite.h"

/// The formulas of the GPU blur's kernels, written plainly. A plane has one or two channels of bytes; one
/// with two is chroma. A map has one channel of floats, at the luma's size where it goes with a plane.
namespace plain {

enum class Weights { Plain, HighlightLarge, HighlightSmall };
enum class Curve { Exponential, Logistic };

/// Bilinear, in floats.
cv::Mat stretched(const cv::Mat& image, cv::Size size);
cv::Mat cocOfMatte(const cv::Mat& matte, cv::Size size);
cv::Mat gaussian(const cv::Mat& map, cv::Point direction);
cv::Mat blur(const cv::Mat& plane, const cv::Mat& coc, int radius, Weights weights);
cv::Mat downscaleBilinear(const cv::Mat& plane, cv::Size size);
cv::Mat downscaleBox(const cv::Mat& plane, cv::Size size);
cv::Mat merge(const cv::Mat& blurred, const cv::Mat& sharp, const cv::Mat& fullCoc, Curve curve);
/// The person's share in each pixel of a luma plane.
cv::Mat shares(const cv::Mat& luma, const cv::Mat& guidedMatte, const vexa::bokeh::SoftEdge& edge);
cv::Mat composite(const cv::Mat& frame, const cv::Mat& background, const cv::Mat& shares);

/// Random bytes. Each call gives others, the same in each run.
cv::Mat noise(cv::Size size, int channels);
/// 1 on a figure in the middle, 0 around it, with a soft edge.
cv::Mat matte(cv::Size size);
double largestDifference(const cv::Mat& a, const cv::Mat& b);

}  // namespace plain

#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

/// What debug pictures are drawn with. They are BGR.
namespace vexa {

/// A colour of the palette, which begins again after its last one.
[[nodiscard]] cv::Scalar GetPaletteColor(int index);

/// A plot of curves whose values go up from 0.
[[nodiscard]] cv::Mat DrawCurves(const std::vector<std::vector<double>>& curves);

/// Shades from the lowest value of a matrix to its highest: from blue over green to red, or from black over
/// red to white.
[[nodiscard]] cv::Mat ToJetHeatmap(const cv::Mat& values);
[[nodiscard]] cv::Mat ToHotHeatmap(const cv::Mat& values);

}  // namespace vexa

#pragma once

#include <opencv2/core/mat.hpp>

/// Why controllers turn calls down.
namespace vexa {

/// Writes the line as an error. Returns 1.
[[nodiscard]] int refuse(const char* line);

/// Returns 0 if there is an image and both sides of the box are above 5 pixels, as most controllers want them
/// in `Init`. Otherwise it returns 1, after an error line that begins with `linePrefix`.
[[nodiscard]] int checkTarget(const cv::Mat& image, const cv::Rect2d& box, const char* linePrefix = "");
/// The same for controllers that take thin boxes: both sides together must be above 10 pixels.
[[nodiscard]] int checkThinTarget(const cv::Mat& image, const cv::Rect2d& box);

}  // namespace vexa

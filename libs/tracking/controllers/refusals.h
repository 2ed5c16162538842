#pragma once

#include <opencv2/core/mat.hpp>

/// What controllers answer when they can't do what they are asked.
namespace vexa {

/// Writes the line as an error. Returns 1.
[[nodiscard]] int refuse(const char* line);

/// Counts one more failure in a row. Returns what an update does then: the target is missing, and from
/// `limit` on lost. The log gets a line when it is given up.
[[nodiscard]] int countFailure(int& failures, int limit);

/// Returns 0 if there is an image and both sides of the box are above 5 pixels, as most controllers want them
/// in `Init`. Otherwise it returns 1, after an error line that begins with `linePrefix`.
[[nodiscard]] int checkTarget(const cv::Mat& image, const cv::Rect2d& box, const char* linePrefix = "");
/// The same for controllers that take thin boxes: both sides together must be above 10 pixels.
[[nodiscard]] int checkThinTarget(const cv::Mat& image, const cv::Rect2d& box);

}  // namespace vexa

#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include <opencv2/core/mat.hpp>

namespace tracklab {

struct Frame {
    cv::Mat image;
    int number = 0;  ///< From 0.
    std::int64_t milliseconds = 0;
};

/// A box to be drawn into a picture.
struct Mark {
    cv::Rect2d box;
    std::string caption;
    cv::Scalar colour;
};

void draw(const Mark& mark, cv::Mat& picture);

/// Prints "frame,result,x,y,w,h", and returns the box as a mark: green if the result is 0, else red. Throws
/// if the first result isn't 0, since nothing is followed then.
Mark tell(const Frame& frame, int result, const cv::Rect2d& box, const std::string& caption);

/// Hands each frame of the video to `look`. The output, if there is one, gets the frames with the marks that
/// `look` returns. Throws if either file can't be used.
void play(const std::string& videoPath, const std::optional<std::string>& outputPath,
          const std::function<std::vector<Mark>(const Frame&)>& look);

}  // namespace tracklab

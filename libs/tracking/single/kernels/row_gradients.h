#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

namespace vexa {

/// How the pixels of a row change down the image and along the row, in floats for each channel.
struct RowGradients {
    std::vector<float> down;
    std::vector<float> along;

    /// The image holds floats. At its border a pixel is compared with its only neighbour.
    void compute(const cv::Mat& image, int row);
};

}  // namespace vexa

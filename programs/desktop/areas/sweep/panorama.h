#pragma once

#include <opencv2/core/mat.hpp>

namespace Webcam {

/// For each pixel of a panorama the yaw and the pitch that it shows, in degrees as 32-bit floats.
struct AngleMaps {
    cv::Mat yaw;
    cv::Mat pitch;
    cv::Size frameSize;  ///< Of the pictures from which the panorama was made.
};

struct Panorama {
    cv::Mat picture;  ///< BGR, not mirrored.
    AngleMaps maps;
};

}  // namespace Webcam

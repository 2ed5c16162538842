#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

#include "tracking/faces/landmarks_config.h"
#include "vision/tensors/feature_map.h"

/// From a face's box to the landmark model's input, and from the model's points back into the image.
namespace vexa::face_attr {

/// The square around a face's box, and the grey margins that fill it.
struct LandmarkSquare {
    double side = 0;
    int top = 0;
    int left = 0;
    int right = 0;
    int bottom = 0;
};

/// Makes `input` the model's planes of a whole picture, with the channels in the order in which they come.
[[nodiscard]] int toLandmarkPlanes(const cv::Mat& picture, const LandmarksModelInfo& model, cv::Mat& input);

/// Makes `input` the planes, red first, of the square around `crop`, which was cut out at `box`. Returns 0,
/// or 2 or 3 for a crop that is empty or neither BGR nor BGRA, which changes nothing.
[[nodiscard]] int PrepareLandmarkInput(const cv::Mat& crop, cv::Mat& input, const LandmarksConfig& config,
                                       const cv::Rect2d& box, LandmarkSquare& square);

/// Appends `count` points in the image's pixels. The map has an x and a y for each, from 0 to 1 in the
/// square.
void DecodeLandmarkPoints(const FeatureMap<float>& map, const cv::Rect2d& box,
                          std::vector<cv::Point2f>& points, int count, const LandmarkSquare& square);

}  // namespace vexa::face_attr

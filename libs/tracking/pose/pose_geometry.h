#pragma once

#include <span>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "vision/tensors/feature_map.h"

/// From a person's box to a pose model's input, and from the model's heat maps back into the image.
namespace vexa {

/// The part of an image that the model sees.
struct PoseWindow {
    cv::Point2f centre;
    cv::Point2f scale;  ///< Its width and height in units of 200 pixels.
};

struct PersonCrop {
    cv::Mat picture;
    PoseWindow window;
};

struct PoseTransformOptions {
    float rotation = 0;    ///< In degrees.
    cv::Point2f shift;     ///< Of the centre, in widths and heights of the window.
    bool inverse = false;  ///< From the output to the image.
};

struct HeatmapMaximum {
    float value = -1;
    cv::Point location;  ///< (0, 0) in a map that is negative everywhere.
};

/// The box grown to the input's proportions and by a quarter. What lies outside the image is black.
[[nodiscard]] PersonCrop CropPersonForPose(const cv::Mat& image, const cv::Rect2d& box, cv::Size input);

/// Takes the window to an output of this size, scaled alike in both directions so that the widths agree.
[[nodiscard]] cv::Matx23d GetPoseAffineTransform(const PoseWindow& window, cv::Size output,
                                                 const PoseTransformOptions& options = {});

/// One map of floats for each channel.
[[nodiscard]] std::vector<cv::Mat> FeatureMapToHeatmaps(const FeatureMap<float>& map);
/// The first maximum of each map, row by row.
[[nodiscard]] std::vector<HeatmapMaximum> GetHeatmapMaxima(std::span<const cv::Mat> heatmaps);

/// Appends x, y and score for each map; all maps have one size. A point outside the image is put on its edge
/// and scores 0.
void DecodePoseKeypoints(std::span<const cv::Mat> heatmaps, cv::Size image, const PoseWindow& window,
                         std::vector<cv::Point3f>& keypoints);

}  // namespace vexa

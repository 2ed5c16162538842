#pragma once

#include <opencv2/core/mat.hpp>

#include "effects/blur/bokeh_config.h"
#include "effects/blur/cpu/coc_maps.h"

namespace vexa::bokeh {

/// The two steps of the blur on the processor: a frame's map, and the blur by that map.
class Bokeh {
public:
    explicit Bokeh(const BokehConfig& config) : config_(config) {}

    /// The first step: the map of a frame with this matte. `depth` counts in the depth mode only.
    [[nodiscard]] cv::Mat BokehProcess(const cv::Mat& matte, const cv::Mat& depth, Certain certain);

    /// The second: the image blurred by a map of any size; the next call overwrites its pixels. The radius,
    /// at least 1, counts in pixels of the size at which the mode blurs.
    [[nodiscard]] cv::Mat BokehProcess(const cv::Mat& image, const cv::Mat& map, int radius);

private:
    /// The size at which the mode blurs a picture.
    [[nodiscard]] cv::Size workSize(cv::Size picture);
    [[nodiscard]] cv::Size pictureSize(const cv::Mat& image) const;
    void resizePicture(const cv::Mat& image, cv::Size size, cv::Mat& resized) const;
    void makeWeights(const cv::Mat& map, cv::Size size);
    void runKernel(const cv::Mat& image, int radius);
    void remap(const cv::Mat& image);

    BokehConfig config_;
    KeyDepthMaps depthMaps_;
    cv::Size smallSize_;  ///< The first image decides it for good.

    // Kept from frame to frame for their memory.
    cv::Mat small_;
    cv::Mat weights_;
    cv::Mat blurred_;
    cv::Mat remapped_;
};

}  // namespace vexa::bokeh

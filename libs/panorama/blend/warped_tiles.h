#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

#include "panorama/frame_format.h"
#include "panorama/geometry/capture_layout.h"

namespace qorm::elasticflow {

/// The tiles of a run at full resolution: what the feed leaves and the blend works on. The lists go by the
/// feed order.
struct WarpedTiles {
    explicit WarpedTiles(int count = 0);

    [[nodiscard]] int count() const { return static_cast<int>(warped_imgs_.size()); }
    [[nodiscard]] bool isFullSphere() const { return elasticflow::isFullSphere(count()); }
    [[nodiscard]] cv::Rect rect(int index) const { return {corners_[index], warped_sizes_[index]}; }
    /// The rectangle that a blend fills: the 2:1 frame of a full sphere, else the bounds of all tiles. A tile
    /// of a full sphere may pass its edges.
    [[nodiscard]] cv::Rect blendRegion() const;
    /// A small copy of a tile with three channels of floats. NV12 becomes BGR.
    [[nodiscard]] cv::Mat reduced(int index, double scale, const FrameFormat& format) const;

    /// Three or four channels of bytes, three of 16 bits (raw input), or NV12.
    std::vector<cv::Mat> warped_imgs_;
    /// Bytes. From the seam step on they have the tiles' sizes, and are weights from 0 to 255.
    std::vector<cv::Mat> warped_masks_;
    std::vector<cv::Point> corners_;
    std::vector<cv::Size> warped_sizes_;      ///< Of the pictures, also for NV12. The blend fills it in.
    std::vector<cv::Rect> stitch_rect_list_;  ///< At map resolution.
    /// Only for tiles that stay NV12: the gains that the compensation could not apply (CV_32FC3, small).
    std::vector<cv::Mat> gainMaps;
    int full_pano_w_ = 0;  ///< The width of a full sphere.
};

}  // namespace qorm::elasticflow

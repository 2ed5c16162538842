#pragma once

#include "panorama/feed/tile_warp.h"

namespace qorm::elasticflow {

/// A picture at map resolution with a byte a sample, and its mask: 1 where it shows something, else 0.
struct MaskedImage {
    /// A copy of the picture that is black outside the mask.
    [[nodiscard]] cv::Mat cutOut() const;
    /// The picture and its mask, read through the maps of a warp. Empty maps change nothing.
    [[nodiscard]] MaskedImage bent(const RemapMaps& warp) const;

    cv::Mat image;
    cv::Mat mask;
};

/// Cuts along the least visible line between a tile and the reference, in which it lies at `corner`. The
/// result is 1 where the tile keeps its pixel.
[[nodiscard]] cv::Mat FindTileSeam(const MaskedImage& reference, const MaskedImage& tile, cv::Point corner,
                                   const StitchSettings& settings);

/// The masks of a tile that has been bent and cut.
struct TileCut {
    cv::Mat tileMask;
    cv::Mat seamMask;  ///< The part of it that the tile keeps.
};

/// The tiles fed so far, pasted together at map resolution. The next tile is matched against it.
class WorkingPanorama {
public:
    WorkingPanorama() = default;
    WorkingPanorama(cv::Size size, int channels);

    /// Shares the panorama's pixels.
    [[nodiscard]] MaskedImage whole() const { return {pano_work_img_, pano_cover_mask_}; }
    /// What the flow is computed on for a tile at `rect`, fed at this step.
    [[nodiscard]] Overlap overlapWith(const MaskedImage& tile, cv::Rect rect, int step) const;

    /// Makes the overlap and its surroundings black, in the tile and in the panorama.
    void BlankEarlyOverlap(MaskedImage& tile, cv::Rect rect);
    /// Pastes what the tile's mask covers.
    void paste(const MaskedImage& tile, cv::Rect rect);
    /// Bends the tile, finds its seam and pastes what it keeps.
    [[nodiscard]] TileCut pasteAlongSeam(const MaskedImage& tile, cv::Rect rect, const TileWarp& warp,
                                         const StitchSettings& settings);

private:
    cv::Mat pano_work_img_;
    cv::Mat pano_cover_mask_;
};

}  // namespace qorm::elasticflow

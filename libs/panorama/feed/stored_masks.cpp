/*
 * Writes the masks of fed tiles for the blend, either widened from the seam mask or with the
 * newest tile taking its pixels from earlier ones.
 */
#include "panorama/feed/stored_masks.h"

#include <opencv2/imgproc.hpp>

namespace qorm::elasticflow {
namespace {

cv::Mat square(int side) {
    return cv::getStructuringElement(cv::MORPH_RECT, {side, side});
}

}  // namespace

void StoreSeamMask(WarpedTiles& tiles, int step, const TileCut& cut, cv::Size tile_size,
                   const StitchSettings& settings) {
    // Without its outermost pixels the tile also erodes from the edges of its rectangle.
    cv::Mat tileMask = cut.tileMask.clone();
    if (settings.layout.num_images_ != 18) cv::rectangle(tileMask, cv::Rect({}, tileMask.size()), 0);

    cv::Mat inner, closed;
    // A margin of 10 gives a side of 21: a pixel stays only if the mask is set up to 10 pixels
    // around it.
    cv::erode(tileMask, inner, square(2 * settings.flow_margin_ + 1));
    // Closes gaps of up to 4 pixels between the two parts. The `&` below removes what this adds
    // outside the tile.
    cv::morphologyEx(inner | cut.seamMask, closed, cv::MORPH_CLOSE, square(5));
    cv::resize((closed & tileMask) > 0, tiles.warped_masks_[step], tile_size, 0, 0, cv::INTER_NEAREST);
}

void StoreNewestMask(WarpedTiles& tiles, int step, const cv::Mat& seamMask) {
    tiles.warped_masks_[step] = seamMask.clone();
    const cv::Rect newest = tiles.stitch_rect_list_[step];
    // The masks of earlier steps must already be stored, at the size of their rectangles.
    for (int earlier = 0; earlier < step; ++earlier) {
        const cv::Rect rect = tiles.stitch_rect_list_[earlier];
        const cv::Rect common = rect & newest;
        if (!common.empty())
            tiles.warped_masks_[earlier](common - rect.tl()) -= seamMask(common - newest.tl());
    }
}

}  // namespace qorm::elasticflow

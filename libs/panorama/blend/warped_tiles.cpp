/*
 * Sets up the lists of a run's tiles, finds the rectangle to blend and makes the small float
 * copies that seam finding works on.
 */
#include "panorama/blend/warped_tiles.h"

#include <opencv2/imgproc.hpp>

namespace qorm::elasticflow {

WarpedTiles::WarpedTiles(int count)
    : warped_imgs_(count),
      warped_masks_(count),
      corners_(count),
      warped_sizes_(count),
      stitch_rect_list_(count) {}

cv::Rect WarpedTiles::blendRegion() const {
    if (isFullSphere()) return {0, 0, full_pano_w_, full_pano_w_ / 2};
    cv::Rect bounds;
    // An empty rectangle adds nothing to a union, so the bounds begin with the first tile.
    for (int i = 0; i < count(); ++i)
        bounds |= rect(i);
    return bounds;
}

cv::Mat WarpedTiles::reduced(int index, double scale, const FrameFormat& format) const {
    cv::Mat tile = warped_imgs_[index];
    if (tile.channels() == 1) {
        const Status converted = format.nv12ToBgr(warped_imgs_[index], tile);
        // There is no Status to return here, so the failure is thrown; under ElasticBlender it
        // ends as kOpenCvError.
        if (!converted.ok()) CV_Error(cv::Error::StsUnsupportedFormat, converted.ToString());
    }
    cv::Mat small;
    cv::resize(tile, small, {}, scale, scale, cv::INTER_AREA);
    if (small.channels() == 4) cv::cvtColor(small, small, cv::COLOR_BGRA2BGR);
    small.convertTo(small, CV_32F);
    return small;
}

}  // namespace qorm::elasticflow

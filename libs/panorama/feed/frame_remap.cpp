/*
 * Resamples a fed frame into a tile through maps that hold, for each tile pixel, a position in the
 * frame. A tile at map resolution then becomes BGR if the frame is NV12, or gets the curve if it
 * is raw. A tile at full size has its maps enlarged first and stays in the frame's format.
 */
#include "panorama/feed/frame_remap.h"

#include <opencv2/imgproc.hpp>

#include "panorama/geometry/fine_remap.h"
#include "panorama/geometry/used_columns.h"

namespace qorm::elasticflow {
namespace {

// Chroma has half the resolution of luma, so the map's size and its positions are both halved:
// luma columns 100 and 101 average to 100.5 and give 50.25.
cv::Mat halved(const cv::Mat& map) {
    cv::Mat half;
    cv::resize(map, half, map.size() / 2);
    return half * 0.5;
}

/// The values stay as they are: they are positions in the frame at any resolution.
cv::Mat enlarged(const cv::Mat& map, float scale, cv::Size size) {
    cv::Mat large;
    cv::resize(map, large, {}, scale, scale);
    // Rounding can miss `size`: 100 columns at scale 4 lack 3 of 403, which are mirrored in. A
    // surplus is cut off at the right and bottom.
    const cv::Size missing = size - large.size();
    if (missing.width > 0 || missing.height > 0) {
        cv::copyMakeBorder(large, large, 0, std::max(missing.height, 0), 0, std::max(missing.width, 0),
                           cv::BORDER_REFLECT);
    }
    return large(cv::Rect({}, size));
}

}  // namespace

cv::Mat RemapNv12(const cv::Mat& src, const RemapMaps& maps, int borderMode) {
    cv::Mat result(maps.map_x.rows * 3 / 2, maps.map_x.cols, CV_8UC1);
    const Nv12Planes from(src);
    Nv12Planes to(result);
    remapFinely(from.luma, maps, borderMode, to.luma);
    remapFinely(from.chroma, {halved(maps.map_x), halved(maps.map_y)}, borderMode, to.chroma);
    return result;
}

Status renderTile(const cv::Mat& frame, const RemapMaps& maps, const FrameFormat& format, int borderMode,
                  cv::Mat& tile) {
    if (format.isNv12()) return format.nv12ToBgr(RemapNv12(frame, maps, borderMode), tile);
    remapFinely(frame, maps, borderMode, tile);
    return format.raw_input_ ? isp::UseCurve(tile, tile, CV_8UC3, format.curve_lut_) : success();
}

cv::Mat WarpTileFullRes(const cv::Mat& frame, const TileMaps& tile, const FrameFormat& format,
                        float map_scale, cv::Size tile_size) {
    const RemapMaps full{enlarged(tile.maps.map_x, map_scale, tile_size),
                         enlarged(tile.maps.map_y, map_scale, tile_size)};
    if (format.isNv12()) return RemapNv12(frame, full, cv::BORDER_REFLECT);

    cv::Mat result = cv::Mat::zeros(tile_size, frame.type());
    // Multiplying before dividing makes the mask's right end land exactly on the tile's width.
    const auto atFullSize = [&](int column) { return column * tile_size.width / tile.mask.cols; };
    for (const cv::Range& used : usedColumns(tile.mask)) {
        const cv::Range columns(atFullSize(used.start), atFullSize(used.end));
        // Shares the pixels of `result`, so the range is filled in place and unused columns stay
        // black.
        cv::Mat part = result.colRange(columns);
        remapFinely(frame, {full.map_x.colRange(columns), full.map_y.colRange(columns)}, cv::BORDER_REFLECT,
                    part);
    }
    return result;
}

}  // namespace qorm::elasticflow

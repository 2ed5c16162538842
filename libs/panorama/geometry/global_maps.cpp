#include "panorama/geometry/global_maps.h"

#include <algorithm>
#include <array>
#include <cmath>

#include <opencv2/imgproc.hpp>
#include <tbb/parallel_for.h>

#include "panorama/geometry/fine_remap.h"

namespace qorm::elasticflow {
namespace {

/// Whether a position is nearer to a pixel of a side than to what lies beyond its ends.
bool isWithin(float position, float length) {
    return position >= -0.5f && position <= length - 0.5f;
}

/// A position, mirrored at the ends of a side until it lies between them.
float mirrored(float position, float length) {
    if (position >= 0 && position <= length - 1) return position;
    constexpr float kFarAway = 32768;
    const float periods = (std::clamp(position, -kFarAway, kFarAway) + 0.5f) / (2 * length);
    const float fromEnd = std::abs(periods - static_cast<float>(cvRound(periods))) * 2 * length;
    return std::clamp(fromEnd - 0.5f, 0.f, length - 1);
}

/// Turns maps into the ideal camera's picture into maps into a frame.
class Lens {
public:
    explicit Lens(const TileCameras& cameras) : frame_(cameras.frameSize()) {
        if (!cameras.distorts()) return;
        undist_map1_ = cameras.undistortionMap();
        cv::remap(cv::Mat::ones(cameras.frameSize(), CV_8UC1), valid_, undist_map1_, cv::noArray(),
                  cv::INTER_LINEAR);
    }

    [[nodiscard]] TileMaps intoFrame(RemapMaps ideal) const {
        return undist_map1_.empty() ? undistorted(std::move(ideal)) : distorted(ideal);
    }

private:
    /// What distorted() would give with the identity for a map, at a cost that doesn't grow with the frame.
    [[nodiscard]] TileMaps undistorted(RemapMaps maps) const {
        cv::Mat mask(maps.map_x.size(), CV_8UC1);
        tbb::parallel_for(0, mask.rows, [&](int row) {
            auto* xs = maps.map_x.ptr<float>(row);
            auto* ys = maps.map_y.ptr<float>(row);
            auto* valid = mask.ptr<uchar>(row);
            for (int column = 0; column < mask.cols; ++column) {
                valid[column] = isWithin(xs[column], frame_.width) && isWithin(ys[column], frame_.height);
                xs[column] = mirrored(xs[column], frame_.width);
                ys[column] = mirrored(ys[column], frame_.height);
            }
        });
        return {maps, mask};
    }

    [[nodiscard]] TileMaps distorted(const RemapMaps& ideal) const {
        cv::Mat places;
        remapFinely(undist_map1_, ideal, cv::BORDER_REFLECT, places);
        std::array<cv::Mat, 2> planes;
        cv::split(places, planes.data());
        return {{planes[0], planes[1]}, ideal.read(valid_, cv::INTER_LINEAR, cv::BORDER_CONSTANT)};
    }

    cv::Size2f frame_;
    cv::Mat undist_map1_;  ///< Empty for a lens without distortion.
    cv::Mat valid_;        ///< 1 for the pixels of the ideal camera that the frame has.
};

/// NV12 has one colour for each block of two by two pixels, so a block is valid as a whole or not at all.
void alignToChroma(cv::Mat& mask) {
    cv::Mat half;
    cv::resize(mask, half, mask.size() / 2, 0, 0, cv::INTER_LINEAR);
    cv::resize(half, mask, mask.size(), 0, 0, cv::INTER_NEAREST);
}

}  // namespace

std::vector<TileMaps> computeTileMaps(const PanoRange& range, const TileCameras& cameras,
                                      const StitchSettings& settings) {
    const Lens lens(cameras);
    std::vector<TileMaps> tiles(range.stitch_rects_.size());
    tbb::parallel_for(std::size_t{0}, tiles.size(), [&](std::size_t tile) {
        const cv::Rect rect = range.stitch_rects_[tile];
        const auto us = std::span(range.col_coords).subspan(rect.x, rect.width);
        const auto vs = std::span(range.row_coords).subspan(rect.y, rect.height);
        tiles[tile] = lens.intoFrame(
            WarpFrame(settings.projection, us, vs, cameras.cam_rs_[tile], cameras.cam_ks_[tile]));
        if (settings.format.isNv12()) alignToChroma(tiles[tile].mask);
    });
    return tiles;
}

}  // namespace qorm::elasticflow

/*
 * Works out the size of the panorama, the projection coordinates of its columns and rows, and the
 * rectangle that each tile covers in it. CalcPanoRange() projects sample pixels of each tile into
 * an Extent, merges these into the panorama's extent and sizes the range from it. Coordinates and
 * rectangles come after that, since both depend on the size and the bounds. The rectangles are
 * trimmed by layout, cropped to the panorama and made even.
 */
#include "panorama/geometry/pano_range.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include <tbb/parallel_for.h>

#include "foundation/log.h"

namespace qorm::elasticflow {
namespace {

/// The longest side of a panorama that is no full sphere, at full resolution.
constexpr float kLongestSide = 10000;

/// The smallest and the largest of some values.
struct Interval {
    // A value that is no number changes neither end, since comparisons with it fail.
    void add(float value) {
        min = std::min(min, value);
        max = std::max(max, value);
    }
    void add(const Interval& other) {
        min = std::min(min, other.min);
        max = std::max(max, other.max);
    }
    [[nodiscard]] bool empty() const { return min > max; }

    // The ends start the wrong way round, so the first value sets both, an interval without values
    // counts as empty, and adding an empty one changes nothing.
    float min = std::numeric_limits<float>::infinity();
    float max = -std::numeric_limits<float>::infinity();
};

struct Extent {
    Interval u;
    Interval v;
};

// Clears the lowest bit: 7 becomes 6, and 6 stays.
int evenDown(int value) {
    return value & ~1;
}

int evenUp(int value) {
    return evenDown(value + 1);
}

int shareOf(int length, float share) {
    return static_cast<int>(static_cast<float>(length) * share);
}

/// The border doesn't bound a tile that may hold a pole, so such a tile is sampled on a grid. 0 for the
/// others.
int gridStepOf(const CaptureLayout& layout, int tile) {
    const bool twoRings = layout.layout_code_ == CaptureLayout::kSphereOf18TwoRings;
    // These are tiles 13 to 17 of 18, and 0 to 4 as well when there are two rings. The last tile
    // of 25 gets a grid twice as dense.
    if (layout.num_images_ == 18 && (tile > 12 || (twoRings && tile < 5))) return 8;
    if (layout.num_images_ == 26 && tile > 17) return 8;
    return layout.num_images_ == 25 && tile == 24 ? 4 : 0;
}

std::vector<cv::Point2f> samplesOf(cv::Size frame, int gridStep) {
    std::vector<cv::Point2f> samples;
    if (gridStep > 0) {
        for (int x = 0; x < frame.width; x += gridStep) {
            for (int y = 0; y < frame.height; y += gridStep)
                samples.emplace_back(x, y);
        }
        return samples;
    }
    // The corners are added twice, which doesn't matter to a minimum and a maximum.
    for (int x = 0; x < frame.width; ++x) {
        samples.emplace_back(x, 0);
        samples.emplace_back(x, frame.height - 1);
    }
    for (int y = 0; y < frame.height; ++y) {
        samples.emplace_back(0, y);
        samples.emplace_back(frame.width - 1, y);
    }
    return samples;
}

bool seesZenith(const TileCameras& cameras, int tile) {
    const cv::Point3f seen =
        CalcProjectionMatrices(cameras.cam_ks_[tile], cameras.cam_rs_[tile]).backward * cv::Point3f(0, -1, 0);
    // Without the test of z, a camera looking the opposite way could pass, since dividing by a
    // negative z also yields a point that may lie in the frame.
    return seen.z > 0 &&
           cv::Rect2f({}, cv::Size2f(cameras.frameSize())).contains({seen.x / seen.z, seen.y / seen.z});
}

std::vector<Extent> tileExtents(const TileCameras& cameras, const StitchSettings& settings) {
    std::vector<Extent> extents(settings.layout.num_images_);
    // Each task writes to its own element only, so the extents need no lock.
    tbb::parallel_for(0, settings.layout.num_images_, [&](int tile) {
        const auto samples = samplesOf(cameras.frameSize(), gridStepOf(settings.layout, tile));
        for (const cv::Point2f& point :
             ProjectPoints(settings.projection, samples, cameras.cam_rs_[tile], cameras.cam_ks_[tile])) {
            extents[tile].u.add(point.x);
            extents[tile].v.add(point.y);
        }
        // No sample need fall on the zenith, which is the whole first row of a sphere.
        if (settings.layout.isFullSphere() && seesZenith(cameras, tile)) extents[tile].v.add(0.f);
    });
    return extents;
}

/// Projections that can't go round only show the grid of nine, as far as its middle row and column reach.
Extent panoramaExtent(const std::vector<Extent>& tiles, TransformType type) {
    Extent whole;
    if (type == TransformType::Spherical || type == TransformType::Cylindrical) {
        for (const Extent& tile : tiles) {
            whole.u.add(tile.u);
            whole.v.add(tile.v);
        }
    } else if (tiles.size() == 9) {
        // Tiles 3 to 5 form the middle row, and 1, 4 and 7 the middle column. For any other number
        // of tiles the extent stays empty, which CalcPanoRange() turns into an error.
        for (const int tile : {3, 4, 5})
            whole.u.add(tiles[tile].u);
        for (const int tile : {1, 4, 7})
            whole.v.add(tiles[tile].v);
    }
    return whole;
}

Status emptyExtent(const std::string& message) {
    LOG_E() << message;
    return Status(Status::kException, message);
}

std::vector<float> coordinates(float first, float step, int count) {
    std::vector<float> values(count);
    // Each value is derived from the first, not from the one before, so rounding errors don't add
    // up along a side.
    for (int i = 0; i < count; ++i)
        values[i] = first + static_cast<float>(i) * step;
    return values;
}

/// The range without its tiles and coordinates.
PanoRange sizedRange(const Extent& extent, bool fullSphere) {
    // The bound keeps a projection that runs to infinity within an int.
    const auto length = [](const Interval& side) { return std::min(side.max - side.min, 1e6f); };
    PanoRange range{
        .u_min = extent.u.min, .u_max = extent.u.max, .v_min = extent.v.min, .v_max = extent.v.max};
    const float du = length(extent.u);
    // An open side needs a pixel at both ends: a length of 101.4 has the places 0 to 101 and gets
    // evenDown(103) = 102 columns. A closed turn is just rounded up to even, so 1883.95 gives
    // 1884.
    range.pano_w_ = fullSphere || du >= kFullTurn ? evenUp(cvFloor(du)) : evenDown(cvFloor(du + 2));
    range.pano_h_ = fullSphere ? range.pano_w_ / 2 : evenDown(cvFloor(length(extent.v) + 2));
    if (fullSphere) {
        // The rows of a sphere span half a turn from the zenith, as far as the columns reach from
        // the middle to the right end. Hence u_max serves as the lower bound, whatever the samples
        // reached.
        range.v_min = 0;
        range.v_max = range.u_max;
    }
    return range;
}

// Such a range has its columns fitted to the turn, while others advance by one unit.
bool goesRound(const PanoRange& range, const CaptureLayout& layout) {
    return layout.isFullSphere() || range.u_max - range.u_min >= kFullTurn;
}

void addCoordinates(PanoRange& range, const CaptureLayout& layout) {
    // Spreads the pixels so that the last one lies one unit before the upper bound. A turn of
    // 1883.95 with 1884 columns has a step of 1882.95 / 1883, slightly less than 1.
    const auto stepOver = [](float length, int count) {
        return (length - 1) / static_cast<float>(count - 1);
    };
    const float columnStep =
        goesRound(range, layout) ? stepOver(range.u_max - range.u_min, range.pano_w_) : 1;
    const float rowStep = layout.isFullSphere() ? stepOver(range.v_max, range.pano_h_) : 1;
    range.col_coords = coordinates(range.u_min, columnStep, range.pano_w_);
    range.row_coords = coordinates(range.v_min, rowStep, range.pano_h_);
}

bool isLowTileOf18(const CaptureLayout& layout, int tile) {
    return layout.layout_code_ == CaptureLayout::kSphereOf18 && tile < 5;
}

// Converts an extent into pixels, relying on steps of one unit or nearly so, which let a distance
// from the range's minimum serve as an index. The result may have no area or a negative size;
// addTiles() rejects it after cropping.
cv::Rect rectOf(const Extent& extent, int tile, const PanoRange& range, const CaptureLayout& layout) {
    const float left = std::clamp(extent.u.min, range.u_min, range.u_max) - range.u_min;
    const float right = std::clamp(extent.u.max, range.u_min, range.u_max) - range.u_min;
    const float top = std::max(extent.v.min, range.v_min) - range.v_min;
    float bottom = std::min(extent.v.max, range.v_max);
    // Moves the bottom a quarter of the way to the panorama's end: 800 with an end of 940 becomes
    // 835.
    if (isLowTileOf18(layout, tile)) bottom = (3 * bottom + range.v_max) * 0.25f;

    // An open range starts at the first whole pixel inside the tile, a closed one at the pixel
    // before it. From 10.3 to 50.7 that is x = 11 with width 39, or x = 10 with width 40.
    const int x = goesRound(range, layout) ? cvFloor(left) : cvCeil(left);
    const int y = layout.isFullSphere() ? cvFloor(top) : cvCeil(top);
    const int height = cvFloor(bottom - range.v_min) - y;
    // Only a tile that lies across the sphere's two ends spans half a turn, but its samples may stop short of
    // them.
    if (layout.isFullSphere() && right - left > kFullTurn / 2) return {0, y, range.pano_w_, height};
    return {x, y, cvFloor(right) - x, height};
}

// The right edge stays in place, so the width shrinks by what x gains.
void cutLeft(cv::Rect& rect, int columns) {
    rect.x += columns;
    rect.width -= columns;
}

void cutTop(cv::Rect& rect, int rows) {
    rect.y += rows;
    rect.height -= rows;
}

/// Keeps the outer tiles of the grid of nine from the panorama's middle.
void trimInGrid(cv::Rect& rect, int tile, float margin, cv::Size panorama) {
    // These leave a band around the middle: a side of 1000 gives 490 and 510.
    const auto beforeMiddle = [](int side) { return shareOf(side / 2, 0.98f); };
    const auto behindMiddle = [](int side) { return shareOf(side / 2, 1.02f); };
    if (tile <= 2) {
        // The stricter limit wins. With a panorama 1000 high, a margin of 0.1 and a tile from 0 to
        // 600, the margin would leave about 540 rows, but the band allows 490.
        rect.height = std::min(shareOf(rect.height, 1 - margin), beforeMiddle(panorama.height) - rect.y);
    } else if (tile >= 6) {
        cutTop(rect, std::max(shareOf(rect.height, margin), behindMiddle(panorama.height) - rect.y));
    }
    // The tiles run in a snake, so 0, 5 and 6 form the left column and 2, 3 and 8 the right one.
    // Tile 4 in the centre is never trimmed.
    if (tile == 0 || tile == 5 || tile == 6) {
        rect.width = std::min(rect.width, beforeMiddle(panorama.width) - rect.x);
    } else if (tile == 2 || tile == 3 || tile == 8) {
        cutLeft(rect, std::max(0, behindMiddle(panorama.width) - rect.x));
    }
}

/// Narrows the tiles of the row of five that are fed first, on the sides where they have a neighbour.
void trimInRow(cv::Rect& rect, int tile, float margin) {
    // At a width of 400 and a margin of 0.1, tile 2 loses 40 columns on both sides and keeps 320.
    // Tiles 1 and 3, fed last, stay whole and cover the gaps.
    const int cut = shareOf(rect.width, margin);
    if (tile == 0) rect.width = shareOf(rect.width, 1 - margin);
    if (tile == 2 || tile == 4) cutLeft(rect, cut);
    if (tile == 2) rect.width -= cut;
}

void trim(cv::Rect& rect, int tile, const TileCameras& cameras, const CaptureLayout& layout,
          cv::Size panorama) {
    // Overlap margins up to this share leave the rectangles as they are.
    constexpr float kLeastMargin = 0.01f;
    if (layout.num_images_ == 9 && cameras.v_overlap_margin_ > kLeastMargin) {
        trimInGrid(rect, tile, cameras.v_overlap_margin_, panorama);
    } else if (layout.num_images_ == 5 && cameras.h_overlap_margin_ > kLeastMargin) {
        trimInRow(rect, tile, cameras.h_overlap_margin_);
    } else if (isLowTileOf18(layout, tile)) {
        cutTop(rect, rect.height / 4);
    }
}

// Shrinks inwards, so the result never leaves `rect`: x = 3 with width 10 becomes x = 4 with width
// 8. alignToChroma() halves masks of this size and needs even sides.
cv::Rect evenPartOf(const cv::Rect& rect) {
    return {evenUp(rect.x), evenUp(rect.y), evenDown(rect.width - (rect.x & 1)),
            evenDown(rect.height - (rect.y & 1))};
}

Status addTiles(PanoRange& range, const std::vector<Extent>& extents, const TileCameras& cameras,
                const StitchSettings& settings) {
    const auto enlarged = [&](int side) {
        // Rounds up to even after scaling: 102 at a scale of 1.5 is 153 and becomes 154.
        return evenUp(cvRound(static_cast<float>(side) * settings.map_scale_));
    };
    for (int tile = 0; tile < std::ssize(extents); ++tile) {
        cv::Rect rect = rectOf(extents[tile], tile, range, settings.layout);
        trim(rect, tile, cameras, settings.layout, range.size());
        // Cropping comes first, as it can produce odd sides and also leaves an empty rectangle for
        // a tile that misses the panorama.
        rect = evenPartOf(rect & cv::Rect({}, range.size()));
        if (rect.empty()) return Status(Status::kException, "a tile lies outside the panorama");
        range.stitch_rects_.push_back(rect);
        range.tile_sizes_.emplace_back(enlarged(rect.width), enlarged(rect.height));
    }
    return success();
}

}  // namespace

Status CalcPanoRange(const TileCameras& cameras, const StitchSettings& settings, PanoRange& range) {
    const CaptureLayout& layout = settings.layout;
    if (!settings.projection.isKnown()) return Status(Status::kUnsupported, "unsupported transform type!");
    // tileExtents() indexes both lists by tile, so they must hold at least as many cameras as the
    // layout has tiles. Further ones are ignored.
    if (layout.num_images_ == 0 || std::ssize(cameras.cam_rs_) < layout.num_images_ ||
        std::ssize(cameras.cam_ks_) < layout.num_images_) {
        return unsupportedImagesNumber();
    }

    const std::vector<Extent> extents = tileExtents(cameras, settings);
    const Extent whole = panoramaExtent(extents, settings.projection.transform_type_);
    if (whole.u.empty()) return emptyExtent("u_box_maped_all is empty!");
    if (whole.v.empty()) return emptyExtent("v_box_maped_all is empty!");

    PanoRange result = sizedRange(whole, layout.isFullSphere());
    const auto longerSide = static_cast<float>(std::max(result.pano_w_, result.pano_h_));
    // Checked before the coordinates are allocated. A side of 3000 at a map scale of 4 would be
    // 12000 pixels and is refused.
    if (!layout.isFullSphere() && longerSide * settings.map_scale_ > kLongestSide) {
        return Status(Status::kException, "fov too big, out of memory!");
    }
    addCoordinates(result, layout);
    const Status status = addTiles(result, extents, cameras, settings);
    // On failure the caller's range keeps its old content, since the tiles were added to `result`.
    if (status.ok()) range = std::move(result);
    return status;
}

}  // namespace qorm::elasticflow

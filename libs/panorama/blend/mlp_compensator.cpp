/*
 * Evens out the colours of overlapping tiles by solving for one small panorama and turning it into
 * gains. The tiles are shrunk together with their masks, their pixels and differences are averaged
 * into composites, and the solver returns the picture that fits these. The gains come last and are
 * the one step that writes to the tiles, so a stop before it returns success with the tiles
 * unchanged.
 */
#include <array>
#include <optional>

#include <opencv2/imgproc.hpp>
#include <tbb/parallel_for.h>

#include "foundation/stopwatch.h"
#include "image/failure.h"
#include "panorama/blend/blend_tools.h"
#include "panorama/blend/gain_maps.h"
#include "panorama/blend/graph_cut.h"
#include "panorama/blend/mlp_blender.h"
#include "panorama/blend/turned_sphere.h"

namespace qorm::elasticflow::BlendTools {
namespace {

using namespace BlenderUtils;

using Components = std::array<cv::Mat, kComponentCount>;

std::vector<ReducedTile> reducedTiles(const WarpedTiles& tiles, const FrameFormat& format, double scale,
                                      const StopCheck& mustStop) {
    // Both corners are scaled before the subtraction: at scale 0.1 a region at -100 and a tile at
    // 250 become -10 and 25, which puts the tile at 35.
    const cv::Point origin = scaledCorner(tiles.blendRegion().tl(), scale);
    std::vector<ReducedTile> reduced(tiles.count());
    tbb::parallel_for(0, tiles.count(), [&](int i) {
        // A stop leaves the remaining tiles empty; the caller asks again before it uses them.
        if (mustStop()) return;
        ReducedTile& tile = reduced[i];
        tile.image = tiles.reduced(i, scale, format);
        cv::resize(tiles.warped_masks_[i], tile.mask, {}, scale, scale);
        // The box softens a hard edge: weights of 255, 255, 0, 0 along a row become 255, 170, 85,
        // 0.
        if (tiles.count() != 18) cv::blur(tile.mask, tile.mask, {3, 3});
        tile.corner = scaledCorner(tiles.corners_[i], scale) - origin;
    });
    return reduced;
}

/// A picture with its differences. They are 0 where a neighbour is missing.
Components CalcGradientFields(const cv::Mat& image) {
    Components components{image};
    const auto addDifferences = [&](Component forward, Component backward, cv::Point direction) {
        components[forward] = cv::Mat::zeros(image.size(), image.type());
        components[backward] = cv::Mat::zeros(image.size(), image.type());
        const cv::Rect from({}, image.size() - cv::Size(direction));
        if (from.empty()) return;
        cv::subtract(image(from + direction), image(from), components[forward](from));
        // One difference serves both neighbours: a row of 3, 5, 9 has 2, 4, 0 forward and 0, 2, 4
        // backward.
        components[forward](from).copyTo(components[backward](from + direction));
    };
    addDifferences(kForwardX, kBackwardX, {1, 0});
    addDifferences(kForwardY, kBackwardY, {0, 1});
    return components;
}

/// Of 18 tiles, these go all the way round the turned sphere.
bool goesRound(std::size_t tileCount, std::size_t index) {
    return tileCount == 18 && (index == 0 || index == 8 || index == 13);
}

/// Makes the first column of a picture the right neighbour of its last one.
void closeRing(Components& components) {
    const cv::Mat& image = components[kIntensity];
    // With 5 in the last column and 7 in the first, both components get 2 at the seam, the same
    // sign as between inner columns.
    const cv::Mat across = image.col(0) - image.col(image.cols - 1);
    across.copyTo(components[kForwardX].col(image.cols - 1));
    across.copyTo(components[kBackwardX].col(0));
}

/// One component of the whole panorama: the mean of the tiles' ones, weighted by their masks. Where no tile
/// lies, differences are 0, and the intensity is the mean of all others: black would darken what is beside
/// it.
cv::Mat ComposePanoComponent(const std::vector<ReducedTile>& tiles, const std::vector<Components>& fields,
                             int component, cv::Size size) {
    cv::Mat3f sums = cv::Mat3f::zeros(size);
    cv::Mat1f weights = cv::Mat1f::zeros(size);
    for (std::size_t i = 0; i < tiles.size(); ++i) {
        // A tile without an image has an empty rectangle, so its missing fields are not read.
        const cv::Rect part = tiles[i].rect() & cv::Rect({}, size);
        const cv::Point inTile = part.tl() - tiles[i].corner;
        for (int y = 0; y < part.height; ++y) {
            const auto* values = fields[i][component].ptr<cv::Vec3f>(inTile.y + y) + inTile.x;
            const auto* mask = tiles[i].mask.ptr<uchar>(inTile.y + y) + inTile.x;
            for (int x = 0; x < part.width; ++x) {
                sums(part.y + y, part.x + x) += values[x] * static_cast<float>(mask[x]);
                weights(part.y + y, part.x + x) += static_cast<float>(mask[x]);
            }
        }
    }
    // Mask weights are whole numbers, so a total is either 0 or at least 1, and the limit only
    // prevents a division by 0. Values of 10 and 20 with weights of 255 and 85 give 4250 / 340 =
    // 12.5.
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x)
            sums(y, x) /= std::max(weights(y, x), 1.f);
    }
    if (component == kIntensity) sums.setTo(cv::mean(sums, weights > 0), weights == 0);
    return sums;
}

// Measured from the origin and not from the leftmost tile, because the corners index the composite
// directly: tiles that span columns 2 to 49 need a width of 50.
cv::Size sizeThatHolds(const std::vector<ReducedTile>& tiles) {
    cv::Rect bounds;
    for (const ReducedTile& tile : tiles)
        bounds |= tile.rect();
    return bounds.br();
}

std::vector<cv::Mat> composites(const std::vector<ReducedTile>& tiles, cv::Size size) {
    std::vector<Components> fields(tiles.size());
    for (std::size_t i = 0; i < tiles.size(); ++i) {
        if (tiles[i].image.empty()) continue;
        fields[i] = CalcGradientFields(tiles[i].image);
        if (goesRound(tiles.size(), i)) closeRing(fields[i]);
    }
    std::vector<cv::Mat> result(kComponentCount);
    // Each task writes an entry of its own and only reads the shared fields.
    tbb::parallel_for(0, int{kComponentCount}, [&](int component) {
        result[component] = ComposePanoComponent(tiles, fields, component, size);
    });
    return result;
}

}  // namespace

Status MLPCompensator(WarpedTiles& tiles, const FrameFormat& format, double mlp_scale,
                      const StopCheck& mustStop) {
    if (const Status supported = format.checkSupported(); !supported.ok()) return supported;
    // The negated form refuses a NaN too.
    if (!(mlp_scale >= 0.01 && mlp_scale <= 1)) {
        return Status(Status::kInvalidParam, "mlp_scale should in range [ 0.01 , 1. ]");
    }
    Stopwatch total, step;
    // The scale must be final before the tiles are reduced, since the sphere's width is computed
    // from it as well.
    if (tiles.isFullSphere()) mlp_scale = TurnedSphere::evenScale(tiles.full_pano_w_, mlp_scale);
    std::vector<ReducedTile> reduced = reducedTiles(tiles, format, mlp_scale, mustStop);
    if (mustStop()) return success();
    std::optional<TurnedSphere> sphere;
    if (tiles.isFullSphere()) sphere.emplace(reduced, cvRound(tiles.full_pano_w_ * mlp_scale));
    const double prepare = step.lap();

    cv::Mat blended;
    QORM_TRY(sphere ? sphere->blendAround(composites(reduced, sphere->size()), blended)
                    : MLPBlender(composites(reduced, sizeThatHolds(reduced)), blended));
    const double solve = step.lap();
    if (mustStop()) return success();

    CalcuGainedImages(reduced, blended, tiles, sphere ? &*sphere : nullptr);
    LOG_I() << "qorm::elasticflow::BlendTools::MLPCompensatorRGBX total:" << total.milliseconds()
            << ", prepare_inputs:" << prepare << ", MLPBlender:" << solve
            << ", CalcuGainedImages:" << step.lap();
    return success();
}

}  // namespace qorm::elasticflow::BlendTools

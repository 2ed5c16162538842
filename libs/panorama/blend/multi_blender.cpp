/*
 * Blends tiles band by band, so that coarse colour changes fade over wide areas and fine detail
 * over narrow ones. Each tile becomes a bordered layer with a pyramid of bands and one of weights;
 * the layers are added into one sum per level, and the sums are divided by their weights and
 * collapsed. The order matters: the borders align a layer with the coarsest grid before it is
 * split, and the bands set how many levels of weights are built.
 */
#include <algorithm>
#include <bit>

#include <opencv2/imgproc.hpp>
#include <tbb/parallel_for.h>
#include <tbb/parallel_for_each.h>

#include "panorama/blend/blend_tools.h"
#include "panorama/blend/laplace_pyramid.h"
#include "panorama/time_logger.h"

namespace qorm::elasticflow::BlendTools {
namespace {

/// A pixel with less weight than this belongs to no tile.
constexpr float kLeastWeight = 1e-5f;

/// One tile on its way into the blend.
struct Layer {
    // A view of the tile's pixels until addBorder() copies them.
    cv::Mat image;
    cv::Mat mask;
    cv::Rect place;  ///< On the canvas.
    std::vector<cv::Mat> bands;
    std::vector<cv::Mat> weights;
};

/// The weighted sum of all tiles at one level of the pyramid.
struct Sum {
    cv::Mat3f values;
    cv::Mat1f weights;
};

// The shorter side limits the halvings: 1000 pixels allow 9 bands. An empty image has a bit width
// of 0 and gives -1, which MultiBlender() refuses.
int bandsThatFit(const WarpedTiles& tiles, int wanted) {
    int bands = wanted;
    for (const cv::Mat& image : tiles.warped_imgs_) {
        const auto side = static_cast<unsigned>(std::min(image.rows, image.cols));
        bands = std::min(bands, static_cast<int>(std::bit_width(side)) - 1);
    }
    return bands;
}

int roundedUp(int length, int unit) {
    return (length + unit - 1) / unit * unit;
}

// The matrices hold arbitrary values until clear() has run. Their sizes divide without remainder
// because the canvas is a multiple of 1 << bands.
std::vector<Sum> makeSums(cv::Size canvas, int bands) {
    std::vector<Sum> sums;
    for (int level = 0; level <= bands; ++level) {
        const cv::Size size = canvas / (1 << level);
        sums.push_back({.values = cv::Mat3f(size), .weights = cv::Mat1f(size)});
    }
    return sums;
}

void clear(Sum& sum) {
    sum.values = cv::Vec3f();
    sum.weights = 0.f;
}

/// What lies on the canvas of each tile.
std::vector<Layer> layersOf(const WarpedTiles& tiles, cv::Rect canvas) {
    std::vector<Layer> layers;
    for (int i = 0; i < tiles.count(); ++i) {
        const cv::Mat &image = tiles.warped_imgs_[i], &mask = tiles.warped_masks_[i];
        CV_Assert(image.channels() == 3 && mask.type() == CV_8UC1 && mask.size() == image.size());
        const cv::Rect seen = cv::Rect(tiles.corners_[i], image.size()) & canvas;
        if (seen.empty()) continue;
        const cv::Rect inTile = seen - tiles.corners_[i];
        layers.push_back({.image = image(inTile), .mask = mask(inTile), .place = seen - canvas.tl()});
    }
    return layers;
}

/// Gives the layer room for its blurs, out to edges that are whole pixels at the coarsest level.
void addBorder(Layer& layer, cv::Size canvas, int unit) {
    // With a unit of 8, edges at 100 and 200 move out to 76 and 224, then to 72 and 224, so the
    // corner divides evenly at each level. The canvas is itself a multiple of the unit, so
    // rounding up stays on it.
    const cv::Point gap(3 * unit, 3 * unit);
    const cv::Rect wanted = cv::Rect(layer.place.tl() - gap, layer.place.br() + gap) & cv::Rect({}, canvas);
    const cv::Rect bordered(cv::Point(wanted.x / unit * unit, wanted.y / unit * unit),
                            cv::Point(roundedUp(wanted.br().x, unit), roundedUp(wanted.br().y, unit)));
    const cv::Point before = layer.place.tl() - bordered.tl(), after = bordered.br() - layer.place.br();
    const auto withBorder = [&](const cv::Mat& plane, int border) {
        cv::Mat result;
        cv::copyMakeBorder(plane, result, before.y, after.y, before.x, after.x, border | cv::BORDER_ISOLATED);
        return result;
    };
    // Mirroring the image avoids a false edge in its bands. The mask gets zeros, so the border
    // counts only where blurred weights spread into it.
    layer = {.image = withBorder(layer.image, cv::BORDER_REFLECT),
             .mask = withBorder(layer.mask, cv::BORDER_CONSTANT),
             .place = bordered};
}

void buildWeights(Layer& layer) {
    layer.mask.convertTo(layer.weights.emplace_back(), CV_32F, 1. / 255);
    while (layer.weights.size() < layer.bands.size())
        layer.weights.push_back(BlenderUtils::PyrDownFast(layer.weights.back()));
}

void add(const cv::Mat3f& band, const cv::Mat1f& weights, cv::Point corner, Sum& sum) {
    tbb::parallel_for(0, band.rows, [&](int y) {
        const cv::Vec3f* value = band[y];
        const float* weight = weights[y];
        cv::Vec3f* values = sum.values[corner.y + y] + corner.x;
        float* total = sum.weights[corner.y + y] + corner.x;
        for (int x = 0; x < band.cols; ++x) {
            values[x] += value[x] * weight[x];
            total[x] += weight[x];
        }
    });
}

// Layers can overlap on the canvas, so they are added one after another; only the rows within a
// band run in parallel.
void accumulate(std::vector<Layer> layers, std::vector<Sum>& sums) {
    for (Layer& layer : layers) {
        for (std::size_t level = 0; level < sums.size(); ++level)
            add(layer.bands[level], layer.weights[level], layer.place.tl() / (1 << level), sums[level]);
        layer = {};
    }
}

// The small addend leaves uncovered pixels at 0 and hardly moves the others: 200 at weight 1
// becomes 199.998. The weights themselves stay as they are for the final mask.
void normalise(Sum& sum) {
    tbb::parallel_for(0, sum.values.rows, [&](int y) {
        cv::Vec3f* values = sum.values[y];
        const float* total = sum.weights[y];
        for (int x = 0; x < sum.values.cols; ++x)
            values[x] /= total[x] + kLeastWeight;
    });
}

/// Leaves the whole picture in the finest level.
void collapse(std::vector<Sum>& sums) {
    // This is the same bilinear enlargement that BuildLaplacePyramid() subtracted; another one
    // would leave traces of the bands in the picture.
    for (; sums.size() > 1; sums.pop_back()) {
        cv::Mat3f& finer = sums[sums.size() - 2].values;
        cv::Mat enlarged;
        cv::resize(sums.back().values, enlarged, finer.size());
        finer += enlarged;
    }
}

}  // namespace

Status MultiBlender(const WarpedTiles& tiles, cv::Mat& pano, cv::Mat& mask, int num_bands) {
    if (num_bands < 0) return Status(Status::kInvalidParam, "num_bands should >= 0");
    TimeLogger steps("qorm::elasticflow::BlendTools::MultiBlender");
    const int bands = bandsThatFit(tiles, num_bands);
    // This check must precede the shift below, which is undefined for a negative number of bands.
    if (tiles.count() == 0 || bands < 0) return Status(Status::kInvalidParam, "a frame is empty");
    steps.Mark("log2");
    const cv::Rect region = tiles.blendRegion();
    steps.Mark("resultRoi");
    const int unit = 1 << bands;
    const cv::Size canvas(roundedUp(region.width, unit), roundedUp(region.height, unit));
    std::vector<Sum> sums = makeSums(canvas, bands);
    steps.Mark("create matrix");
    tbb::parallel_for_each(sums, clear);
    steps.Mark("set to");
    std::vector<Layer> layers = layersOf(tiles, {region.tl(), canvas});
    steps.Mark("for create");
    tbb::parallel_for_each(layers, [&](Layer& layer) { addBorder(layer, canvas, unit); });
    steps.Mark("SizeAdjust");
    tbb::parallel_for_each(
        layers, [&](Layer& layer) { BlenderUtils::BuildLaplacePyramid(layer.image, bands, layer.bands); });
    steps.Mark("Laplace");
    tbb::parallel_for_each(layers, buildWeights);
    steps.Mark("PyrDownFast");
    accumulate(std::move(layers), sums);
    steps.Mark("dst weight");
    tbb::parallel_for_each(sums, normalise);
    steps.Mark("double");
    collapse(sums);
    const cv::Rect result({}, region.size());
    // Blended bands can overshoot near edges; for integer samples the conversion clips them to the
    // range.
    sums[0].values(result).convertTo(pano, tiles.warped_imgs_[0].depth());
    steps.Mark("PyrUpFastAdd");
    // The finest weights are not blurred, so the least one above 0 is 1 / 255, about 0.0039, and
    // passes the threshold.
    mask = sums[0].weights(result) >= kLeastWeight;
    steps.Mark("mask_row");
    return success();
}

}  // namespace qorm::elasticflow::BlendTools

/*
 * Fits a tile into the panorama inside a row view, where both are resampled to the same grid. Flow
 * matches between them yield a smooth warp, the warped tile gets a seam against the panorama, and
 * the results are carried back to the tile's rectangle. The order matters: the seam must be sought
 * on the bent tile, and the maps must go through the same warp as the masks.
 */
#include "panorama/sphere/ring_fit.h"

#include <opencv2/imgproc.hpp>

namespace qorm::elasticflow {
namespace {

// Takes (side - 1) / 2 pixels off the mask's outline. OpenCV's default border does not eat in from
// the image's own edges.
void erode(cv::Mat& mask, int side) {
    cv::erode(mask, mask, cv::getStructuringElement(cv::MORPH_RECT, {side, side}));
}

/// Keeps the tile away from the view's edges, beyond which a warp would find nothing to read.
void clearBorder(cv::Mat& mask) {
    constexpr int kWidth = 15;
    const cv::Rect inner(cv::Point(kWidth, kWidth),
                         cv::Point(mask.cols - kWidth + 1, mask.rows - kWidth + 1));
    cv::Mat cleared = cv::Mat::zeros(mask.size(), mask.type());
    mask(inner).copyTo(cleared(inner));
    mask = cleared;
}

cv::Mat readThrough(const cv::Mat& source, const cv::Mat& map) {
    cv::Mat result;
    cv::remap(source, result, map, cv::noArray(), cv::INTER_LINEAR, cv::BORDER_CONSTANT);
    return result;
}

// An empty warp means no bending, so the map passes through unchanged.
cv::Mat bend(const cv::Mat& map, const RemapMaps& warp) {
    return warp.empty() ? map : warp.read(map, cv::INTER_CUBIC, cv::BORDER_CONSTANT);
}

/// Empty if the pairs are too few.
RemapMaps fitWarp(PointPairs pairs, cv::Size tile, const CaptureLayout& layout) {
    // The warp needs at least 11 pairs with 25 tiles and 16 otherwise. Lambda grows with the
    // tile's area: 1000 by 500 pixels give 50 or 500.
    const bool isSupple = layout.num_images_ == 25;
    if (pairs.size() <= (isSupple ? 10U : 15U)) return {};
    const double lambda = tile.area() * (isSupple ? 0.0001 : 0.001);
    return CalcTpsWarpMap(std::move(pairs), {RowView::kSide, RowView::kSide}, {.lambda = lambda}).maps;
}

}  // namespace

RingFit fitInRowView(const RowView& view, const RingTile& tile, const MaskedImage& panorama,
                     FlowMatcher& matcher, const StitchSettings& settings) {
    const cv::Size panoSize = panorama.image.size();
    const cv::Mat toPanorama = view.CalcRowViewMap(panoSize);
    // Shifts panorama coordinates to the tile's rectangle: x = 1200 becomes 200 if the rectangle
    // starts at 1000.
    const cv::Mat toTile = toPanorama - cv::Scalar(tile.rect.x, tile.rect.y);
    MaskedImage reference{RemapWrapPadded(panorama.image, toPanorama),
                          RemapWrapPadded(panorama.mask, toPanorama)};
    MaskedImage seen{RemapWrapPadded(tile.picture.cutOut(), toTile),
                     RemapWrapPadded(tile.picture.mask, toTile)};
    clearBorder(seen.mask);
    erode(seen.mask, 3);

    FlowPoints points = matcher.GetFlowPoints2({.frame = seen.image,
                                                .reference = reference.image,
                                                .code = reference.mask + seen.mask,
                                                .frameMask = seen.mask * 255,
                                                .referenceMask = reference.mask * 255,
                                                .step = tile.step,
                                                .panoWidth = panoSize.width});
    const RemapMaps warp = fitWarp(std::move(points.pairs), tile.rect.size(), settings.layout);
    seen = seen.bent(warp);
    // Bending can push the tile back into the edge strip, so it is cleared again.
    clearBorder(seen.mask);

    const bool isLast = closesZenith(settings.layout.num_images_, tile.step);
    // Done after matching, so the flow still saw the full mask. A margin of 20 gives a side of 41,
    // which takes off 20 pixels all round; the closing tile loses just 1.
    erode(reference.mask, isLast ? 3 : 2 * settings.flow_margin_ + 1);
    const cv::Mat seamMask = FindTileSeam(reference, seen, {0, 0}, settings);

    const cv::Mat toView = view.CalcRowViewInvMap(panoSize, tile.rect);
    // Resamples the coordinate maps instead of the picture: into the view, through the warp and
    // back. The masks were bent in the view already and need only the way back.
    const auto bentMap = [&](const cv::Mat& map) {
        return readThrough(bend(RemapWrapPadded(map, toTile), warp), toView);
    };
    return {.maps = {bentMap(tile.maps.map_x), bentMap(tile.maps.map_y)},
            .cut = {.tileMask = readThrough(seen.mask, toView), .seamMask = readThrough(seamMask, toView)}};
}

}  // namespace qorm::elasticflow

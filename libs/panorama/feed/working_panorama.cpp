/*
 * Keeps a picture of the tiles pasted so far and a mask of what they cover. A new tile is compared
 * with its rectangle there, bent by its warp, cut along a seam against the whole panorama and
 * pasted, which makes it part of the reference for the next tile. The arithmetic on the masks
 * depends on their values being 0 or 1.
 */
#include "panorama/feed/working_panorama.h"

#include <opencv2/imgproc.hpp>

#include "panorama/blend/graph_cut.h"

namespace qorm::elasticflow {
namespace {

MaskedImage withSwappedHalves(const MaskedImage& picture) {
    return {swapHalves(picture.image), swapHalves(picture.mask)};
}

cv::UMat seamImage(const cv::Mat& picture, const StitchSettings& settings) {
    cv::Mat colours = picture;
    if (picture.channels() == 4) cv::cvtColor(picture, colours, cv::COLOR_BGRA2BGR);
    // The floats get new memory, so `picture`, which may share the panorama's pixels, isn't
    // changed.
    colours.convertTo(colours, CV_32F);
    cv::UMat small;
    cv::resize(colours, small, {}, settings.tileSeamScale(), settings.tileSeamScale(), cv::INTER_AREA);
    if (settings.layout.isFullSphere()) cv::blur(small, small, {5, 5});
    return small;
}

// The average is rounded back to 0 or 1: 12 covered pixels of 16 give 0.75 and so 1, while 4 give
// 0.
cv::UMat seamMask(const cv::Mat& mask, double scale) {
    cv::UMat small;
    cv::resize(mask, small, {}, scale, scale, cv::INTER_AREA);
    return small;
}

}  // namespace

cv::Mat MaskedImage::cutOut() const {
    cv::Mat result = cv::Mat::zeros(image.size(), image.type());
    image.copyTo(result, mask);
    return result;
}

MaskedImage MaskedImage::bent(const RemapMaps& warp) const {
    if (warp.empty()) return *this;
    // The image is mirrored beyond its edges but the mask reads 0 there, so mirrored pixels don't
    // count as shown.
    return {warp.read(image, cv::INTER_LINEAR, cv::BORDER_REFLECT),
            warp.read(mask, cv::INTER_LINEAR, cv::BORDER_CONSTANT)};
}

cv::Mat FindTileSeam(const MaskedImage& reference, const MaskedImage& tile, cv::Point corner,
                     const StitchSettings& settings) {
    const double scale = settings.tileSeamScale();
    std::vector<cv::UMat> masks{seamMask(reference.mask, scale), seamMask(tile.mask, scale)};
    cutAlongSeams({seamImage(reference.image, settings), seamImage(tile.image, settings)},
                  {cv::Point(), scaledCorner(corner, scale)}, masks);
    cv::Mat kept;
    // The second mask is what the cut leaves of the tile. Enlarged, it can spill over the tile's
    // own edge, hence the `&`.
    cv::resize(masks[1], kept, tile.mask.size(), 0, 0, cv::INTER_LINEAR_EXACT);
    return kept & tile.mask;
}

WorkingPanorama::WorkingPanorama(cv::Size size, int channels)
    : pano_work_img_(cv::Mat::zeros(size, CV_8UC(channels))),
      pano_cover_mask_(cv::Mat::zeros(size, CV_8UC1)) {}

// The reference shares the panorama's pixels, so a later paste changes it too.
Overlap WorkingPanorama::overlapWith(const MaskedImage& tile, cv::Rect rect, int step) const {
    return {.frame = tile.cutOut(),
            .reference = pano_work_img_(rect),
            .code = pano_cover_mask_(rect) + tile.mask,
            .step = step,
            .panoWidth = pano_work_img_.cols};
}

// The square reaches 7 pixels beyond the overlap on each side. The masks stay as they are, so
// blackened pixels still count as covered.
void WorkingPanorama::BlankEarlyOverlap(MaskedImage& tile, cv::Rect rect) {
    cv::Mat around;
    cv::dilate(pano_cover_mask_(rect) & tile.mask, around,
               cv::getStructuringElement(cv::MORPH_RECT, {15, 15}));
    tile.image.setTo(0, around);
    pano_work_img_(rect).setTo(0, around);
}

void WorkingPanorama::paste(const MaskedImage& tile, cv::Rect rect) {
    tile.image.copyTo(pano_work_img_(rect), tile.mask);
    pano_cover_mask_(rect) |= tile.mask;
}

TileCut WorkingPanorama::pasteAlongSeam(const MaskedImage& tile, cv::Rect rect, const TileWarp& warp,
                                        const StitchSettings& settings) {
    // Swapping twice gives the picture back, since all widths are even.
    const auto turned = [&](const MaskedImage& picture) {
        return warp.wraparound_ ? withSwappedHalves(picture) : picture;
    };
    // With the halves swapped, an overlap over the panorama's two ends lies in one piece for the
    // bend and the seam.
    const MaskedImage bent = turned(tile).bent(warp.maps);
    // The seam must be found before the paste, while the panorama still shows only what came
    // before this tile.
    const MaskedImage kept = turned({bent.image, FindTileSeam(turned(whole()), bent, rect.tl(), settings)});
    paste(kept, rect);
    return {.tileMask = warp.wraparound_ ? swapHalves(bent.mask) : bent.mask, .seamMask = kept.mask};
}

}  // namespace qorm::elasticflow

/*
 * Turns the tiles' masks into blend weights and paints where tiles meet. GraphCutSeamFinder cuts
 * along seams on small copies, then enlarges the cut masks, limits them to the full-size ones and
 * blurs them. PrepareBlendMasks enlarges and blurs without looking for seams. Both overwrite
 * tiles.warped_masks_, in which DrawSeamOverlay looks for pixels where more than one tile has a
 * high weight.
 */
#include <opencv2/imgproc.hpp>
#include <tbb/parallel_for.h>

#include "foundation/log.h"
#include "foundation/stopwatch.h"
#include "panorama/blend/blend_tools.h"
#include "panorama/blend/graph_cut.h"

namespace qorm::elasticflow::BlendTools {
namespace {

/// 255 wherever the enlarged mask has anything.
cv::Mat enlargedMask(const cv::Mat& mask, cv::Size size) {
    cv::Mat large;
    cv::resize(mask, large, size, 0, 0, cv::INTER_LINEAR_EXACT);
    // Interpolation leaves values between 0 and 255 along the edge. They all become 255, so the
    // enlarged mask errs on the large side.
    cv::threshold(large, large, 0, 255, cv::THRESH_BINARY);
    return large;
}

// Deep copies, so what changes in the device masks reaches the CPU masks only when it is copied
// back.
std::vector<cv::UMat> uploaded(const std::vector<cv::Mat>& images) {
    std::vector<cv::UMat> copies(images.size());
    for (std::size_t i = 0; i < images.size(); ++i)
        images[i].copyTo(copies[i]);
    return copies;
}

}  // namespace

Status GraphCutSeamFinder(WarpedTiles& tiles, const FrameFormat& format, double seam_scale,
                          const StopCheck& mustStop) {
    // Written as a negation so that NaN is refused too.
    if (!(seam_scale >= 0.01 && seam_scale <= 1)) {
        return Status(Status::kInvalidParam, "seam_scale should in range [ 0.01 , 1. ]");
    }
    Stopwatch total, step;
    std::vector<cv::Mat> images(tiles.count()), masks(tiles.count());
    tbb::parallel_for(0, tiles.count(), [&](int i) {
        images[i] = tiles.reduced(i, seam_scale, format);
        cv::resize(tiles.warped_masks_[i], masks[i], {}, seam_scale, seam_scale, cv::INTER_NEAREST);
    });
    const double resize = step.lap();

    std::vector<cv::Point> corners;
    for (int i = 0; i < tiles.count(); ++i) {
        // The empty kernel stands for 3 x 3 pixels. A mask loses one small pixel along its edge,
        // where the reduced picture may be mixed with what lies outside.
        cv::erode(masks[i], masks[i], cv::Mat());
        corners.push_back(scaledCorner(tiles.corners_[i], seam_scale));
    }
    const double preprocess = step.lap();

    const std::vector<cv::UMat> deviceImages = uploaded(images);
    std::vector<cv::UMat> deviceMasks = uploaded(masks);
    const double upload = step.lap();

    cutAlongSeams(deviceImages, corners, deviceMasks, mustStop);
    // A stop is no failure here. The full-size masks are still as they came, and the caller has to
    // ask mustStop itself.
    if (mustStop()) return success();
    const double find = step.lap();

    for (int i = 0; i < tiles.count(); ++i)
        deviceMasks[i].copyTo(masks[i]);
    const double download = step.lap();

    tbb::parallel_for(0, tiles.count(), [&](int i) {
        cv::Mat& mask = tiles.warped_masks_[i];
        // At a straight cut the window of 17 columns makes a ramp in steps of 15: 9 covered
        // columns give 135 just inside, 8 give 120 just outside.
        cv::blur(enlargedMask(masks[i], mask.size()) & mask, mask, {17, 17});
    });
    LOG_I() << "qorm::elasticflow::BlendTools::GraphCutSeamFinder total:" << total.milliseconds()
            << ", resize:" << resize << ", preprocess:" << preprocess << ", upoad2UMat:" << upload
            << ", seam_finder:" << find << ", downoadUMat:" << download << ", upscale_mask:" << step.lap();
    return success();
}

Status PrepareBlendMasks(WarpedTiles& tiles) {
    tbb::parallel_for(0, tiles.count(), [&](int i) {
        cv::Mat& mask = tiles.warped_masks_[i];
        cv::blur(enlargedMask(mask, tiles.warped_sizes_[i]), mask, {7, 7});
    });
    return success();
}

Status DrawSeamOverlay(const WarpedTiles& tiles, cv::Mat& pano, float seam_weight) {
    if (pano.empty()) return Status(Status::kInvalidParam, "result is empty");
    if (!(seam_weight >= 0 && seam_weight <= 1)) {
        return Status(Status::kInvalidParam, "seam_weight should in range [ 0.f , 1.f ]");
    }
    // On the ramp of a 17-pixel blur, 7 covered columns give 105 and count, 6 give 90 and do not.
    // Where two such masks meet exactly, four columns are painted.
    constexpr int kLeastCovering = 101;
    const cv::Rect shown(tiles.blendRegion().tl(), pano.size());
    cv::Mat coverage = cv::Mat::zeros(pano.size(), CV_8UC1);
    for (int i = 0; i < tiles.count(); ++i) {
        const cv::Rect part = tiles.rect(i) & shown;
        if (part.empty()) continue;
        cv::Mat counts = coverage(part - shown.tl());
        cv::add(counts, 1, counts, tiles.warped_masks_[i](part - tiles.corners_[i]) >= kLeastCovering);
    }
    cv::Mat painted = pano.clone();
    painted.setTo(cv::Scalar(0, 0, 255), coverage > 1);
    cv::addWeighted(pano, 1 - seam_weight, painted, seam_weight, 0, pano);
    return success();
}

}  // namespace qorm::elasticflow::BlendTools

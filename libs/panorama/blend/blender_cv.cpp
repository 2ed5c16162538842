/*
 * Feeds the tiles to one of OpenCV's stitching blenders and brings the panorama back to the depth
 * that the tiles came in. The blender collects one tile after another between `prepare` and
 * `blend`, so only the conversions around it run in parallel.
 */
#include <opencv2/imgproc.hpp>
#include <opencv2/stitching/detail/blenders.hpp>
#include <tbb/parallel_for_each.h>

#include "panorama/blend/blend_tools.h"
#include "panorama/time_logger.h"

namespace qorm::elasticflow::BlendTools {
namespace {

constexpr int kBands = 5;
constexpr float kFeatherSharpness = 0.02f;

/// Null for a value that is no method.
std::unique_ptr<cv::detail::Blender> makeBlender(BlenderMethod method) {
    switch (method) {
        case BlenderMethod::MultiBand:
            return std::make_unique<cv::detail::MultiBandBlender>(/*try_gpu=*/false, kBands, CV_32F);
        case BlenderMethod::Feather:
            return std::make_unique<cv::detail::FeatherBlender>(kFeatherSharpness);
    }
    return nullptr;
}

}  // namespace

Status BlenderCV(WarpedTiles& tiles, cv::Mat& pano, cv::Mat& mask, BlenderMethod method) {
    TimeLogger steps("qorm::elasticflow::BlendTools::BlenderCV");
    const std::unique_ptr<cv::detail::Blender> blender = makeBlender(method);
    if (!blender)
        return Status(Status::kUnsupported,
                      "method should be BlenderMethod::MultiBand or BlenderMethod::Feather");
    if (tiles.count() == 0) return Status(Status::kInvalidParam, "a frame is empty");
    steps.Mark("MultiBandBlender");

    std::vector<cv::Mat>& frames = tiles.warped_imgs_;
    // Read before the frames become 16-bit below, since the panorama is converted back to it at
    // the end, which also clamps values that blending pushed out of range.
    const int depth = frames[0].depth();
    if (frames[0].channels() == 4)
        tbb::parallel_for_each(frames,
                               [](cv::Mat& frame) { cv::cvtColor(frame, frame, cv::COLOR_BGRA2BGR); });
    // Copying the vector copies only headers that share their pixels; the clones give these masks
    // pixels of their own.
    std::vector<cv::Mat> masks = tiles.warped_masks_;
    tbb::parallel_for_each(masks, [](cv::Mat& each) { each = each.clone(); });
    steps.Mark("Clone");
    const cv::Rect region = tiles.blendRegion();
    blender->prepare(region);
    steps.Mark("Prepare");
    tbb::parallel_for_each(frames, [](cv::Mat& frame) { frame.convertTo(frame, CV_16S); });
    for (int i = 0; i < tiles.count(); ++i) {
        // Only the part inside the prepared region is fed. A tile 100 wide at x = -10, with a
        // region from 0, is seen for 90 columns, starting at its own column 10.
        const cv::Rect seen = cv::Rect(tiles.corners_[i], frames[i].size()) & region;
        const cv::Rect inTile = seen - tiles.corners_[i];
        if (!seen.empty()) blender->feed(frames[i](inTile), masks[i](inTile), seen.tl());
    }
    steps.Mark("Feed");
    tiles.warped_masks_ = std::move(masks);
    steps.Mark("Swap");
    blender->blend(pano, mask);
    pano.convertTo(pano, depth);
    steps.Mark("Blender");
    return success();
}

}  // namespace qorm::elasticflow::BlendTools

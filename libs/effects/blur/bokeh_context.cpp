/*
 * Makes a map for each frame from the person's matte, the hands and, in the depth mode, a depth
 * estimate; with it the rest of a picture is then blurred or replaced. Open builds the engine that
 * the map and the blur need, while the replacement works without it. The context holds just one
 * frame with its map, so GetResult has to come before the next frame is processed. The count of
 * frames is shared by all contexts and also sets the rhythm of the depth estimates.
 */
#include "effects/blur/bokeh_context.h"

#include <algorithm>

#include <opencv2/imgproc.hpp>

#include "effects/blur/cpu/bokeh.h"
#include "effects/blur/cpu/coc_maps.h"
#include "effects/blur/cpu/composite.h"
#include "effects/blur/cpu/depth_task.h"
#include "effects/blur/cpu/step_times.h"
#include "effects/blur/hands/hand_follower.h"
#include "effects/blur/i420.h"
#include "foundation/log_repeats.h"
#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/matting/segmentor.h"

namespace vexa::bokeh {
namespace {

using qelog::StringPrintf;

constexpr int kDepthInterval = 3;  // Frames.

/// Segmentation and map, of all contexts.
StepTimes<2> frameTimes;

void countFrame(double segmenting, double mapping) {
    const auto [frames, average] = frameTimes.add({segmenting, mapping});
    LOG_RARELY(LOG_V()) << StringPrintf(
        "Frame: %lld, cur: Seg: %.2f, Boekh: %.2f, Total: %.2f, avg: Seg: %.2f, Bokeh: %.2f, Total: %.2f\n",
        frames, segmenting, mapping, segmenting + mapping, average[0], average[1], average[0] + average[1]);
}

/// The stronger the blur, the less what is near keeps of its sharpness: at the strongest, all is hidden
/// alike.
float leastCocOf(int radius) {
    // With 12 as the largest radius, 6 gives 0.25, and 12 or more gives 1.
    const float strength = std::min(static_cast<float>(radius) / kLargestRadius, 1.0f);
    return strength * strength;
}

bool hasFormat(const cv::Mat& frame, ImageFormat format) {
    return format == ImageFormat::I420 ? qorm::isI420(frame) : !frame.empty() && frame.type() == CV_8UC3;
}

bool isMap(const cv::Mat& map) {
    return !map.empty() && map.type() == CV_32FC1;
}

}  // namespace

BokehContext::BokehContext(BokehConfig config) : config_(config) {
    LOG_V() << StringPrintf("========> Init Blur Mode: %d <========\n", static_cast<int>(config.blur_mode));
}

BokehContext::~BokehContext() = default;

int BokehContext::Open(std::shared_ptr<Segmentor> segmentor, std::shared_ptr<DepthEstimator> depthEstimator) {
    // The engine goes first and comes back last, so it exists only when all checks have passed.
    // BokehContextProcess and BlurImage take its absence for models that aren't ready.
    engine_.reset();
    segmentor_ = std::move(segmentor);
    if (const int code = segmentor_ ? segmentor_->GetStatus() : status::kNoImplementation) {
        LOG_V() << StringPrintf("failed to open segmentor, error code: %d\n", code);
        return kModelNotReady;
    }
    // A depth task from an earlier Open stays in use when no new estimator comes. One that does
    // come is checked in every mode.
    const bool lacksDepth = config_.blur_mode == BlurMode::Depth && !depthTask_;
    if (const int code = depthEstimator ? depthEstimator->GetStatus()
                         : lacksDepth   ? status::kNoImplementation
                                        : 0) {
        LOG_V() << StringPrintf("failed to open depth estimator, error code: %d\n", code);
        return kModelNotReady;
    }
    if (depthEstimator) depthTask_ = std::make_unique<DepthTask>(std::move(depthEstimator));
    engine_ = std::make_unique<Bokeh>(config_);
    return status::kOk;
}

void BokehContext::keepHands(hands::LoadNetworks load) {
    hands_ = std::make_unique<HandFollower>(config_.image_format, std::move(load));
}

int BokehContext::BokehContextProcess(const cv::Mat& frame, int radius, cv::Mat& out) {
    if (!hasFormat(frame, config_.image_format)) return status::kInvalidFormat;
    if (radius < 1) {
        // The stored frame and map aren't touched here, so GetResult still gives those of an
        // earlier frame.
        out = frame;
        return status::kOk;
    }
    Stopwatch watch;
    cv::Mat depth;
    // Where there is an engine there is a segmentor too, which updateMask uses without a check.
    int code = engine_ ? updateMask(frame) : kModelNotReady;
    if (code == status::kOk && config_.blur_mode == BlurMode::Depth) code = updateDepth(frame, depth);
    if (code != status::kOk) {
        VEXA_LOG_E("BokehContext BokehProcess failed, error code: %d\n", code);
        return code;
    }
    const double segmenting = watch.lap();
    map_ = engine_->BokehProcess(mask_, depth, handPlaces_);
    if (config_.blur_mode == BlurMode::Depth) map_ = withLeastCoc(map_, leastCocOf(radius));
    out = frame_ = frame;
    countFrame(segmenting, watch.lap());
    return status::kOk;
}

int BokehContext::updateMask(const cv::Mat& frame) {
    if (hands_) hands_->look(frame);
    SegmentationResult result;
    const int code = segmentor_->Segment(frame, &result);
    if (code == status::kOk) {
        mask_ = result.mask;
        // Hands go only into a fresh matte; an older one had its turn when it was new.
        if (hands_) handPlaces_ = hands_->draw(mask_);
    }
    // A failure gets out only as long as there has never been a matte.
    return mask_.empty() ? code : status::kOk;
}

/// An estimate begins with each third frame, and has to be done two frames later.
int BokehContext::updateDepth(const cv::Mat& frame, cv::Mat& depth) {
    // With one context, count 0 starts an estimate, 1 goes on with the older one, 2 waits for the
    // new one, and 3 starts the next. While there is no depth at all, the frame starts an estimate
    // and waits at once. Frames that fail aren't counted.
    const auto phase = frameTimes.runs() % kDepthInterval;
    const bool missing = depthTask_->latest().depth.empty();
    if (missing || phase == 0) depthTask_->start(frame);
    if (missing || phase == kDepthInterval - 1) depthTask_->wait();
    // Read again, because the wait may have brought a newer one.
    const DepthTask::Estimate estimate = depthTask_->latest();
    depth = estimate.depth;
    return estimate.code;
}

void BokehContext::GetResult(cv::Mat& image, cv::Mat& map) const {
    image = frame_;
    map = map_;
}

int BokehContext::BlurImage(cv::Mat& image, const cv::Mat& map, int radius) {
    if (!engine_) return kModelNotReady;
    if (!hasFormat(image, config_.image_format) || !isMap(map) || radius < 1) {
        VEXA_LOG_E("Bokeh Process failed, error code: %d\n", status::kInvalidFormat);
        return status::kInvalidFormat;
    }
    // This overload blurs; the one that BokehContextProcess calls makes the map.
    image = engine_->BokehProcess(image, map, radius);
    return status::kOk;
}

int BokehContext::BackGroundCap(cv::Mat& frame, const cv::Mat& background, const cv::Mat& mask) const {
    const ImageFormat format = config_.image_format;
    if (!hasFormat(frame, format) || !hasFormat(background, format) || background.size() != frame.size() ||
        !isMap(mask)) {
        return status::kInvalidFormat;
    }
    Stopwatch watch;
    // The frame is both source and target. The guided mask is computed before composite begins, so
    // it still sees the untouched frame.
    composite({.person = frame, .background = background, .result = frame, .format = format},
              guidedBy(frame, format, mask), kEdgeOfPerson);

    static StepTimes<1> times;
    const auto [average] = times.add({watch.lap()}).average;
    LOG_RARELY(LOG_V()) << StringPrintf("ave_post: %.2f\n", average);
    return status::kOk;
}

}  // namespace vexa::bokeh

/*
 * Runs the stream as a pipeline with one frame in between: queue makes the map of the new frame,
 * while the waiting one is blurred. Calls with A, B and an empty frame give A unblurred, A blurred
 * and B blurred. A graphics engine that fails is dropped for good, and the processor then blurs
 * that same frame.
 */
#include "effects/blur/bokeh_wrapper.h"

#include <utility>

#include <tbb/parallel_invoke.h>

#include "effects/blur/bokeh_context.h"
#include "effects/blur/gpu/image_blur_vk.h"
#include "foundation/log.h"
#include "image/vulkan/vulkan_feature.h"
#include "platform/system/machine.h"
#include "vision/common/status.h"
#include "vision/hands/hand_networks.h"

namespace zurn::bokeh_blur {

namespace {

using vexa::status::kOk;

/// Where the processor only plays a graphics card, its own code is many times as fast.
bool graphicsCardWorks() {
    return platform::machine::hasGraphicsCard() && qorm::vulkan_feature::VulkanSupportNotConfig();
}

}  // namespace

BokehWrapper::BokehWrapper()
    : BokehWrapper(graphicsCardWorks() ? std::make_shared<qorm::ImageBlurVK>() : nullptr) {}

BokehWrapper::BokehWrapper(std::shared_ptr<qorm::ImageBlurBase> gpuBlur) : blur_(std::move(gpuBlur)) {}

BokehWrapper::~BokehWrapper() = default;

int BokehWrapper::CreateBokehContext(vexa::bokeh::BokehConfig config,
                                     std::shared_ptr<vexa::Segmentor> segmentor,
                                     std::shared_ptr<vexa::DepthEstimator> depthEstimator) {
    context_ = std::make_unique<vexa::bokeh::BokehContext>(config);
    return context_->Open(std::move(segmentor), std::move(depthEstimator));
}

void BokehWrapper::keepHands(vexa::hands::LoadNetworks load) {
    context_->keepHands(std::move(load));
}

qorm::Status BokehWrapper::InitBlur(int width, int height, bool highlight, vexa::bokeh::BlurMode mode) {
    waiting_.reset();
    if (width <= 0 || height <= 0 || width % 2 != 0 || height % 2 != 0)
        return qorm::Status(qorm::Status::kInvalidParam, "no I420 frame has this size");
    // A failure here only costs the graphics card, so the caller still gets success.
    if (blur_) giveUpGpuUnless(blur_->Init(width, height, highlight, mode));
    return qorm::success();
}

int BokehWrapper::Process(const cv::Mat& in, cv::Mat& out, int radius) {
    const cv::Mat next = in;  // `out` may be the same matrix.
    out.release();
    if (!context_) return vexa::bokeh::kModelNotReady;
    // With such a radius BokehContextProcess succeeds without a new map, and queue would then
    // store an older frame.
    if (radius < 1) return vexa::status::kInvalidFormat;

    if (!waiting_) {
        const int code = queue(next, radius);
        if (code == kOk) out = next;
        return code;
    }
    // Takes the frame out before queue fills the place again. If queue fails, this frame is
    // dropped too, and the next call starts afresh.
    MappedFrame due = *std::exchange(waiting_, std::nullopt);
    bool blurred = false;
    int code = kOk;
    const auto queueNext = [&] { code = next.empty() ? kOk : queue(next, radius); };
    if (blur_) {
        // Both may run at once because they change nothing in common: one works on blur_ and the
        // due frame, the other on context_ and waiting_.
        tbb::parallel_invoke([&] { blurred = blurOnGpu(due, radius); }, queueNext);
    } else {
        queueNext();
    }
    // Comes after queue, as both need context_.
    if (code == kOk && !blurred) code = context_->BlurImage(due.frame, due.map, radius);
    if (code == kOk) out = due.frame;
    return code;
}

int BokehWrapper::queue(const cv::Mat& frame, int radius) {
    MappedFrame mapped;
    if (const int code = context_->BokehContextProcess(frame, radius, mapped.frame)) return code;
    context_->GetResult(mapped.frame, mapped.map);
    waiting_ = std::move(mapped);
    return kOk;
}

bool BokehWrapper::blurOnGpu(MappedFrame& mapped, int radius) {
    giveUpGpuUnless(blur_->BlurYUV(mapped.frame, mapped.map, radius));
    // An engine that is still there means that this blur succeeded, since a failure drops it.
    return usesGpu();
}

void BokehWrapper::giveUpGpuUnless(const qorm::Status& status) {
    if (status.ok()) return;
    LOG_E() << "the blur on the graphics card failed, the processor takes over: " << status.ToString();
    blur_.reset();
}

}  // namespace zurn::bokeh_blur

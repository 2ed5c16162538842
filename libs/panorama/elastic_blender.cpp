/*
 * Forwards the public calls to the engine that Open made, for the CPU or for Vulkan. Settings go
 * to the engine at once, while Init, Feed and Blend run through withoutExceptions, which turns
 * what OpenCV throws into a Status. Without an engine, calls that return a Status give notOpen,
 * and the others log the failure or do nothing.
 */
#include "panorama/elastic_blender.h"

#include <opencv2/core.hpp>

#include "image/failure.h"
#include "panorama/engine/elastic_blender_cpu.h"
#include "panorama/gpu/elastic_blender_vk.h"

namespace qorm::elasticflow {
namespace {

// The header repeats the number instead of including the layout; the build stops if the two
// differ.
static_assert(ElasticBlender::kRoomSweep == CaptureLayout::kRoomSweep);

// The default argument is evaluated where notOpen is called, so the report can point to the public
// method and not to this helper.
Status notOpen(std::int32_t code = Status::kUninitialized, Caller caller = Caller::current()) {
    return failedCheck(code, "!impl_", qelog::Level::Error, caller);
}

// Catches cv::Exception alone; others, such as std::bad_alloc, still reach the caller.
template <class Step>
Status withoutExceptions(const Step& step, Caller caller = Caller::current()) {
    try {
        return step();
    } catch (const cv::Exception& error) {
        return failedCheck(Status::kOpenCvError, error.err, qelog::Level::Error, caller);
    }
}

}  // namespace

Status ElasticBlender::Open(int width, int height, int layout_code, float map_scale, int type) {
    // The engines take the layout code first. It is an integer like the width and the height, so a
    // wrong order would still compile.
    if (type == kCpu) impl_ = std::make_shared<ElasticBlenderCPU>(layout_code, width, height, map_scale);
    if (type == kVulkan) impl_ = std::make_shared<ElasticBlenderVk>(layout_code, width, height, map_scale);
    return impl_ ? success() : notOpen(Status::kUnsupported);
}

Status ElasticBlender::SetPixelFormat(ePixelFormat format) {
    return impl_ ? impl_->settings().format.SetPixelFormat(format) : notOpen();
}

Status ElasticBlender::SetPitchOffset(float degrees) {
    if (!impl_) return notOpen();
    impl_->settings().pitch_offset_ = degrees;
    return success();
}

Status ElasticBlender::SetORQFov(float fov, bool mode) {
    return impl_ ? impl_->SetORQFov(fov, mode) : notOpen();
}

void ElasticBlender::SetWarpMode(int mode) {
    // There is no Status to return, so before Open the mode is dropped silently.
    if (impl_) impl_->settings().projection.transform_type_ = static_cast<TransformType>(mode);
}

Status ElasticBlender::SetProgressCallBack(std::function<void(float)> callback) {
    if (!impl_) return notOpen();
    QORM_TRY(impl_->progress().SetProgressCallBack(std::move(callback)));
    return success();
}

Status ElasticBlender::Init() {
    return impl_ ? withoutExceptions([&] { return impl_->Init(); }) : notOpen();
}

int ElasticBlender::GetBlendId(int step) const {
    if (!impl_) {
        logFailedCheck("!impl_");
        return 0;
    }
    const std::vector<int>& ids = impl_->blendIds();
    // With seven ids, steps 0 to 6 give a tile and step 7 gives -1, whereas a missing engine gives
    // 0.
    return step >= 0 && step < std::ssize(ids) ? ids[step] : -1;
}

Status ElasticBlender::Feed(const cv::Mat& frame) {
    return impl_ ? withoutExceptions([&] { return impl_->Feed(frame); }) : notOpen();
}

Status ElasticBlender::Blend(cv::Mat& out, bool is_preview) {
    return impl_ ? withoutExceptions([&] { return impl_->Blend(out, is_preview); }) : notOpen();
}

void ElasticBlender::Cancel() {
    // This may run beside Feed or Blend, so it touches nothing but the progress object. The
    // pointer is read without a lock, which is why Open must have returned.
    if (impl_) impl_->progress().Cancel();
}

void ElasticBlender::GetPanoAngleMap(cv::Mat& yaw_map, cv::Mat& pitch_map) const {
    if (!impl_) return logFailedCheck("!impl_");
    yaw_map = impl_->angleMaps().yawMap();
    pitch_map = impl_->angleMaps().pitchMap();
}

std::vector<cv::Point> ElasticBlender::ImgPoints2PanoPoints(const std::vector<cv::Point>& points, float yaw,
                                                            float pitch, float roll, float fov,
                                                            const cv::Mat& yaw_map,
                                                            const cv::Mat& pitch_map) {
    if (!impl_) {
        logFailedCheck("!impl_");
        return {};
    }
    return impl_->ImgPoints2PanoPoints(points, yaw, pitch, roll, fov, yaw_map, pitch_map);
}

}  // namespace qorm::elasticflow

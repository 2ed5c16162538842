/*
 * Runs one depth estimate at a time on a task group, so frame_ needs no lock of its own and the
 * mutex guards only latest_.
 */
#include "effects/blur/cpu/depth_task.h"

#include <exception>

#include "vision/common/log.h"

namespace vexa::bokeh {

DepthTask::~DepthTask() {
    group_.cancel();
    try {
        wait();
    } catch (const std::exception& error) {
        VEXA_LOG_E("depth estimate failed: %s\n", error.what());
    }
}

void DepthTask::start(const cv::Mat& frame) {
    // Rethrows what the estimate before threw, in which case the new frame is not started.
    wait();
    frame.copyTo(frame_);
    group_.run([this] {
        Estimate estimate;
        estimate.code = estimator_->Estimate(frame_, estimate.depth);
        const std::lock_guard lock(mutex_);
        latest_ = std::move(estimate);
    });
}

DepthTask::Estimate DepthTask::latest() const {
    const std::lock_guard lock(mutex_);
    return latest_;
}

}  // namespace vexa::bokeh

#pragma once

#include <memory>
#include <mutex>

#include <opencv2/core/mat.hpp>
#include <tbb/task_group.h>

#include "effects/blur/depth/depth_estimator.h"

namespace vexa::bokeh {

/// Estimates the depth of a frame beside the work on the next ones.
class DepthTask {
public:
    struct Estimate {
        int code = 0;
        cv::Mat depth;  ///< Empty before the first estimate, and after one that failed.
    };

    explicit DepthTask(std::shared_ptr<DepthEstimator> estimator) : estimator_(std::move(estimator)) {}
    /// Waits for an estimate that has begun.
    ~DepthTask();

    /// Returns at once, unless the estimate before is still under way.
    void start(const cv::Mat& frame);
    /// Throws what the estimator has thrown.
    void wait() { group_.wait(); }
    [[nodiscard]] Estimate latest() const;

private:
    std::shared_ptr<DepthEstimator> estimator_;
    cv::Mat frame_;  ///< A copy: a graphics card blurs the frame itself in place meanwhile.
    mutable std::mutex mutex_;
    Estimate latest_;
    tbb::task_group group_;
};

}  // namespace vexa::bokeh

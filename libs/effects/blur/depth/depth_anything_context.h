#pragma once

#include <memory>
#include <string>

#include "effects/blur/depth/depth_anything_config.h"
#include "effects/blur/depth/depth_estimator.h"
#include "vision/common/engine_type.h"

namespace vexa::depth_anything {

/// Depth estimation on the engine of the caller's choice.
class DepthAnythingContext : public DepthEstimator {
public:
    /// A model that can't be loaded shows in the status, but on ONNX Runtime it throws a std::exception.
    DepthAnythingContext(const std::string& modelPath, const DepthAnythingConfig& config, EngineType engine);

    int GetStatus() const override { return status_; }
    int Estimate(const cv::Mat& image, cv::Mat& depth) override;

private:
    int status_ = 0;
    std::shared_ptr<DepthEstimator> estimator_;
};

}  // namespace vexa::depth_anything

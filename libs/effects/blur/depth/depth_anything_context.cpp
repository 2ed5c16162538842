/*
 * Creates the estimator for the chosen engine and forwards frames to it. One that failed to load
 * is kept, so its own status answers each Estimate.
 */
#include "effects/blur/depth/depth_anything_context.h"

#include "effects/blur/depth/depth_anything.h"
#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa::depth_anything {

DepthAnythingContext::DepthAnythingContext(const std::string& modelPath, const DepthAnythingConfig& config,
                                           EngineType engine) {
    const log_util::LogGuard guard(__FILE_NAME__, &status_);
    const auto factory = DepthAnythingFactory::choose<MNNDepthAnythingFactory, TrtDepthAnythingFactory,
                                                      OrtDepthAnythingFactory>(engine);
    if (factory) estimator_ = factory->Create(modelPath, config);
    // Both a missing factory and a null estimator end as kNoImplementation, which Estimate then
    // returns.
    status_ = estimator_ ? estimator_->GetStatus() : status::kNoImplementation;
}

int DepthAnythingContext::Estimate(const cv::Mat& image, cv::Mat& depth) {
    return estimator_ ? estimator_->Estimate(image, depth) : status_;
}

}  // namespace vexa::depth_anything

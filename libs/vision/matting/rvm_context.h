#pragma once

#include <memory>
#include <string>

#include "vision/common/engine_type.h"
#include "vision/matting/rvm_config.h"
#include "vision/matting/segmentor.h"

namespace vexa::rvm {

/// Person matting on the engine of the caller's choice.
class RvmContext : public Segmentor {
public:
    /// A model that can't be loaded shows in the status; nothing is thrown.
    RvmContext(const std::string& modelPath, const RvmConfig& config, EngineType engine);

    int GetStatus() const override { return status_; }
    cv::Size GetInputSize() const override;
    int Segment(const cv::Mat& frame, SegmentationResult* result) override;

private:
    int status_ = 0;
    std::shared_ptr<Segmentor> segmentor_;
};

}  // namespace vexa::rvm

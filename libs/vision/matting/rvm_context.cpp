#include "vision/matting/rvm_context.h"

#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/matting/rvm_segmentors.h"

namespace vexa::rvm {

RvmContext::RvmContext(const std::string& modelPath, const RvmConfig& config, EngineType engine) {
    const log_util::LogGuard guard(__FILE_NAME__, &status_);
    LOG_V() << "Initializing RvmContext, engine type is: " << static_cast<int>(engine);
    try {
        const auto factory = RvmFactory::choose<MnnRvmFactory, TrtRvmFactory, OrtRvmFactory>(engine);
        if (factory) segmentor_ = factory->Create(modelPath, config);
    } catch (const std::exception& error) {
        VEXA_LOG_E("%s", error.what());
    }
    status_ = segmentor_ ? segmentor_->GetStatus() : status::kNoImplementation;
}

cv::Size RvmContext::GetInputSize() const {
    return segmentor_ ? segmentor_->GetInputSize() : cv::Size();
}

int RvmContext::Segment(const cv::Mat& frame, SegmentationResult* result) {
    return segmentor_ ? segmentor_->Segment(frame, result) : status_;
}

}  // namespace vexa::rvm

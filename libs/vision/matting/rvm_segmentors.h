#pragma once

#include <string>

#include "vision/frames/frame_input.h"
#include "vision/frames/map_run.h"
#include "vision/frames/model_factory.h"
#include "vision/matting/rvm_config.h"
#include "vision/matting/segmentor.h"

namespace vexa::rvm {

/// What matting is on every engine: the model gives a matte and four states, and takes the states back with
/// the next frame. They begin as zeros, and a failed run leaves them as they were.
class RvmSegmentor : public Segmentor {
public:
    int GetStatus() const final { return status_; }
    cv::Size GetInputSize() const final { return input_.size(); }
    int Segment(const cv::Mat& frame, SegmentationResult* result) final;

protected:
    explicit RvmSegmentor(const RvmConfig& config);
    const util::ModelDescriptionRecord& record() const { return description_->GetDescription(); }

    int status_ = 0;
    FrameInput input_;

private:
    virtual int run(const cv::Mat& input, cv::Mat& matte) = 0;
    virtual int carryStates() = 0;

    std::shared_ptr<const util::ModelDescription> description_;
};

class MNNRvmSegmentor : public RvmSegmentor {
public:
    MNNRvmSegmentor(const std::string& modelPath, const RvmConfig& config);

private:
    int run(const cv::Mat& input, cv::Mat& matte) override;
    int carryStates() override;

    util::MNNPipeline pipeline_;
};

/// Its states never leave the graphics card.
class TrtRvmSegmentor : public RvmSegmentor {
public:
    TrtRvmSegmentor(const std::string& modelPath, const RvmConfig& config);

private:
    int clearStates();
    int run(const cv::Mat& input, cv::Mat& matte) override;
    int carryStates() override;

    trt::TensorRTPipeline pipeline_;
};

/// Goes by the order of the model's tensors: the frame and the matte first, then the states.
class OrtRvmSegmentor : public RvmSegmentor {
public:
    /// Throws where the pipeline does.
    OrtRvmSegmentor(const std::string& modelPath, const RvmConfig& config);

private:
    int run(const cv::Mat& input, cv::Mat& matte) override;
    int carryStates() override;

    util::OrtPipeline pipeline_;
};

using RvmFactory = ModelFactory<Segmentor, RvmConfig>;
using MnnRvmFactory = RvmFactory::Of<MNNRvmSegmentor>;
using TrtRvmFactory = RvmFactory::Of<TrtRvmSegmentor>;
using OrtRvmFactory = RvmFactory::Of<OrtRvmSegmentor>;

}  // namespace vexa::rvm

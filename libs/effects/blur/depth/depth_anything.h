/*
 * Gives three inference engines one depth estimator interface. The base class holds what they
 * share, namely the status, the input preparation and the model description, and its Estimate
 * calls the private run of the derived class. The factories at the end let a caller create an
 * estimator without naming its class.
 */
#pragma once

#include <string>

#include "effects/blur/depth/depth_anything_config.h"
#include "effects/blur/depth/depth_estimator.h"
#include "vision/frames/frame_input.h"
#include "vision/frames/map_run.h"
#include "vision/frames/model_factory.h"

namespace vexa::depth_anything {

/// What depth estimation is on every engine: a frame in, and the model's output as it is.
class DepthAnything : public DepthEstimator {
public:
    int GetStatus() const final { return status_; }
    int Estimate(const cv::Mat& image, cv::Mat& depth) override;

protected:
    explicit DepthAnything(const DepthAnythingConfig& config);
    const util::ModelDescriptionRecord& record() const { return description_->GetDescription(); }

    // Written first by the base constructor, then by that of the engine if its pipeline fails;
    // Estimate only reads it.
    int status_ = 0;
    FrameInput input_;

private:
    // Called only with a prepared, non-empty image and a status of kOk, so an override need not
    // check either.
    virtual int run(const cv::Mat& input, cv::Mat& depth) = 0;

    // Shared with the config, so record() stays valid after the config is gone.
    std::shared_ptr<const util::ModelDescription> description_;
};

class MNNDepthAnything : public DepthAnything {
public:
    MNNDepthAnything(const std::string& modelPath, const DepthAnythingConfig& config);

private:
    int run(const cv::Mat& input, cv::Mat& depth) override;

    util::MNNPipeline pipeline_;
};

class TrtDepthAnything : public DepthAnything {
public:
    TrtDepthAnything(const std::string& modelPath, const DepthAnythingConfig& config);

private:
    int run(const cv::Mat& input, cv::Mat& depth) override;

    trt::TensorRTPipeline pipeline_;
};

class OrtDepthAnything : public DepthAnything {
public:
    /// Throws a std::exception when the model can't be loaded.
    OrtDepthAnything(const std::string& modelPath, const DepthAnythingConfig& config);
    int Estimate(const cv::Mat& image, cv::Mat& depth) override;

private:
    int run(const cv::Mat& input, cv::Mat& depth) override;

    util::OrtPipeline pipeline_;
};

using DepthAnythingFactory = ModelFactory<DepthEstimator, DepthAnythingConfig>;
using MNNDepthAnythingFactory = DepthAnythingFactory::Of<MNNDepthAnything>;
using TrtDepthAnythingFactory = DepthAnythingFactory::Of<TrtDepthAnything>;
using OrtDepthAnythingFactory = DepthAnythingFactory::Of<OrtDepthAnything>;

}  // namespace vexa::depth_anything

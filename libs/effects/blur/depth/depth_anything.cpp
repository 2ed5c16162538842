/*
 * Turns a frame into a depth map: the base class checks the image and the status, lets input_
 * prepare the image and hands it to run, which passes it through one engine's pipeline. The MNN
 * and TRT constructors leave a failed load in status_, so Estimate returns that code before it
 * reaches the pipeline. The ORT constructor throws instead.
 */
#include "effects/blur/depth/depth_anything.h"

#include <stdexcept>

#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa::depth_anything {

DepthAnything::DepthAnything(const DepthAnythingConfig& config)
    : input_(config), description_(config.model_description) {
    if (input_.size().empty()) status_ = status::kUnsupportedModelVersion;
}

int DepthAnything::Estimate(const cv::Mat& image, cv::Mat& depth) {
    // Checked before the status, so an empty image gives kEmptyImage even when the model has
    // failed to load.
    if (image.empty()) return status::kEmptyImage;
    if (status_ != status::kOk) return status_;
    return run(input_.prepare(image), depth);
}

MNNDepthAnything::MNNDepthAnything(const std::string& modelPath, const DepthAnythingConfig& config)
    : DepthAnything(config), pipeline_(modelPath, config.model_description, config.mnnConfigWithCache()) {
    const log_util::LogGuard guard(__FILE_NAME__, &status_);
    if (const int result = pipeline_.GetStatus()) {
        VEXA_LOG_E("MNNDepthAnything::Create dpt model failed, please check model path");
        // Replaces the base class's code if both have failed.
        status_ = result;
    }
    // front() needs at least one name, and SetParam fills in none for an unknown version, so this
    // runs only while status_ is still kOk.
    if (status_ == status::kOk) input_.writeInto(pipeline_.GetInputTensor(record().input_names.front()));
}

int MNNDepthAnything::run(const cv::Mat& input, cv::Mat& depth) {
    return runForMap(pipeline_, record(), input, depth);
}

TrtDepthAnything::TrtDepthAnything(const std::string& modelPath, const DepthAnythingConfig& config)
    : DepthAnything(config), pipeline_(modelPath, config.model_description, config.trt_config) {
    const log_util::LogGuard guard(__FILE_NAME__, &status_);
    if (const int result = pipeline_.Build()) {
        VEXA_LOG_V("TrtDepthAnything::Create dpt model failed, please check model path");
        status_ = result;
    }
}

int TrtDepthAnything::run(const cv::Mat& input, cv::Mat& depth) {
    return runForMap(pipeline_, record(), input, depth);
}

OrtDepthAnything::OrtDepthAnything(const std::string& modelPath, const DepthAnythingConfig& config)
    : DepthAnything(config), pipeline_(modelPath, config.model_description, config.ort_config) {
    if (const int result = pipeline_.GetStatus()) {
        VEXA_LOG_V("ort pipeline is not opened, error code: %d", result);
        throw std::runtime_error("OrtPipeline init failed");
    }
    input_.writeInto(pipeline_.GetInputTensorData(std::string(util::kDefaultTensor)));
}

int OrtDepthAnything::Estimate(const cv::Mat& image, cv::Mat& depth) {
    if (image.empty()) VEXA_LOG_V("empty image");
    return DepthAnything::Estimate(image, depth);
}

int OrtDepthAnything::run(const cv::Mat& input, cv::Mat& depth) {
    return runForMap(pipeline_, input, depth);
}

}  // namespace vexa::depth_anything

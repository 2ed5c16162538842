#include "vision/matting/rvm_segmentors.h"

#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa::rvm {
namespace {

struct State {
    const char* output;
    const char* input;
};
constexpr State kStates[] = {{"r1o", "r1i"}, {"r2o", "r2i"}, {"r3o", "r3i"}, {"r4o", "r4i"}};

}  // namespace

RvmSegmentor::RvmSegmentor(const RvmConfig& config) : input_(config), description_(config.model_description) {
    if (input_.size().empty()) status_ = status::kUnsupportedModelVersion;
}

int RvmSegmentor::Segment(const cv::Mat& frame, SegmentationResult* result) {
    if (frame.empty()) return status::kEmptyImage;
    if (status_ != status::kOk) return status_;
    cv::Mat matte;
    if (const int code = run(input_.prepare(frame), matte)) return code;
    if (const int code = carryStates()) return code;
    result->mask = matte;
    return status::kOk;
}

MNNRvmSegmentor::MNNRvmSegmentor(const std::string& modelPath, const RvmConfig& config)
    : RvmSegmentor(config), pipeline_(modelPath, config.model_description, config.mnnConfigWithCache()) {
    const log_util::LogGuard guard(__FILE_NAME__, &status_);
    if (const int result = pipeline_.GetStatus()) status_ = result;
    if (status_ != status::kOk) return;
    input_.writeInto(pipeline_.GetInputTensor(record().input_names.front()));
    status_ = pipeline_.CreateImageProcess(record().mean, record().norm, "RGB", "RGB", "BILINEAR");
}

int MNNRvmSegmentor::run(const cv::Mat& input, cv::Mat& matte) {
    return runForMap(pipeline_, record(), input, matte);
}

int MNNRvmSegmentor::carryStates() {
    for (const auto& [output, input] : kStates) {
        if (const int result = pipeline_.feedBack(output, input)) return result;
    }
    return status::kOk;
}

TrtRvmSegmentor::TrtRvmSegmentor(const std::string& modelPath, const RvmConfig& config)
    : RvmSegmentor(config), pipeline_(modelPath, config.model_description, config.trt_config) {
    if (const int result = pipeline_.Build()) {
        VEXA_LOG_V("TrtRvmSegmentor::Create TrtRvmSegmentor failed, please check model path");
        status_ = result;
    }
    if (status_ == status::kOk) status_ = clearStates();
}

int TrtRvmSegmentor::clearStates() {
    for (const State& state : kStates) {
        const auto input = pipeline_.GetInputTensors().find(state.input);
        if (input == pipeline_.GetInputTensors().end()) return status::kUnknownInput;
        const cv::Mat zeros = cv::Mat::zeros(1, static_cast<int>(volumeOf(input->second.dims)), CV_32F);
        if (const int result = pipeline_.UploadInputTensorData(zeros, state.input)) return result;
    }
    return status::kOk;
}

int TrtRvmSegmentor::run(const cv::Mat& input, cv::Mat& matte) {
    const int result = runForMap(pipeline_, record(), input, matte);
    if (result != status::kOk) VEXA_LOG_V("TrtRvmSegmentor::RunInference failed");
    return result;
}

int TrtRvmSegmentor::carryStates() {
    for (const auto& [output, input] : kStates) {
        if (const int result = pipeline_.CopyDeviceTensor(output, input)) return result;
    }
    return status::kOk;
}

OrtRvmSegmentor::OrtRvmSegmentor(const std::string& modelPath, const RvmConfig& config)
    : RvmSegmentor(config), pipeline_(modelPath, config.model_description, config.ort_config) {
    LOG_V() << "Initializing OrtRvmSegmentor";
    if (const int result = pipeline_.GetStatus()) {
        VEXA_LOG_V("ort pipeline is not opened, error code: %d", result);
        status_ = result;
        return;
    }
    input_.writeInto(pipeline_.GetInputTensorData(std::string(util::kDefaultTensor)));
}

int OrtRvmSegmentor::run(const cv::Mat& input, cv::Mat& matte) {
    return runForMap(pipeline_, input, matte);
}

int OrtRvmSegmentor::carryStates() {
    for (std::size_t i = 1; i < pipeline_.inputs().size(); ++i) {
        if (const int result = pipeline_.feedBack(i)) return result;
    }
    return status::kOk;
}

}  // namespace vexa::rvm

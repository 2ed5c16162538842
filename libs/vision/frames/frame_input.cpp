/*
 * Scales a camera frame to the model's input size, brings it to red, green and blue, and writes it
 * out as normalised planes of floats. The size comes from the model's description; without a
 * usable one `prepare` gives an empty matrix for each frame. The working matrices are kept and
 * reused between calls.
 */
#include "vision/frames/frame_input.h"

#include <opencv2/imgproc.hpp>

#include "vision/common/status.h"
#include "vision/tensors/util_functions.h"

namespace vexa {
namespace {

cv::Size inputSize(const util::ModelDescription* description) {
    if (!description) return {};
    const util::ModelDescriptionRecord& record = description->GetDescription();
    if (record.input_names.empty() || record.output_names.empty() || record.input_shapes.empty()) return {};
    const std::vector<int>& shape = record.input_shapes.front();
    // The shape is read as batch, channels, height, width: {1, 3, 192, 256} gives a width of 256
    // and a height of 192.
    return shape.size() == 4 ? cv::Size(shape[3], shape[2]) : cv::Size();
}

// The colour planes add half the height, so a picture of 640 x 480 comes as 720 rows of 640 bytes.
bool isI420(const cv::Mat& frame) {
    return frame.type() == CV_8UC1 && frame.cols % 2 == 0 && frame.rows % 3 == 0;
}

}  // namespace

FrameInput::FrameInput(const ModelConfig& config)
    : description_(config.model_description),
      format_(config.image_format),
      size_(inputSize(description_.get())) {}

void FrameInput::writeInto(const Tensor* input) {
    // `planes_` becomes a header over the network's memory and doesn't own it.
    if (input && input->type == ElementType::Float &&
        input->memory.size() == 3 * size_.area() * sizeof(float))
        planes_ = cv::Mat(size_, CV_32FC3, input->memory.data());
}

cv::Mat FrameInput::prepare(const cv::Mat& frame) {
    // A size that isn't empty also proves that `description_` is set, which the next line needs.
    if (size_.empty() || frame.empty() || !reduce(frame)) return {};
    const util::ModelDescriptionRecord& record = description_->GetDescription();
    // Only Bgr frames need the swap, because `reduce` turns I420 into RGB.
    const util::InputForm form{
        .mean = record.mean, .normal = record.norm, .swap = format_ == ImageFormat::Bgr};
    if (util::PrepareInputTensor(reduced_, size_, planes_, form) != status::kOk) return {};
    return planes_;
}

bool FrameInput::reduce(const cv::Mat& frame) {
    if (format_ == ImageFormat::Bgr && (frame.type() == CV_8UC3 || frame.type() == CV_8UC4)) {
        cv::resize(frame, reduced_, size_, 0, 0, cv::INTER_AREA);
        return true;
    }
    if (format_ == ImageFormat::I420 && isI420(frame)) {
        // A model height of 192 needs 288 rows here, from which the conversion makes 192.
        util::ResizeI420(frame, reducedI420_, size_.width, size_.height * 3 / 2);
        cv::cvtColor(reducedI420_, reduced_, cv::COLOR_YUV2RGB_I420);
        return true;
    }
    return false;
}

}  // namespace vexa

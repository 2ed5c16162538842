#include "vision/detection/detector.h"

#include "vision/common/log.h"

namespace vexa {

cv::Size inputSizeOf(const util::ModelDescriptionRecord& model) {
    if (model.input_shapes.empty() || model.input_shapes.front().size() < 4) return {};
    return {model.input_shapes.front()[3], model.input_shapes.front()[2]};
}

cv::Size Detector::GetInputSize() const {
    return inputSizeOf(parameters_);
}

int Detector::MultiDetect(const cv::Mat&, std::vector<std::vector<ObjectDetection>>&, bool) {
    VEXA_LOG_W("this function only used in MultiDetect. You must implement this function in you subclass.");
    return -1;
}

}  // namespace vexa

#pragma once

#include <memory>
#include <string>

#include "vision/common/engine_type.h"
#include "vision/detection/detector.h"
#include "vision/detection/yolov8/yolov8_detection_config.h"

namespace vexa::camera {

/// A Yolov8 detector on the engine that its maker asks for. For another engine than MNN or ONNX Runtime, its
/// status and the result of `Detect` are 140.
class Yolov8DetectorContext final : public Detector {
public:
    Yolov8DetectorContext(const std::string& modelPath, const Yolov8DetectionConfig& config,
                          EngineType engine);

    int GetStatus() const override { return status_; }
    cv::Size GetInputSize() const override;
    int Detect(const cv::Mat& image, std::vector<ObjectDetection>& results, bool do_nms) override;

private:
    int status_ = 0;
    std::shared_ptr<Detector> detector_;
};

}  // namespace vexa::camera

#pragma once

#include <memory>
#include <string>

#include "tracking/detection/yolov3/yolov3_detection_config.h"
#include "vision/common/engine_type.h"
#include "vision/detection/detector.h"

namespace vexa {

/// A Yolov3 detector, whose boxes are cut to the frame. Its status, and then its answer to every frame, is
/// 140 for another engine than MNN, 500 if the model's check fails and 14 for a configuration without a
/// model.
class Yolov3DetectorContext final : public Detector {
public:
    Yolov3DetectorContext(const std::string& modelPath, const Yolov3DetectionConfig& config,
                          EngineType engine);

    int GetStatus() const override { return status_; }
    int Detect(const cv::Mat& frame, std::vector<ObjectDetection>& results, bool do_nms) override;

private:
    int status_ = 0;
    std::shared_ptr<Detector> detector_;
};

}  // namespace vexa

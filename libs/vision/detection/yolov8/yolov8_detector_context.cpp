/*
 * Picks the Yolov8 detector of the wanted engine once, at construction, and passes later calls on
 * to it. The status is read from the new detector at that point and kept; it is also the answer of
 * `Detect` when there is no detector.
 */
#include "vision/detection/yolov8/yolov8_detector_context.h"

#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/detection/yolov8/yolov8_detectors.h"
#include "vision/frames/model_factory.h"

namespace vexa::camera {
namespace {

using Yolov8DetectorFactory = ModelFactory<Detector, Yolov8DetectionConfig>;
using MNNYolov8DetectorFactory = Yolov8DetectorFactory::Of<MNNYolov8Detector>;
using ORTYolov8DetectorFactory = Yolov8DetectorFactory::Of<ORTYolov8Detector>;

}  // namespace

Yolov8DetectorContext::Yolov8DetectorContext(const std::string& modelPath,
                                             const Yolov8DetectionConfig& config, EngineType engine) {
    const log_util::LogGuard guard(__FILE_NAME__, &status_);
    if (engine == EngineType::MNN) detector_ = MNNYolov8DetectorFactory().Create(modelPath, config);
    if (engine == EngineType::OnnxRuntime) detector_ = ORTYolov8DetectorFactory().Create(modelPath, config);
    // Having no detector thus leaves a status other than 0, and `Detect` relies on that to not
    // report success without one.
    status_ = detector_ ? detector_->GetStatus() : status::kNoImplementation;
}

cv::Size Yolov8DetectorContext::GetInputSize() const {
    return detector_ ? detector_->GetInputSize() : cv::Size();
}

int Yolov8DetectorContext::Detect(const cv::Mat& image, std::vector<ObjectDetection>& results, bool do_nms) {
    return detector_ ? detector_->Detect(image, results, do_nms) : status_;
}

}  // namespace vexa::camera

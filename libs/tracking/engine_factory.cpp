#include "tracking/engine_factory.h"

#include "tracking/detection/mmdetection_context.h"
#include "tracking/detection/yolov3/yolov3_detector_context.h"

namespace vexa {

std::shared_ptr<Detector> EngineFactory::makeDetector(const std::string& modelPath,
                                                      const mmdet::MMDetectionConfig& config,
                                                      EngineType engine) const {
    return std::make_shared<mmdet::MMDetectionContext>(modelPath, config, engine);
}

std::shared_ptr<Detector> EngineFactory::makeYolov3Detector(const std::string& modelPath,
                                                            const Yolov3DetectionConfig& config,
                                                            EngineType engine) const {
    return std::make_shared<Yolov3DetectorContext>(modelPath, config, engine);
}

}  // namespace vexa

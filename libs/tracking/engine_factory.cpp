/*
 * Chooses the context class behind each engine interface, so that callers depend on the interface
 * alone. Each make method builds a new context from the model's path, the configuration and the
 * engine type, and shares nothing between calls. A context that couldn't open is still returned,
 * and its status tells why.
 */
#include "tracking/engine_factory.h"

#include "tracking/detection/mmdetection_context.h"
#include "tracking/detection/yolov3/yolov3_detector_context.h"
#include "tracking/faces/landmarks_context.h"
#include "tracking/features/feature_extractor_context.h"
#include "tracking/reid/roireid_context.h"

namespace vexa {

// The object is built on the first call, and the language makes that safe when several threads
// arrive together. It has no members and its methods are const, so the callers can share it.
const EngineFactory& EngineFactory::real() {
    static const EngineFactory factory;
    return factory;
}

std::shared_ptr<Detector> EngineFactory::makeDetector(const std::string& modelPath,
                                                      const mmdet::MMDetectionConfig& config,
                                                      EngineType engine) const {
    // The conversion to the interface's pointer needs the full context type, which the header only
    // forward-declares for its interfaces. That is why these bodies stand here.
    return std::make_shared<mmdet::MMDetectionContext>(modelPath, config, engine);
}

std::shared_ptr<Detector> EngineFactory::makeYolov3Detector(const std::string& modelPath,
                                                            const Yolov3DetectionConfig& config,
                                                            EngineType engine) const {
    return std::make_shared<Yolov3DetectorContext>(modelPath, config, engine);
}

std::shared_ptr<RoiReID> EngineFactory::makeReID(const std::string& modelPath, const RoiReIDConfig& config,
                                                 EngineType engine) const {
    return std::make_shared<RoiReIDContext>(modelPath, config, engine);
}

std::shared_ptr<FeatureExtractor> EngineFactory::makeFeatureExtractor(const std::string& modelPath,
                                                                      const FeatureExtractorConfig& config,
                                                                      EngineType engine) const {
    return std::make_shared<FeatureExtractorContext>(modelPath, config, engine);
}

std::shared_ptr<face_attr::PFLDLandmarks> EngineFactory::makeLandmarks(
    const std::string& modelPath, const face_attr::LandmarksConfig& config, EngineType engine) const {
    return std::make_shared<face_attr::LandmarksContext>(modelPath, config, engine);
}

}  // namespace vexa

#pragma once

#include <memory>
#include <string>

#include "vision/common/engine_type.h"

namespace vexa {

class Detector;
class FeatureExtractor;
class RoiReID;
struct FeatureExtractorConfig;
struct RoiReIDConfig;
struct Yolov3DetectionConfig;
namespace face_attr {
class PFLDLandmarks;
struct LandmarksConfig;
}  // namespace face_attr
namespace mmdet {
struct MMDetectionConfig;
}

/// Where a tracker gets all that runs a network. A test derives from it to hand in scripted engines.
///
/// No result is null; one that can't work tells so by its status. A factory outlives the trackers that got
/// it.
class EngineFactory {
public:
    /// The one that loads real networks. It lives as long as the process.
    [[nodiscard]] static const EngineFactory& real();

    virtual ~EngineFactory() = default;

    [[nodiscard]] virtual std::shared_ptr<Detector> makeDetector(const std::string& modelPath,
                                                                 const mmdet::MMDetectionConfig& config,
                                                                 EngineType engine) const;
    [[nodiscard]] virtual std::shared_ptr<Detector> makeYolov3Detector(const std::string& modelPath,
                                                                       const Yolov3DetectionConfig& config,
                                                                       EngineType engine) const;
    [[nodiscard]] virtual std::shared_ptr<RoiReID> makeReID(const std::string& modelPath,
                                                            const RoiReIDConfig& config,
                                                            EngineType engine) const;
    [[nodiscard]] virtual std::shared_ptr<FeatureExtractor> makeFeatureExtractor(
        const std::string& modelPath, const FeatureExtractorConfig& config, EngineType engine) const;
    [[nodiscard]] virtual std::shared_ptr<face_attr::PFLDLandmarks> makeLandmarks(
        const std::string& modelPath, const face_attr::LandmarksConfig& config, EngineType engine) const;
};

}  // namespace vexa

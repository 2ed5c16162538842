#pragma once

#include <memory>
#include <string>

#include "vision/common/engine_type.h"

namespace vexa {

class Detector;
struct Yolov3DetectionConfig;
namespace mmdet {
struct MMDetectionConfig;
}

/// Where a tracker gets all that runs a network. A test derives from it to hand in scripted engines.
///
/// No result is null; one that can't work tells so by its status.
class EngineFactory {
public:
    virtual ~EngineFactory() = default;

    [[nodiscard]] virtual std::shared_ptr<Detector> makeDetector(const std::string& modelPath,
                                                                 const mmdet::MMDetectionConfig& config,
                                                                 EngineType engine) const;
    [[nodiscard]] virtual std::shared_ptr<Detector> makeYolov3Detector(const std::string& modelPath,
                                                                       const Yolov3DetectionConfig& config,
                                                                       EngineType engine) const;
};

}  // namespace vexa

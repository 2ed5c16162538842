#pragma once

#include <string>

#include "vision/frames/model_config.h"

namespace vexa::depth_anything {

using DepthAnythingModelDescription = util::PlainModelDescription;
using vexa::CustomConfig;

/// The only aspect ratio index that has a released version.
inline constexpr int kAspectRatio = 3;

/// The versions of the depth model.
class DepthAnythingModelConfig : public CustomConfig {
public:
    using CustomConfig::CustomConfig;
    std::string GetReleaseVersion(int aspectRatio) const override;
    void SetParam(util::ModelDescriptionRecord& record) const override;
};

/// Which depth model runs, and how.
struct DepthAnythingConfig : ModelConfig {
    DepthAnythingConfig(int aspectRatio, ImageFormat format, const std::string& version);
};

}  // namespace vexa::depth_anything

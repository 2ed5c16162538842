#pragma once

#include <string>

#include "vision/frames/model_config.h"

namespace vexa::rvm {

using RvmModelDescription = util::PlainModelDescription;
using vexa::CustomConfig;

/// The only aspect ratio selector that has a released version.
inline constexpr int kAspectRatio = 1;

/// The versions of the matting model.
class PersonModelConfig : public CustomConfig {
public:
    using CustomConfig::CustomConfig;
    std::string GetReleaseVersion(int aspectRatio) const override;
    void SetParam(util::ModelDescriptionRecord& record) const override;
};

/// Which matting model runs, and how.
struct RvmConfig : ModelConfig {
    RvmConfig(int aspectRatio, ImageFormat format, const std::string& version);
};

}  // namespace vexa::rvm

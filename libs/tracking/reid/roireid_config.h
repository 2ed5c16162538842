#pragma once

#include <memory>
#include <string>

#include "vision/inference/engine_config.h"
#include "vision/inference/model_description.h"

namespace vexa {

enum class RoiReIDTask { Tiny = 0, Full = 1 };

struct RoiReIDModelInfo : util::ModelDescriptionRecord {
    float scale = 1.f / 255;  ///< Of the bytes, before `mean` and `norm`.
};

struct RoiReIDModelDescription final : util::ModelDescription {
    const RoiReIDModelInfo& GetDescription() const override { return info; }

    RoiReIDModelInfo info;
};

/// All that a re-identification engine is told. Copies share the description of the model; an engine keeps
/// the one with which it was made.
struct RoiReIDConfig {
    /// An empty version stands for the task's own. An unknown task or version is logged and leaves the
    /// description empty, which every engine refuses.
    RoiReIDConfig(RoiReIDTask wantedTask, const std::string& version);

    /// Returns 0, or 9 for an unknown version, which is logged and changes nothing.
    int SetVersion(const std::string& version);

    util::MNNConfig mnn_config;
    int model_id = 0;  ///< Unless it is 0, the model's file is checked against this id before it is loaded.
    std::shared_ptr<RoiReIDModelDescription> description = std::make_shared<RoiReIDModelDescription>();
    RoiReIDTask task;
};

}  // namespace vexa

/*
 * Picks the engine and the model files that suit a configuration's platform, looking the names up
 * in the model table.
 */
#include "tracking/controllers/settings/tracker_config.h"

#include "vision/common/log.h"

namespace vexa {

bool ModelNames::checkMobileTable() const {
    // No platform and desktop return false without a log line; only a table of the wrong platform
    // is logged.
    if (platform_ != ConfigPlatform::IOS && platform_ != ConfigPlatform::Android) return false;
    const bool android = platform_ == ConfigPlatform::Android;
    // The platforms are matched by name because the two enumerations number them differently.
    if (table_.GetPlatform() == (android ? ModelPlatform::Android : ModelPlatform::IOS)) return true;
    VEXA_LOG_E("failed to create tracker config on %s, platform error, current platform: %d",
               android ? "android" : "ios", static_cast<int>(table_.GetPlatform()));
    return false;
}

EngineType ModelNames::engine() const {
    return platform_ == ConfigPlatform::IOS ? EngineType::CoreML : EngineType::MNN;
}

std::string ModelNames::file(int modelId) const {
    // Asks `engine()` rather than the platform, so that the file and the engine can't disagree.
    return engine() == EngineType::CoreML ? table_.GetModelInfo(modelId).coreml_model.model
                                          : mnnFile(modelId);
}

std::string ModelNames::mnnFile(int modelId) const {
    return table_.GetModelInfo(modelId).mnn_model.model;
}

}  // namespace vexa

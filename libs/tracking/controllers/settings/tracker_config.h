#pragma once

#include <string>

#include "vision/common/engine_type.h"
#include "vision/models/model_interact.h"

namespace vexa {

/// What a controller takes in place of a settings file.
struct TrackerConfig {
    /// The id under which the registry has the controller.
    [[nodiscard]] virtual int GetTrackerType() const = 0;

protected:
    ~TrackerConfig() = default;
};

/// Whose models a configuration names at first. The numbers are not those of `ModelPlatform`.
enum class ConfigPlatform { None = -1, IOS = 0, Android = 1, Desktop = 2 };

/// The ids of models that several configurations name.
namespace model {
inline constexpr int kHeadDetector = 19;
inline constexpr int kReID = 115;
}  // namespace model

/// Looks up the files of a configuration's models.
class ModelNames {
public:
    ModelNames(ConfigPlatform platform, const ModelInteract& table) : platform_(platform), table_(table) {}

    /// Whether the platform is iOS or Android, and the table is that platform's. Another table is logged.
    [[nodiscard]] bool checkMobileTable() const;

    /// CoreML for iOS, else MNN.
    [[nodiscard]] EngineType engine() const;
    /// The file for `engine()`.
    [[nodiscard]] std::string file(int modelId) const;
    [[nodiscard]] std::string mnnFile(int modelId) const;

private:
    ConfigPlatform platform_;
    const ModelInteract& table_;
};

}  // namespace vexa

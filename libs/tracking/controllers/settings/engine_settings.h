#pragma once

#include <initializer_list>
#include <string>

#include "tracking/configurations/config.h"
#include "tracking/reid/roireid_config.h"

/// What most controllers tell their networks.
namespace vexa {

/// At most 30 finds in an image, in low precision. An empty version stands for the task's own.
[[nodiscard]] mmdet::MMDetectionConfig detectorSettings(mmdet::MMDetectionTask task,
                                                        const std::string& version, float scoreThreshold);

/// In low precision. `size` is a key of `kModelSizes`.
[[nodiscard]] RoiReIDConfig reidSettings(const std::string& size);

/// Returns 0, or 1 after an error line if a controller's record has another size, or an interval below 1.
[[nodiscard]] int checkReidRecord(const std::string& size, int detectInterval);

struct EngineOutcome {
    int status;
    const char* failure;  ///< The line for a status other than 0.
};
/// The first status that isn't 0, after its error line; 0 if there is none.
[[nodiscard]] int checkEngines(std::initializer_list<EngineOutcome> outcomes);

}  // namespace vexa

/*
 * Builds the configurations from which networks are made, and reduces the checks of a record and
 * of several engines to one status.
 */
#include "tracking/controllers/settings/engine_settings.h"

#include "tracking/controllers/refusals.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa {

mmdet::MMDetectionConfig detectorSettings(mmdet::MMDetectionTask task, const std::string& version,
                                          float scoreThreshold) {
    constexpr int kMostFinds = 30;
    mmdet::MMDetectionConfig settings(task, 0, version);
    settings.post_process.score_threshold = scoreThreshold;
    settings.post_process.max_per_class = kMostFinds;
    settings.mnn_config.precision = util::MNNPrecision::Low;
    return settings;
}

RoiReIDConfig reidSettings(const std::string& size) {
    // Throws for an unknown size, so a size from a record has to pass `checkReidRecord` first.
    RoiReIDConfig settings(RoiReIDTask{kModelSizes.at(size)}, "");
    settings.mnn_config.precision = util::MNNPrecision::Low;
    return settings;
}

int checkReidRecord(const std::string& size, int detectInterval) {
    if (kModelSizes.contains(size) && detectInterval >= 1) return status::kOk;
    return refuse("the tracker's configuration has an unknown kind of re-id model or no detection interval.");
}

int checkEngines(std::initializer_list<EngineOutcome> outcomes) {
    // Goes through the list in order: with the statuses 0, 4 and 1 it logs the second line only
    // and returns 4.
    for (const auto& [status, failure] : outcomes) {
        // Before `::` only namespaces and types are looked up, so the local `status` doesn't hide
        // the namespace.
        if (status == status::kOk) continue;
        VEXA_LOG_E("%s", failure);
        return status;
    }
    return status::kOk;
}

}  // namespace vexa

/*
 * Fills in the model description for a re-identification network from a short table of versions.
 * The constructor picks the task's version unless the caller names one, and `SetVersion` writes
 * the input size and the other values into the shared description, so copies of the config see the
 * change too.
 */
#include "tracking/reid/roireid_config.h"

#include <algorithm>
#include <array>
#include <string_view>

#include <opencv2/core.hpp>
#include <opencv2/core/utils/logger.hpp>

#include "tracking/engines/engine_status.h"
#include "tracking/reid/feature_rows.h"

namespace vexa {
namespace {

struct Version {
    std::string_view id;
    int height;
    int width;
};

constexpr Version kTiny{.id = "a9aebc2a", .height = 128, .width = 64};
constexpr Version kFull{.id = "b35491f9", .height = 256, .width = 128};
// The last version belongs to no task and is reached only by its id.
constexpr std::array kVersions{kTiny, kFull, Version{.id = "a687a02b", .height = 256, .width = 128}};

}  // namespace

RoiReIDConfig::RoiReIDConfig(RoiReIDTask wantedTask, const std::string& version) : task(wantedTask) {
    if (task != RoiReIDTask::Tiny && task != RoiReIDTask::Full) {
        CV_LOG_ERROR(nullptr, "invalid task");
        return;
    }
    // A named version wins over the task: Tiny with "b35491f9" gets an input 256 high and 128
    // wide.
    const Version& ofTask = task == RoiReIDTask::Full ? kFull : kTiny;
    SetVersion(version.empty() ? std::string(ofTask.id) : version);
}

int RoiReIDConfig::SetVersion(const std::string& version) {
    // Looked up before anything is written, so that an unknown version leaves the earlier
    // description whole.
    const auto found = std::ranges::find(kVersions, version, &Version::id);
    if (found == kVersions.end()) {
        CV_LOG_ERROR(nullptr, "invalid version number");
        return status::kUnknownVersion;
    }
    // The input shape is batch, channels, height, width. The output length must equal the columns
    // of the feature matrix, or copying a row fails.
    description->info = {{.name = "osnet",
                          .input_shapes = {{1, 3, found->height, found->width}},
                          .output_shapes = {{1, 1, 1, kReIDFeatureLength}},
                          .input_names = {"img"},
                          .output_names = {"feature0"},
                          .mean = {0.485f, 0.456f, 0.406f},
                          .norm = {4.366812f, 4.4642854f, 4.4444447f}}};
    return status::kOk;
}

}  // namespace vexa

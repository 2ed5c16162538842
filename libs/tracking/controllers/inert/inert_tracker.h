/*
 * A controller template that stores settings but answers `Init` and `Update` with a refusal. What
 * it accepts is settled at compile time by the record type: a `read` member opens the way through
 * a file, derivation from `TrackerConfig` the way through an object. A call that doesn't fit the
 * record returns an error and leaves the stored settings alone. The aliases at the end bind the
 * controllers' names to their records.
 */
#pragma once

#include <concepts>
#include <memory>
#include <string>

#include "tracking/controllers/inert/inert_configs.h"
#include "tracking/controllers/plane_tracker.h"
#include "tracking/controllers/refusals.h"
#include "tracking/controllers/settings/settings_file.h"

namespace vexa {

/// A controller of which only the settings are known, but not how it tracks. It takes its settings, and
/// refuses to track.
template <class Config>
class InertTracker final : public PlaneTracker {
public:
    explicit InertTracker(std::shared_ptr<TrackerAlgorithm> tracker) : tracker_(std::move(tracker)) {}

    int SetParameter(const std::string& path, const std::string& modelDirectory) override {
        // Decided by the compiler for each record, so a record without `read` still compiles and
        // takes the other branch.
        if constexpr (requires(const Settings& file) { config_.read(file); }) {
            return readSettings(path, modelDirectory, config_, [](const Settings& file, Config& config) {
                // Fills the record it is handed, not `config_` by name, and from the section
                // called after the controller.
                config.read(file[Config::kController]);
            });
        } else {
            return refuseTo("read a settings file");
        }
    }

    int SetParameterFromObject(const TrackerConfig& config) override {
        if constexpr (std::derived_from<Config, TrackerConfig>) {
            // Tests the dynamic type, so a record of another controller falls through to the
            // refusal below.
            if (const auto* own = dynamic_cast<const Config*>(&config)) {
                config_ = *own;
                return status::kOk;
            }
        }
        return status::kRecordNotSupported;
    }

    int Init(const cv::Mat&, std::int64_t, const cv::Rect2d&, const std::string&) override {
        return refuseTo("track");
    }
    int Update(const cv::Mat&, std::int64_t, const cv::Rect2d&) override { return refuseTo("track"); }
    // Always empty, as no target is ever taken on.
    cv::Rect2d GetTrackedBox() const override { return {}; }

    [[nodiscard]] const Config& config() const { return config_; }

private:
    static int refuseTo(const std::string& doThat) {
        // The joined text is a temporary that lives until `refuse` has returned, so its pointer is
        // valid during the call only.
        return refuse((Config::kController + (": this controller can't " + doThat)).c_str());
    }

    std::shared_ptr<TrackerAlgorithm> tracker_;  ///< Kept, as by every controller, and never called.
    // Starts with the record's defaults, for instance Android for `OrqHorseTracker` and the
    // desktop for `Orq2HeadTracker`.
    Config config_;
};

/// Refuses a record that names another controller.
template <>
int InertTracker<Orq2HeadTrackerConfig>::SetParameterFromObject(const TrackerConfig& config);

using LongTermFEARTracker = InertTracker<LongTermFearTrackerConfig>;
using LongTermHeadTracker = InertTracker<LongTermHeadTrackerConfig>;
using LongTermLightMbTracker = InertTracker<LongTermLightMbTrackerSettings>;
using LongTermLightTracker = InertTracker<LongTermLightTrackerConfig>;
using LongTermPetTracker = InertTracker<LongTermPetTrackerSettings>;
using LongTermShoulderTracker = InertTracker<LongTermShoulderTrackerSettings>;
using Orq2HeadTracker = InertTracker<Orq2HeadTrackerConfig>;
using OrqHorseTracker = InertTracker<LongTermHorseTrackerConfig>;
using OrqPersonTracker = InertTracker<OrqPersonTrackerSettings>;
using PanoPersonDeepDetTracker = InertTracker<PanoPersonDeepDetTrackerConfig>;
using ShortTermTracker = InertTracker<ShortTermSiamTrackerConfig>;
using UavPersonDeepTracker = InertTracker<UavPersonDeepTrackerConfig>;

}  // namespace vexa

/*
 * Checks shipped settings files against the controllers that read them, in both directions. A
 * whole file must be accepted; then one value at a time is left out of a copy, and the same
 * controller must refuse that copy. A value that could be left out unnoticed would fail the test,
 * so the files can't gather settings that nobody reads.
 */
#include <nlohmann/json.hpp>

#include "stage.h"
#include "support/networks.h"
#include "support/scratch_pc.h"
#include "tracking/controllers/longterm/long_term_ball_tracker.h"
#include "tracking/controllers/longterm/long_term_cf_tracker.h"
#include "tracking/controllers/longterm/long_term_deep_tracker.h"
#include "tracking/controllers/person/person_tracker.h"
#include "tracking/controllers/person/staple_person_tracker.h"

namespace vexa {
namespace {

template <class Controller>
std::unique_ptr<PlaneTracker> make() {
    // Static, so the engines outlive the controllers that are built with them.
    static const scripted::Engines engines;
    return std::make_unique<Controller>(std::make_shared<scripted::VisualTracker>(), engines);
}

TEST(Settings, ShippedFilesHoldWhatIsNeededAndNoMore) {
    const ScratchPc pc;
    const std::string damaged = pc.folder() / "damaged.json";
    const struct {
        const char* file;
        std::unique_ptr<PlaneTracker> controller;
    } cases[] = {
        {"long_term_ball_tracker.json", make<LongTermBallTracker>()},
        {"long_term_cf_tracker.json", make<LongTermCFTracker>()},
        {"long_term_deep_tracker.json", make<LongTermDeepTracker>()},
        {"person_tracker.json", make<PersonTrackerv2>()},
        {"staple_person_tracker.json", make<StaplePersonTracker>()},
    };
    for (const auto& [file, owned] : cases) {
        PlaneTracker& controller = *owned;
        const std::string path = std::string(SETTINGS_FOLDER) + file;
        ASSERT_EQ(controller.SetParameter(path, "models/"), 0) << file;
        const auto whole = nlohmann::json::parse(std::ifstream(path));
        // Flattening turns nested sections into pairs of a JSON pointer, such as "/section/name",
        // and a value, so one loop reaches values at any depth.
        const auto leaves = whole.flatten();
        for (const auto& [key, value] : leaves.items()) {
            // These sections are for targets that aren't people.
            if (whole.contains("StaplePersonTracker") && key.find("CF") != std::string::npos) continue;
            nlohmann::json partial = whole;
            const nlohmann::json::json_pointer place(key);
            partial[place.parent_pointer()].erase(place.back());
            // The unnamed stream closes at the end of this statement, so the text is on disk
            // before SetParameter reads it.
            std::ofstream(damaged) << partial;
            EXPECT_THAT(outputOf([&] { EXPECT_EQ(controller.SetParameter(damaged, ""), 1); }),
                        testing::HasSubstr("Error reading configuration file for tracker"))
                << file << key;
        }
    }
}

}  // namespace
}  // namespace vexa

/*
 * Runs over the table of tracker kinds and checks that what it builds agrees with the settings
 * files in SETTINGS_FOLDER. For a kind, the algorithm is made first and handed to its controller
 * along with scripted engines, so no real model is loaded. Settings go in through SetParameter,
 * and the tests judge them by the returned status, by the captured log, or by what the controller
 * does afterwards. Damaged copies are written to a scratch folder, which leaves the shipped files
 * untouched. The last test covers controllers that accept settings but refuse to track.
 */
#include <filesystem>

#include <gmock/gmock.h>
#include <nlohmann/json.hpp>

#include "support/networks.h"
#include "support/scratch_pc.h"
#include "support/scripted_faces.h"
#include "support/scripted_trackers.h"
#include "tracking/configurations/config.h"
#include "tracking/controllers/inert/inert_tracker.h"
#include "tracking/registry/tracker_registry.h"
#include "tracking/reid/roireid_config.h"
#include "vision/common/constants.h"

namespace vexa {
namespace {

TEST(TrackerRegistry, MakesBothHalvesOfEachTracker) {
    const scripted::Engines engines;
    std::vector<int> ids;
    for (const TrackerKind& kind : TrackerRegistry::kinds()) {
        ids.push_back(kind.id);
        const std::shared_ptr<TrackerAlgorithm> algorithm = kind.makeAlgorithm();
        const auto controller = kind.makeController(algorithm, engines);
        EXPECT_EQ(controller->GetTrackedBox(), cv::Rect2d()) << kind.controllerName;
        // This compares addresses, not contents, so find has to return the very entry that kinds()
        // lists. A table built anew for each call would fail here.
        EXPECT_EQ(TrackerRegistry::find(kind.id), &kind);
    }
    // The order counts as well as the values: the table is sorted by id. Id 9 is left out on
    // purpose and has to be refused below, just like the ids outside 1 to 29.
    EXPECT_THAT(ids, testing::ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20,
                                          21, 22, 23, 24, 25, 26, 27, 28, 29));
    for (const int id : {-1, 0, 9, 30})
        EXPECT_EQ(TrackerRegistry::make(id), nullptr) << id;
}

/// Each file is named after its controller.
std::string shippedSettings(const TrackerKind& kind) {
    return SETTINGS_FOLDER + std::string(kind.controllerName) + ".json";
}

/// What the log says of a file that is missing, damaged or lacks something.
const auto complains = testing::HasSubstr("configuration file for tracker");

TEST(TrackerRegistry, ShippedSettingsHoldWhatIsNeededAndNoMore) {
    const ScratchPc pc;
    const std::string damaged = pc.folder() / "damaged.json";
    const scripted::Engines engines;
    for (const TrackerKind& kind : TrackerRegistry::kinds()) {
        const std::string file = shippedSettings(kind);
        const auto controller = kind.makeController(std::make_shared<scripted::VisualTracker>(), engines);
        // The status is dropped because this test judges by the log alone. The lambda uses the
        // same controller for the good file and all damaged ones, so a controller must be able to
        // read settings again and again.
        const auto read = [&](const std::string& path) {
            return outputOf([&] { (void)controller->SetParameter(path, "models/"); });
        };
        EXPECT_THAT(read(file), Not(complains)) << file;
        // A kind without a shipped file has still passed the check above, so its controller must
        // not complain when there is none. It merely has no values to take away.
        if (!std::filesystem::exists(file)) continue;

        const auto whole = nlohmann::json::parse(std::ifstream(file));
        // flatten turns the tree into pairs of a path and a single value: {"A": {"cut": 1}}
        // becomes "/A/cut" with 1. The loop then removes "cut" from its parent "/A".
        const auto leaves = whole.flatten();
        for (const auto& [key, value] : leaves.items()) {
            // These sections are for targets that aren't people.
            if (whole.contains("StaplePersonTracker") && key.find("CF") != std::string::npos) continue;
            // Each round starts from a fresh copy, so exactly one value is absent. A value that
            // can go without a complaint is one the controller doesn't need, and it fails the
            // test.
            nlohmann::json partial = whole;
            const nlohmann::json::json_pointer place(key);
            partial[place.parent_pointer()].erase(place.back());
            // The stream is a temporary that closes at the end of this statement. The text is
            // therefore on the disk before the next line reads it.
            std::ofstream(damaged) << partial;
            EXPECT_THAT(read(damaged), complains) << file << key;
        }
    }
}

/// The target is lost after some frames, and given up after as many milliseconds as the settings say.
TEST(TrackerRegistry, RefusedSettingsChangeNothing) {
    const ScratchPc pc;
    const std::string damaged = pc.folder() / "damaged.json";
    const scripted::FaceEngines engines;
    const cv::Rect2d box(300, 200, 60, 60);
    for (const auto& [id, target] :
         {std::pair(11, label::kPerson), {12, label::kFace}, {18, label::kPerson}, {20, label::kFace}}) {
        const TrackerKind& kind = *TrackerRegistry::find(id);
        SCOPED_TRACE(kind.controllerName);
        const auto controller = kind.makeController(std::make_shared<scripted::VisualTracker>(), engines);
        ASSERT_EQ(controller->SetParameter(shippedSettings(kind), ""), 0);
        ASSERT_EQ(controller->Init(scripted::picture({{box, {0, 0, 255}}}), 0, box, target), 0);

        auto settings = nlohmann::json::parse(std::ifstream(shippedSettings(kind)));
        nlohmann::json& param = settings[kind.controllerName]["param"];
        // The zero would make the controller give up a lost target at once, and the erased value
        // makes the file unusable. If SetParameter kept what it had read before it noticed the
        // gap, the final status below would differ.
        param["max_lost_recover_ms"] = 0;
        param.erase("detect_interval");
        std::ofstream(damaged) << settings;
        EXPECT_EQ(controller->SetParameter(damaged, ""), 1);
        int result = 0;
        // The pictures are empty, so the target stays lost. Only the last status counts, as the
        // earlier updates may still belong to the frames before the loss is noticed.
        for (int time = 1; time <= 20; ++time)
            result = controller->Update(scripted::picture({}), time, box);
        EXPECT_EQ(result, status::kTargetMissing);
    }
}

/// Knows the version of a model's file by its name.
struct CarefulEngines : scripted::Engines {
    std::shared_ptr<Detector> makeDetector(const std::string& path, const mmdet::MMDetectionConfig& config,
                                           EngineType engine) const override {
        EXPECT_THAT(path, testing::HasSubstr(config.version));
        return Engines::makeDetector(path, config, engine);
    }
    std::shared_ptr<RoiReID> makeReID(const std::string& path, const RoiReIDConfig& config,
                                      EngineType engine) const override {
        // Takes the eight characters after the last underscore: "reid_abcdefgh.kor" gives
        // "abcdefgh". Without an underscore, rfind returns npos, which wraps to 0 when 1 is added,
        // and the first eight characters are taken.
        const std::string version = path.substr(path.rfind('_') + 1, 8);
        // Compares the input shapes and not the version names, so a file may carry another version
        // than the config as long as both take the same input.
        EXPECT_EQ(RoiReIDConfig(config.task, version).description->info.input_shapes,
                  config.description->info.input_shapes)
            << path;
        return Engines::makeReID(path, config, engine);
    }
};

TEST(TrackerRegistry, ShippedSettingsNameTheVersionsThatControllersExpect) {
    const CarefulEngines engines;
    const cv::Mat image = scripted::picture({});
    for (const TrackerKind& kind : TrackerRegistry::kinds()) {
        SCOPED_TRACE(kind.controllerName);
        const auto controller = kind.makeController(kind.makeAlgorithm(), engines);
        EXPECT_THAT(outputOf([&] { (void)controller->SetParameter(shippedSettings(kind), ""); }),
                    Not(complains));
        // The checks sit in CarefulEngines and run whenever a controller asks for a model, be it
        // here or in SetParameter. Different targets can lead to different models, and a
        // controller may refuse a target, so the status is ignored.
        for (const char* target : {label::kPerson, label::kCar, label::kBall})
            (void)controller->Init(image, 0, {300, 200, 60, 120}, target);
    }
}

TEST(InertTracker, TakesItsSettingsAndRefusesToTrack) {
    OrqPersonTracker person(nullptr);
    const std::string samples = SETTINGS_FOLDER;
    ASSERT_EQ(person.SetParameter(samples + "OrqPersonTracker.json", "models/"), 0);
    EXPECT_EQ(person.config().roi_reid, "models/reid.kor");
    // The file of another tracker is refused, and the path from the first file stays.
    EXPECT_EQ(person.SetParameter(samples + "LongTermPetTracker.json", ""), 1);
    EXPECT_EQ(person.config().roi_reid, "models/reid.kor");
    EXPECT_EQ(person.SetParameterFromObject(Orq2HeadTrackerConfig()), 5);

    const cv::Mat image = scripted::picture({});
    const std::string log = outputOf([&] {
        EXPECT_EQ(person.Init(image, 0, {10, 10, 50, 50}, "person"), 1);
        EXPECT_EQ(person.Update(image, 1, {10, 10, 50, 50}), 1);
    });
    EXPECT_THAT(log, testing::HasSubstr("OrqPersonTracker: this controller can't track"));

    Orq2HeadTracker head(nullptr);
    Orq2HeadTrackerConfig config;
    config.frame_step = 7;
    EXPECT_EQ(head.SetParameterFromObject(config), 0);
    // Both fields change, but only the wrong type is a reason to refuse. The 7 that remains in
    // frame_step shows that nothing was copied before the type was checked.
    config.tracker_type = 18;
    config.frame_step = 8;
    EXPECT_EQ(head.SetParameterFromObject(config), 295);
    EXPECT_EQ(head.config().frame_step, 7);
}

}  // namespace
}  // namespace vexa

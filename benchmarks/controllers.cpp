/*
 * Times one Update of each tracking controller while scripted detectors, feature extractors and
 * visual trackers stand in for the networks. A Scene drives controllers from their settings files
 * with one target, and a Crowd drives those that tell several people or pets apart by their looks.
 * Both bring the controller into the wanted state before the timed loop, even if that takes an
 * hour's worth of updates. The table at the end pairs each of these rows with a limit of 0.2 ms.
 */
#include <array>
#include <memory>
#include <string>

#include <opencv2/core.hpp>

#include "measuring.h"
#include "support/scripted_faces.h"
#include "tracking/controllers/faces/longterm_face_tracker.h"
#include "tracking/controllers/faces/orq_face_tracker.h"
#include "tracking/controllers/head/orq_head_tracker.h"
#include "tracking/controllers/longterm/long_term_ball_tracker.h"
#include "tracking/controllers/longterm/long_term_cf_tracker.h"
#include "tracking/controllers/longterm/long_term_deep_tracker.h"
#include "tracking/controllers/person/person_tracker.h"
#include "tracking/controllers/pet/orq_pet_tracker.h"
#include "tracking/controllers/timelapse/target_looks.h"
#include "tracking/controllers/uav/uav_person_tracker.h"
#include "vision/common/log.h"

/// What a controller adds to its networks and its visual tracker: here these answer at once.
namespace {

const cv::Rect2d kBox(900, 400, 150, 400);

struct Scene {
    const char* settings;  ///< The shipped file.
    const char* detector;  ///< The path of its model.
    const char* target;
    // Odd updates take the second value and even ones the first, so {1, 0} starts with 0. An
    // explicit {} means two zeros, not the default of two ones.
    std::array<float, 2> confidence{1, 1};  ///< Of the visual tracker, by turns.
    int updatesAway = 0;  ///< So many come before, in which nothing is detected. Then nothing is ever.
};

template <class Controller>
void update(benchmark::State& state, const Scene& scene) {
    vexa::SetLogLevel(0);
    const scripted::FaceEngines engines;
    // Kept here as well as in the controller, so that the confidence can be changed between
    // updates.
    const auto visual = std::make_shared<scripted::VisualTracker>();
    Controller controller(visual, engines);
    // A reference into the scripted detector, so that clearing it later changes what the running
    // controller gets.
    auto& finds = engines.detector(scene.detector).finds;
    finds = {scripted::found(scene.target, kBox)};
    const cv::Mat image(1080, 1920, CV_8UC3, cv::Scalar(40, 90, 160));
    if (controller.SetParameter(std::string(SETTINGS_FOLDER) + scene.settings, "") != 0 ||
        controller.Init(image, 0, kBox, scene.target) != 0)
        state.SkipWithError("the controller doesn't start");
    // Cleared after Init, which still had the target among the finds, so the controller starts
    // normally and then loses it.
    if (scene.updatesAway > 0) finds.clear();

    std::int64_t frame = 0;
    const auto updateOnce = [&] {
        // The increment happens here, before Update uses `frame`, so the first update has the time
        // 40, after Init's 0.
        visual->confidence = scene.confidence[++frame % 2];
        return controller.Update(image, frame * 40, kBox);
    };
    for (int count = 0; count < scene.updatesAway; ++count)
        benchmark::DoNotOptimize(updateOnce());
    for (auto _ : state)
        benchmark::DoNotOptimize(updateOnce());
}

/// The time-lapse tracker takes one in six updates.
void sampleOfLooks(benchmark::State& state, bool hasChanged) {
    cv::Mat usual(100, 100, CV_8UC3), noise(usual.size(), CV_8UC3), seen(usual.size(), CV_8UC3);
    cv::randu(usual, 0, 240);
    // `usual` stays below 240 and the noise below 16, so their sum is at most 239 + 15 = 254 and
    // nothing saturates.
    cv::randu(noise, 0, 16);
    if (hasChanged) {
        cv::randu(seen, 0, 256);
    } else {
        seen = usual + noise;
    }
    vexa::TargetLooks looks(usual.size());
    // Fills the stock before the timing starts, so that the timed samples are really judged.
    while (!looks.CanJudge())
        looks.Add(usual, /*replacesNewest=*/false);
    // Replaces the newest sample instead of adding one, so the stock doesn't grow with the number
    // of iterations.
    for (auto _ : state)
        looks.Add(seen, /*replacesNewest=*/true);
}
BENCHMARK_CAPTURE(sampleOfLooks, same, false)->Name("a sample for a time-lapse: ours");
BENCHMARK_CAPTURE(limit, same, 0.0002)
    ->Name("a sample for a time-lapse: 0.2 ms")
    ->UseManualTime()
    ->Iterations(50);
// Six updates bear it together, until the target is recognised or given up.
BENCHMARK_CAPTURE(sampleOfLooks, changed, true)->Name("a sample of a target that has changed: ours");
BENCHMARK_CAPTURE(limit, changed, 6 * 0.0002)
    ->Name("a sample of a target that has changed: 1.2 ms")
    ->UseManualTime()
    ->Iterations(50);

// At the 40 ms that `update` puts between two frames, 90,000 updates make 3,600 s.
constexpr int kHour = 90'000;  // Updates.
constexpr const char* kPeople = "yolov3_mnasnet05_pcd_32bit.kor";

/// Knows everybody by their place in the list, of which the first two are the target. They change their looks
/// when the target is lost.
struct InstantLooks : scripted::Looks {
    InstantLooks() {
        cv::randn(looks, 0, 1);
        looks.row(0).copyTo(looks.row(1));
    }
    int Extract(const cv::Mat&, const Rois& rois, cv::Mat& features) override {
        // Once the target is lost, rows are taken from 50 on, which are random and unlike those
        // seen before. Up to 50 regions fit then, and up to 100 before; the crowds here have at
        // most ten.
        const int first = isTargetLost ? looks.rows / 2 : 0;
        looks.rowRange(first, first + static_cast<int>(rois.size())).copyTo(features);
        return 0;
    }

    cv::Mat looks = cv::Mat(100, vexa::kReIDFeatureLength, CV_32F);
    bool isTargetLost = false;
};

struct Crowd {
    const char* target;
    int people;           ///< Or pets, with the target.
    int minutesLost = 0;  ///< They come before.
};

/// Every update compares everybody with full galleries, which as a rule only each fifth or sixth does.
template <class Controller, class Config>
void lookAround(benchmark::State& state, const Crowd& crowd) {
    // 300 updates, which agrees with the step of 200 ms below: 60 s / 0.2 s. An hour of being lost
    // is thus 18,000 updates.
    constexpr int kUpdatesPerMinute = 60 * 25 / 5;
    vexa::SetLogLevel(0);
    scripted::Engines engines;
    const auto looks = std::make_shared<InstantLooks>();
    engines.looks = looks;
    const cv::Rect2d box(10, 10, 40, 90);
    // The boxes are 40 wide and 60 apart, so they don't overlap. The first is the target's own
    // box, and the tenth ends at 590, well inside the picture.
    for (int i = 0; i < crowd.people; ++i)
        engines.detector("").finds.push_back(scripted::found(crowd.target, box + cv::Point2d(60 * i, 0)));

    Controller controller(std::make_shared<scripted::VisualTracker>(), engines);
    Config config;
    config.detect_interval = 1;
    const cv::Mat image(1080, 1920, CV_8UC3, cv::Scalar::all(90));
    if (controller.SetParameterFromObject(config) != 0 || controller.Init(image, 0, box, crowd.target) != 0)
        state.SkipWithError("the controller doesn't start");
    std::int64_t time = 0;
    const auto update = [&] { return controller.Update(image, time += 200, box); };
    // Forty seconds of updates in sight of the target fill the galleries before anything is timed.
    for (int i = 0; i < 200; ++i)
        benchmark::DoNotOptimize(update());
    if (crowd.minutesLost > 0) {
        // The looks change together with the removal of the first find, which is the target. The
        // others stay in view, so there is still somebody to compare in each update.
        looks->isTargetLost = true;
        engines.detector("").finds.erase(engines.detector("").finds.begin());
    }
    for (int i = 0; i < crowd.minutesLost * kUpdatesPerMinute; ++i)
        benchmark::DoNotOptimize(update());
    // Checks that the controller is in the state the row is named after; a target that was found
    // again or never followed would give a time for something else.
    if (update() != (crowd.minutesLost > 0 ? vexa::status::kTargetLost : 0))
        state.SkipWithError("the target isn't followed, or isn't lost");
    for (auto _ : state)
        benchmark::DoNotOptimize(update());
}

template <class What>
void addRow(const std::string& name, void (*work)(benchmark::State&, const What&), const What& what) {
    // The library keeps a copy of `what`, which it needs because the scenes in the table are
    // temporaries that are gone when the row runs.
    benchmark::RegisterBenchmark((name + ": ours").c_str(), work, what);
    benchmark::RegisterBenchmark((name + ": 0.2 ms").c_str(), limit, 0.0002)->UseManualTime()->Iterations(50);
}

template <class Controller>
void add(const std::string& name, const Scene& scene) {
    addRow(name, update<Controller>, scene);
}

// The number of template arguments chooses the overload: with one, Config can't be deduced and the
// Scene version is taken; with two, this one is.
template <class Controller, class Config>
void add(const std::string& name, const Crowd& crowd) {
    addRow(name, lookAround<Controller, Config>, crowd);
}

// Runs during the initialisation of statics and merely registers, so no controller is built before
// its row runs.
const bool isListed = [] {
    constexpr const char* kBallSettings = "LongTermBallTracker.json";
    constexpr const char* kBalls = "det_ball_7ba67e75FP16.kor";
    add<vexa::LongTermBallTracker>("a ball in sight", {kBallSettings, kBalls, "ball"});
    // The visual tracker is sure of the ball in one update and not at all in the next.
    add<vexa::LongTermBallTracker>("a ball to be found again", {kBallSettings, kBalls, "ball", {1, 0}});
    constexpr const char* kFilterSettings = "LongTermCFTracker.json";
    add<vexa::LongTermCFTracker>("a person with a filter", {kFilterSettings, kPeople, "person", {10, 10}});
    // The {} sets both confidences to 0, so the visual tracker doesn't claim to see the person who
    // has left.
    add<vexa::LongTermCFTracker>("a person who left an hour ago",
                                 {kFilterSettings, kPeople, "person", {}, kHour});
    add<vexa::LongTermDeepTracker>("a thing of no class", {"LongTermDeepTracker.json", kPeople, "unknown"});
    add<vexa::PersonTrackerv2>("a person by detection", {"PersonTrackerv2.json", kPeople, "person"});
    constexpr const char* kFaces = "det_face_fdbc5e99FP16.kor";
    add<vexa::LongTermFaceTracker>("a face", {"LongTermFaceTracker.json", kFaces, "face"});
    add<vexa::OrqFaceTracker>("a head", {"OrqFaceTracker.json", "det_head_1b33755bFP16.kor", "face"});

    add<vexa::OrqHeadTracker, vexa::OrqHeadTrackerConfig>("a head among five people", {"person", 5});
    add<vexa::OrqPetTracker, vexa::LongTermPetTrackerConfig>("a pet among five", {"pet", 5});
    // Naming both template arguments fixes the parameter type, so the brace lists below can become
    // a Crowd.
    const auto addUav = add<vexa::UavPersonTracker, vexa::UavPersonTrackerConfig>;
    addUav("one of ten people from above", {"person", 10});
    addUav("the same, lost for a minute", {"person", 10, 1});
    addUav("the same, lost for ten minutes", {"person", 10, 10});
    addUav("the same, lost for an hour", {"person", 10, 60});
    return true;
}();

}  // namespace

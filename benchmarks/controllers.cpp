#include <array>
#include <memory>
#include <string>

#include "measuring.h"
#include "support/scripted_faces.h"
#include "tracking/controllers/faces/longterm_face_tracker.h"
#include "tracking/controllers/faces/orq_face_tracker.h"
#include "tracking/controllers/longterm/long_term_ball_tracker.h"
#include "tracking/controllers/longterm/long_term_cf_tracker.h"
#include "tracking/controllers/longterm/long_term_deep_tracker.h"
#include "tracking/controllers/person/person_tracker.h"
#include "tracking/controllers/timelapse/target_looks.h"
#include "vision/common/log.h"

/// What a controller adds to its networks and its visual tracker: here these answer at once.
namespace {

const cv::Rect2d kBox(900, 400, 150, 400);

struct Scene {
    const char* settings;  ///< The shipped file.
    const char* detector;  ///< The path of its model.
    const char* target;
    std::array<float, 2> confidence{1, 1};  ///< Of the visual tracker, by turns.
    int updatesAway = 0;  ///< So many come before, in which nothing is detected. Then nothing is ever.
};

template <class Controller>
void update(benchmark::State& state, const Scene& scene) {
    vexa::SetLogLevel(0);
    const scripted::FaceEngines engines;
    const auto visual = std::make_shared<scripted::VisualTracker>();
    Controller controller(visual, engines);
    auto& finds = engines.detector(scene.detector).finds;
    finds = {scripted::found(scene.target, kBox)};
    const cv::Mat image(1080, 1920, CV_8UC3, cv::Scalar(40, 90, 160));
    if (controller.SetParameter(std::string(SETTINGS_FOLDER) + scene.settings, "") != 0 ||
        controller.Init(image, 0, kBox, scene.target) != 0)
        state.SkipWithError("the controller doesn't start");
    if (scene.updatesAway > 0) finds.clear();

    std::int64_t frame = 0;
    const auto updateOnce = [&] {
        visual->confidence = scene.confidence[++frame % 2];
        return controller.Update(image, frame * 40, kBox);
    };
    for (int count = 0; count < scene.updatesAway; ++count)
        benchmark::DoNotOptimize(updateOnce());
    for (auto _ : state)
        benchmark::DoNotOptimize(updateOnce());
}

/// The time-lapse tracker takes one in six updates.
void sampleOfLooks(benchmark::State& state) {
    cv::Mat patch(100, 100, CV_8UC3);
    cv::randu(patch, 0, 256);
    vexa::TargetLooks looks(patch.size());
    while (!looks.CanJudge())
        looks.Add(patch, /*replacesNewest=*/false);
    for (auto _ : state)
        looks.Add(patch, /*replacesNewest=*/false);
}
BENCHMARK(sampleOfLooks)->Name("a sample for a time-lapse: ours");
BENCHMARK_CAPTURE(limit, timelapse, 6 * 0.0002)
    ->Name("a sample for a time-lapse: 1.2 ms")
    ->UseManualTime()
    ->Iterations(50);

constexpr int kHour = 90'000;  // Updates.
constexpr const char* kPeople = "yolov3_mnasnet05_pcd_32bit.kor";

template <class Controller>
void add(const std::string& name, const Scene& scene) {
    benchmark::RegisterBenchmark((name + ": ours").c_str(), update<Controller>, scene);
    benchmark::RegisterBenchmark((name + ": 0.2 ms").c_str(), limit, 0.0002)->UseManualTime()->Iterations(50);
}

const bool isListed = [] {
    constexpr const char* kBallSettings = "LongTermBallTracker.json";
    constexpr const char* kBalls = "det_ball_7ba67e75FP16.kor";
    add<vexa::LongTermBallTracker>("a ball in sight", {kBallSettings, kBalls, "ball"});
    add<vexa::LongTermBallTracker>("a ball to be found again", {kBallSettings, kBalls, "ball", {1, 0}});
    constexpr const char* kFilterSettings = "LongTermCFTracker.json";
    add<vexa::LongTermCFTracker>("a person with a filter", {kFilterSettings, kPeople, "person", {10, 10}});
    add<vexa::LongTermCFTracker>("a person who left an hour ago",
                                 {kFilterSettings, kPeople, "person", {}, kHour});
    add<vexa::LongTermDeepTracker>("a thing of no class", {"LongTermDeepTracker.json", kPeople, "unknown"});
    add<vexa::PersonTrackerv2>("a person by detection", {"PersonTrackerv2.json", kPeople, "person"});
    constexpr const char* kFaces = "det_face_fdbc5e99FP16.kor";
    add<vexa::LongTermFaceTracker>("a face", {"LongTermFaceTracker.json", kFaces, "face"});
    add<vexa::OrqFaceTracker>("a head", {"OrqFaceTracker.json", "det_head_1b33755bFP16.kor", "face"});
    return true;
}();

}  // namespace

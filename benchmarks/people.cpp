#include <opencv2/core.hpp>

#include "measuring.h"
#include "tracking/crowds/framing/orq_multi_person_tracker.h"
#include "tracking/crowds/people/mot_frame_tracker.h"
#include "tracking/engine_factory.h"
#include "tracking/reid/feature_rows.h"
#include "tracking/reid/roireid_context.h"

namespace {

constexpr int kPeople = 10;
constexpr int kFramesUntilAllIsKnown = 200;

/// Knows everybody by his place, in no time.
struct InstantLooks : vexa::RoiReID {
    // The matrix already has its size from the member's initialiser, which randn needs.
    // Independent random rows make the people look unlike one another.
    InstantLooks() { cv::randn(looks, 0, 1); }

    int GetStatus() const override { return 0; }
    int Compare(const cv::Mat&, const Rois&, const cv::Mat&, const Rois&, cv::Mat&) override { return 1; }
    int Extract(const cv::Mat&, const Rois& rois, cv::Mat& features) override {
        // Size and type have to match a row of looks: copyTo would otherwise give the temporary
        // row header new memory and leave features unfilled.
        features.create(static_cast<int>(rois.size()), looks.cols, CV_32F);
        // Row 0 of people has y = 0 and takes looks 0 to 9; row 1 has y = 500 and takes 500 / 500
        // * 10 + i, so 10 to 19. This needs the regions in the order in which people() makes them,
        // and no more than ten of them.
        for (int i = 0; i < features.rows; ++i)
            looks.row(rois[i].y / 500 * kPeople + i).copyTo(features.row(i));
        return 0;
    }

    cv::Mat looks = cv::Mat(2 * kPeople, vexa::kReIDFeatureLength, CV_32F);
};

/// Ten people side by side. Those of another row are others.
std::vector<vexa::ObjectDetection> people(int row) {
    std::vector<vexa::ObjectDetection> result;
    for (int i = 0; i < kPeople; ++i) {
        // The last box runs from 20 + 180 * 9 = 1640 to 1760, inside a frame of 1920. Neighbours
        // are 60 pixels apart, and the rows span 0 to 400 and 500 to 900, so no two boxes overlap.
        vexa::ObjectDetection person{
            .label = "person", .score = 0.9f, .box = {20. + 180 * i, 500. * row, 120, 400}};
        person.keypoints.resize(17);
        person.keypoint_scores.resize(17);
        result.push_back(person);
    }
    return result;
}

/// Each frame compares ten people with the full memory of as many tracks, or of twice as many if ten others
/// have left before.
void followPeople(benchmark::State& state, bool othersHaveLeft) {
    const cv::Mat image(1080, 1920, CV_8UC3);
    InstantLooks looks;
    vexa::mot_frame::MotFrameTracker tracker;
    int frame = 0;
    // The frame number keeps counting from one row of people to the next, so to the tracker the
    // change of people is one continuous video.
    const auto show = [&](int row) {
        tracker.Follow(frame++, vexa::mot_frame::MakeDetBatch(image, people(row), &looks), image.size());
    };
    // With others, row 0 is shown for 200 frames and then row 1 for 200; without them, row 1
    // alone.
    for (int row = othersHaveLeft ? 0 : 1; row < 2; ++row) {
        for (int i = 0; i < kFramesUntilAllIsKnown; ++i)
            show(row);
    }
    // Ten active tracks also mean that those of the first row no longer count as active.
    if (tracker.GetActiveTracks().size() != kPeople) state.SkipWithError("the people aren't followed");
    for (auto _ : state)
        show(1);
}

/// Finds what it was given, in no time.
struct InstantDetector : vexa::Detector {
    explicit InstantDetector(std::vector<vexa::ObjectDetection> found) : finds(std::move(found)) {}

    int GetStatus() const override { return 0; }
    int Detect(const cv::Mat&, std::vector<vexa::ObjectDetection>& results, bool) override {
        // A copy, so the caller may change its results without spoiling the next frame's.
        results = finds;
        return 0;
    }

    std::vector<vexa::ObjectDetection> finds;
};

// The model's name decides what a detector finds: "people" gets whole bodies, and any other name
// gets heads cut from the same bodies.
struct InstantEngines : vexa::EngineFactory {
    std::shared_ptr<vexa::Detector> makeDetector(const std::string& model,
                                                 const vexa::mmdet::MMDetectionConfig&,
                                                 vexa::EngineType) const override {
        std::vector<vexa::ObjectDetection> finds = people(1);
        for (vexa::ObjectDetection& one : finds) {
            // The keypoints all lie in the middle of the head. For the first person, at x = 20 and
            // y = 500, that is (80, 530), and the head's box spans 55 to 105 and 500 to 560.
            std::ranges::fill(one.keypoints, cv::Point2d(one.box.x + 60, one.box.y + 30));
            std::ranges::fill(one.keypoint_scores, 0.9f);
            if (model == "people") continue;
            one.label = "head";
            one.box = {one.box.x + 35, one.box.y, 50, 60};
        }
        return std::make_shared<InstantDetector>(finds);
    }
    std::shared_ptr<vexa::RoiReID> makeReID(const std::string&, const vexa::RoiReIDConfig&,
                                            vexa::EngineType) const override {
        return std::make_shared<InstantLooks>();
    }
};

/// All but the networks. People are looked for in every frame if there is a lead, else in every second.
void framePeople(benchmark::State& state, bool hasLead) {
    const cv::Mat image(1080, 1920, CV_8UC3);
    const InstantEngines engines;
    vexa::OrqMultiPersonTracker tracker(engines);
    vexa::OrqMultiPersonTrackerConfig config;
    config.person_detector_model = "people";
    config.person_update_interval = 1;
    if (tracker.SetParameterFromObject(config) != 0) state.SkipWithError("the tracker can't be set up");
    tracker.SetLeadMode(hasLead);
    std::int64_t time = 0;
    int status = 0;
    // The time grows by 33 with each update, here and in the measured loop, so the tracker sees
    // one steady clock.
    for (int i = 0; i < kFramesUntilAllIsKnown; ++i)
        status = tracker.Update(image, time += 33, {});
    // The lead is chosen only after the warm-up, at the time of the last update and with the box
    // of a person who has been in view throughout.
    if (hasLead) status = tracker.Init(image, time, people(1)[0].box, "person");
    if (status != 0) state.SkipWithError("nobody is framed");
    for (auto _ : state)
        status = tracker.Update(image, time += 33, {});
}

BENCHMARK_CAPTURE(followPeople, ten, false)->Name("following ten people: ours");
BENCHMARK_CAPTURE(limit, ten, 0.001)->Name("following ten people: 1 ms")->UseManualTime();
BENCHMARK_CAPTURE(followPeople, tenAndTen, true)->Name("following ten people, ten have left: ours");
BENCHMARK_CAPTURE(limit, tenAndTen, 0.001)
    ->Name("following ten people, ten have left: 1 ms")
    ->UseManualTime();

BENCHMARK_CAPTURE(framePeople, lead, true)->Name("framing ten people around a lead: ours");
BENCHMARK_CAPTURE(limit, lead, 0.001)->Name("framing ten people around a lead: 1 ms")->UseManualTime();
BENCHMARK_CAPTURE(framePeople, all, false)->Name("framing ten people: ours");
BENCHMARK_CAPTURE(limit, all, 0.001)->Name("framing ten people: 1 ms")->UseManualTime();

}  // namespace

/*
 * Measures what a tracker's updates cost for a frame of drawn scenes. A wrapper around the tracker
 * adds up the time spent in its updates, and one template runs the scenes, reports the mean and
 * returns the overlap with the truth. The Staple benchmark has to run before the CSRT one for
 * their accuracy to be compared, because it leaves its overlap in a shared variable.
 */
#include <benchmark/benchmark.h>
#include <opencv2/core/utility.hpp>
#include <opencv2/tracking.hpp>

#include "measuring.h"
#include "support/drawn_scenes.h"
#include "tracking/single/amba/staple_tracker_amba.h"
#include "tracking/single/staple/staple_tracker.h"

namespace {

// Puts OpenCV's tracker behind the interface of the others, so that the same scenes can drive it.
class Csrt : public vexa::TrackerAlgorithm {
public:
    int Init(const cv::Mat& image, const cv::Rect2d& box) override {
        tracker_->init(image, box);
        return 0;
    }
    int Update(const cv::Mat& image, const cv::Rect2d&, cv::Rect2d& result, float&) override {
        cv::Rect box;
        // On a refusal the result stays as the caller left it. The confidence isn't set in either
        // case.
        if (!tracker_->update(image, box)) return vexa::status::kRefused;
        result = box;
        return 0;
    }
    int ReInit(const cv::Mat& image, const cv::Rect2d& box) override { return Init(image, box); }
    int ReadParam(const vexa::TrackerParam&) override { return 0; }

private:
    cv::Ptr<cv::TrackerCSRT> tracker_ = cv::TrackerCSRT::create();
};

/// Counts the time of its tracker's updates, without that for drawing the scenes.
template <class Tracker>
struct Timed : Tracker {
    int Update(const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d& result, float& confidence) override {
        const double before = processorTime();
        // The qualified name calls the wrapped tracker's own version. Without it this override
        // would call itself without end.
        const int status = Tracker::Update(image, box, result, confidence);
        seconds += processorTime() - before;
        return status;
    }

    double seconds = 0;
};

/// The time is the mean for a frame, on one thread. Returns the mean overlap with the truth.
template <class Tracker>
double followScenes(benchmark::State& state) {
    // Holds for OpenCV in the whole process and isn't set back afterwards.
    cv::setNumThreads(1);
    std::vector<drawn_scenes::Scene> scenes = drawn_scenes::all();
    double overlap = 0;
    for (auto _ : state) {
        double seconds = 0;
        // Starts again in each iteration, or the mean would grow with their number.
        overlap = 0;
        for (drawn_scenes::Scene& scene : scenes) {
            scene.frames = 60;
            Timed<Tracker> tracker;
            // Adds each scene's share of the mean: with four scenes, an overlap of 0.8 would add
            // 0.2.
            overlap += drawn_scenes::follow(tracker, scene).overlap / std::size(scenes);
            // The first frame isn't counted as an update, so the time of a scene of 60 frames is
            // divided by 59.
            seconds += tracker.seconds / (scene.frames - 1) / std::size(scenes);
        }
        state.SetIterationTime(seconds);
    }
    return overlap;
}

// Stays 0 until the Staple benchmark has run. The comparison asks for more than 0, so running the
// CSRT benchmark alone doesn't fail.
double stapleOverlap = 0;

void staple(benchmark::State& state) {
    stapleOverlap = followScenes<vot::StapleTrackerv2>(state);
}

void csrt(benchmark::State& state) {
    if (followScenes<Csrt>(state) > stapleOverlap && stapleOverlap > 0)
        state.SkipWithError("it is more accurate than the Staple tracker");
    state.SetLabel("0.5");
}

void amba(benchmark::State& state) {
    followScenes<vot_amba::StapleTrackerAmba>(state);
}

void stapleBesideAmba(benchmark::State& state) {
    followScenes<vot::StapleTrackerv2>(state);
    state.SetLabel("0.5");
}

BENCHMARK(staple)->Name("a frame of the Staple tracker: ours")->UseManualTime()->Iterations(1);
BENCHMARK(csrt)->Name("a frame of the Staple tracker: OpenCV's CSRT")->UseManualTime()->Iterations(1);
BENCHMARK(amba)->Name("a frame of the cheap Staple tracker: ours")->UseManualTime()->Iterations(1);
BENCHMARK(stapleBesideAmba)
    ->Name("a frame of the cheap Staple tracker: the Staple tracker")
    ->UseManualTime()
    ->Iterations(1);

}  // namespace

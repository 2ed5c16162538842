/*
 * Measures what three single-target trackers do in a frame besides running their networks.
 * aroundNetworks drives a whole tracker with idle networks, while networks runs the tests' small
 * networks alone, as something to compare with. Limits of 1 ms complete each group, whose entries
 * share the name before the colon.
 */
#include <benchmark/benchmark.h>

#include "measuring.h"
#include "tracking/single/fear/fear_tracker.h"
#include "tracking/single/light/light_tracker.h"
#include "tracking/single/siamrpn/siamrpn_tracker.h"
#include "tracking_siamese/colour_networks.h"
#include "vision/inference/mnn_pipeline.h"
#include "vision/models/model_dencrypt.h"

using namespace vot;

namespace {

/// Networks that do nothing leave the rest of the work. A target that fills the frame has the largest region.
template <class Tracker>
void aroundNetworks(benchmark::State& state) {
    // The switch belongs to a shared instance, so it holds for later models too. It has to be set
    // before a model is read.
    vexa::ModelDencrypt::GetInstance()->SetEncryptEnabled(0);
    const cv::Mat frame(1080, 1920, CV_8UC3, cv::Scalar(80, 130, 100));
    // The box covers the frame from edge to edge, and the same box goes into each update.
    const cv::Rect2d box(0, 0, frame.cols, frame.rows);
    Tracker tracker;
    cv::Rect2d result;
    float confidence = 0;
    // The first update also pays for its memory.
    if (tracker.ReadParam(colourNetworks("_idle")) || tracker.Init(frame, box) ||
        tracker.Update(frame, box, result, confidence))
        state.SkipWithError("the tracker isn't ready");
    for (auto _ : state) {
        // Non-zero means failure, as in the setup above. Leaving the loop keeps updates without a
        // target out of the measurement.
        if (tracker.Update(frame, box, result, confidence)) {
            state.SkipWithError("the target was lost");
            break;
        }
    }
}

/// The tests' networks, which only average colours. Real ones take many times as long.
void networks(benchmark::State& state, const std::vector<std::string>& names) {
    vexa::ModelDencrypt::GetInstance()->SetEncryptEnabled(0);
    // An empty description, shared by the pipelines.
    const auto anyTensors =
        std::make_shared<vexa::util::PlainModelDescription>(vexa::util::ModelDescriptionRecord{});
    std::vector<std::unique_ptr<vexa::util::MNNPipeline>> pipelines;
    for (const std::string& name : names) {
        pipelines.push_back(std::make_unique<vexa::util::MNNPipeline>(colourNetwork(name), anyTensors,
                                                                      vexa::util::MNNConfig{}));
        // One run before the timing, as the tracker has its first update above.
        benchmark::DoNotOptimize(pipelines.back()->RunSession());
    }
    for (auto _ : state) {
        // One iteration runs each network once, in the order of the names, like a single frame.
        for (const auto& pipeline : pipelines)
            benchmark::DoNotOptimize(pipeline->RunSession());
    }
    state.SetLabel("2");
}

BENCHMARK(aroundNetworks<SiamRPNTrackerv2>)
    ->Name("a SiamRPN frame outside its networks: ours")
    ->UseRealTime();
// Two networks here and for LightTrack, but one for FEAR.
BENCHMARK_CAPTURE(networks, siamrpn, {"siamrpn_search", "siamrpn_head"})
    ->Name("a SiamRPN frame outside its networks: tiny networks")
    ->UseRealTime();
BENCHMARK(aroundNetworks<FearTracker>)->Name("a FEAR frame outside its networks: ours")->UseRealTime();
BENCHMARK_CAPTURE(networks, fear, {"fear_search"})
    ->Name("a FEAR frame outside its networks: tiny networks")
    ->UseRealTime();
BENCHMARK(aroundNetworks<LightTracker>)->Name("a LightTrack frame outside its networks: ours")->UseRealTime();
BENCHMARK_CAPTURE(networks, light, {"light_search", "light_head"})
    ->Name("a LightTrack frame outside its networks: tiny networks")
    ->UseRealTime();
BENCHMARK_CAPTURE(limit, siamrpn, 0.001)->Name("a SiamRPN frame outside its networks: 1 ms")->UseManualTime();
BENCHMARK_CAPTURE(limit, fear, 0.001)->Name("a FEAR frame outside its networks: 1 ms")->UseManualTime();
BENCHMARK_CAPTURE(limit, light, 0.001)
    ->Name("a LightTrack frame outside its networks: 1 ms")
    ->UseManualTime();

}  // namespace

/*
 * Measures the processor time of matting and depth estimation on a 1080p frame, and that of the
 * bare network for the same model choice. The difference is what the code around the network
 * costs. Each benchmark calls prepare() first, then runs its work once untimed and hands it to
 * measureProcessorTime(), which counts all threads of the process.
 */
#include "vision/engine/network.h"

#include <benchmark/benchmark.h>
#include <opencv2/core/utility.hpp>

#include "effects/models/model_creation.h"
#include "foundation/log.h"
#include "measuring.h"
#include "support/networks.h"
#include "support/scratch_pc.h"
#include "vision/models/model_dencrypt.h"

/// All that matting and depth do for a 1080p frame, beside the run of their network alone.
namespace {

using namespace vexa;

void prepare() {
    // Static, so the scratch environment is set up once and stays for all benchmarks in the
    // process.
    static const ScratchPc pc;
    qelog::SetLowestLevel(qelog::Level::Warning);
    cv::setNumThreads(0);  // As in the service.
}

void matting(benchmark::State& state, const ModelChoice& choice) {
    prepare();
    const cv::Mat frame = asI420(portrait(), {1920, 1080});
    const auto context = CreateRvmContext(choice);
    SegmentationResult result;
    // A context that couldn't be created makes this false instead of being dereferenced.
    const auto run = [&] { return context && context->Segment(frame, &result) == 0; };
    // This run checks that the model works and keeps first-time costs out of the measurement.
    if (!run()) return state.SkipWithError("no matte");
    measureProcessorTime(state, run);
}

void depth(benchmark::State& state, const ModelChoice& choice) {
    prepare();
    const cv::Mat frame = asI420(portrait(), {1920, 1080});
    const auto context = CreateDepthContext(choice);
    cv::Mat map;
    const auto run = [&] { return context && context->Estimate(frame, map) == 0; };
    if (!run()) return state.SkipWithError("no depth");
    measureProcessorTime(state, run);
}

void runAlone(benchmark::State& state, const ModelChoice& choice) {
    prepare();
    std::vector<std::uint8_t> model;
    // Takes the same choice as the full benchmark, so both run the same model file.
    if (loadModel(modelPath(choice), model) != 0) return state.SkipWithError("no model");
    engine::Network network(model, {.threads = 1});
    // As in the full benchmarks, the first run isn't counted.
    network.run();
    state.SetLabel("1.1");
    measureProcessorTime(state, [&] { network.run(); });
}

// Names no engine, so the default of ModelChoice applies. The other two ask for ONNX Runtime.
const ModelChoice kLight{.version = kCpuLandscapeMatting};
const ModelChoice kDepthMode{.version = kDepthModeMatting, .engine = EngineType::OnnxRuntime};
const ModelChoice kDepth{.version = kDepthModel, .engine = EngineType::OnnxRuntime};

BENCHMARK_CAPTURE(matting, light, kLight)->Name("matte of a frame, engine 1: ours")->UseManualTime();
BENCHMARK_CAPTURE(runAlone, light, kLight)
    ->Name("matte of a frame, engine 1: the network's run alone")
    ->UseManualTime();
BENCHMARK_CAPTURE(matting, depthMode, kDepthMode)->Name("matte of a frame, engine 5: ours")->UseManualTime();
BENCHMARK_CAPTURE(runAlone, depthMode, kDepthMode)
    ->Name("matte of a frame, engine 5: the network's run alone")
    ->UseManualTime();
BENCHMARK_CAPTURE(depth, depth, kDepth)->Name("depth of a frame: ours")->UseManualTime();
BENCHMARK_CAPTURE(runAlone, depth, kDepth)
    ->Name("depth of a frame: the network's run alone")
    ->UseManualTime();

}  // namespace

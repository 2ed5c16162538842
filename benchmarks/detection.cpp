/*
 * Times a person detector on one 1280 x 720 photograph: making the network's input, all the work
 * around the network, and the network alone. The benchmarks share one detector that is built on
 * first use. Its constructor runs the network once, so the benchmark of the work around it can
 * read outputs without running it again.
 */
#include <benchmark/benchmark.h>
#include <opencv2/dnn/dnn.hpp>
#include <opencv2/imgcodecs.hpp>
#include <opencv2/imgproc.hpp>

#include "foundation/log.h"
#include "tracking/detection/data_process.h"
#include "tracking/detection/mmdetector.h"
#include "tracklab/person_detector.h"
#include "vision/models/model_dencrypt.h"

using namespace vexa;
using namespace vexa::mmdet;

namespace {

/// The parts of the real person detector, after a first run on a photograph.
struct Parts {
    Parts() {
        // A missing file gives an empty matrix, on which resize throws, so no benchmark goes on
        // without a picture.
        const cv::Mat photograph =
            cv::imread(WinPathUtil::GetExecDirectory() / "Resources/test/bokeh_test.jpg");
        cv::resize(photograph, frame, {1280, 720});
        ModelDencrypt::GetInstance()->SetEncryptEnabled(0);
        network = CreateMMDetector(tracklab::personDetectorPath(), config, EngineType::MNN);
        // The order matters: PreProcess fills the input that Infer reads, and && leaves out Infer
        // when the first step fails.
        LOG_CHECK(process.PreProcess(frame, input) == 0 && network->Infer(input) == 0);
    }

    // Must stay above `process`, which is built from it, since members are initialised in the
    // order of their declaration.
    MMDetectionConfig config = tracklab::personDetectorConfig();
    DataProcess process{config, true, EngineType::MNN};
    std::shared_ptr<MMDetector> network;
    cv::Mat frame;
    cv::Mat input;
};

Parts& parts() {
    // Built once, in the first call. The benchmarks make that call before their loops, so loading
    // the model isn't timed.
    static Parts made;
    return made;
}

void preProcess(benchmark::State& state) {
    Parts& detector = parts();
    for (auto _ : state)
        benchmark::DoNotOptimize(detector.process.PreProcess(detector.frame, detector.input));
}

void blobFromImage(benchmark::State& state) {
    const cv::Mat& frame = parts().frame;
    cv::Mat blob;
    for (auto _ : state)
        cv::dnn::blobFromImage(frame, blob, 1 / 57.0, {416, 416}, {103.53, 116.28, 123.675});
    state.SetLabel("1");
}

void aroundNetwork(benchmark::State& state) {
    Parts& detector = parts();
    for (auto _ : state) {
        // New in each iteration, so what it costs to fill and free them counts.
        HeadOutputs outputs;
        Detections found;
        // The chain stops at the first status that isn't 0. An empty result counts as a failure
        // too, because post-processing without a detection would be measured too short.
        if (detector.process.PreProcess(detector.frame, detector.input) ||
            detector.network->GetClsOutputs(outputs.cls) || detector.network->GetRegOutputs(outputs.reg) ||
            detector.process.PostProcess(detector.frame.size(), outputs, {}, found) || found.empty()) {
            state.SkipWithError("nobody was found");
            // SkipWithError only marks the run as failed and doesn't leave the loop by itself.
            break;
        }
    }
}

void network(benchmark::State& state) {
    Parts& detector = parts();
    for (auto _ : state)
        benchmark::DoNotOptimize(detector.network->Infer(detector.input));
    state.SetLabel("0.15");
}

BENCHMARK(preProcess)->Name("a detector's input from 720p: ours")->UseRealTime();
BENCHMARK(blobFromImage)->Name("a detector's input from 720p: OpenCV's blobFromImage")->UseRealTime();
BENCHMARK(aroundNetwork)->Name("a detection outside its network: ours")->UseRealTime();
BENCHMARK(network)->Name("a detection outside its network: the network")->UseRealTime();

}  // namespace

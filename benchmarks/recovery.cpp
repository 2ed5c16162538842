/*
 * Times one occlusion check on a 1080p frame of noise, for a small and a large target. The
 * detector is set up once, and then checks the same image and box again and again.
 */
#include <opencv2/core.hpp>

#include "measuring.h"
#include "tracking/recovery/occlution_detect.h"

namespace {

void occlusionTest(benchmark::State& state, const cv::Rect2d& box) {
    cv::Mat image(1080, 1920, CV_8UC3);
    // The upper bound is exclusive, so bytes from 0 to 255 come up.
    cv::randu(image, 0, 256);
    vexa::OcclutionDetect detector;
    if (detector.Init(image, box) != 0) state.SkipWithError("the target isn't accepted");
    for (auto _ : state)
        benchmark::DoNotOptimize(detector.Detect(image, box));
}

BENCHMARK_CAPTURE(occlusionTest, small, {900, 500, 40, 80})->Name("occlusion of a small target: ours");
BENCHMARK_CAPTURE(limit, small, 0.0005)
    ->Name("occlusion of a small target: 0.5 ms")
    ->UseManualTime()
    ->Iterations(50);
// 810,000 pixels against the small target's 3,200, yet under the same limit of 0.5 ms.
BENCHMARK_CAPTURE(occlusionTest, large, {1000, 100, 900, 900})->Name("occlusion of a large target: ours");
BENCHMARK_CAPTURE(limit, large, 0.0005)
    ->Name("occlusion of a large target: 0.5 ms")
    ->UseManualTime()
    ->Iterations(50);

}  // namespace

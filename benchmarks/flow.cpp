/*
 * Compares two dense flow algorithms on a texture moved by a known shift, and a tone curve with a
 * plain copy of the same tile. Both flows go through one template, which times the calls and then
 * checks the mean of the last result against the shift, so a fast but wrong flow is refused.
 */
#include <benchmark/benchmark.h>
#include <opencv2/video/tracking.hpp>

#include "panorama/flow/fds_flow.h"
#include "panorama/isp/curve.h"
#include "panorama_flow/texture.h"

/// The panorama's dense flow with the stitcher's settings, and the tone curve of raw input.
namespace {

/// The overlap of two tiles of a row, and that of a ring's tile with the rest of a sphere.
const cv::Size kNarrowOverlap(200, 220), kWideOverlap(600, 400);
const cv::Point2f kShift(5.3f, -2.7f);

/// Each call starts from a guess of no motion, as in the stitcher.
template <class Calculate>
void measureFlow(benchmark::State& state, cv::Size size, Calculate calculate) {
    const Texture texture(size);
    const cv::Mat first = texture.still(), second = texture.movedBy(kShift);
    cv::Mat flow(size, CV_32FC2);
    for (auto _ : state) {
        flow = 0;
        calculate(first, second, flow);
    }
    // The length of the error decides: a mean of (5.25, -2.65) is off by 0.07 and passes, while
    // (5.2, -2.6) is off by 0.14 and fails.
    if (cv::norm(cv::mean(flow) - cv::Scalar(kShift.x, kShift.y)) > 0.1) state.SkipWithError("wrong flow");
}

void ourFlow(benchmark::State& state, cv::Size size) {
    const auto ours = qorm::flow::FDSFlow::create(qorm::flow::FDSFlow::kFastest);
    ours->finest_scale = 0;
    ours->reuse_masks = false;
    const cv::Mat mask(size, CV_8U, cv::Scalar(255));
    measureFlow(state, size, [&](const cv::Mat& first, const cv::Mat& second, cv::Mat& flow) {
        ours->calc(first, second, flow, {mask, mask});
    });
}

void openCvFlow(benchmark::State& state, cv::Size size) {
    const auto peer = cv::DISOpticalFlow::create(cv::DISOpticalFlow::PRESET_ULTRAFAST);
    // Level 0 is the full resolution. The preset alone would stop at a coarser level and do less
    // work.
    peer->setFinestScale(0);
    state.SetLabel("1.2");
    measureFlow(state, size, [&](const cv::Mat& first, const cv::Mat& second, cv::Mat& flow) {
        peer->calc(first, second, flow);
    });
}

cv::Mat rawTile() {
    cv::Mat tile(1080, 1920, CV_16UC3);
    // The upper bound is exclusive, so the largest value is 16383, the last index of the curve's
    // table. The fixed seed gives both benchmarks the same tile.
    cv::RNG(1).fill(tile, cv::RNG::UNIFORM, 0, 16384);
    return tile;
}

void toneCurve(benchmark::State& state) {
    const qorm::isp::CurveLut curve{.data = std::vector<std::uint8_t>(16384, 7), .max_index = 16383};
    const cv::Mat raw = rawTile();
    cv::Mat mapped;
    for (auto _ : state) {
        if (!UseCurve(raw, mapped, CV_8UC3, curve).ok()) state.SkipWithError("refused");
    }
}

// Moves 1920 x 1080 x 6 bytes, about 12.4 MB, in and out, whereas the curve's result has one byte
// for each value.
void copyOfRawTile(benchmark::State& state) {
    const cv::Mat raw = rawTile();
    cv::Mat copy;
    // Only the first copy allocates, since the size and type stay the same afterwards.
    for (auto _ : state)
        raw.copyTo(copy);
}

BENCHMARK_CAPTURE(ourFlow, narrow, kNarrowOverlap)->Name("dense flow of 200 x 220: ours");
BENCHMARK_CAPTURE(openCvFlow, narrow, kNarrowOverlap)->Name("dense flow of 200 x 220: DISOpticalFlow");
BENCHMARK_CAPTURE(ourFlow, wide, kWideOverlap)->Name("dense flow of 600 x 400: ours");
BENCHMARK_CAPTURE(openCvFlow, wide, kWideOverlap)->Name("dense flow of 600 x 400: DISOpticalFlow");
BENCHMARK(toneCurve)->Name("tone curve of a raw 1080p tile: ours");
BENCHMARK(copyOfRawTile)->Name("tone curve of a raw 1080p tile: a copy");

}  // namespace

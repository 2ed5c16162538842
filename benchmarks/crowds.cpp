/*
 * Times three ways to pair rows with columns on the same random 30 x 30 cost matrices, and two
 * trackers on ten boxes that slide sideways. The templates hold the timed loops, and each captured
 * entry hands in the solver or the tracker to run. A `limit` entry with manual time follows each
 * of them under the same name up to the colon, so that the two stand together in the report.
 */
#include <algorithm>
#include <random>

#include "measuring.h"
#include "tracking/crowds/heads/orq_head_mot_wrapper.h"
#include "tracking/crowds/iou/iou_tracker.h"
#include "tracking/matching/munkres.h"

using namespace vexa;

namespace {

/// A hundred matrices in turn, so that the processor can't learn the way through one by heart.
template <class Solve>
void assignment(benchmark::State& state, Solve solve) {
    // The fixed seed gives each solver the same hundred matrices, which makes their times
    // comparable.
    std::mt19937 random(1);
    std::uniform_real_distribution<float> cost;
    std::vector<CostMatrix> matrices(100, CostMatrix(30, std::vector<float>(30)));
    for (CostMatrix& costs : matrices)
        for (std::vector<float>& row : costs)
            std::ranges::generate(row, [&] { return cost(random); });
    // Wraps at a hundred: the 101st iteration takes the first matrix again.
    std::size_t next = 0;
    std::vector<int> rows, columns;
    for (auto _ : state)
        solve(matrices[next++ % matrices.size()], rows, columns);
}

BENCHMARK_CAPTURE(assignment, hungarian, [](const auto& costs, auto& rows, auto& /*columns*/) {
    HungarianAlgorithm::Solve(costs, rows);
}) -> Name("30 tracks and detections paired: ours");
BENCHMARK_CAPTURE(limit, hungarian, 0.0001)
    ->Name("30 tracks and detections paired: 0.1 ms")
    ->UseManualTime()
    ->Iterations(50);
BENCHMARK_CAPTURE(assignment, lapjv, [](const auto& costs, auto& rows, auto& columns) {
    // The costs are uniform in [0, 1), so about three of the 30 in a row lie below 0.1.
    lapjv(costs, 0.1f, rows, columns);
}) -> Name("30 tracks and detections paired up to a limit: ours");
BENCHMARK_CAPTURE(limit, lapjv, 0.0001)
    ->Name("30 tracks and detections paired up to a limit: 0.1 ms")
    ->UseManualTime()
    ->Iterations(50);
BENCHMARK_CAPTURE(assignment, munkres, [](const auto& costs, auto& rows, auto& /*columns*/) {
    // The result comes back by value here, so handing it over to `rows` is timed too.
    rows = Munkres::Solve(costs);
}) -> Name("30 tracks and detections paired by rows: ours");
BENCHMARK_CAPTURE(limit, munkres, 0.0001)
    ->Name("30 tracks and detections paired by rows: 0.1 ms")
    ->UseManualTime()
    ->Iterations(50);

/// Ten people who walk up and down.
template <class Tracker>
void frames(benchmark::State& state, Tracker tracker) {
    std::vector<ObjectDetection> people(10);
    int frame = 0;
    for (auto _ : state) {
        ++frame;
        // All boxes shift together by one pixel a frame: the offset is 99 in frame 1, 0 in frame
        // 100 and 100 in frame 200. Boxes 60 wide stand 100 apart, so neighbours never touch.
        for (std::size_t i = 0; i < people.size(); ++i)
            people[i] = {.label = "head",
                         .score = 0.9f,
                         .box = {100. * static_cast<double>(i) + std::abs(frame % 200 - 100), 100, 60, 70}};
        tracker.Update(people, frame);
    }
}

// The macro evaluates this argument in each call of the function, so a new tracker meets frame 1
// each time.
BENCHMARK_CAPTURE(frames, heads, OrqHeadMotWrapper({}))->Name("ten heads followed in a frame: ours");
BENCHMARK_CAPTURE(limit, heads, 0.0001)
    ->Name("ten heads followed in a frame: 0.1 ms")
    ->UseManualTime()
    ->Iterations(50);
BENCHMARK_CAPTURE(frames, faces, IOUTracker({1920, 1080}, {}))->Name("ten faces followed in a frame: ours");
BENCHMARK_CAPTURE(limit, faces, 0.0001)
    ->Name("ten faces followed in a frame: 0.1 ms")
    ->UseManualTime()
    ->Iterations(50);

}  // namespace

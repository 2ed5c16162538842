#include <algorithm>

#include "measuring.h"
#include "platform/system/folders.h"
#include "support/command_output.h"

namespace {

/// Of many starts, so that what else the PC does has the least say.
double shortestStart(const char* program) {
    constexpr int kStarts = 50;
    const std::string command = (platform::folders::program() / program).string();
    double shortest = 1;
    for (int i = 0; i < kStarts; ++i)
        shortest = std::min(shortest, std::stod(commandOutput(command)));
    return shortest;
}

/// The two programs load the same shared libraries, and one holds what the desktop program holds of the
/// tracking library.
void shareOfAStart(benchmark::State& state) {
    for (auto _ : state)
        state.SetIterationTime(
            std::max(1e-6, shortestStart("start_with_tracking") - shortestStart("start_without_tracking")));
}

BENCHMARK(shareOfAStart)->Name("tracking's share of a start: ours")->UseManualTime()->Iterations(3);
BENCHMARK_CAPTURE(limit, start, 0.002)
    ->Name("tracking's share of a start: 2 ms")
    ->UseManualTime()
    ->Iterations(3);

}  // namespace

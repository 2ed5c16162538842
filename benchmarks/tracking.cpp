#include <algorithm>
#include <vector>

#include "measuring.h"
#include "platform/system/folders.h"
#include "support/command_output.h"

namespace {

double startOf(const char* program) {
    return std::stod(commandOutput((platform::folders::program() / program).string()));
}

/// The two programs load the same shared libraries, and one holds what the desktop program holds of the
/// tracking library. They take turns, and their quick starts are compared, so that what else the PC does has
/// little say.
void shareOfAStart(benchmark::State& state) {
    constexpr int kStarts = 200;
    std::vector<double> with;
    std::vector<double> without;
    for (auto _ : state) {
        for (int i = 0; i < kStarts; ++i) {
            with.push_back(startOf("start_with_tracking"));
            without.push_back(startOf("start_without_tracking"));
        }
        std::ranges::sort(with);
        std::ranges::sort(without);
        state.SetIterationTime(std::max(1e-6, with[kStarts / 10] - without[kStarts / 10]));
    }
}

BENCHMARK(shareOfAStart)->Name("tracking's share of a start: ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(limit, start, 0.002)
    ->Name("tracking's share of a start: 2 ms")
    ->UseManualTime()
    ->Iterations(1);

}  // namespace

#include <benchmark/benchmark.h>
#include <dlfcn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include "measuring.h"

namespace {

/// Loads all of the library's code and data as one module, beside the shared libraries that the programs have
/// anyway. That is more work than it causes as a part of a program. The messages can register only once in a
/// process, so each round has its own.
void loadLibrary(benchmark::State& state) {
    auto* seconds = static_cast<double*>(
        mmap(nullptr, sizeof(double), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    for (auto _ : state) {
        const pid_t child = fork();
        if (child == 0) {
            const double before = processorTime();
            const bool loaded = dlopen(WHOLE_LIBRARY, RTLD_LAZY) != nullptr;
            *seconds = processorTime() - before;
            _exit(loaded ? 0 : 1);
        }
        int status = -1;
        waitpid(child, &status, 0);
        if (status != 0) {
            state.SkipWithError("the library can't be loaded");
            break;
        }
        state.SetIterationTime(*seconds);
    }
    munmap(seconds, sizeof(double));
}

BENCHMARK(loadLibrary)->Name("tracking's share of a start: ours")->UseManualTime()->Iterations(50);
BENCHMARK_CAPTURE(limit, start, 0.002)
    ->Name("tracking's share of a start: 2 ms")
    ->UseManualTime()
    ->Iterations(50);

}  // namespace

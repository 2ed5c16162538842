#pragma once

#include <ctime>

#include <benchmark/benchmark.h>

/// What counts as 30 pictures a second: the service's count may miss one at the edge of a second.
inline constexpr double kLongestTimeBetweenPictures = 1 / 29.5;

/// A peer that takes exactly as long as the path may. It needs UseManualTime().
inline void limit(benchmark::State& state, double seconds) {
    for (auto _ : state)
        state.SetIterationTime(seconds);
    state.SetLabel("1");
}

/// In seconds, of all threads of this process, or of the process that the clock belongs to.
inline double processorTime(clockid_t clock = CLOCK_PROCESS_CPUTIME_ID) {
    timespec time{};
    clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

#pragma once

#include <ctime>

#include <benchmark/benchmark.h>
#include <sys/resource.h>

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

/// In seconds, of the programs that this one has started and seen end.
inline double processorTimeOfChildren() {
    rusage used{};
    getrusage(RUSAGE_CHILDREN, &used);
    const auto seconds = [](timeval time) {
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) * 1e-6;
    };
    return seconds(used.ru_utime) + seconds(used.ru_stime);
}

/// Measures in processor time, on which a busy machine has little influence. It needs UseManualTime().
template <class Work>
void measureProcessorTime(benchmark::State& state, const Work& work) {
    for (auto _ : state) {
        const double start = processorTime();
        work();
        state.SetIterationTime(processorTime() - start);
    }
}

/// The time from one picture of the service to the next, when so many come in a second. It needs
/// UseManualTime().
inline void measurePictures(benchmark::State& state, double perSecond) {
    if (perSecond <= 0) return state.SkipWithError("the service gave no pictures");
    for (auto _ : state)
        state.SetIterationTime(1 / perSecond);
}

#pragma once

#include <benchmark/benchmark.h>

/// A peer that takes exactly as long as the path may. It needs UseManualTime().
inline void limit(benchmark::State& state, double seconds) {
    for (auto _ : state)
        state.SetIterationTime(seconds);
    state.SetLabel("1");
}

#pragma once

#include <algorithm>
#include <thread>
#include <vector>

#include "camsim/picture/picture.h"
#include "platform/system/thread_name.h"

/// Shares rows of a picture among threads, so that large pictures move as smoothly as small ones.
template <class Work>
void inParts(int width, Rows rows, Work work) {
    constexpr int kPixelsForOne = 1'000'000;
    constexpr int kMostParts = 4;
    const int count = rows.last - rows.first;
    const int parts = std::clamp(width * count * Rows::kHeight / kPixelsForOne, 1, kMostParts);
    const auto part = [&](int i) {
        return Rows{rows.first + count * i / parts, rows.first + count * (i + 1) / parts};
    };
    std::vector<std::jthread> others;
    for (int i = 1; i < parts; ++i) {
        others.emplace_back([&, i] {
            platform::nameThisThread("picture part");
            work(part(i));
        });
    }
    work(part(0));
}

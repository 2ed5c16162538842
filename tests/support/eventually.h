#pragma once

#include <chrono>
#include <functional>
#include <thread>

/// Waits until something holds; false when it doesn't within this generous time.
inline bool eventually(const std::function<bool()>& holds,
                       std::chrono::seconds time = std::chrono::seconds(60)) {
    const auto end = std::chrono::steady_clock::now() + time;
    while (!holds()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return true;
}

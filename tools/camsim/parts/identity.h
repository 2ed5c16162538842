#pragma once

#include <array>
#include <cstdio>
#include <string>

#include "camsim/models.h"

/// Who a camera is. It outlives an unplugging and a reset.
struct Identity {
    const Model& model;
    const std::string serial;
    const std::string uuid;
    std::string firmware;
    const int port;
};

/// "v3.2.3.8_build9" as five numbers.
inline std::array<int, 5> versionNumbers(const std::string& text) {
    std::array<int, 5> n{};
    std::sscanf(text.c_str(), "v%d.%d.%d.%d_build%d", &n[0], &n[1], &n[2], &n[3], &n[4]);
    return n;
}

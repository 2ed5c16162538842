#pragma once

#include <array>
#include <cstdint>

#include "camsim/view.h"

/// What a camera's settings do to the values of each plane.
struct Grading {
    using Table = std::array<std::uint8_t, 256>;

    explicit Grading(const Look& look);

    Table luma;
    Table blue;
    Table red;
};

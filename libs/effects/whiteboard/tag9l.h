#pragma once

#include <array>
#include <cstdint>
#include <string>

#include <apriltag/apriltag.h>

namespace vexa {

/// The family "tag9l" as AprilTag wants it described. Its one tag is 3 x 3 cells inside a black border and a
/// white margin; the top row and the right column of these cells are white.
class Tag9l {
public:
    Tag9l() = default;
    Tag9l(const Tag9l&) = delete;
    Tag9l& operator=(const Tag9l&) = delete;

    /// It has to outlive the detector that it is added to.
    [[nodiscard]] apriltag_family_t* family() { return &family_; }

private:
    std::string name_ = "tag9l";
    std::uint64_t code_ = 0x1F0;
    // The cell of each bit, the most significant first.
    std::array<std::uint32_t, 9> columns_{1, 2, 3, 3, 3, 2, 1, 1, 2};
    std::array<std::uint32_t, 9> rows_{1, 1, 1, 2, 3, 3, 3, 2, 2};
    apriltag_family_t family_{.ncodes = 1,
                              .codes = &code_,
                              .width_at_border = 5,
                              .total_width = 7,
                              .reversed_border = false,
                              .nbits = 9,
                              .bit_x = columns_.data(),
                              .bit_y = rows_.data(),
                              .h = 3,
                              .name = name_.data()};
};

}  // namespace vexa

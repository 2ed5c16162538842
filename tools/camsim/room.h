#pragma once

#include <cstdint>
#include <vector>

#include "camsim/bytes.h"
#include "camsim/view.h"

/// The room in which the simulated cameras stand, and what they see of it.
namespace room {

/// Half of what a lens sees in its longer direction, as a tangent: the field of view is 67.3 degrees.
inline constexpr double kHalfWidth = 0.66566;

/// A picture in three planes: full-range luma, and chroma of half the size in both directions.
struct Picture {
    Picture(int width, int height)
        : width(width),
          height(height),
          luma(std::size_t(width) * height),
          blue(luma.size() / 4),
          red(luma.size() / 4) {}
    int width;
    int height;
    std::vector<std::uint8_t> luma;
    std::vector<std::uint8_t> blue;
    std::vector<std::uint8_t> red;
};

/// Pictures are drawn and encoded by rows of 16 lines; `last` is the one behind the last.
struct Rows {
    static constexpr int kHeight = 16;

    int first = 0;
    int last = 0;

    static Rows all(const Picture& picture) { return {0, (picture.height + kHeight - 1) / kHeight}; }
};

void draw(const View& view, Picture& picture, Rows rows);

/// Where a blink changes the picture; none when the person isn't in sight.
Rows rowsOfEyes(const View& view, const Picture& picture);

/// The people in the room that a landscape picture shows.
std::vector<Person> peopleIn(const View& view);

/// A still of the whole view, as a JPEG file.
Bytes photo();

}  // namespace room

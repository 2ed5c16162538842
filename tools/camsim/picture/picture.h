#pragma once

#include <cstdint>
#include <vector>

/// A picture in three planes: full-range luma, and chroma of half the size in both directions.
struct Picture {
    Picture(int width, int height)
        : width(width),
          height(height),
          luma(std::size_t(width) * height),
          blue(luma.size() / 4, 128),
          red(luma.size() / 4, 128) {}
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

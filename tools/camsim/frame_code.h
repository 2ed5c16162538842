#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>

/// The frame number that a simulated camera writes into the top left corner of its picture, and the flash
/// beside it.
///
///     W B n n n n n n n n n n n n n n | F F
///     n n n n n n n n n n c c c c B W | F F
///
/// Each cell is a square of 1/72 of the picture's shorter side: W white, B black, n the number's 24 bits from
/// the highest, white for 1, c a check of four bits. F is the flash: white during the first tenth of each
/// second, when the microphone beeps, else black. The code survives JPEG, video encoding, limited range and
/// scaling down to a third; a picture that is shown mirrored has to be mirrored back first.
namespace frame_code {

inline constexpr int kColumns = 16;
inline constexpr int kRows = 2;
inline constexpr int kFlashColumns = 2;
inline constexpr std::uint32_t kNumbers = 1 << 24;   ///< After this many frames the number starts at 0 again.
inline constexpr std::int64_t kSecond = 10'000'000;  ///< In 100 ns, like the times of samples.
inline constexpr std::int64_t kFlash = kSecond / 10;

inline double cellSide(int width, int height) {
    return std::min(width, height) / 72.0;
}

/// Whether the flash is on, and the beep sounds, at a sample's time.
inline bool flashes(std::int64_t time) {
    return time % kSecond < kFlash;
}

/// The 32 cells, the first in the highest bit.
inline std::uint32_t cells(std::uint32_t number) {
    number %= kNumbers;
    std::uint32_t check = 5;
    for (int shift = 0; shift < 24; shift += 4)
        check ^= number >> shift & 15;
    return 2u << 30 | number << 6 | check << 2 | 1u;
}

/// Writes the code into the luma plane of a full-range picture.
inline void write(std::uint8_t* luma, std::size_t stride, int width, int height, std::uint32_t number,
                  bool flash) {
    constexpr std::uint8_t kBlack = 16;
    constexpr std::uint8_t kWhite = 240;
    const double side = cellSide(width, height);
    const std::uint32_t code = cells(number);
    for (int y = 0; y < static_cast<int>(kRows * side); ++y) {
        std::uint8_t* line = luma + static_cast<std::size_t>(y) * stride;
        const int row = static_cast<int>(y / side);
        for (int column = 0; column < kColumns + kFlashColumns; ++column) {
            const bool white = column < kColumns ? code >> (31 - (row * kColumns + column)) & 1 : flash;
            std::fill(line + static_cast<int>(column * side), line + static_cast<int>((column + 1) * side),
                      white ? kWhite : kBlack);
        }
    }
}

struct Reading {
    std::uint32_t number = 0;
    bool flash = false;
};

/// Reads the code from the luma of a picture, or any other channel of it; `step` is the distance of two
/// pixels in bytes. Nothing when the picture carries no valid code.
inline std::optional<Reading> read(const std::uint8_t* luma, std::size_t stride, int width, int height,
                                   std::size_t step = 1) {
    const double side = cellSide(width, height);
    const auto brightness = [&](double column, double row, double cellsWide) {
        const int x = static_cast<int>((column + cellsWide / 2) * side);
        const int y = static_cast<int>((row + cellsWide / 2) * side);
        const int reach = static_cast<int>(side / 4);
        int sum = 0;
        int count = 0;
        for (int dy = -reach; dy <= reach; ++dy) {
            for (int dx = -reach; dx <= reach; ++dx, ++count) {
                sum +=
                    luma[static_cast<std::size_t>(y + dy) * stride + static_cast<std::size_t>(x + dx) * step];
            }
        }
        return sum / count;
    };
    const int white = brightness(0, 0, 1);
    const int black = brightness(1, 0, 1);
    if (white - black < 80) return std::nullopt;
    const int middle = (white + black) / 2;
    std::uint32_t code = 0;
    for (int cell = 0; cell < kColumns * kRows; ++cell) {
        code = code << 1 | (brightness(cell % kColumns, cell / kColumns, 1) > middle);
    }
    const std::uint32_t number = code >> 6 & (kNumbers - 1);
    if (code != cells(number)) return std::nullopt;
    return Reading{.number = number, .flash = brightness(kColumns, 0, kFlashColumns) > middle};
}

}  // namespace frame_code

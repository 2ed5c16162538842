#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "camsim/room.h"

/// A JPEG picture that is kept in rows of 16 lines, so that a small change costs a small encoding. Restart
/// marks between the rows make them independent of each other.
class JpegRows {
public:
    static constexpr int kRowHeight = 16;

    void encodeAll(const room::Picture& picture);
    /// Encodes the first rows anew; the rest stays as it was.
    void encodeTop(const room::Picture& picture, int lines);
    /// Returns the size, or 0 when the file doesn't fit.
    std::size_t write(std::span<std::byte> file) const;

private:
    std::vector<std::uint8_t> header_;
    std::vector<std::vector<std::uint8_t>> rows_;
};

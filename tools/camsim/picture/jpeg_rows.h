#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "camsim/picture/picture.h"
#include "camsim/view.h"

/// A JPEG picture that is kept by rows, so that a small change costs a small encoding. Restart marks between
/// the rows make them independent of each other.
class JpegRows {
public:
    explicit JpegRows(Chroma chroma) : chroma_(chroma) {}

    /// Brings some rows up to date; at first it must be all of them.
    void encode(const Picture& picture, Rows rows);
    /// Returns the size, or 0 when the file doesn't fit.
    std::size_t write(std::span<std::byte> file) const;

private:
    Chroma chroma_;
    std::vector<std::uint8_t> header_;
    std::vector<std::vector<std::uint8_t>> rows_;
};

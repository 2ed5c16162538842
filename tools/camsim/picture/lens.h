#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "camsim/picture/film.h"
#include "camsim/picture/jpeg_rows.h"
#include "camsim/view.h"

/// Makes the JPEG pictures of one stream. What didn't change isn't drawn and encoded again.
class Lens {
public:
    Lens(const Footage& footage, int fps);

    /// Writes the next picture, with its number and flash. Returns its size, or 0 when it doesn't fit.
    [[nodiscard]] std::size_t take(const View& view, std::uint32_t number, bool flash,
                                   std::span<std::byte> file);

private:
    /// Brings the picture up to date, and tells which rows that has changed.
    Rows draw(View view);
    Rows changedRows(const View& view) const;

    Picture picture_;
    JpegRows encoded_;
    std::optional<View> drawn_;
    std::optional<Picture> flat_;  ///< What stands before the lens, unless that is the room.
    std::optional<Film> film_;
};

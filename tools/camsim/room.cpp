/*
 * Paints a checkerboard that shifts with yaw and pitch, or plain black when the view is dark. The
 * photo is the default view, drawn at 3840 by 2160 and encoded as JPEG. Nobody is ever reported in
 * the room.
 */
#include "camsim/room.h"

#include <algorithm>
#include <cmath>

#include "camsim/jpeg_rows.h"

namespace room {

void draw(const View& view, Picture& picture) {
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            const int u =
                static_cast<int>(x + view.yaw * 25) / 64 + static_cast<int>(y - view.pitch * 25) / 64;
            // Neighbouring tiles differ by 60, and the ramp to the right adds at most 39, so the
            // sum fits a byte.
            picture.luma[static_cast<std::size_t>(y) * picture.width + x] =
                view.dark ? 0 : static_cast<std::uint8_t>(90 + u % 2 * 60 + x * 40 / picture.width);
        }
    }
    std::ranges::fill(picture.blue, static_cast<std::uint8_t>(view.dark ? 128 : 140));
    std::ranges::fill(picture.red, static_cast<std::uint8_t>(view.dark ? 128 : 118));
}

std::vector<Person> peopleIn(const View&) {
    return {};
}

Bytes photo() {
    Picture picture(3840, 2160);
    draw({}, picture);
    JpegRows rows;
    rows.encodeAll(picture);
    Bytes file(picture.luma.size());
    // The buffer starts as large as the luma plane and is cut to what was written.
    file.resize(rows.write(std::as_writable_bytes(std::span(file))));
    return file;
}

}  // namespace room

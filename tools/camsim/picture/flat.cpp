/*
 * Draws a flat picture as the camera's view would show it, with the look applied on the way. The
 * look becomes one table per plane, and the picture's rows are divided into parts that are drawn
 * plane by plane. A plane is copied through its table when the view is straight ahead, and
 * otherwise each target pixel is traced back to a place in the source and blended from four
 * neighbours.
 */
#include "camsim/picture/flat.h"

#include <algorithm>
#include <cmath>

#include "camsim/picture/grading.h"
#include "camsim/picture/in_parts.h"

namespace {

struct Plane {
    const std::uint8_t* from;
    std::uint8_t* to;
    const Grading::Table& table;
    int width;
    int height;
    int firstLine;
    int endLine;
};

bool looksAhead(const View& view) {
    return view.yaw == 0 && view.pitch == 0 && view.roll == 0 && view.zoom == 1 && !view.mirrored &&
           !view.upsideDown;
}

void copy(const Plane& plane) {
    const std::uint8_t* table = plane.table.data();
    std::transform(plane.from + plane.firstLine * plane.width, plane.from + plane.endLine * plane.width,
                   plane.to + plane.firstLine * plane.width,
                   [table](std::uint8_t value) { return table[value]; });
}

/// A place along a side of `count` pixels, in 256ths of a pixel, folded back between the first and the last.
int folded(double place, int count) {
    // `count` has to be at least 2, since `end` is a divisor below. With 5 pixels `end` is 1024:
    // place 4.5 is 1152 and folds back to 896, which is 3.5.
    const int end = (count - 1) * 256;
    int at = std::abs(static_cast<int>(place * 256));
    if (at < end) return at;
    at %= 2 * end;
    // Staying below `end` keeps the whole pixel at `count` - 2 or less, so warp() can read the
    // next one as well.
    return std::min(at < end ? at : 2 * end - at, end - 1);
}

void warp(const Plane& plane, const View& view) {
    // Turning shifts the picture by a fixed number of pixels per degree, without perspective.
    const double pixelsPerDegree = std::max(plane.width, plane.height) / (2 * kHalfWidth) * kRadians;
    const double middleX = (plane.width - 1) / 2.0;
    const double middleY = (plane.height - 1) / 2.0;
    const double cosine = std::cos(view.roll * kRadians) / view.zoom;
    const double sine = std::sin(view.roll * kRadians) / view.zoom;
    const double across = view.mirrored ? -1 : 1;
    const std::uint8_t* table = plane.table.data();
    for (int y = plane.firstLine; y < plane.endLine; ++y) {
        const double down = view.upsideDown ? middleY - y : y - middleY;
        // The source place for x = 0; the loop then adds a constant step per pixel. At zoom 2,
        // without roll or turn, a line of 1920 pixels starts at 479.75 and advances by 0.5.
        double u = middleX + view.yaw * pixelsPerDegree - middleX * across * cosine - down * sine;
        double v = middleY - view.pitch * pixelsPerDegree - middleX * across * sine + down * cosine;
        std::uint8_t* line = plane.to + y * plane.width;
        for (int x = 0; x < plane.width; ++x, u += across * cosine, v += across * sine) {
            const int column = folded(u, plane.width);
            const int row = folded(v, plane.height);
            const std::uint8_t* above = plane.from + (row >> 8) * plane.width + (column >> 8);
            const std::uint8_t* below = above + plane.width;
            // Blends along the line first, then between the lines, which leaves 16 bits of
            // fraction; 32768 rounds. Halfway between 100 and 200 `high` is 38400, and the result
            // is 150.
            const int high = above[0] * 256 + (above[1] - above[0]) * (column & 255);
            const int low = below[0] * 256 + (below[1] - below[0]) * (column & 255);
            line[x] = table[(high * 256 + (low - high) * (row & 255) + 32768) >> 16];
        }
    }
}

}  // namespace

void drawFlat(const Picture& flat, const View& view, Picture& picture) {
    const Grading grading(view.look);
    inParts(picture.width, Rows::all(picture), [&](Rows part) {
        const auto draw = [&](std::vector<std::uint8_t> Picture::*member, const Grading::Table& table,
                              int step) {
            // Colour planes have half the width and height, so their lines are divided by 2. The
            // end is held to the picture's height, which the last part may exceed.
            const Plane plane{.from = (flat.*member).data(),
                              .to = (picture.*member).data(),
                              .table = table,
                              .width = picture.width / step,
                              .height = picture.height / step,
                              .firstLine = part.first * Rows::kHeight / step,
                              .endLine = std::min(part.last * Rows::kHeight, picture.height) / step};
            looksAhead(view) ? copy(plane) : warp(plane, view);
        };
        draw(&Picture::luma, grading.luma, 1);
        draw(&Picture::blue, grading.blue, 2);
        draw(&Picture::red, grading.red, 2);
    });
}

/*
 * Shows the room by bending a painted panorama into the picture that a view would see. `draw`
 * finds where the corners of 16-pixel squares lie in the panorama, and `warp` and `copyLine` fill
 * the squares between them, with the look's tables applied to each value. `rowsOfEyes` and
 * `peopleIn` go the other way, from places in the room to places in the picture. Both directions
 * use `Pose` and the same scale from `kHalfWidth` and zoom, so they must change together.
 */
#include "camsim/picture/room.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <span>

#include "camsim/panorama.h"
#include "camsim/people.h"
#include "camsim/picture/grading.h"
#include "camsim/picture/in_parts.h"
#include "camsim/picture/jpeg_rows.h"
#include "platform/system/folders.h"
#include "platform/system/mapped_file.h"

namespace room {
namespace {

constexpr int kShift =
    16;  // Places in the panorama are whole numbers with this many binary digits behind the point.

struct Direction {
    double x, y, z;
};

/// Turns what the lens sees into the room, and back.
class Pose {
public:
    // The angles are turned into sines and cosines once, as a grid asks for thousands of
    // directions.
    explicit Pose(const View& view)
        : cy_(std::cos(view.yaw * kRadians)),
          sy_(std::sin(view.yaw * kRadians)),
          cp_(std::cos(view.pitch * kRadians)),
          sp_(std::sin(view.pitch * kRadians)),
          cr_(std::cos(view.roll * kRadians)),
          sr_(std::sin(view.roll * kRadians)) {}

    /// From the lens: x to the right, y up, 1 ahead.
    Direction intoRoom(double x, double y) const {
        // Undoes roll, then pitch, then yaw. The result isn't of length 1, which the angles taken
        // from it don't need. With yaw 90 and the rest 0, straight ahead becomes (1, 0, 0).
        const double rx = x * cr_ + y * sr_;
        const double ry = y * cr_ - x * sr_;
        const double py = ry * cp_ + sp_;
        const double pz = cp_ - ry * sp_;
        return {rx * cy_ + pz * sy_, py, pz * cy_ - rx * sy_};
    }
    Direction intoLens(Direction d) const {
        // The same turns backwards, yaw first and roll last. The resulting z is the distance
        // ahead, so x / z and y / z are the values that `intoRoom` takes.
        const double x = d.x * cy_ - d.z * sy_;
        const double z = d.z * cy_ + d.x * sy_;
        const double y = d.y * cp_ - z * sp_;
        return {x * cr_ - y * sr_, y * cr_ + x * sr_, z * cp_ + d.y * sp_};
    }

private:
    double cy_, sy_, cp_, sp_, cr_, sr_;
};

/// A plane of the panorama file, full or half size.
struct Plane {
    const std::uint8_t* pixels;
    // Used as a shift, so that 1 halves widths, line counts and the sides of squares.
    int half;  ///< 1 for chroma.
};

/// The painted panorama, shared by all cameras of the machine through the system's file cache.
class Panorama {
public:
    static const Panorama& get() {
        // Made once, even if several threads ask at the same time, and kept until the program
        // ends, so the pointers in a `Plane` stay valid.
        static const Panorama panorama;
        return panorama;
    }

    Plane luma() const { return {planes_, 0}; }
    Plane blue() const { return {planes_ + kPixels, 1}; }
    Plane red() const { return {planes_ + kPixels + kPixels / 4, 1}; }

private:
    static constexpr std::size_t kPixels = std::size_t{panorama::kWidth} * panorama::kFileHeight;
    // Full luma, then blue and red of a quarter each.
    static constexpr std::size_t kBytes = kPixels * 3 / 2;

    Panorama() : file_(platform::folders::program() / "camsim_room.yuv") {
        if (file_.content().size() == kBytes) {
            planes_ = reinterpret_cast<const std::uint8_t*>(file_.content().data());
            return;
        }
        std::fputs("camsim: camsim_room.yuv isn't beside the program: the room is grey\n", stderr);
        grey_.assign(kBytes, 128);
        planes_ = grey_.data();
    }

    platform::MappedFile file_;
    std::vector<std::uint8_t> grey_;
    const std::uint8_t* planes_ = nullptr;
};

/// Where the corners of small squares of the picture lie in the panorama; between them it is nearly even.
class Grid {
public:
    // Squares are as high as the rows of `Rows`, so that a square never lies in two rows and
    // threads can draw rows independently.
    static constexpr int kSquare = Rows::kHeight;

    Grid(const View& view, int width, int height)
        : columns_((width + kSquare - 1) / kSquare + 1),
          places_(static_cast<std::size_t>(columns_) * ((height + kSquare - 1) / kSquare + 1)) {
        const Pose pose(view);
        // At zoom 1 the longer side reaches from -kHalfWidth to kHalfWidth, measured at distance 1
        // ahead.
        const double scale = 2 * kHalfWidth / std::max(width, height) / view.zoom;
        for (std::size_t i = 0; i < places_.size(); ++i) {
            // The 0.5 aims at the middle of a pixel. Flipping x or y before the turn mirrors the
            // picture itself, whatever the pose.
            double x = (static_cast<int>(i) % columns_ * kSquare + 0.5 - width / 2.0) * scale;
            double y = (height / 2.0 - static_cast<int>(i) / columns_ * kSquare - 0.5) * scale;
            if (view.mirrored) x = -x;
            if (view.upsideDown) y = -y;
            const Direction d = pose.intoRoom(x, y);
            // Straight ahead at yaw 0 gives u = v = 0.5, the middle of the panorama; straight up
            // gives v = 0. The 0.5 taken off below makes whole numbers fall on the middles of the
            // panorama's pixels.
            const double u = std::atan2(d.x, d.z) / (2 * std::numbers::pi) + 0.5;
            const double v = 0.5 - std::atan2(d.y, std::hypot(d.x, d.z)) / std::numbers::pi;
            places_[i] = {u * panorama::kWidth - 0.5, v * panorama::kHeight - 0.5};
        }
    }

    struct Place {
        double u, v;
    };
    const Place& corner(int column, int row) const {
        return places_[static_cast<std::size_t>(row) * columns_ + column];
    }

private:
    int columns_;
    std::vector<Place> places_;
};

constexpr panorama::Patch kEyes = panorama::kEyes;

/// A square of the grid: its corners' places, and how many lines of the panorama file it may read.
struct Square {
    Grid::Place topLeft, topRight, lowLeft, lowRight;
    int lines = panorama::kHeight;

    // `topLeft` must stay declared first, since `near` reads it while the other corners are being
    // set.
    Square(const Grid& grid, int column, int row, bool eyesClosed)
        : topLeft(grid.corner(column, row)),
          topRight(near(grid.corner(column + 1, row))),
          lowLeft(near(grid.corner(column, row + 1))),
          lowRight(near(grid.corner(column + 1, row + 1))) {
        const std::array corners{&topLeft, &topRight, &lowLeft, &lowRight};
        // The last column and line of the patch are left out because blending also reads the next
        // pixel to the right and below.
        const auto isEyes = [](const Grid::Place* place) {
            return place->u >= kEyes.x && place->u < kEyes.x + kEyes.width - 1 && place->v >= kEyes.y &&
                   place->v < kEyes.y + kEyes.height - 1;
        };
        // The closed eyes are stored at the left end below the panorama, so a corner at (kEyes.x +
        // 5, kEyes.y + 3) moves to (5, kHeight + 3). Only squares wholly within the patch move;
        // one with corners in both places would be stretched across the file. `lines` grows with
        // the move, as `copyLine` would otherwise stop at the panorama's last line.
        if (!eyesClosed || !std::ranges::all_of(corners, isEyes)) return;
        lines = panorama::kFileHeight;
        for (Grid::Place* place : corners) {
            place->u -= kEyes.x;
            place->v += panorama::kHeight - kEyes.y;
        }
    }

private:
    /// The panorama's left and right ends are the same place.
    Grid::Place near(Grid::Place place) const {
        // Adds or takes off a whole width when that brings the corner closer to `topLeft`. With
        // `topLeft` 2 before the right end and the next corner at 3, the corner becomes width + 3,
        // and the square spans 5 pixels instead of nearly the whole panorama backwards.
        place.u += panorama::kWidth * std::round((topLeft.u - place.u) / panorama::kWidth);
        return place;
    }
};

using Table = Grading::Table;

/// Copies what lies between two places into a line of the picture.
void copyLine(const Plane& plane, int lines, Grid::Place from, Grid::Place to, int square, const Table& table,
              std::span<std::uint8_t> line) {
    constexpr std::uint32_t kFullWidth = panorama::kWidth;
    static_assert((kFullWidth & (kFullWidth - 1)) == 0, "places run over its ends by their lower bits");
    const std::uint32_t wide = kFullWidth >> plane.half;
    // The last line that still has one below it to blend with.
    const std::uint32_t lastLine = static_cast<std::uint32_t>(lines >> plane.half) - 2;
    const double unit = (1 << kShift) / (plane.half ? 2.0 : 1.0);
    // `near` can leave u negative, down to about half a width. The added width keeps it positive
    // for the conversion, and the mask in the loop takes it off again.
    auto u = static_cast<std::uint32_t>((from.u + panorama::kWidth) * unit);
    auto v = static_cast<std::uint32_t>(std::max(from.v, 0.0) * unit);
    // A step to the left or up is negative. It goes through int so that it wraps as unsigned, and
    // adding it then subtracts.
    const auto stepU = static_cast<std::uint32_t>(static_cast<int>((to.u - from.u) * unit / square));
    const auto stepV = static_cast<std::uint32_t>(static_cast<int>((to.v - from.v) * unit / square));
    for (std::uint8_t& pixel : line) {
        const std::uint32_t left = u >> kShift & (wide - 1);
        const std::uint32_t right = (left + 1) & (wide - 1);
        const std::uint32_t partU = u >> (kShift - 8) & 255;
        const std::uint32_t partV = v >> (kShift - 8) & 255;
        const std::uint8_t* above = plane.pixels + std::size_t{std::min(v >> kShift, lastLine)} * wide;
        const std::uint8_t* below = above + wide;
        // Blends with 8-bit weights, across and then down; negative differences wrap and come out
        // right in the sum. Between 100 and 104 with `partU` 128, `high` is 25600 + 512 = 26112,
        // which is 102 times 256. The 32768 below rounds, and the result stays within 0 to 255,
        // the range of the table.
        const std::uint32_t high = (above[left] << 8) + (above[right] - above[left]) * partU;
        const std::uint32_t low = (below[left] << 8) + (below[right] - below[left]) * partU;
        pixel = table[((high << 8) + (low - high) * partV + 32768) >> 16];
        u += stepU;
        v += stepV;
    }
}

/// Draws some rows of squares into one plane of the picture.
void warp(const Plane& plane, const Grid& grid, const View& view, const Table& table, std::uint8_t* to,
          int width, int height, Rows rows) {
    const int side = Grid::kSquare >> plane.half;
    for (int row = rows.first; row < rows.last; ++row) {
        for (int x = 0; x < width; x += side) {
            // Chroma squares have 8 pixels a side, so the same column and row of the grid serve
            // all planes.
            const Square square(grid, x / side, row, view.eyesClosed);
            const auto length = static_cast<std::size_t>(std::min(side, width - x));
            // The last row may reach below the picture: at 1080 lines, row 67 starts at 1072 and
            // has only 8. `side` still divides the steps, so a square that is cut off isn't
            // squeezed.
            for (int y = 0; y < side && row * side + y < height; ++y) {
                const double down = static_cast<double>(y) / side;
                const auto between = [&](const Grid::Place& a, const Grid::Place& b) {
                    return Grid::Place{a.u + (b.u - a.u) * down, a.v + (b.v - a.v) * down};
                };
                copyLine(plane, square.lines, between(square.topLeft, square.lowLeft),
                         between(square.topRight, square.lowRight), side, table,
                         {to + static_cast<std::size_t>(row * side + y) * width + x, length});
            }
        }
    }
}

}  // namespace

void draw(const View& view, Picture& picture, Rows rows) {
    const Panorama& panorama = Panorama::get();
    // Made before the threads start and only read by them. Each part writes its own lines of the
    // three planes.
    const Grid grid(view, picture.width, picture.height);
    const Grading grading(view.look);
    inParts(picture.width, rows, [&](Rows part) {
        const int w = picture.width;
        const int h = picture.height;
        warp(panorama.luma(), grid, view, grading.luma, picture.luma.data(), w, h, part);
        warp(panorama.blue(), grid, view, grading.blue, picture.blue.data(), w / 2, h / 2, part);
        warp(panorama.red(), grid, view, grading.red, picture.red.data(), w / 2, h / 2, part);
    });
}

Rows rowsOfEyes(const View& view, const Picture& picture) {
    const Pose pose(view);
    const double scale = std::max(picture.width, picture.height) * view.zoom / (2 * kHalfWidth);
    double top = picture.height;
    double low = 0;
    for (const int x : {kEyes.x, kEyes.x + kEyes.width}) {
        for (const int y : {kEyes.y, kEyes.y + kEyes.height}) {
            const Direction d =
                pose.intoLens(panorama::direction<Direction>(static_cast<float>(x), static_cast<float>(y)));
            // With a corner behind the lens or nearly beside it, the division below would give no
            // useful line.
            if (d.z < 0.1) return {};
            const double up = d.y / d.z * scale;
            // Lines count downwards while y points up, hence the minus. Mirroring is left out
            // because it moves nothing to another line.
            const double line = picture.height / 2.0 + (view.upsideDown ? up : -up);
            top = std::min(top, line);
            low = std::max(low, line);
        }
    }
    const Rows all = Rows::all(picture);
    const int first = std::max(static_cast<int>(top) / Rows::kHeight, 0);
    return {first, std::clamp(static_cast<int>(low) / Rows::kHeight + 1, first, std::max(first, all.last))};
}

// Takes each figure as an upright rectangle that faces the lens, and returns the box around its
// four corners, as parts of the picture's width and height from the top left.
std::vector<Person> peopleIn(const View& view) {
    const Pose pose(view);
    const double scale = view.zoom / (2 * kHalfWidth);
    std::vector<Person> people;
    for (const Figure& figure : kPeople) {
        // Starts inside out, so that the first corner sets all four edges unless it lies beyond
        // the picture.
        double left = 1, top = 1, right = 0, bottom = 0;
        bool ahead = true;
        // To the side of the person as the lens sees it.
        const double far = std::hypot(figure.x, figure.z);
        for (const double side : {-figure.halfWidth, figure.halfWidth}) {
            for (const double y : {figure.low, figure.high}) {
                // (z, -x) / far is level and at a right angle to the line of sight: a figure
                // straight ahead at x = 0 is widened along x only.
                const Direction d =
                    pose.intoLens({figure.x + side * figure.z / far, y, figure.z - side * figure.x / far});
                ahead = ahead && d.z > 0.1;
                const double x = 0.5 + d.x / d.z * scale;
                // `scale` is for the width; in a picture of 16 to 9 the same length is a larger
                // part of the height.
                const double down = 0.5 - d.y / d.z * scale * 16 / 9;
                left = std::min(left, x);
                right = std::max(right, x);
                top = std::min(top, down);
                bottom = std::max(bottom, down);
            }
        }
        left = std::max(left, 0.0);
        top = std::max(top, 0.0);
        right = std::min(right, 1.0);
        bottom = std::min(bottom, 1.0);
        constexpr double kLeast = 0.03;  // Less of a person isn't recognised.
        // Figures outside the picture drop out here too: one from 1.2 to 1.4 across is cut to 1
        // and 1, a width of 0.
        if (!ahead || right - left < kLeast || bottom - top < kLeast) continue;
        people.push_back({static_cast<float>(left), static_cast<float>(top), static_cast<float>(right - left),
                          static_cast<float>(bottom - top)});
    }
    return people;
}

Bytes photo() {
    Picture picture(3840, 2160);
    draw({}, picture, Rows::all(picture));
    JpegRows rows(Chroma::HalfBothWays);
    rows.encode(picture, Rows::all(picture));
    // One byte for each pixel is the room given to the file, which is then cut to its real size.
    // If it didn't fit, `write` returns 0 and the result is empty.
    Bytes file(picture.luma.size());
    file.resize(rows.write(std::as_writable_bytes(std::span(file))));
    return file;
}

}  // namespace room

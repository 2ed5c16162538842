// Paints the room in which the simulated cameras stand, once, while the programs are built.
#include <atomic>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <thread>
#include <vector>

#include "camsim/painter/light.h"
#include "camsim/painter/scene.h"
#include "camsim/panorama.h"

namespace {

using Image = std::vector<Vec>;

// Threads draw the next row from a shared counter, so slow rows don't hold up the others. The
// jthreads join when the vector is destroyed, before the counter they refer to, so all rows are
// done on return. The work must bear being called for different rows at once.
template <class Work>
void inParallel(int rows, Work work) {
    std::atomic<int> next = 0;
    std::vector<std::jthread> workers;
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i) {
        workers.emplace_back([&] {
            for (int row = next++; row < rows; row = next++)
                work(row);
        });
    }
}

bool differ(Vec a, Vec b) {
    const Vec d = a - b;
    return std::max({std::abs(d.x), std::abs(d.y), std::abs(d.z)}) > 0.05f;
}

/// One look a pixel, and several where neighbours differ, so that edges are smooth.
template <class Direction>
Image paint(const Eye& eye, int width, int height, Direction direction) {
    const auto pixels = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    Image rough(pixels);
    const auto at = [&](int x, int y) -> std::size_t {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x);
    };
    inParallel(height, [&](int y) {
        for (int x = 0; x < width; ++x) {
            rough[at(x, y)] = eye.look(direction(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f));
        }
    });
    // The second pass compares in rough and writes to fine, so no thread reads a pixel another one
    // changes and the outcome doesn't depend on timing.
    Image fine = rough;
    inParallel(height, [&](int y) {
        for (int x = 0; x < width; ++x) {
            const Vec middle = rough[at(x, y)];
            // Columns wrap round, so the left edge is compared with the right one; at the top and
            // bottom a pixel is compared with itself instead.
            if (!differ(middle, rough[at((x + 1) % width, y)]) &&
                !differ(middle, rough[at(x, std::min(y + 1, height - 1))]) &&
                !differ(middle, rough[at((x + width - 1) % width, y)]) &&
                !differ(middle, rough[at(x, std::max(y - 1, 0))])) {
                continue;
            }
            // One place in each quarter of the pixel, with no two in the same row or column; with
            // the middle that makes five looks of equal weight.
            constexpr float kPlaces[][2] = {
                {0.375f, 0.125f}, {0.875f, 0.375f}, {0.125f, 0.625f}, {0.625f, 0.875f}};
            Vec sum = middle;
            for (const auto& place : kPlaces) {
                sum = sum +
                      eye.look(direction(static_cast<float>(x) + place[0], static_cast<float>(y) + place[1]));
            }
            fine[at(x, y)] = sum * 0.2f;
        }
    });
    return fine;
}

std::uint8_t byte(float value) {
    return static_cast<std::uint8_t>(std::clamp(value * 255 + 0.5f, 0.0f, 255.0f));
}

void writePanorama(const Image& image, std::ofstream& file) {
    constexpr int w = panorama::kWidth;
    constexpr int h = panorama::kFileHeight;
    // Writes one plane, averaging blocks of step by step pixels: brightness at full size, then two
    // colour differences at half width and height. A step of 2 needs an even width and height, or
    // blocks would reach past the edge. The colour weights add up to 0, so grey comes out as 128.
    const auto plane = [&](int step, Vec weights, float offset) {
        std::vector<std::uint8_t> bytes;
        bytes.reserve(static_cast<std::size_t>(w / step) * (h / step));
        for (int y = 0; y < h; y += step) {
            for (int x = 0; x < w; x += step) {
                Vec sum;
                for (int i = 0; i < step * step; ++i) {
                    sum = sum + image[static_cast<std::size_t>(y + i / step) * w +
                                      static_cast<std::size_t>(x + i % step)];
                }
                bytes.push_back(byte(dot(sum * (1.0f / static_cast<float>(step * step)), weights) + offset));
            }
        }
        file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    };
    plane(1, {0.299f, 0.587f, 0.114f}, 0);
    plane(2, {-0.168736f, -0.331264f, 0.5f}, 128.0f / 255);
    plane(2, {0.5f, -0.418688f, -0.081312f}, 128.0f / 255);
}

Image paintPanorama() {
    Image image = paint(Eye(furnish()), panorama::kWidth, panorama::kHeight, panorama::direction<Vec>);
    static constexpr panorama::Patch kEyes = panorama::kEyes;
    // Only the patch round the eyes is painted again with them closed. Adding the patch's corner
    // keeps its pixels on the panorama's grid, so it can be laid over it exactly.
    const Image closed = paint(Eye(furnish(true)), kEyes.width, kEyes.height, [](float x, float y) {
        return panorama::direction<Vec>(x + kEyes.x, y + kEyes.y);
    });
    // The patch goes below the panorama, at the left; kFileHeight must leave room for its rows.
    image.resize(static_cast<std::size_t>(panorama::kWidth) * panorama::kFileHeight);
    for (int y = 0; y < kEyes.height; ++y) {
        std::copy_n(closed.begin() + y * kEyes.width, kEyes.width,
                    image.begin() + std::ptrdiff_t{panorama::kWidth} * (panorama::kHeight + y));
    }
    return image;
}

}  // namespace

/// painter FILE               the panorama
/// painter FILE YAW PITCH     a look in one direction, as a PPM picture, to judge the room by
int main(int count, char* arguments[]) {
    if (count != 2 && count != 4) return 2;
    std::ofstream file(arguments[1], std::ios::binary);
    if (count == 2) {
        writePanorama(paintPanorama(), file);
        // A file that couldn't be opened shows up here too, since the stream stays failed.
        return file.flush() ? 0 : 1;
    }
    constexpr int kWidth = 1280;
    constexpr int kHeight = 720;
    const float yaw = std::strtof(arguments[2], nullptr) * 0.0174533f;
    const float pitch = std::strtof(arguments[3], nullptr) * 0.0174533f;
    const Image image = paint(Eye(furnish()), kWidth, kHeight, [&](float x, float y) {
        // The picture plane at distance 1 is 1.33132 wide, about 67 degrees across. Height is
        // divided by the width too, so pixels stay square.
        const Vec flat =
            normalize({(x / kWidth - 0.5f) * 1.33132f, (kHeight / 2 - y) / kWidth * 1.33132f, 1});
        // A positive pitch looks up. It comes before the yaw, so the horizon stays level.
        const Vec tilted{flat.x, flat.y * std::cos(pitch) + flat.z * std::sin(pitch),
                         flat.z * std::cos(pitch) - flat.y * std::sin(pitch)};
        return turn(tilted, yaw);
    });
    file << "P6 " << kWidth << ' ' << kHeight << " 255\n";
    for (const Vec& pixel : image)
        file << byte(pixel.x) << byte(pixel.y) << byte(pixel.z);
    return file.flush() ? 0 : 1;
}

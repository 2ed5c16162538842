#include "camsim/picture/stills.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string_view>

#include "camsim/painter/vector.h"
#include "camsim/picture/in_parts.h"
#include "camsim/picture/room.h"
#include "camsim/silhouette.h"
#include "platform/system/folders.h"
#include "platform/system/mapped_file.h"

namespace {

struct Paint {
    Vec colour;
    float cover = 1;
};

Vec rgb(unsigned digits) {
    const auto channel = [digits](int shift) { return static_cast<float>(digits >> shift & 255) / 255; };
    return {channel(16), channel(8), channel(0)};
}

/// Paints over a picture. `paintAt` is asked for each pixel, by its place from the picture's middle: x to the
/// right, y down, 1 at the ends of the longer side.
template <class PaintAt>
void paintOver(Picture& picture, PaintAt paintAt) {
    const float scale = 2.0f / static_cast<float>(std::max(picture.width, picture.height));
    const auto blend = [](std::uint8_t& value, float wanted, float cover) {
        value = static_cast<std::uint8_t>(std::clamp(mix(value, wanted, cover), 0.0f, 255.0f) + 0.5f);
    };
    inParts(picture.width, Rows::all(picture), [&](Rows part) {
        for (int y = part.first * Rows::kHeight; y < std::min(part.last * Rows::kHeight, picture.height);
             ++y) {
            for (int x = 0; x < picture.width; ++x) {
                const auto [colour, cover] =
                    paintAt((x + 0.5f - picture.width / 2) * scale, (y + 0.5f - picture.height / 2) * scale);
                blend(picture.luma[y * picture.width + x], 255 * dot(colour, {0.299f, 0.587f, 0.114f}),
                      cover);
                if (x % 2 != 0 || y % 2 != 0) continue;
                const int at = y / 2 * (picture.width / 2) + x / 2;
                blend(picture.blue[at], 128 + 255 * dot(colour, {-0.168736f, -0.331264f, 0.5f}), cover);
                blend(picture.red[at], 128 + 255 * dot(colour, {0.5f, -0.418688f, -0.081312f}), cover);
            }
        }
    });
}

/// Light that falls off towards the picture's edges.
float lightAt(float x, float y) {
    return 1 - 0.09f * ((x - 0.2f) * (x - 0.2f) + y * y);
}

/// A sensor's noise: up to six levels in each colour, different for each pixel.
Vec grainAt(float x, float y) {
    const auto of = [=](int colour) {
        return (random(static_cast<int>(x * 4000), static_cast<int>(y * 4000) * 3 + colour) - 0.5f) * 12 /
               255;
    };
    return {of(0), of(1), of(2)};
}

// The whiteboard, from its middle: x to the right, y down.
constexpr float kBoardRight = 0.75f;
constexpr float kBoardBottom = 0.42f;
constexpr float kFrame = 0.014f;
constexpr float kTagCell = 0.016f;
constexpr float kPen = 0.003f;

/// The tag of the top right corner; the others are turned so that the white angle points at their corner too.
constexpr std::string_view kTag[] = {"#####", "#...#", "###.#", "###.#", "#####"};

bool isBlackOfTag(float x, float y) {
    const float column = 7 - (kBoardRight - std::abs(x)) / kTagCell;
    const float row = (kBoardBottom - std::abs(y)) / kTagCell - 2;
    return column >= 0 && column < 5 && row >= 0 && row < 5 &&
           kTag[static_cast<int>(row)][static_cast<std::size_t>(column)] == '#';
}

/// The distance from lines of handwriting on the board's left half.
float fromWriting(float x, float y) {
    constexpr float kLineHeight = 0.09f;
    const int line = static_cast<int>(std::lround(y / kLineHeight));
    if (std::abs(line) > 2 || x < -0.58f || x > -0.25f + 0.25f * random(line, 1)) return 1;
    const float along = x * 170 + static_cast<float>(line) * 11;
    if (std::sin(along / 5.3f) > 0.93f) return 1;  // Between two words.
    const float tall = 0.008f + 0.014f * noise(along / 4 + 100, static_cast<float>(line) + 9);
    const float slope = tall * 170 * std::cos(along);
    return std::abs(y - static_cast<float>(line) * kLineHeight - tall * std::sin(along)) /
           std::hypot(1.0f, slope);
}

/// The distance from the axes of a chart on the right half.
float fromAxes(float x, float y) {
    if (x < 0.11f || x > 0.58f || y < -0.22f || y > 0.23f) return 1;
    return std::min(std::abs(x - 0.12f), std::abs(y - 0.22f));
}

float fromGraph(float x, float y) {
    if (x < 0.14f || x > 0.56f) return 1;
    const float slope = -0.8f + 0.9f * std::cos(x * 30);
    return std::abs(y - (0.26f - 0.8f * x + 0.03f * std::sin(x * 30))) / std::hypot(1.0f, slope);
}

Vec whiteboardAt(float x, float y) {
    const float outside = std::max(std::abs(x) - kBoardRight, std::abs(y) - kBoardBottom);
    if (outside > kFrame) return rgb(0xB9B2A4) * (0.8f + 0.2f * smoothstep(kFrame, 3 * kFrame, outside));
    if (outside > 0) return rgb(0x8E949C);
    if (isBlackOfTag(x, y)) return rgb(0x17171A);
    const auto ink = [](float distance) { return 1 - smoothstep(kPen * 0.6f, kPen * 1.3f, distance); };
    Vec seen = mix(rgb(0xF1F2F0), rgb(0x1F4FA8), ink(fromWriting(x, y)));
    seen = mix(seen, rgb(0x25272B), ink(fromAxes(x, y)));
    return mix(seen, rgb(0xC8352B), ink(fromGraph(x, y)));
}

}  // namespace

Picture drawGreenScreen(PictureSize size) {
    constexpr int kSide = silhouette::kSide;
    Picture picture(size.width, size.height);
    room::draw({}, picture, Rows::all(picture));
    const platform::MappedFile file(platform::folders::program() / "camsim_silhouette.gray");
    const bool known = file.content().size() == std::size_t{kSide} * kSide;
    if (!known)
        std::fputs("camsim: camsim_silhouette.gray isn't beside the program: nobody is there\n", stderr);
    const auto* person = reinterpret_cast<const std::uint8_t*>(file.content().data());
    paintOver(picture, [&](float x, float y) {
        const auto index = [](float place) { return static_cast<int>((place + 1) / 2 * kSide); };
        return Paint{.colour = rgb(0x14B446) * lightAt(x, y) + grainAt(x, y),
                     .cover = known ? 1 - person[index(y) * kSide + index(x)] / 255.0f : 1};
    });
    return picture;
}

Picture drawWhiteboard(PictureSize size) {
    constexpr float kFromTheSide = 0.09f;
    Picture picture(size.width, size.height);
    paintOver(picture, [](float x, float y) {
        const float far = 1 / (1 - kFromTheSide * x);
        return Paint{.colour = whiteboardAt(x * far + 0.04f, y * far) * lightAt(x, y)};
    });
    return picture;
}

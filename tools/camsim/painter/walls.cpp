// What is flat: wallpaper, pictures, the whiteboard, the view from the windows, the floor.
#include "camsim/painter/scene.h"

namespace {

const Vec kWall = colour(0xEDE4D6);
const Vec kAccent = colour(0x4E7F82);
const Vec kWhite = colour(0xF7F4EE);
const Vec kWood = colour(0xB98552);
const Vec kDarkWood = colour(0x7A5235);
const Vec kInk = colour(0x2F3E55);

/// How far inside a rectangle a point is; negative outside.
float inside(float u, float v, float left, float low, float right, float high) {
    // The smallest of the four distances is the one to the nearest edge, so callers paint a frame
    // of even width by testing for a small positive result. A point 0.01 from the left edge and
    // 0.3 from the others gives 0.01; one 0.02 beyond that edge gives -0.02.
    return std::min({u - left, right - u, v - low, high - v});
}

/// Hills, trees and sky, as one sees them from a window.
Vec outdoors(float u, float v) {
    const Vec sky = mix(colour(0xDDF0FA), colour(0x8CC4EA), smoothstep(0.1f, 1.1f, v));
    // The weights add up to 1, so cloud stays between 0 and 1: up to 0.52 the sky is clear, from
    // 0.75 on it is 85% white. Steps in v count more than those in u, which makes the clouds wide
    // and flat.
    const float cloud = noise(u * 2.1f + 4, v * 5 + 1) * 0.6f + noise(u * 5 + 9, v * 11) * 0.4f;
    Vec c = mix(sky, colour(0xFFFFFF), smoothstep(0.52f, 0.75f, cloud) * 0.85f);
    // Painted from back to front: the far hills replace the sky and the near slope replaces both,
    // so the order of the two tests matters.
    const float far = 0.16f + 0.10f * std::sin(u * 1.7f + 1) + 0.05f * std::sin(u * 4.1f);
    if (v < far) c = mix(colour(0x9CC3A5), colour(0x7FAE8B), noise(u * 9, v * 9));
    const float near = -0.06f + 0.07f * std::sin(u * 2.6f + 2.2f) + 0.05f * noise(u * 14, 3);
    if (v < near)
        c = mix(colour(0x6BA86E), colour(0x4C8A58),
                noise(u * 9, v * 13) * 0.6f + smoothstep(near, near - 0.4f, v) * 0.4f);
    return c;
}

/// A window: frame, cross bars and what is outside.
bool window(Surface& s, float u, float v, float left, float low, float right, float high) {
    const float in = inside(u, v, left, low, right, high);
    // The frame reaches 0.05 beyond the rectangle and 0.035 into it. False leaves s untouched,
    // which lets the walls try one thing after another.
    if (in < -0.05f) return false;
    const float middle = std::abs(u - (left + right) / 2);
    const float bar = std::abs(v - mix(low, high, 0.68f));
    if (in < 0.035f || middle < 0.022f || bar < 0.016f) {
        s.colour = kWhite * (in < -0.03f ? 0.75f : 1.0f);
        return true;
    }
    s = {.colour = outdoors(u, v) * 1.05f, .glow = 1, .shine = 0.2f};
    return true;
}

/// A framed picture; `kind` chooses what it shows.
bool picture(Surface& s, float u, float v, float x, float y, float w, float h, int kind) {
    // w and h are half sizes: with x = 2.16 and w = 0.20 the picture covers 1.96 to 2.36, and a
    // and b below run from -1 to 1 across it.
    const float in = inside(u, v, x - w, y - h, x + w, y + h);
    if (in < 0) return false;
    const float a = (u - x) / w;
    const float b = (v - y) / h;
    if (in < 0.018f) {
        s.colour = kDarkWood;
    } else if (in < 0.055f) {
        s.colour = kWhite;
    } else if (kind == 0) {  // A sunset over the sea
        s.colour = mix(colour(0xF6B37A), colour(0xE06A5A), smoothstep(-0.2f, 0.9f, b));
        // Multiplying by w and h goes back to wall units, so the sun is round in an oblong frame
        // too. The sea comes next and covers its lower part.
        if (std::hypot(a * w, (b - 0.05f) * h) < 0.07f) s.colour = colour(0xFFF0C0);
        if (b < -0.1f)
            s.colour = mix(colour(0x35607F), colour(0xE99A77),
                           smoothstep(0.3f, 0, std::abs(a)) * (std::sin(b * 60) > 0));
    } else if (kind == 1) {  // Circles
        s.colour = colour(0xF3E7CF);
        if (std::hypot(a + 0.25f, b - 0.2f) < 0.42f) s.colour = colour(0xD9694A);
        if (std::hypot(a - 0.25f, b + 0.15f) < 0.40f) s.colour = mix(s.colour, colour(0x2F6C73), 0.85f);
        if (std::hypot(a - 0.1f, b - 0.45f) < 0.16f) s.colour = colour(0xF0BB4B);
    } else if (kind == 2) {  // A leaf
        s.colour = colour(0xE7EEE2);
        const float width = 0.42f * (1 - b * b) * (0.6f + 0.4f * std::cos(b * 3));
        if (std::abs(b) < 0.75f && std::abs(a) < width)
            s.colour = colour(std::abs(a) < 0.03f ? 0xA9CBA4 : 0x4F8F62);
    } else {  // Mountains
        s.colour = mix(colour(0xF9D9C0), colour(0xA9C9DE), smoothstep(-0.5f, 1, b));
        if (b < 0.35f - std::abs(a + 0.2f) * 1.2f) s.colour = colour(b > 0.12f ? 0xFFFFFF : 0x6C87A8);
        if (b < 0.05f - std::abs(a - 0.45f) * 0.9f) s.colour = colour(0x486584);
        if (b < -0.55f) s.colour = colour(0x3C6654);
    }
    return true;
}

/// Notes of a meeting: a line chart, boxes with arrows, some writing.
bool whiteboard(Surface& s, float u, float v) {
    constexpr float kLeft = -2.30f, kRight = -0.62f, kBottom = -0.18f, kTop = 0.82f;
    const float in = inside(u, v, kLeft, kBottom, kRight, kTop);
    if (in < 0) return false;
    if (in < 0.025f) {
        s.colour = colour(0xA9B0B6);
        return true;
    }
    s = {.colour = colour(0xFAFBFB), .shine = 0.15f};
    const float a = u - kLeft;
    const float b = v - kBottom;
    // Inks points closer than 0.008 to a line. Callers also scale the distance: a factor of 0.7
    // widens the line to about 0.011 on each side, and adding 0.01 or more leaves a gap.
    const auto pen = [&](float distance, unsigned rgb) {
        if (distance < 0.008f) s.colour = colour(rgb);
    };
    if (a > 0.12f && a < 0.75f && b > 0.12f && b < 0.60f) {  // The chart
        pen(std::abs(a - 0.15f), 0x2F3E55);
        pen(std::abs(b - 0.15f), 0x2F3E55);
        const float t = (a - 0.15f) / 0.6f;
        if (t > 0) pen(std::abs(b - (0.2f + 0.3f * t * t + 0.03f * std::sin(t * 14))) * 0.7f, 0xD2493A);
        if (t > 0) pen(std::abs(b - (0.3f + 0.08f * std::sin(t * 5))) * 0.9f, 0x2B7FB8);
    }
    for (int i = 0; i < 3; ++i) {  // Boxes and arrows
        const float x = 1.05f + 0.22f * static_cast<float>(i);
        const float y = 0.62f - 0.17f * static_cast<float>(i);
        const float box = inside(a, b, x - 0.09f, y - 0.05f, x + 0.09f, y + 0.05f);
        pen(std::abs(box), i == 1 ? 0x3A8F5A : 0x2F3E55);
        if (box > 0.02f) pen(std::abs(b - y) + (std::sin(a * 160) > 0.3f ? 0.0f : 0.01f), 0x6B7686);
        // The arrow starts at this box's lower right corner, as the added 1 keeps the pen off to
        // the left of it, and falls by 0.55 * 0.13, about 0.07, to meet the top of the next box at
        // its middle.
        if (i < 2 && a > x && a < x + 0.22f)
            pen(std::abs(b - (y - 0.05f - (a - x - 0.09f) * 0.55f)) + (a < x + 0.09f ? 1 : 0), 0x2F3E55);
    }
    for (int line = 0; line < 4; ++line) {  // Writing
        const float y = 0.88f - 0.06f * static_cast<float>(line);
        const float end = 0.85f - 0.13f * random(line, 5);
        if (a > 0.15f && a < end && std::sin(a * 41 + static_cast<float>(line) * 2) > -0.75f) {
            pen(std::abs(b - y - 0.012f * std::sin(a * 190 + 3 * std::sin(a * 57))) * 0.9f,
                line == 0 ? 0xD2493A : 0x2F3E55);
        }
    }
    return true;
}

/// Shelves full of books, painted in front of the left wall.
bool bookshelf(Surface& s, float u, float v) {
    constexpr float kLeft = 0.75f, kRight = 2.75f, kBottom = -1.25f, kTop = 0.95f;
    constexpr int kShelves = 6;
    const float in = inside(u, v, kLeft, kBottom, kRight, kTop);
    if (in < 0) return false;
    const float height = (kTop - kBottom) / kShelves;
    // in is not negative here, so v - kBottom isn't either and the cast rounds down. Six shelves
    // share 2.20, about 0.367 each: v = 0 is 1.25 up, which is shelf 3.
    const int shelf = static_cast<int>((v - kBottom) / height);
    const float up = v - kBottom - static_cast<float>(shelf) * height;
    const float column = std::fmod(u - kLeft, 1.0f);
    if (in < 0.03f || up < 0.025f || column < 0.025f) {
        s.colour = kWood * (0.9f + 0.2f * noise(u * 4, v * 60));
        return true;
    }
    const Vec back = kDarkWood * 0.5f;
    constexpr unsigned kSpines[] = {0xC8553D, 0x2E5E73, 0xE0A458, 0x5B8C5A, 0xEDE3D0,
                                    0x7B4B72, 0x35495E, 0xD98E73, 0x8AA6A3};
    // Books of different widths: a jittered row.
    constexpr float kBook = 0.045f;
    // Slots are 0.045 wide and counted from u = 0: u = 1.00 is 22.2 slots, so book 22 and at =
    // 0.22. u is at least 0.75 here, so the cast rounds down.
    const int book = static_cast<int>(u / kBook);
    const float at = u / kBook - static_cast<float>(book);
    const float tall = height * (0.58f + 0.3f * random(book, shelf));
    // book / 5 is the same for five neighbours, so books are absent in groups.
    const bool gap = random(book / 5, shelf * 7 + 3) < 0.22f;
    if (gap || up > tall) {
        s.colour = back * (0.7f + up / height * 0.4f);
        return true;
    }
    // random stays below 1, so the index is 0 to 8; the 9 has to match the number of spines. Row
    // shelf + 40 keeps the colour apart from the draw for the height.
    s.colour = colour(kSpines[static_cast<int>(random(book, shelf + 40) * 9)]);
    if (up > tall * 0.72f && up < tall * 0.80f) s.colour = mix(s.colour, kWhite, 0.6f);
    // The sine is near 0 at both edges of a spine and 1 in its middle, which makes it look round;
    // the second factor darkens the upper half, down to 0.6 under the next board.
    s.colour = s.colour * (0.72f + 0.35f * std::sin(at * 3.1f)) *
               (0.6f + 0.4f * smoothstep(height, height * 0.5f, up));
    return true;
}

bool door(Surface& s, float u, float v, float left) {
    const float in = inside(u, v, left, -1.25f, left + 0.95f, 0.80f);
    if (in < 0) return false;
    s.colour = kWhite * (in < 0.06f ? 0.88f : 1.0f);
    const float panel = std::max(inside(u, v, left + 0.18f, -1.05f, left + 0.77f, -0.30f),
                                 inside(u, v, left + 0.18f, -0.15f, left + 0.77f, 0.62f));
    if (panel > 0 && panel < 0.02f) s.colour = kWhite * 0.78f;
    if (std::hypot(u - left - 0.85f, v + 0.22f) < 0.028f) s = {.colour = colour(0xB89B62), .shine = 0.6f};
    return true;
}

bool clock(Surface& s, float u, float v, float x, float y) {
    const float r = std::hypot(u - x, v - y);
    if (r > 0.17f) return false;
    s.colour = r > 0.15f ? kInk : kWhite;
    // With u first, the angle is 0 at the top and grows clockwise. 0.5236 is a twelfth of a turn,
    // so the remainder is the angle to the nearest hour mark.
    const float angle = std::atan2(u - x, v - y);
    if (r > 0.12f && r < 0.14f && std::abs(std::remainder(angle, 0.5236f)) < 0.07f) s.colour = kInk;
    const auto hand = [&](float towards, float reach) {
        const float along = std::cos(angle - towards) * r;
        if (along > 0 && along < reach && std::abs(std::sin(angle - towards) * r) < 0.006f) s.colour = kInk;
    };
    // 5.3 / 0.5236 is 10.1 hours and 1.05 is a sixth of a turn, ten minutes: about ten past ten.
    hand(5.3f, 0.07f);
    hand(1.05f, 0.11f);
    return true;
}

// Each painter returns true once it has coloured the point, and || stops there, so the first match
// wins. The white strip at the bottom comes last and lies just on bare wall.
Surface farWall(float u, float v) {
    Surface s{.colour = kAccent * (0.97f + 0.05f * noise(u * 70, v * 70))};
    if (whiteboard(s, u, v) || window(s, u, v, 0.42f, -0.12f, 1.72f, 0.98f)) return s;
    if (picture(s, u, v, 2.16f, 0.55f, 0.20f, 0.26f, 1) || picture(s, u, v, -0.12f, 0.62f, 0.19f, 0.24f, 0) ||
        picture(s, u, v, -0.12f, 0.02f, 0.19f, 0.20f, 2)) {
        return s;
    }
    if (v < -1.13f) s.colour = kWhite;
    return s;
}

Surface rightWall(float u, float v) {  // u: along z
    Surface s{.colour = kWall * (0.97f + 0.05f * noise(u * 70, v * 70))};
    if (window(s, u, v, 0.55f, -0.42f, 2.75f, 1.02f)) return s;
    if (picture(s, u, v, -1.05f, 0.35f, 0.42f, 0.30f, 3) || picture(s, u, v, 3.45f, 0.40f, 0.22f, 0.30f, 2))
        return s;
    if (v < -1.13f) s.colour = kWhite;
    return s;
}

Surface leftWall(float u, float v) {
    Surface s{.colour = kWall * (0.97f + 0.05f * noise(u * 70, v * 70))};
    if (bookshelf(s, u, v) || door(s, u, v, -1.15f) || picture(s, u, v, 0.28f, 0.30f, 0.24f, 0.32f, 1) ||
        picture(s, u, v, 3.35f, 0.40f, 0.24f, 0.32f, 0))
        return s;
    if (v < -1.13f) s.colour = kWhite;
    return s;
}

Surface backWall(float u, float v) {
    Surface s{.colour = colour(0xD9A98C) * (0.97f + 0.05f * noise(u * 70, v * 70))};
    if (clock(s, u, v, 0.15f, 0.50f)) return s;
    if (picture(s, u, v, -1.50f, 0.50f, 0.34f, 0.26f, 1) || picture(s, u, v, 1.55f, 0.42f, 0.30f, 0.40f, 3) ||
        picture(s, u, v, 0.85f, 0.30f, 0.22f, 0.22f, 0)) {
        return s;
    }
    if (v < -1.13f) s.colour = kWhite;
    return s;
}

Surface floorAt(float x, float z) {
    constexpr float kPlank = 0.145f;
    const int row = static_cast<int>(std::floor(x / kPlank));
    const float shifted = z + random(row, 1) * 1.4f;
    const int piece = static_cast<int>(std::floor(shifted / 1.4f));
    // remainder gives the signed way to the nearest multiple, so abs is the distance to the
    // nearest joint: x = 0.300 is 0.010 from 0.290, too far for the dark line.
    const float edge = std::min(std::abs(std::remainder(x, kPlank)), std::abs(std::remainder(shifted, 1.4f)));
    const float grain = noise(x * 90, z * 5) * 0.5f + noise(x * 230, z * 11) * 0.5f;
    Surface s{.colour = mix(colour(0xC2935F), colour(0x9C6B40), random(row, piece) * 0.7f + grain * 0.3f),
              .shine = 0.12f};
    if (edge < 0.003f) s.colour = s.colour * 0.55f;
    // The rug in front of the sofa
    const float in = inside(x, z, -0.35f, 2.05f, 1.95f, 3.35f);
    if (in > 0) {
        s = {.colour = colour(in < 0.06f ? 0x35607A : 0xE9DDC7)};
        // The inner remainder climbs from 0 to 0.15 and back along z, which moves the stripes
        // sideways by up to 0.072: a zigzag, repeated every 0.24 in x.
        const float wave = std::abs(std::remainder(x + 0.12f * std::abs(std::remainder(z, 0.3f)) * 4, 0.24f));
        if (in > 0.12f && wave < 0.025f) s.colour = colour(0xC96F52);
        s.colour = s.colour * (0.85f + 0.25f * noise(x * 160, z * 160));
    }
    return s;
}

}  // namespace

// Chooses by the normal, which points into the room: up for the floor, towards smaller z for the
// far wall, towards smaller x for the right one. The side walls get p.z as u, so a position along
// them is a depth in the room.
Surface surfaceAt(Vec p, Vec normal) {
    if (normal.y > 0.5f) return floorAt(p.x, p.z);
    if (normal.y < -0.5f) return {.colour = colour(0xF6F1E8)};
    if (normal.z < -0.5f) return farWall(p.x, p.y);
    if (normal.z > 0.5f) return backWall(p.x, p.y);
    return normal.x < 0 ? rightWall(p.z, p.y) : leftWall(p.z, p.y);
}

#pragma once

#include <algorithm>
#include <cmath>

/// Places, directions and colours: x to the right, y up, z into the room; red, green, blue.
struct Vec {
    float x = 0;
    float y = 0;
    float z = 0;
};

inline Vec operator+(Vec a, Vec b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline Vec operator-(Vec a, Vec b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline Vec operator*(Vec a, Vec b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}
inline Vec operator*(Vec a, float f) {
    return {a.x * f, a.y * f, a.z * f};
}
inline float dot(Vec a, Vec b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline float length(Vec a) {
    return std::sqrt(dot(a, a));
}
inline Vec normalize(Vec a) {
    return a * (1 / length(a));
}
inline Vec mix(Vec a, Vec b, float f) {
    return a + (b - a) * f;
}
inline float mix(float a, float b, float f) {
    return a + (b - a) * f;
}
inline float smoothstep(float from, float to, float x) {
    const float t = std::clamp((x - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

/// Turned around the upright axis: a positive angle turns z towards x.
inline Vec turn(Vec v, float angle) {
    const float c = std::cos(angle);
    const float s = std::sin(angle);
    return {v.x * c + v.z * s, v.y, v.z * c - v.x * s};
}

/// A colour as designers write it, 0xRRGGBB, in linear light.
inline Vec colour(unsigned rgb) {
    const auto channel = [&](int shift) {
        return std::pow(static_cast<float>(rgb >> shift & 255) / 255, 2.2f);
    };
    return {channel(16), channel(8), channel(0)};
}

/// The same random number between 0 and 1 for the same place.
inline float random(int x, int y) {
    auto h = static_cast<unsigned>(x) * 374761393u + static_cast<unsigned>(y) * 668265263u;
    h = (h ^ h >> 13) * 1274126177u;
    return static_cast<float>((h ^ h >> 16) & 0xFFFFFF) / 16777216.0f;
}

/// Smooth random numbers over a plane.
inline float noise(float x, float y) {
    const int ix = static_cast<int>(std::floor(x));
    const int iy = static_cast<int>(std::floor(y));
    const float fx = smoothstep(0, 1, x - static_cast<float>(ix));
    const float fy = smoothstep(0, 1, y - static_cast<float>(iy));
    return mix(mix(random(ix, iy), random(ix + 1, iy), fx),
               mix(random(ix, iy + 1), random(ix + 1, iy + 1), fx), fy);
}

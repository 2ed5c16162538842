#pragma once

#include <array>

/// Where the people in the room are, in metres from the lens: x to the right, y up, z ahead. Painter and
/// cameras share it.
struct Figure {
    float x;
    float z;
    float low;
    float high;
    float halfWidth;
};

inline constexpr std::array kPeople{
    Figure{-0.20f, 1.30f, -0.62f, 0.20f, 0.28f},   // in front of the camera
    Figure{1.22f, 3.25f, -1.20f, 0.14f, 0.30f},    // on the sofa
    Figure{-1.62f, 3.30f, -1.25f, 0.46f, 0.27f},   // at the whiteboard
    Figure{-1.05f, -1.15f, -1.20f, 0.12f, 0.30f},  // reading, behind the camera
};

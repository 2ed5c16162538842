#pragma once

#include <vector>

#include "camsim/painter/shapes.h"

/// The room, in metres. The lens is at the origin, on a monitor on a desk.
inline constexpr Vec kLow{-2.6f, -1.25f, -2.2f};
inline constexpr Vec kHigh{2.6f, 1.40f, 4.1f};

/// Everything in the room that isn't painted on its walls.
/// The person in front may have closed eyes.
std::vector<Thing> furnish(bool eyesClosed = false);

struct Surface {
    Vec colour;
    float glow = 0;  ///< 1: shines by itself, like the sky in a window.
    float shine = 0;
};
/// What is painted on the walls, the floor and the ceiling at a place on them.
Surface surfaceAt(Vec place, Vec normal);

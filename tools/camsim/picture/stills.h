#pragma once

#include "camsim/picture/picture.h"
#include "camsim/view.h"

/// The person in front, before a green screen that is lit a little unevenly and has some noise.
[[nodiscard]] Picture drawGreenScreen(PictureSize size);

/// A written whiteboard, seen a little from the side, with a tag in each corner.
[[nodiscard]] Picture drawWhiteboard(PictureSize size);

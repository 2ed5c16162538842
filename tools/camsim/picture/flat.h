#pragma once

#include "camsim/picture/picture.h"
#include "camsim/view.h"

/// Draws what the lens sees of a flat picture that just fills its view when it looks ahead without zoom.
/// Beyond its edges the picture goes on as in a mirror. Both pictures have the same size.
void drawFlat(const Picture& flat, const View& view, Picture& picture);

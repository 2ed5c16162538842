#pragma once

#include <vector>

#include "camsim/bytes.h"
#include "camsim/picture/picture.h"
#include "camsim/view.h"

/// The room in which the simulated cameras stand, and what they see of it.
namespace room {

void draw(const View& view, Picture& picture, Rows rows);

/// Where a blink changes the picture; none when the person isn't in sight.
Rows rowsOfEyes(const View& view, const Picture& picture);

/// The people in the room that a landscape picture shows.
std::vector<Person> peopleIn(const View& view);

/// A still of the whole view, as a JPEG file.
Bytes photo();

}  // namespace room

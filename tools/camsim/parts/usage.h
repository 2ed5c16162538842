#pragma once

#include "camsim/view.h"

/// Who has a camera's picture and sound, and what a script lets it claim about that.
struct Usage {
    int streams = 0;
    int microphones = 0;
    Footage footage;
    int fps = 0;
    bool busy = false;       ///< Another program has the picture.
    bool oneFormat = false;  ///< It has a single format, which several programs may open.
    bool claimsStreaming = false;
    bool upgrading = false;
};

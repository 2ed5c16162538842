#pragma once

#include "desktop/teleprompter/player/teleprompter_text_layout.h"
#include "desktop/teleprompter/player/teleprompter_zeruzezera.h"
#include "desktop/teleprompter/teleprompter_view_model.h"

namespace Webcam {

/// The user's scripts, and the player that scrolls one of them while the user speaks.
class Teleprompter {
public:
    Teleprompter();

    /// Returns when all is on the disk, also the last letters typed; false when the disk doesn't take them.
    bool flush();

    TeleprompterManager store;
    TeleprompterViewModel viewModel{store};
    TeleprompterZeruzezera player{store};
    TeleprompterTextLayout textLayout;
};

}  // namespace Webcam

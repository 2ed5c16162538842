#pragma once

namespace Webcam {

/// What a camera must know of the live picture. The previewer tells it, for the active camera.
struct PreviewSituation {
    bool opening = false;     ///< Its picture isn't there yet.
    bool previewing = false;  ///< The preview shows this camera's picture.
    bool vertical = false;
};

/// What the features above have told a camera about the program around it.
struct CameraSituation {
    PreviewSituation preview;
    bool mainWindowShown = false;
};

}  // namespace Webcam

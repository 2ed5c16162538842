#pragma once

namespace Webcam {

/// What a camera must know of the live picture. The previewer tells it, for the active camera.
struct PreviewSituation {
    bool opening = false;     ///< Its picture isn't there yet.
    bool previewing = false;  ///< The preview shows this camera's picture.
    bool vertical = false;
};

}  // namespace Webcam

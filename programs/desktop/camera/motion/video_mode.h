#pragma once

#include "uvc/camera_records.h"

namespace Webcam {

using uvc::VideoMode;

[[nodiscard]] constexpr bool isSmartWhiteBoard(VideoMode mode) {
    return mode == VideoMode::SmartWhiteBoard || mode == VideoMode::SmartWhiteBoardQuery;
}

/// The camera shows a board or a desk in this mode, not people.
[[nodiscard]] constexpr bool showsScene(VideoMode mode) {
    return mode == VideoMode::WhiteBoard || mode == VideoMode::OverheadShot || mode == VideoMode::DeskView ||
           isSmartWhiteBoard(mode);
}

/// What is behind a person, the virtual camera's blur or another background, rests in this mode.
[[nodiscard]] constexpr bool showsBoardOrDesk(VideoMode mode) {
    return showsScene(mode) && mode != VideoMode::OverheadShot;
}

}  // namespace Webcam

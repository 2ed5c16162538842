#pragma once

#include <cstdint>

namespace Webcam {

/// What a camera does with its picture. A number that isn't here is kept as the camera reported it.
enum class VideoMode : std::int32_t {
    Normal = 0,
    AutoTracking = 1,  ///< Follows one person.
    WhiteBoard = 4,
    OverheadShot = 5,
    DeskView = 6,
    AutoFraming = 7,  ///< Keeps everybody in the picture.
    SmartWhiteBoard = 8,
    SmartWhiteBoardQuery = 10,  ///< The smart whiteboard is being set up.
};

}  // namespace Webcam

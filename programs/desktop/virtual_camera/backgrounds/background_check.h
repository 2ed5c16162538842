#pragma once

#include <QSize>

namespace Webcam {

/// Why a file isn't taken as a background. The views know these numbers; FFmpeg's negative ones occur too.
enum BackgroundResult : int {
    kBackgroundAccepted = 0,
    kResolutionTooHigh = 1,
    kFileTooLarge = 2,
    kUnsupportedType = 3,
    kLibraryFull = 4,
    kBackgroundUnusable = -1,
};

/// No background is decoded into more pixels than those of 8K, whatever its shape.
inline constexpr qint64 kMostBackgroundPixels = 7680 * 4320;

/// Full HD passes in both orientations, and so does a panorama that exceeds it in one direction only.
[[nodiscard]] inline bool isTooBigForBackground(QSize size) {
    const int width = size.width();
    const int height = size.height();
    return (width > 1920 && height > 1088) || (width > 1080 && height > 1920) ||
           qint64{width} * height > kMostBackgroundPixels;
}

}  // namespace Webcam

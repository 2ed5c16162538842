#pragma once

#include <QImage>
#include <QString>

namespace Webcam {

struct FirstFrame {
    int result = 0;  ///< A BackgroundResult, or FFmpeg's negative error code.
    QImage picture;
    double rotation = 0;  ///< Degrees by which a player turns the picture, clockwise.
};

/// Decodes a video file up to its first picture, unless it is too big for a background.
[[nodiscard]] FirstFrame readFirstFrame(const QString& file);

}  // namespace Webcam

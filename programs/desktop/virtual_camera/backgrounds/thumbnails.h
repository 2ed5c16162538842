#pragma once

#include <QStringList>

namespace Webcam {

struct Thumbnail {
    int result = 0;  ///< A BackgroundResult, or FFmpeg's negative error code.
    QString file;
};

/// Checks a file that the user wants as a background, and gives the picture for its tile: a picture that
/// needs no turning stands for itself, anything else gets a JPEG among the user's documents. That never
/// replaces one of the files `inUse`.
[[nodiscard]] Thumbnail GenerateThumbnails(const QString& path, const QStringList& inUse);

}  // namespace Webcam

#pragma once

#include <QDateTime>
#include <QString>
#include <optional>

namespace Webcam {

/// Makes an empty file for a photo or a recording, and its folder if need be, and returns its path. The file
/// is named after the moment, with a counter when that name is taken, so it is the caller's own to fill or to
/// remove. Nothing when no file can be made there.
[[nodiscard]] std::optional<QString> newMediaFile(const QString& folder, const QDateTime& moment,
                                                  const QString& suffix);

}  // namespace Webcam

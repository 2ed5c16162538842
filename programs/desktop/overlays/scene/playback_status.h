#pragma once

#include <QList>
#include <QString>
#include <optional>

namespace Webcam {

struct PlaybackStatus {
    int id = 0;
    bool finished = false;  ///< A video has played to its end.
};

/// Reads what the service reports of its overlays: a JSON array of objects with "id" and "finished", bare or
/// as the member "overlay_status" or "overlayStatus". Nothing when the text isn't JSON.
[[nodiscard]] std::optional<QList<PlaybackStatus>> readPlaybackStatus(const QString& json);

}  // namespace Webcam

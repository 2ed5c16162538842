#pragma once

#include <QString>

/// Where a meeting's files lie in its folder.
namespace Webcam::AiRecordHelper {

enum class MarkRole { AudioMarkOpus, PhotoJpg, ScreenMarkJpg, NoteText };

/// The path of a mark's file, whose folder is made if need be. Only a screen's picture has a monitor. A
/// failure is logged, and leaves the path empty.
[[nodiscard]] bool ResolveMeetingMarkPath(const QString& recordingFolder, MarkRole role,
                                          const QString& markId, int monitorIndex, QString& path);

}  // namespace Webcam::AiRecordHelper

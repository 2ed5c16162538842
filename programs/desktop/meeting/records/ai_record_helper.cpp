#include "desktop/meeting/records/ai_record_helper.h"

#include <QDir>

#include "desktop/common/log.h"

namespace Webcam::AiRecordHelper {
namespace {

bool refuse(const QString& reason) {
    LOG_E() << "ResolveMeetingMarkPath: " << reason;
    return false;
}

/// Empty for a number that is no role.
QString fileName(MarkRole role, const QString& markId, int monitorIndex) {
    switch (role) {
        case MarkRole::AudioMarkOpus:
            return markId + ".opus";
        case MarkRole::PhotoJpg:
            return markId + ".jpg";
        case MarkRole::ScreenMarkJpg:
            return QString("%1_%2.jpg").arg(markId, QString::number(monitorIndex));
        case MarkRole::NoteText:
            return markId + ".txt";
    }
    return {};
}

}  // namespace

bool ResolveMeetingMarkPath(const QString& recordingFolder, MarkRole role, const QString& markId,
                            int monitorIndex, QString& path) {
    path.clear();
    if (recordingFolder.isEmpty()) return refuse("empty recording_folder_path");
    if (markId.isEmpty()) return refuse("empty mark_id");
    const QString folder = recordingFolder + "/markscache";
    if (!QDir().mkpath(folder)) return refuse("mkpath failed: " + folder);
    if (role == MarkRole::ScreenMarkJpg && monitorIndex < 0)
        return refuse("ScreenMarkJpg requires monitor_index >= 0");
    const QString name = fileName(role, markId, monitorIndex);
    if (name.isEmpty()) return refuse("invalid role");
    path = folder + "/" + name;
    return true;
}

}  // namespace Webcam::AiRecordHelper

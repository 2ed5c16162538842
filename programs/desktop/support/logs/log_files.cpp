/*
 * Gathers the logs of camera, program and virtual camera service into subfolders of the temp
 * folder, from which the archive is packed.
 */
#include "desktop/support/logs/log_files.h"

#include <QDir>

#include "desktop/common/files.h"
#include "desktop/common/log.h"

namespace Webcam {
namespace {

constexpr char kDayFormat[] = "yyyy_MM_dd";

// Clears what an earlier run left there, as a failed run keeps its copies.
QDir emptied(const QString& folder) {
    QDir().mkpath(folder);
    Helper::ClearDir(folder);
    return folder;
}

void copyInto(const QDir& folder, const QFileInfo& log) {
    const QString copy = folder.filePath(log.fileName());
    LOG_I() << "path: " << log.filePath();
    LOG_I() << "newName: " << copy;
    if (QFile::copy(log.filePath(), copy)) return;
    LOG_W() << "failed to copy log";
    // One more attempt; if that fails too, the log is left out and the run goes on.
    QFile::copy(log.filePath(), copy);
}

}  // namespace

void copyCameraLogToTempDir(const QString& tempDir, const QStringList& driveRoots) {
    for (const QString& root : driveRoots) {
        const QFileInfo logs(QDir(root), "LOG");
        // The logs of all the roots go into the same folder.
        if (!logs.isSymLink()) Helper::CopyDir(logs.filePath(), tempDir + "/fw_log");
    }
}

void copyClientLogToTempDir(const QString& tempDir, QDate day) {
    Helper::CopyDir(Helper::GetLogDir() + '/' + day.toString(kDayFormat),
                    emptied(tempDir + "/client").path());
}

void copyVirtualLogToTempDir(const QString& tempDir, QDate day) {
    const QDir source(Helper::GetVirtualCameraLogDir());
    const QDir target = emptied(tempDir + "/virtual_camera");
    // For 5 March 2024 this is service/service_2024_03_05.log.
    const QFileInfo ofTheDay(source, QString("service/service_%1.log").arg(day.toString(kDayFormat)));
    if (ofTheDay.exists()) {
        copyInto(target, ofTheDay);
        return;
    }
    for (const QFileInfo& log : source.entryInfoList({"*.log"}, QDir::Files)) {
        // The name alone isn't enough: the file must also have been changed today, whatever day
        // was asked for.
        if (log.fileName().contains("service_") && log.lastModified().date() == QDate::currentDate())
            copyInto(target, log);
    }
}

}  // namespace Webcam

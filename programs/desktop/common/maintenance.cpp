/*
 * Opens the program's logs and notices on the desktop, and collects the logs of the virtual
 * camera's extension. Collecting takes each log in turn: its age decides first whether it is
 * deleted, and a log that stays is copied only if it changed on the day of the given time. That
 * same time names the target folder.
 */
#include "desktop/common/maintenance.h"

#include <QApplication>
#include <QDir>
#include <QUrl>

#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "platform/system/desktop_shell.h"

namespace Webcam {
namespace {

// Counted in calendar days, not in spans of 24 hours: a log made on the 1st at 23:59 reaches 10
// days on the 11th at 00:00.
constexpr int kDaysToKeep = 10;

void openOnDesktop(const QString& path) {
    platform::desktop::open(QUrl::fromLocalFile(path).toString().toStdString());
}

/// The last change stands in where the file system doesn't know when a file was made.
QDateTime madeAt(const QFileInfo& file) {
    return file.birthTime().isValid() ? file.birthTime() : file.lastModified();
}

void copyInto(const QDir& folder, const QFileInfo& log) {
    const QString copy = folder.filePath(log.fileName());
    LOG_I() << "new path: " << copy;
    folder.mkpath(".");
    // QFile::copy() does not overwrite, so an earlier copy from the same day has to go first.
    QFile::remove(copy);
    if (QFile::copy(log.filePath(), copy)) return;
    LOG_W() << "failed to copy log";
    QFile::copy(log.filePath(), copy);
}

}  // namespace

void Maintenance::openLogFolder() const {
    openOnDesktop(Helper::GetLogDir());
}

void Maintenance::openThirdPartyLicense() const {
    openOnDesktop(Helper::GetOpenSourceNoticeFile());
}

void Maintenance::openAboutQt() const {
    QApplication::aboutQt();
}

void Maintenance::copyVirtualCameraLogFolder(const QDateTime& now) const {
    const QDir today(Helper::GetLogDir() + "/" + now.toString("yyyy_MM_dd"));
    for (const QFileInfo& log :
         QDir(Helper::GetVirtualCameraLogDir()).entryInfoList({"*.log"}, QDir::Files)) {
        if (!log.fileName().contains("system_extension.log")) continue;
        const qint64 age = madeAt(log).daysTo(now);
        LOG_I() << "days: " << age;
        // The age counts from the making of the log, so one that was still written today is
        // deleted as well, without a copy.
        if (age >= kDaysToKeep) {
            QFile::remove(log.filePath());
            continue;
        }
        const qint64 unchanged = log.lastModified().daysTo(now);
        LOG_I() << "path: " << log.filePath() << " update duration: " << unchanged;
        // 0 means the same calendar day, so a log last written yesterday at 23:59 is left out even
        // at 00:01.
        if (unchanged == 0) copyInto(today, log);
    }
}

}  // namespace Webcam

#include "moc_maintenance.cpp"

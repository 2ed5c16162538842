#include "desktop/common/files.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDate>
#include <QDebug>
#include <QDir>
#include <QRegularExpression>

#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "foundation/files.h"
#include "foundation/text.h"
#include "platform/system/machine.h"

namespace Webcam::Helper {
namespace {

constexpr int kLogDays = 30;
constexpr qint64 kDigestBytes = 16;

QString created(const QString& folder) {
    QDir().mkpath(folder);
    return folder;
}

/// The date that a log folder's name gives; invalid for other names.
QDate logDate(const QString& name) {
    return QDate::fromString(name, "yyyy_MM_dd");
}

bool hasSuffix(const QString& file, const QStringList& suffixes) {
    return suffixes.contains(QFileInfo(file).suffix(), Qt::CaseInsensitive);
}

}  // namespace

QString GetLogDir() {
    return created(PathHelper::GetAppLocalDataDir() + "/log");
}
QString GetVirtualCameraLogDir() {
    return created(PathHelper::GetAppLocalDataDir() + "/log/virtual_camera");
}

void RemoveExpiredLogs() {
    const QDateTime now = QDateTime::currentDateTime();
    for (const QFileInfo& entry : QDir(GetLogDir()).entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot)) {
        if (entry.isDir()) {
            const QDate date = logDate(entry.fileName());
            if (date.isValid() && date.daysTo(now.date()) >= kLogDays) RemoveDir(entry.filePath());
        } else if (entry.lastModified().secsTo(now) >= kLogDays * 24 * 60 * 60) {
            QFile::remove(entry.filePath());
        }
    }
}

QStringList GetLogDateDirectories(int maxCount) {
    // Names sort like their dates.
    QStringList names = QDir(PathHelper::GetAppLocalDataDir() + "/log")
                            .entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name | QDir::Reversed);
    names.removeIf([](const QString& name) { return !logDate(name).isValid(); });
    return names.mid(0, std::max(maxCount, 0));
}

void CopyDir(const QString& from, const QString& to) {
    if (!QDir(from).exists()) {
        qDebug() << "Source directory does not exist.";
        return;
    }
    QDir().mkdir(to);
    for (const QFileInfo& file : QDir(from).entryInfoList(QDir::Files | QDir::NoSymLinks)) {
        const bool copied = QFile::copy(file.filePath(), to + "/" + file.fileName());
        qDebug() << (copied ? "File copied:" : "Error copying file:") << file.filePath();
    }
}

bool RemoveDir(const QString& folder) {
    if (folder.isEmpty()) return false;
    if (QFileInfo(folder).isSymLink()) return QFile::remove(folder);
    return QDir(folder).removeRecursively();
}

void ClearDir(const QString& folder) {
    if (!QDir(folder).exists()) {
        qDebug() << "Directory does not exist:" << folder;
        return;
    }
    files::clearFolder(text::pathFromUtf8(folder.toStdString()));
}

bool CheckMd5(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        LOG_V() << "failed to open file";
        return false;
    }
    QCryptographicHash hash(QCryptographicHash::Md5);
    for (qint64 left = file.size() - kDigestBytes; left > 0;) {
        const QByteArray part = file.read(std::min<qint64>(left, 1 << 20));
        if (part.isEmpty()) return false;
        hash.addData(part);
        left -= part.size();
    }
    const QByteArray tail = file.read(kDigestBytes);
    LOG_V() << "md5 is " << hash.result().toHex().constData() << "file tail is " << tail.toHex().constData();
    return hash.result() == tail;
}

qint64 GetAvailableDiskSpace(const QString& path) {
    const QFileInfo info(path);
    const auto folder = info.isDir() ? info.filesystemAbsoluteFilePath() : info.filesystemAbsolutePath();
    return qint64(platform::machine::freeDiskBytes(folder).value_or(0) >> 20);
}

float GetFileSize(const QString& file) {
    const qint64 kib = QFileInfo(file).size() / 1024;
    return float((qint64(double(kib) * 1000 / 1024) + 5) / 10 / 100.0);
}

int GetMediaType(const QString& file, quint8& type) {
    constexpr int unknown = 3;
    if (hasSuffix(file, {"mp4", "avi", "mov"})) {
        type = Video;
    } else if (hasSuffix(file, {"jpg", "jpeg", "png", "bmp"})) {
        type = Image;
    } else {
        return unknown;
    }
    return 0;
}

QString GetLegalNoticeFile() {
    return QCoreApplication::applicationDirPath() + "/license/LegalNotice.txt";
}
QString GetOpenSourceNoticeFile() {
    return QCoreApplication::applicationDirPath() + "/license/open_source_notice.txt";
}

}  // namespace Webcam::Helper

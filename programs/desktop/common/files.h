#pragma once

#include <QString>
#include <QStringList>

/// Folders and files of the program, and what it does with them.
namespace Webcam::Helper {

/// The folders of the logs; created when missing.
QString GetLogDir();
QString GetVirtualCameraLogDir();
/// Removes what is 30 days old or older.
void RemoveExpiredLogs();
/// Names of the newest folders with one day's logs, newest first.
QStringList GetLogDateDirectories(int maxCount);

/// Copies the files of a folder, but not its folders. Never overwrites.
void CopyDir(const QString& from, const QString& to);
/// These two remove links, never what the links point to.
bool RemoveDir(const QString& folder);
void ClearDir(const QString& folder);

/// Whether a downloaded package is whole: its last 16 bytes are the MD5 digest of the rest.
bool CheckMd5(const QString& file);
/// What the user can still write on the volume that holds the path, in MiB; 0 when it can't be told.
qint64 GetAvailableDiskSpace(const QString& path);
/// In MiB, with two decimals; 0 without a file.
float GetFileSize(const QString& file);

enum MediaType : quint8 { Image = 0, Video = 1 };
/// Tells the type by the file's name. Returns 0 when it is known, else 3.
int GetMediaType(const QString& file, quint8& type);

QString GetLegalNoticeFile();
QString GetOpenSourceNoticeFile();

}  // namespace Webcam::Helper

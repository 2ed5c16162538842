#pragma once

#include <QDate>
#include <QStringList>

/// Each copies one kind of logs into a folder of its own below `tempDir`. Logs that aren't there are no
/// failure. Links on a camera's disk are passed over: they could lead to any file of the user.
namespace Webcam {

void copyCameraLogToTempDir(const QString& tempDir, const QStringList& driveRoots);
void copyClientLogToTempDir(const QString& tempDir, QDate day);
/// Without a log of that day, those of today are taken that lie beside the service's folder.
void copyVirtualLogToTempDir(const QString& tempDir, QDate day);

}  // namespace Webcam

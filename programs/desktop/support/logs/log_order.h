#pragma once

#include <QDate>
#include <QStringList>

namespace Webcam {

/// What the label of a camera's disk contains, and that of the first model.
inline constexpr char kDiskLabel[] = "Ostrel";
inline constexpr char kFirstModelDiskLabel[] = "KORVEL";

/// Where an archive of logs goes, and what is said about it.
struct LogDestination {
    QString infoUrl;      ///< Hands out the credential for the object storage.
    QString callbackUrl;  ///< Is told of the stored archive, and answers with its log id.
    QString hostId;
    QString remark;
};

/// All that one run needs to know. It is fixed at the start, so the run's thread shares nothing with the GUI.
struct LogOrder {
    QString tempDir;
    QDate day;
    bool reUpload = false;
    /// What the label of the active camera's disk will contain; empty without a camera.
    QString diskLabel;
    /// The camera's disks, as the run before a re-upload has found them.
    QStringList driveRoots;
    LogDestination destination;
};

/// The numbers are those that the upload page reads as `errCode`.
enum class LogUploadError { None, UploadFailed, NoCameraDisk, NoArchive, Cancelled, TimedOut, NoTempDir };

}  // namespace Webcam

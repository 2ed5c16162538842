/*
 * Carries one log export from the temp folder to the finished upload. `logFileCollector` blocks
 * while it gathers the logs and zips them, testing the stop token between the steps. It then
 * starts the upload, whose result comes to `onUploaded` through the thread's event loop. A run
 * that fails before the upload ends in `logFileCollector`, any other in `onUploaded`.
 */
#include "desktop/support/logs/camera_log_file_collector.h"

#include <QDir>

#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "desktop/support/logs/log_files.h"
#include "desktop/support/logs/oss_log_uploader.h"
#include "foundation/text.h"
#include "foundation/zip/zip.h"
#include "platform/devices/volumes.h"
#include "platform/system/clock.h"

namespace Webcam {
namespace {

// With the pause of one second, the disk gets about 20 seconds to show up.
constexpr int kLooksForTheDisk = 20;
constexpr std::chrono::seconds kPauseBetweenLooks{1};

/// `moment` begins the log's line about each volume.
QStringList rootsLabelled(const QString& label, const char* moment) {
    QStringList roots;
    for (const platform::Volume& volume : platform::mountedVolumes()) {
        const std::string root = text::toUtf8(volume.root);
        LOG_I() << moment << " current display_name: " << volume.displayName << "; name: " << volume.name
                << "; rootPath: " << root;
        if (QString::fromStdString(volume.displayName).contains(label, Qt::CaseInsensitive))
            roots += QString::fromStdString(root);
    }
    return roots;
}

}  // namespace

CameraLogFileCollector::CameraLogFileCollector(LogOrder order, std::stop_token stop)
    : order_(std::move(order)), stop_(std::move(stop)) {}

CameraLogFileCollector::~CameraLogFileCollector() = default;

void CameraLogFileCollector::logFileCollector() {
    const LogUploadError error = gatherAndPack();
    if (error == LogUploadError::None) {
        uploadLogToServer();
    } else {
        // Once a stop is requested, any failure counts as Cancelled. An aborted zip, for instance,
        // comes back as NoArchive and is turned here.
        emit ended(stop_.stop_requested() ? LogUploadError::Cancelled : error);
    }
}

LogUploadError CameraLogFileCollector::gatherAndPack() {
    using enum LogUploadError;
    emit progressed(1);
    if (!QDir().mkpath(order_.tempDir)) {
        LOG_W() << "failed to create temp dir";
        return NoTempDir;
    }
    if (!goOnWith(5)) return Cancelled;
    // A re-upload skips the search and copies from the roots that came with the order.
    if (!order_.reUpload && !switchToUPanMode()) {
        LOG_W() << "failed to switch upan mode";
        return NoCameraDisk;
    }
    if (!goOnWith(30)) return Cancelled;
    copyCameraLogToTempDir(order_.tempDir, order_.driveRoots);
    if (!goOnWith(40)) return Cancelled;
    copyClientLogToTempDir(order_.tempDir, order_.day);
    if (!goOnWith(50)) return Cancelled;
    copyVirtualLogToTempDir(order_.tempDir, order_.day);
    if (!goOnWith(70)) return Cancelled;
    if (!zipTempDir()) return NoArchive;
    return goOnWith(80) ? None : Cancelled;
}

bool CameraLogFileCollector::goOnWith(int percent) {
    if (stop_.stop_requested()) return false;
    emit progressed(percent);
    return true;
}

bool CameraLogFileCollector::switchToUPanMode() {
    const QStringList before = rootsLabelled(kDiskLabel, "before");
    if (order_.diskLabel.isEmpty()) {
        LOG_W() << "camera is not found";
        // Without a camera the run goes on, so that the logs of program and service still get
        // uploaded.
        return true;
    }
    emit diskWanted();
    for (int look = 0; look < kLooksForTheDisk && order_.driveRoots.isEmpty(); ++look) {
        // A stop ends the wait early. True is returned so that the caller goes on to
        // `goOnWith(30)`, which then answers Cancelled rather than NoCameraDisk.
        if (!platform::clock::sleep(kPauseBetweenLooks, stop_)) return true;
        order_.driveRoots = rootsLabelled(order_.diskLabel, "after");
        // Roots from the first listing don't count as the new disk: with E:/ in `before`, and E:/
        // and F:/ matching now, only F:/ stays.
        order_.driveRoots.removeIf([&](const QString& root) { return before.contains(root); });
    }
    // Sent with an empty list too, from which the receiver learns that no disk came.
    emit disksFound(order_.driveRoots);
    return !order_.driveRoots.isEmpty();
}

bool CameraLogFileCollector::zipTempDir() const {
    // The archive lies beside the folder, not in it, so it can't become part of its own content.
    const bool packed = zip::ZipDirectory(text::pathFromUtf8(order_.tempDir.toStdString()),
                                          text::pathFromUtf8(archive().toStdString()), stop_);
    if (!packed && !stop_.stop_requested()) {
        LOG_W() << "Failed to compress file: " << order_.tempDir << " to target: " << archive();
        LOG_W() << "failed to zip file";
    }
    return packed;
}

void CameraLogFileCollector::uploadLogToServer() {
    upload_ = std::make_unique<OssExportLogUploader>(archive(), order_.destination, stop_);
    connect(upload_.get(), &OssExportLogUploader::uploadFinsined, this, &CameraLogFileCollector::onUploaded);
    upload_->Execute();
}

void CameraLogFileCollector::onUploaded(bool success, const QString& logId) {
    LogUploadError error = LogUploadError::None;
    // The stop is tested first, so a run cancelled at the last moment counts as cancelled whatever
    // the upload reports.
    if (stop_.stop_requested()) {
        LOG_W() << "The user voluntarily cancels the upload operation";
        error = LogUploadError::Cancelled;
    } else if (!success) {
        LOG_W() << "failed to upload log to server";
        error = LogUploadError::UploadFailed;
    } else {
        // Only a success clears up; after a failure or a cancel the archive and the copies stay on
        // the disk.
        QFile::remove(archive());
        Helper::ClearDir(order_.tempDir);
    }
    emit logIdCame(logId);
    emit progressed(error == LogUploadError::None ? 100 : 0);
    // Must stay last, as the receivers take the outcome from it and schedule this object's
    // deletion.
    emit ended(error);
}

}  // namespace Webcam

#include "moc_camera_log_file_collector.cpp"

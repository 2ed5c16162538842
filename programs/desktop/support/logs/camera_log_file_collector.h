#pragma once

#include <QObject>
#include <memory>
#include <stop_token>

#include "desktop/support/logs/log_order.h"

namespace Webcam {

class OssExportLogUploader;

/// One run: gathers the logs of camera, program and service, packs and uploads them. It blocks, so it lives
/// in a thread of its own, and tells all by signals.
class CameraLogFileCollector : public QObject {
    Q_OBJECT

public:
    CameraLogFileCollector(LogOrder order, std::stop_token stop);
    ~CameraLogFileCollector() override;

    /// Returns when the run has ended, or goes on in the thread's event loop.
    void logFileCollector();

signals:
    void progressed(int percent);
    /// The camera is to show its disk now.
    void diskWanted();
    void disksFound(const QStringList& roots);
    void logIdCame(const QString& logId);
    /// The last signal; it comes exactly once.
    void ended(Webcam::LogUploadError error);

private:
    [[nodiscard]] LogUploadError gatherAndPack();
    /// False when the user has cancelled.
    [[nodiscard]] bool goOnWith(int percent);
    /// False when the camera's disk didn't show up.
    [[nodiscard]] bool switchToUPanMode();
    [[nodiscard]] bool zipTempDir() const;
    void uploadLogToServer();
    void onUploaded(bool success, const QString& logId);
    [[nodiscard]] QString archive() const { return order_.tempDir + ".zip"; }

    LogOrder order_;
    const std::stop_token stop_;
    std::unique_ptr<OssExportLogUploader> upload_;
};

}  // namespace Webcam

#pragma once

#include <QDateTime>
#include <QThread>
#include <QTimer>
#include <memory>
#include <optional>
#include <stop_token>

#include "desktop/common/property_owner.h"
#include "desktop/support/logs/log_order.h"

namespace Webcam {

class CameraKorva;
class CameraLogFileCollector;

/// Uploads the logs of the camera, the program and the service on the user's request, one run at a time. No
/// call waits for a run.
class CameraLogUploader : public PropertyOwner {
    Q_OBJECT
    /// From 0 to 100.
    Q_PROPERTY(int progress READ progress NOTIFY progressChanged)
    /// A LogUploadError. The time-out of a minute only sets it; the run goes on.
    Q_PROPERTY(int errCode READ errCode NOTIFY errCodeChanged)
    /// Why the last run failed, in the user's language.
    Q_PROPERTY(QString err READ err NOTIFY errChanged)
    /// The id under which the service has filed the last upload.
    Q_PROPERTY(QString hostID READ hostID NOTIFY hostIdChanged)
    /// The user's description of the problem.
    Q_PROPERTY(QString logInfo MEMBER logInfo_ NOTIFY logInfoChanged)
    /// The day whose logs are taken.
    Q_PROPERTY(QDateTime logDate MEMBER logDate_ NOTIFY logDateChanged)
    /// The run has made the camera a disk, of which the user has yet to be told.
    Q_PROPERTY(bool hasDeviceLog MEMBER hasDeviceLog_ NOTIFY hasDeviceLogChanged)

public:
    CameraLogUploader();
    /// Cancels a run and waits for it.
    ~CameraLogUploader() override;

    [[nodiscard]] int progress() const { return progress_; }
    [[nodiscard]] int errCode() const { return static_cast<int>(error_); }
    [[nodiscard]] QString err() const { return err_; }
    [[nodiscard]] QString hostID() const { return logId_; }

    void SetCamera(const std::shared_ptr<CameraKorva>& camera) { camera_ = camera; }

    /// False when no address is set up: every run fails then.
    Q_INVOKABLE static bool hasService();
    /// A re-upload leaves the camera alone and reads the disks that the last run found. A run that is still
    /// going is cancelled, and the new one follows it; nothing more is heard of the old one.
    Q_INVOKABLE void startLogUpload(bool reUpload = false);
    Q_INVOKABLE void cancelLogUpload();

signals:
    void progressChanged();
    void errCodeChanged();
    void errChanged();
    void hostIdChanged();
    void logInfoChanged();
    void logDateChanged();
    void hasDeviceLogChanged();
    void uploadFinished(bool success);

private:
    void beginRun(bool reUpload);
    [[nodiscard]] LogOrder orderFor(bool reUpload) const;
    void listenTo(const CameraLogFileCollector& run);
    void makeDiskOf(const std::weak_ptr<CameraKorva>& camera);
    void onUploadFinished();

    int progress_ = 0;
    LogUploadError error_ = LogUploadError::None;
    QString err_;
    QString logId_;
    QString logInfo_;
    QDateTime logDate_ = QDateTime::currentDateTime();
    bool hasDeviceLog_ = false;

    std::weak_ptr<CameraKorva> camera_;
    QStringList driveRoots_;
    bool running_ = false;
    LogUploadError outcome_ = LogUploadError::None;
    std::optional<bool> nextIsReUpload_;  ///< Set while a start waits for the run before it.
    std::stop_source stop_;
    QTimer timeout_;
    QThread worker_;
};

}  // namespace Webcam

#pragma once

#include <QHash>
#include <QObject>
#include <QStringList>
#include <memory>

#include "desktop/updates/firmware/firmware_download.h"
#include "desktop/updates/firmware/firmware_events.h"
#include "desktop/updates/firmware/firmware_installer.h"
#include "desktop/updates/update_service.h"

namespace Webcam {

class CameraKorva;

/// Takes the one camera that it is bound to from the check for newer firmware through the download to the
/// upgrade. Only that camera's results move its state. QML knows it as "FWTask".
class FirmwareUpgradeTask : public QObject {
    Q_OBJECT
    Q_PROPERTY(State state READ state NOTIFY stateChanged)
    /// Newer firmware was found and is not installed yet.
    Q_PROPERTY(bool updateWaits READ updateWaits NOTIFY stateChanged)
    /// From 0 to 1.
    Q_PROPERTY(double downloadProgress READ downloadProgress NOTIFY downloadProgressChanged)
    /// In percent.
    Q_PROPERTY(int uploadProgress READ uploadProgress NOTIFY uploadProgressChanged)

    // What is on offer for the bound camera's model.
    Q_PROPERTY(QString updateVersion READ updateVersion NOTIFY updateVersionChanged)
    Q_PROPERTY(QString updateShowVersion READ updateVersion NOTIFY updateVersionChanged)
    Q_PROPERTY(QStringList updateNotes READ updateNotes NOTIFY updateNotesChanged)
    Q_PROPERTY(bool importantUpdate READ importantUpdate NOTIFY importantUpdateChanged)

    // The bound camera.
    Q_PROPERTY(QString curVersion READ curVersion NOTIFY cameraChanged)
    Q_PROPERTY(QString curShowVersion READ curVersion NOTIFY cameraChanged)
    Q_PROPERTY(int cameraType READ cameraType NOTIFY cameraChanged)
    Q_PROPERTY(QString displayName READ displayName NOTIFY cameraChanged)

public:
    enum State {
        None,
        Checking,
        NoNew,
        FoundNew,
        CheckFailed,
        Downloading,
        DownloadFailed,
        Downloaded,
        Prepare,    ///< The camera changes into the mode in which it takes files.
        Uploading,  ///< The image travels to the camera.
        Upgrading,  ///< The camera installs it.
        UpgradeSuccess,
        UpgradeFailed
    };
    Q_ENUM(State)

    FirmwareUpgradeTask(NetWorkManager& web, UpdateService& service, FirmwareInstaller& installer,
                        const CameraZeruzezera& cameras);

    /// Binds the task to this camera, unless an upgrade runs. A download for another camera is cancelled.
    void Init(const std::shared_ptr<CameraKorva>& camera);
    /// Null when that camera has gone since.
    [[nodiscard]] std::shared_ptr<CameraKorva> boundCamera() const { return bound_.camera.lock(); }
    /// Asks for any camera; the answer comes as enableNewVersion().
    void RequestFirmwareCheck(const CameraKorva& camera);

    [[nodiscard]] State state() const { return state_; }
    [[nodiscard]] bool updateWaits() const;
    [[nodiscard]] double downloadProgress() const { return downloadProgress_; }
    [[nodiscard]] int uploadProgress() const { return uploadProgress_; }
    [[nodiscard]] QString updateVersion() const { return offer().version; }
    [[nodiscard]] QStringList updateNotes() const { return offer().note.split('\n', Qt::SkipEmptyParts); }
    [[nodiscard]] bool importantUpdate() const { return offer().important; }
    [[nodiscard]] const QString& curVersion() const { return bound_.identity.firmware_version; }
    [[nodiscard]] int cameraType() const { return bound_.cameraType; }
    [[nodiscard]] const QString& displayName() const { return bound_.displayName; }

public slots:
    void checkNew();
    /// Goes straight to Downloaded when the offered image is stored already.
    void downloadFirmware();
    void cancleloadFirmware();
    /// Whether the stored image is the one on offer for the bound camera.
    bool checkFileValid() const;
    void upgradeFirmware();
    /// An important update, and one that broke off, is announced unless the user has put it off.
    bool isToBeAnnounced() const;

signals:
    void stateChanged();
    void downloadProgressChanged();
    void uploadProgressChanged();
    void updateVersionChanged();
    void updateNotesChanged();
    void importantUpdateChanged();
    void cameraChanged();
    void downloadFinished();
    /// A check has ended, for whichever camera and with whatever result.
    void enableNewVersion(const Webcam::VersionInfo& result);
    /// The user is to pull the camera out and plug it in again.
    void reconnectDevice();

private:
    /// The camera leaves the bus during its upgrade, so what is needed of it is copied.
    struct Bound {
        std::weak_ptr<CameraKorva> camera;
        CameraVersionInfo identity;
        uvc::UVCCameraInfo record;
        QString uuid;
        int cameraType = -1;
        QString displayName;
    };

    [[nodiscard]] VersionInfo offer() const;
    void checkCameraVersionInfo(const CameraVersionInfo& camera);
    void CheckNewCallBack(const CameraVersionInfo& camera, const VersionInfo& result);
    void takeResult(const VersionInfo& result);
    void tellOffer();
    void DownloadProgressCallBack(double fraction);
    void DownloadedCallBack(bool stored);
    void ProcessUpgradeCallback(int percent, FirmwareInstaller::Status status);
    void onUploading(int percent);
    void succeed();
    void fail(const QString& reason);
    void setState(State state);
    void setDownloadProgress(double fraction);
    void setUploadProgress(int percent);

    UpdateService& service_;
    FirmwareInstaller& installer_;
    FirmwareDownload download_;
    FirmwareEvents events_;
    Bound bound_;
    QHash<quint16, VersionInfo> offers_;  ///< Newer firmware, by product id.
    State state_ = None;
    double downloadProgress_ = 0;
    int uploadProgress_ = 0;
};

}  // namespace Webcam

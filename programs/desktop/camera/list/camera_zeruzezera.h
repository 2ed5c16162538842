#pragma once

#include <QTimer>
#include <functional>
#include <memory>
#include <vector>

#include "desktop/camera/list/camera_device_info.h"
#include "desktop/camera/list/camera_list.h"
#include "desktop/camera/list/firmware_offers.h"
#include "desktop/common/user_interface.h"
#include "vcam/next_camera.h"

Q_MOC_INCLUDE("desktop/camera/camera_korva.h")

namespace Webcam {

class VirtualCamParams;

/// The connected cameras and the active one among them: the one that the preview shows and that every control
/// acts on. Whoever follows the active camera connects to cameraChanged(). QML knows this object as
/// "Zeruzezera".
class CameraZeruzezera : public UserInterface {
    Q_OBJECT
    Q_PROPERTY(QList<Webcam::CameraKorva*> cameraList READ cameraList NOTIFY cameraListChanged)
    Q_PROPERTY(int cameraSize READ cameraSize NOTIFY cameraSizeChanged)
    /// The active camera's place in the list; -1 without a camera.
    Q_PROPERTY(int cameraIdx READ cameraIdx WRITE setCameraIdx NOTIFY cameraIdxChanged)
    Q_PROPERTY(Webcam::CameraKorva* camera READ camera NOTIFY cameraChanged)
    /// There is a camera, but it can't be used yet.
    Q_PROPERTY(bool connecting READ connecting NOTIFY connectingChanged)
    /// The active camera restarts for a setting. For some time it keeps its place.
    Q_PROPERTY(bool restarting READ restarting NOTIFY restartingChanged)
    /// A camera refused to tell what must be known, or the active one stopped answering. The user resets it.
    Q_PROPERTY(
        bool cameraInitFailed READ cameraInitFailed WRITE setCameraInitFailed NOTIFY cameraInitFailedChanged)
    /// The reason for that is that the system denies this user a camera.
    Q_PROPERTY(bool cameraForbidden READ cameraForbidden NOTIFY cameraInitFailedChanged)

    // The active camera's; false without one.
    Q_PROPERTY(bool enableVerticalMode READ enableVerticalMode WRITE setVerticalModeEnabled NOTIFY
                   verticalModeChanged)
    Q_PROPERTY(bool lowResolution READ lowResolution WRITE setLowResolution NOTIFY lowResolutionChanged)
    Q_PROPERTY(bool showAudioVolumeSetting READ showAudioVolumeSetting NOTIFY showAudioVolumeSettingChanged)

public:
    explicit CameraZeruzezera(VirtualCamParams& records);

    /// `kept` tells which cameras a call keeps (see vcam/next_camera.h).
    void setCall(std::function<std::vector<korva::vcam::CameraId>()> kept) { keptByCall_ = std::move(kept); }

    /// Null while no camera is connected.
    CameraKorva* camera() const { return active_.get(); }
    const std::shared_ptr<CameraKorva>& activeCamera() const { return active_; }

    bool connecting() const { return !active_ && list_.anyConnected(); }
    bool restarting() const { return !awaitedUuid_.isEmpty(); }
    /// It came back, or never went.
    Q_INVOKABLE void endRestart();

    QList<CameraKorva*> cameraList() const;
    int cameraSize() const { return static_cast<int>(list_.cameras().size()); }
    int cameraIdx() const { return static_cast<int>(list_.cameras().indexOf(active_)); }
    /// The user chooses the camera at that place, which may be the active one already.
    void setCameraIdx(int index);
    /// He has begun to use the active one. It stays, also when the one that it stands in for comes back.
    void keepCamera();
    /// Null when there is no such camera.
    std::shared_ptr<CameraKorva> GetCameraByIndex(int index) const { return list_.cameras().value(index); }
    std::shared_ptr<CameraKorva> GetCameraBySerial(const QString& serial) const;
    /// Empty when there is no such camera.
    [[nodiscard]] QString nameOfCamera(const std::string& path) const;

    bool cameraInitFailed() const { return initFailed_; }
    void setCameraInitFailed(bool failed);
    bool cameraForbidden() const;
    bool enableVerticalMode() const;
    void setVerticalModeEnabled(bool on);
    bool lowResolution() const;
    void setLowResolution(bool on);
    bool showAudioVolumeSetting() const;

    /// Whether the microphone of this name works, as far as the cameras can tell: each knows only its own
    /// model's.
    bool IsCameraAudioDeviceValid(const QString& microphone) const;
    CameraDeviceInfo& deviceInfo() { return deviceInfo_; }
    /// A check for new firmware has ended: the camera's row and the red dot tell its result.
    void EnableUpdateVersionInfo(const VersionInfo& result);
    /// Whether the active camera says that some program has its picture open.
    [[nodiscard]] bool IsCameraOpened() const;
    /// The address of a model's picture, by its CameraType; empty for an unknown one.
    Q_INVOKABLE static QString getCameraImage(int cameraType);

    /// The user is about to change something, so the active camera's next report of its state may be stale.
    void NotifyUserOperation(bool operated);

public slots:
    /// A call keeps other cameras now, or is over.
    void followCall();
    /// Looks for cameras now.
    void onRefreshingCameras() { list_.look(); }
    /// A device was plugged in or out.
    void onDeviceChanged();
    /// The user pressed a mouse button or a key in this window.
    void onAppMousePressEvent(QObject* window, QEvent* event);
    /// The user gave another name to a place in the list.
    void onUpdateCameraDisplayName(int index);
    /// Back to the factory's settings, for the camera at that place and for the preview.
    void resetCameraSettings(int index);
    /// Writes the rows of deviceInfo() anew.
    void updateCameraDeviceInfo();
    /// The user turns to the firmware of the camera at that place.
    void selectCameraUpdate(int index) { emit chosenForUpdate(GetCameraByIndex(index)); }

signals:
    /// For those who must give a new camera something before it is read.
    void cameraFound(Webcam::CameraKorva& camera);
    void cameraListChanged();
    void cameraSizeChanged();
    void cameraIdxChanged();
    void cameraChanged();
    /// The user has chosen the active camera, or has begun to use it where it only stood in.
    void cameraUsed(bool chosenByUser);
    /// The user has chosen the camera at that place, or a phone has: its usage is "remote". The views ask
    /// first if that ends something.
    void cameraRequested(int index, const QString& usage = {});
    /// This camera is about to become the active one, as soon as it is read.
    void cameraExpected(const Webcam::CameraLink& camera);
    void connectingChanged();
    void restartingChanged();
    void cameraInitFailedChanged();
    void verticalModeChanged();
    void lowResolutionChanged();
    void showAudioVolumeSettingChanged();

    /// Null for a place without a camera.
    void chosenForUpdate(const std::shared_ptr<Webcam::CameraKorva>& camera);
    void deviceInfoRenewed();

    void deviceChanged();
    void audioDeviceValidChanged();
    /// A program began or ceased to listen to a camera's microphone.
    void uacStreamingChanged();

    /// The active camera's settings are about to be reset: its picture must be closed.
    void resetStarted();
    /// The camera can be shown again.
    void resetFinished();
    /// The camera takes some seconds until its picture is back.
    void cameraRestart();
    /// The preview's picture turned upright, or back.
    void isVerticalResolutionChanged();

private:
    void onListChanged(const CameraList::Cameras& before);
    void followList();
    void follow(CameraKorva& camera);
    void onResetFinished(CameraKorva& camera);
    void watchFailures(const CameraList::Cameras& before);
    void onIdentified(const QList<CameraLink>& cameras);
    void awaitRestart();
    [[nodiscard]] std::vector<korva::vcam::CameraId> kept() const;
    template <class Cameras>
    [[nodiscard]] auto dueAmong(const Cameras& cameras) const;
    [[nodiscard]] std::shared_ptr<CameraKorva> successor() const;
    [[nodiscard]] bool standsIn(const CameraKorva& camera) const;
    void use(const CameraKorva& camera);
    void setCamera(std::shared_ptr<CameraKorva> camera);
    void followWithWindows();
    void applyMicrophoneVolumeSetting();

    VirtualCamParams& records_;
    std::function<std::vector<korva::vcam::CameraId>()> keptByCall_ = [] { return decltype(kept())(); };
    CameraList list_;
    std::shared_ptr<CameraKorva> active_;
    CameraDeviceInfo deviceInfo_;
    FirmwareOffers firmwareOffers_{deviceInfo_};
    QString awaitedUuid_;  ///< Of the camera that restarts, while it does.
    QTimer restartLimit_;
    bool initFailed_ = false;
    bool toolbarPending_ = false;  ///< The toolbar gave way to the main window when the last camera went.
    QTimer failure_;  ///< A camera that failed at the start gets some time before the user is bothered.
};

}  // namespace Webcam

/*
 * Connects the camera list, the firmware installer and the firmware task by signals, so that the
 * checks follow what is plugged in and chosen. A camera that becomes active or is picked for an
 * update is bound to the one firmware task and checked, while the others only get a request of
 * their own. When the list changes or an installation ends, the bound camera is looked up again,
 * and if it is gone the task is cancelled and bound to the active one. The task's findings go back
 * through connections made as each camera is found.
 */
#include "desktop/updates/updates_feature.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/net_work_manager.h"

namespace Webcam {

UpdatesFeature::UpdatesFeature(NetWorkManager& web, CameraZeruzezera& cameras)
    : web_(web), cameras_(cameras) {
    followCameras();
    tellCameras();
}

void UpdatesFeature::start() {
    installer_.fetchLeftCamera();
    const auto check = [this] {
        texts_.CheckTranslationUpdate();
        client_.checkNewVersion();
    };
    if (UpdateService::isSetUp()) {
        // Reading the system's certificates would slow the making of the window.
        constexpr std::chrono::seconds kAfterTheStart{1};
        // Since this object is the timer's context, nothing runs if it is destroyed within that
        // second.
        QTimer::singleShot(kAfterTheStart, this, [this, check] { web_.prepareThen(*this, check); });
    } else {
        // There is no connection to prepare here. The zero delay still puts the checks off until
        // the event loop runs.
        QTimer::singleShot(0, this, check);
    }
}

void UpdatesFeature::followCameras() {
    connect(&cameras_, &CameraZeruzezera::cameraChanged, this,
            [this] { CheckFirmwareUpdate(cameras_.activeCamera()); });
    connect(&cameras_, &CameraZeruzezera::chosenForUpdate, this, &UpdatesFeature::CheckFirmwareUpdate);
    connect(&cameras_, &CameraZeruzezera::deviceInfoRenewed, this, &UpdatesFeature::checkOtherCameras);
    connect(&cameras_, &CameraZeruzezera::cameraListChanged, this, &UpdatesFeature::onCameraListChanged);
    connect(&installer_, &FirmwareInstaller::finished, this, &UpdatesFeature::rebindIfCameraLeft);
    connect(&installer_, &FirmwareInstaller::leftCameraNotFound, this, [this] {
        if (!cameras_.camera())
            emit cameras_.showToast("Please replug the camera and wait for several minutes.");
    });
}

void UpdatesFeature::tellCameras() {
    using Task = FirmwareUpgradeTask;
    connect(&firmware_, &Task::enableNewVersion, &cameras_, &CameraZeruzezera::EnableUpdateVersionInfo);
    // Qt drops these connections when either end is destroyed, so a camera that leaves needs no
    // disconnecting.
    connect(&cameras_, &CameraZeruzezera::cameraFound, this, [this](CameraKorva& camera) {
        connect(&firmware_, &Task::importantUpdateChanged, &camera, &CameraKorva::importantUpdateChanged);
        connect(&firmware_, &Task::updateNotesChanged, &camera, &CameraKorva::updateNotesChanged);
        connect(&firmware_, &Task::downloadFinished, &camera, &CameraKorva::downloadFinished);
    });
}

void UpdatesFeature::CheckFirmwareUpdate(const std::shared_ptr<CameraKorva>& camera) {
    if (!camera) return;
    firmware_.Init(camera);
    firmware_.checkNew();
}

/// The active camera was checked when it became that.
void UpdatesFeature::checkOtherCameras() {
    if (!cameras_.camera()) return;
    for (const CameraKorva* camera : cameras_.cameraList())
        if (camera->link().uuid != cameras_.camera()->link().uuid) firmware_.RequestFirmwareCheck(*camera);
}

void UpdatesFeature::onCameraListChanged() {
    for (const CameraKorva* camera : cameras_.cameraList())
        installer_.RemoveUpgradingDevice(camera->link().uuid);
    rebindIfCameraLeft();
}

/// The bound camera need not be the active one, and during an upgrade the task follows no change.
void UpdatesFeature::rebindIfCameraLeft() {
    const QList<CameraKorva*> connected = cameras_.cameraList();
    // With no camera bound the pointer is null, which the list doesn't hold, so the steps below
    // run then too and can bind the active camera.
    if (connected.contains(firmware_.boundCamera().get())) return;
    // The window that shows the download closes with it.
    if (firmware_.state() == FirmwareUpgradeTask::Downloading)
        emit cameras_.showToast("firmware_download_stopped");
    firmware_.cancleloadFirmware();
    // The active camera may be null or have left as well; the lookup in the list covers both
    // before anything is bound.
    if (connected.contains(cameras_.camera())) CheckFirmwareUpdate(cameras_.activeCamera());
}

}  // namespace Webcam

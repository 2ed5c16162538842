#pragma once

#include <QObject>
#include <memory>

#include "desktop/updates/client_upgrade_task.h"
#include "desktop/updates/firmware/firmware_upgrade_task.h"
#include "desktop/updates/translation_update.h"
#include "desktop/updates/website.h"

namespace Webcam {

class CameraZeruzezera;

/// Keeps the program, its texts and the cameras' firmware up to date.
class UpdatesFeature : public QObject {
public:
    UpdatesFeature(NetWorkManager& web, CameraZeruzezera& cameras);

    /// The checks of a start, for the program and its texts. They begin when the event loop runs.
    void start();

    [[nodiscard]] ClientUpgradeTask& client() { return client_; }
    [[nodiscard]] FirmwareUpgradeTask& firmware() { return firmware_; }
    [[nodiscard]] FirmwareInstaller& installer() { return installer_; }
    [[nodiscard]] Website& website() { return website_; }

private:
    void followCameras();
    void tellCameras();
    void CheckFirmwareUpdate(const std::shared_ptr<CameraKorva>& camera);
    void checkOtherCameras();
    void onCameraListChanged();
    void rebindIfCameraLeft();

    NetWorkManager& web_;
    CameraZeruzezera& cameras_;
    UpdateService service_{web_};
    Website website_;
    TranslationUpdate texts_{web_, service_};
    ClientUpgradeTask client_{service_};
    FirmwareInstaller installer_;
    FirmwareUpgradeTask firmware_{web_, service_, installer_, cameras_};
};

}  // namespace Webcam

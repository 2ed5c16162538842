#include "desktop/updates/firmware/firmware_upgrade_task.h"

#include <QFile>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/updates/postponement.h"
#include "uvc/firmware_version.h"

namespace Webcam {
namespace {

using Status = FirmwareInstaller::Status;

/// The bar isn't full until all has arrived.
constexpr double kAlmostDone = 0.99;

CameraVersionInfo identityOf(const CameraKorva& camera) {
    return {.device_serial = camera.serialNum(),
            .firmware_version = camera.version(),
            .product_id = camera.link().productId,
            .display_name = camera.link().record.display_name};
}

/// Nothing when the check failed, or the versions can't be compared.
std::optional<bool> isNewer(const VersionInfo& result, const CameraVersionInfo& camera) {
    if (!result.success) return std::nullopt;
    return uvc::ParseVersion(result.version.toStdString(), camera.firmware_version.toStdString());
}

}  // namespace

FirmwareUpgradeTask::FirmwareUpgradeTask(NetWorkManager& web, UpdateService& service,
                                         FirmwareInstaller& installer, const CameraZeruzezera& cameras)
    : service_(service), installer_(installer), download_(web), events_(cameras) {
    connect(&download_, &FirmwareDownload::progressed, this, &FirmwareUpgradeTask::DownloadProgressCallBack);
    connect(&download_, &FirmwareDownload::transferred, this,
            [this](std::chrono::milliseconds duration, const QString& error) {
                if (error.isEmpty()) setDownloadProgress(1);
                events_.ReportFinishDownloadFirmware(duration, error);
            });
    connect(&download_, &FirmwareDownload::finished, this, &FirmwareUpgradeTask::DownloadedCallBack);
}

void FirmwareUpgradeTask::Init(const std::shared_ptr<CameraKorva>& camera) {
    if (!camera || installer_.busy()) return;
    if (camera != boundCamera()) cancleloadFirmware();
    bound_ = {.camera = camera,
              .identity = identityOf(*camera),
              .record = camera->link().record,
              .uuid = camera->link().uuid,
              .cameraType = camera->GetCameraType(),
              .displayName = camera->displayName()};
    LOG_I() << "FirmwareUpgradeTask Init: camera_pid: " << bound_.identity.product_id;
    LOG_I() << "FirmwareUpgradeTask Init: cur_verison: " << curVersion();
    LOG_I() << "FirmwareUpgradeTask Init: uuid: " << bound_.uuid;
    LOG_I() << "FirmwareUpgradeTask Init: serial_num: " << bound_.identity.device_serial;
    LOG_I() << "FirmwareUpgradeTask Init: camera_type: " << bound_.cameraType;
    LOG_I() << "FirmwareUpgradeTask Init: white_ver: " << camera->whiteVer();
    LOG_I() << "FirmwareUpgradeTask Init: display_name: " << bound_.displayName;
    emit cameraChanged();
    tellOffer();
}

bool FirmwareUpgradeTask::updateWaits() const {
    return state_ == FoundNew || (state_ >= Downloading && state_ != UpgradeSuccess);
}

/// The offer for its model may have been made to a simulated camera, while the bound one is real.
VersionInfo FirmwareUpgradeTask::offer() const {
    const VersionInfo offer = offers_.value(bound_.identity.product_id);
    return offer.suits(bound_.identity.display_name) ? offer : VersionInfo{};
}

// The check

void FirmwareUpgradeTask::checkNew() {
    if (installer_.busy()) return;
    cancleloadFirmware();
    setState(Checking);
    checkCameraVersionInfo(bound_.identity);
}

void FirmwareUpgradeTask::RequestFirmwareCheck(const CameraKorva& camera) {
    checkCameraVersionInfo(identityOf(camera));
}

void FirmwareUpgradeTask::checkCameraVersionInfo(const CameraVersionInfo& camera) {
    service_.CheckNewFirmware(
        camera, *this, [this, camera](const VersionInfo& result) { CheckNewCallBack(camera, result); });
}

void FirmwareUpgradeTask::CheckNewCallBack(const CameraVersionInfo& camera, const VersionInfo& result) {
    emit enableNewVersion(result);
    if (camera.product_id != bound_.identity.product_id) {
        if (isNewer(result, camera).value_or(false)) offers_[camera.product_id] = result;
        return;
    }
    // What the user has begun with an offer is not disturbed by a late answer.
    if (camera.device_serial == bound_.identity.device_serial && state_ <= CheckFailed) takeResult(result);
}

void FirmwareUpgradeTask::takeResult(const VersionInfo& result) {
    const std::optional<bool> newer = isNewer(result, bound_.identity);
    if (!newer) {
        LOG_V() << (result.success ? "failed to check version : " : "failed to check new") << result.version;
        return setState(CheckFailed);
    }
    LOG_I() << "CheckNewCallBack: ver_info.new_version_: " << result.version;
    LOG_I() << "CheckNewCallBack: cur_verison_: " << curVersion();
    offers_[result.product_id] = *newer ? result : VersionInfo{};
    tellOffer();
    if (!*newer) return setState(NoNew);
    setState(checkFileValid() ? Downloaded : FoundNew);
    if (!isToBeAnnounced()) return;
    LOG_I() << (importantUpdate() ? "It is an important firmware update!"
                                  : "The firmware update that broke off is offered again");
    emit importantUpdateChanged();
}

bool FirmwareUpgradeTask::isToBeAnnounced() const {
    const bool wasBrokenOff = !updateVersion().isEmpty() && installer_.wasLeft(bound_.uuid);
    return (importantUpdate() || wasBrokenOff) &&
           !isPostponed(AppSettings::instance()->getFirmwareIgnoreUpdateTime());
}

void FirmwareUpgradeTask::tellOffer() {
    emit updateNotesChanged();
    emit updateVersionChanged();
}

// The download

void FirmwareUpgradeTask::downloadFirmware() {
    if (state_ == Downloading || installer_.busy()) return;
    if (offer().download_url.isEmpty()) {
        LOG_V() << "download url is empty, something wrong~";
        return setState(DownloadFailed);
    }
    if (checkFileValid()) return setState(Downloaded);
    LOG_I() << "Start DownLoad";
    setDownloadProgress(0);
    setState(Downloading);
    download_.DownloadFirmware({.productId = bound_.identity.product_id,
                                .version = offer().storedVersion(),
                                .url = offer().download_url});
    events_.ReportStartDownloadFirmware({.old = curVersion(), .offered = updateVersion()});
}

void FirmwareUpgradeTask::cancleloadFirmware() {
    if (state_ != Downloading) return;
    download_.cancel();
    setState(FoundNew);
    setDownloadProgress(0);
}

void FirmwareUpgradeTask::DownloadProgressCallBack(double fraction) {
    if (fraction > downloadProgress_) setDownloadProgress(std::min(fraction, kAlmostDone));
}

void FirmwareUpgradeTask::DownloadedCallBack(bool stored) {
    setState(stored ? Downloaded : DownloadFailed);
    if (!stored) return;
    LOG_I() << "DownLoad end";
    emit downloadFinished();
}

bool FirmwareUpgradeTask::checkFileValid() const {
    const quint16 productId = bound_.identity.product_id;
    QString stored;
    return QFile::exists(AppSettings::GetFirmwareFilePath(productId)) &&
           AppSettings::FindDownloadedFirmware(stored, productId) && stored == offer().storedVersion();
}

// The upgrade

void FirmwareUpgradeTask::upgradeFirmware() {
    if (installer_.busy()) {
        LOG_I() << "upgradeing firmware";
        return;
    }
    cancleloadFirmware();
    events_.ReportStartUpdateFirmware({.old = curVersion(), .offered = updateVersion()});
    const QString file = AppSettings::GetFirmwareFilePath(bound_.identity.product_id);
    if (!checkFileValid()) {
        LOG_V() << "firmware file : " << file << " not exists";
        // Its folder would tell the user's name.
        return fail("firmware file : " + file.section('/', -1) + " not exists");
    }
    setUploadProgress(0);
    setState(Prepare);
    setDownloadProgress(0);
    installer_.start({.camera = bound_.record,
                      .uuid = bound_.uuid,
                      .file = file,
                      .onReport = std::bind_front(&FirmwareUpgradeTask::ProcessUpgradeCallback, this)});
}

void FirmwareUpgradeTask::ProcessUpgradeCallback(int percent, Status status) {
    if (status == FirmwareInstaller::kMustReconnect) return emit reconnectDevice();
    switch (status) {
        case Status::CannotOpenFile:
            AppSettings::ClearDownloadDir();  // So the next try downloads it anew.
            return fail("open file failed!");
        case Status::Failed:
            return fail("update failed!");
        case Status::Uploading:
            return onUploading(percent);
        case Status::Received:
            events_.uploadEnded();
            return setState(Upgrading);
        case Status::WaitingForCamera:
            return setState(Upgrading);
        case Status::Succeeded:
            return succeed();
        case Status::Preparing:
        case Status::NeedsDriver:
            return;
    }
}

void FirmwareUpgradeTask::onUploading(int percent) {
    setUploadProgress(percent);
    if (state_ != Prepare) return;
    events_.uploadBegan();
    setState(Uploading);
}

void FirmwareUpgradeTask::succeed() {
    offers_[bound_.identity.product_id].important = false;
    AppSettings::ClearDownloadDir();
    setState(UpgradeSuccess);
    events_.ReportFinishUpdateFirmware(bound_.identity.device_serial, {});
}

void FirmwareUpgradeTask::fail(const QString& reason) {
    setState(UpgradeFailed);
    events_.ReportFinishUpdateFirmware(bound_.identity.device_serial, reason);
}

void FirmwareUpgradeTask::setState(State state) {
    if (std::exchange(state_, state) == state) return;
    LOG_I() << "state: " << state;
    emit stateChanged();
}

void FirmwareUpgradeTask::setDownloadProgress(double fraction) {
    if (std::exchange(downloadProgress_, fraction) != fraction) emit downloadProgressChanged();
}

void FirmwareUpgradeTask::setUploadProgress(int percent) {
    if (std::exchange(uploadProgress_, percent) != percent) emit uploadProgressChanged();
}

}  // namespace Webcam

#include "moc_firmware_upgrade_task.cpp"

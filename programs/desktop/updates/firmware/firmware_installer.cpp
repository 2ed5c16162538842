#include "desktop/updates/firmware/firmware_installer.h"

#include "desktop/common/app_settings.h"
#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "platform/devices/driver_kit.h"
#include "platform/system/folders.h"
#include "platform/system/program_file.h"
#include "platform/system/thread_name.h"
#include "uvc/simple_class.h"
#include "uvc/usb_driver_setup.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

using Status = FirmwareInstaller::Status;

/// Waits for the installer's end. When it can't be started, the upgrade goes on without.
void InstallUsbDriver() {
    const std::filesystem::path installer = platform::folders::program() / uvc::usb_driver_setup::kFolder /
                                            platform::programFileName(uvc::usb_driver_setup::kProgram);
    if (!platform::driver_kit::runInstaller(installer))
        LOG_W() << "the installer of the USB driver didn't run";
}

/// On the disk at once: the program may be killed, or end as soon as the camera has its image.
void storeSentTo(const QString& uuid) {
    AppSettings::instance()->setFirmwareSentTo(uuid);
    AppSettings::instance()->sync();
}

bool isLast(Status status) {
    return status == Status::Succeeded || status == Status::Failed || status == Status::CannotOpenFile;
}

}  // namespace

FirmwareInstaller::FirmwareInstaller() {
    worker_.setMaxThreadCount(1);  // The library is still busy while it gives its last report.
}

void FirmwareInstaller::start(Order order) {
    Q_ASSERT(!busy_);
    busy_ = true;
    left_.clear();
    setSending(true);
    worker_.start([this, order = std::move(order)] { run(order); });
}

void FirmwareInstaller::fetchLeftCamera() {
    left_ = AppSettings::instance()->firmwareSentTo();
    if (left_.isEmpty()) return;
    worker_.start([this] {
        constexpr int kAttempts = 5;
        constexpr std::chrono::seconds kPause{3};  // It may be just about to change its mode.
        platform::nameThisThread("firmware");
        uvc::simple_class::Mode mode;
        const bool found = mode.open(kAttempts, kPause);
        mode.leave();
        LOG_I() << "a camera was left in the middle of a firmware update; sent back: " << found;
        AppSettings::instance()->setFirmwareSentTo({});
        if (!found) emit leftCameraNotFound();
    });
}

void FirmwareInstaller::waitUntilSent() {
    std::unique_lock lock(mutex_);
    if (!sendingChanged_.wait_for(lock, std::chrono::minutes(1), [this] { return !sending_; }))
        LOG_W() << "gave up waiting for the camera to take its firmware";
}

void FirmwareInstaller::setSending(bool sending) {
    const std::lock_guard lock(mutex_);
    sending_ = sending;
    sendingChanged_.notify_all();
}

void FirmwareInstaller::run(const Order& order) {
    platform::nameThisThread("firmware");
    const auto report = [this, &order](int percent, Status status) {
        LOG_I() << "UpgradeFirmwareCallBack: progress: " << percent << ", status: " << int(status);
        if (status == Status::NeedsDriver) return InstallUsbDriver();
        if (status == Status::WaitingForCamera) storeSentTo({});
        if (status == Status::WaitingForCamera || isLast(status)) setSending(false);
        QMetaObject::invokeMethod(this, [this, order, percent, status] { deliver(order, percent, status); });
    };
    if (!Helper::CheckMd5(order.file)) return report(0, Status::CannotOpenFile);
    storeSentTo(order.uuid);
    uvc::UVCCameraExtendZeruzezera::FirmwareUpgrade(order.camera, order.file.toStdString(), report);
}

void FirmwareInstaller::deliver(const Order& order, int percent, Status status) {
    if (status == kMustReconnect) AddUpgradingDevice(order.uuid);
    const bool isProgress = status == Status::Uploading || status == Status::WaitingForCamera;
    if (isProgress && IsDeviceUpgrading(order.uuid)) return;
    if (!isLast(status)) return order.onReport(percent, status);
    busy_ = false;
    AppSettings::instance()->setFirmwareSentTo({});  // Of a failure the user hears now.
    order.onReport(percent, status);
    emit finished();
}

}  // namespace Webcam

#include "moc_firmware_installer.cpp"

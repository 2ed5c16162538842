#include "desktop/updates/firmware/firmware_installer.h"

#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "platform/system/folders.h"
#include "platform/system/process.h"
#include "platform/system/program_file.h"
#include "platform/system/thread_name.h"
#include "uvc/usb_driver_setup.h"

namespace Webcam {
namespace {

using Status = FirmwareInstaller::Status;

/// Waits for the installer's end. When it can't be started, the upgrade goes on without.
void InstallUsbDriver() {
    const std::filesystem::path folder = platform::folders::program() / uvc::usb_driver_setup::kFolder;
    const platform::ProgramStart installer{
        .program = folder / platform::programFileName(uvc::usb_driver_setup::kProgram),
        .workingFolder = folder};
    if (platform::runElevated(installer, {.hidden = true, .wait = true}) == platform::ElevatedRun::Refused)
        LOG_W() << "the installer of the USB driver didn't run";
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
    setSending(true);
    worker_.start([this, order = std::move(order)] { run(order); });
}

bool FirmwareInstaller::isSending() const {
    const std::lock_guard lock(mutex_);
    return sending_;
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
        if (status == Status::WaitingForCamera || isLast(status)) setSending(false);
        QMetaObject::invokeMethod(this, [this, order, percent, status] { deliver(order, percent, status); });
    };
    if (!Helper::CheckMd5(order.file)) return report(0, Status::CannotOpenFile);
    uvc::UVCCameraExtendZeruzezera::FirmwareUpgrade(order.camera, order.file.toStdString(), report);
}

void FirmwareInstaller::deliver(const Order& order, int percent, Status status) {
    if (status == kMustReconnect) AddUpgradingDevice(order.uuid);
    const bool isProgress = status == Status::Uploading || status == Status::WaitingForCamera;
    if (isProgress && IsDeviceUpgrading(order.uuid)) return;
    if (!isLast(status)) return order.onReport(percent, status);
    busy_ = false;
    order.onReport(percent, status);
    emit finished();
}

}  // namespace Webcam

#include "moc_firmware_installer.cpp"

/*
 * Switches and actions for developers: a log of the frame rate, boxes around what is tracked,
 * settings for testing, and a firmware upgrade from a file. The camera is asked for anew at each
 * call, since there may be none. The settings' values live in AppSettings, while the state of the
 * boxes and of the upgrade is kept here. An upgrade is started once and then driven by the
 * installer's reports, which become a state and a percentage with their own signals.
 */
#include "desktop/support/develop.h"

#include <QFile>
#include <QUrl>
#include <iostream>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_device.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

using Status = FirmwareInstaller::Status;

/// Who draws the boxes of the tracking, by the camera's number for it.
struct Drawer {
    int type;
    const char* name;
};
constexpr int kNoBoxes = 0;
constexpr Drawer kInCamera{1, "DrawInCamera"};
constexpr Drawer kInClient{2, "DrawInClient"};

// The camera keeps one number for both drawers. Showing sends 1 or 2 by the drawer, and hiding
// sends 0 for either. A refusal is only logged, so callers don't learn of it.
void switchBoxes(const CameraKorva& camera, const Drawer& drawer, bool show) {
    if (camera.link().vendor->SetDrawBoxType(show ? drawer.type : kNoBoxes)) {
        LOG_V() << "set draw box type " << drawer.name << ", enable draw box: " << show;
    } else {
        LOG_V() << "failed to set draw box type!";
    }
}

AppSettings& settings() {
    return *AppSettings::instance();
}

}  // namespace

Develop::Develop(const CameraZeruzezera& cameras, const CameraPreviewer& previewer,
                 FirmwareInstaller& installer)
    : cameras_(cameras), installer_(installer) {
    // Frames are counted whether or not the rate is shown; the timer alone decides if it is
    // logged.
    connect(&previewer, &CameraPreviewer::updateVideoFrame, this, [this] { ++frames_; });
    frameRate_.setInterval(std::chrono::seconds(1));
    // The count is read and set back to 0 in one step. As the interval is a second, the count is
    // the rate itself.
    frameRate_.callOnTimeout(
        this, [this] { LOG_I() << "preview: " << std::exchange(frames_, 0) << " frames a second"; });
}

void Develop::setShowFPS(bool show) {
    if (show == showFPS()) return;
    // Frames counted while the timer stood still would swell the first figure.
    frames_ = 0;
    show ? frameRate_.start() : frameRate_.stop();
    emit showFPSChanged();
}

// The camera

void Develop::setShowAlgoDetectTrackingRect(bool show) {
    // The choice is stored and announced even without a camera; a camera that is there is told at
    // once.
    if (std::exchange(showDetectedRect_, show) == show) return;
    if (CameraKorva* const camera = cameras_.camera()) camera->people().SetShowDetectedRects(show);
    emit algoDetectTrackingRectChanged();
}

// Doesn't compare with the old value, so setting the same one again sends it to the camera again.
void Develop::setShowTrackingRect(bool show) {
    rectInCamera_ = show;
    if (const CameraKorva* const camera = cameras_.camera()) switchBoxes(*camera, kInCamera, show);
    emit showTrackingRectChanged();
}

void Develop::setShowTrackingRectInApp(bool show) {
    CameraKorva* const camera = cameras_.camera();
    // Without a camera this switch stays as it was and no signal comes, unlike the two above.
    if (show == rectInApp_ || !camera) return;
    // Takes two steps: the camera is told who draws, then the people's selection is told whether
    // to show the boxes.
    switchBoxes(*camera, kInClient, show);
    camera->people().SetShowDrawRects(show);
    rectInApp_ = show;
    emit showTrackingRectInAppChanged();
}

void Develop::enterStorageMode() const {
    // The camera gets there by leaving its photo mode. The outcome goes to standard output, not to
    // the log, and std::endl flushes it at once.
    if (const CameraKorva* const camera = cameras_.camera())
        std::cout << (camera->link().vendor->ExitPhotoMode() ? "successed" : "failed") << std::endl;
}

// The settings

bool Develop::useTestServer() const {
    return settings().getUseTestServer();
}
void Develop::setUseTestServer(bool use) {
    // Setting the value that is already there ends here, so a listener that writes it back starts
    // no loop.
    if (use == useTestServer()) return;
    settings().setUseTestServer(use);
    emit useTestServerChanged();
}

bool Develop::printParamsFromCamera() const {
    return settings().getPrintParams();
}
void Develop::setPrintParamsFromCamera(bool print) {
    if (print == printParamsFromCamera()) return;
    settings().setPrintParams(print);
    emit printParamsFromCameraChanged();
}

Develop::AiServiceEnvironment Develop::aiServiceEnvironment() const {
    // The stored number may lie outside the enumeration: one below Test reads as Test, one above
    // Production as Production.
    return AiServiceEnvironment(std::clamp<int>(settings().getAiServiceEnvironment(), Test, Production));
}
void Develop::setAiServiceEnvironment(AiServiceEnvironment environment) {
    // Compares with the clamped value, so a stored number above Production stays as it is when
    // Production is chosen.
    if (environment == aiServiceEnvironment()) return;
    settings().setAiServiceEnvironment(environment);
    emit aiServiceEnvironmentChanged();
}

bool Develop::useAlgoAlign() const {
    return settings().getUseAlgoAlign();
}
// Writes and announces without comparing, as do the next two setters, so listeners also hear of a
// value that hasn't changed.
void Develop::setUseAlgoAlign(bool use) {
    settings().setUseAlgoAlign(use);
    emit useAlgoAlignChanged();
}

int Develop::audioAlignDelay() const {
    return settings().getAudioAlignDelay();
}
void Develop::setAudioAlignDelay(int frames) {
    settings().setAudioAlignDelay(frames);
    emit audioAlignDelayChanged();
}

bool Develop::enableResampledPcmDebug() const {
    return settings().getEnableResampledPcmDebug();
}
void Develop::setEnableResampledPcmDebug(bool enable) {
    settings().setEnableResampledPcmDebug(enable);
    emit enableResampledPcmDebugChanged();
}

// The upgrade from a file

QString Develop::localPath(const QString& pathOrUrl) {
    const QUrl url(pathOrUrl);
    return url.isLocalFile() ? url.toLocalFile() : pathOrUrl;
}

void Develop::startUpgrade(const QString& path) {
    CameraKorva* const camera = cameras_.camera();
    if (!camera) return;
    // Checked before the state and the progress are reset, so a second call doesn't disturb what
    // is shown of the running upgrade.
    if (installer_.busy() || camera->device().IsUpgrading()) {
        LOG_I() << "camera is on upgrading! return";
        return;
    }
    // Going back to the start first makes a repeated failure a change again: from UpgradeFailed to
    // PrepareState to UpgradeFailed, with a signal for each step.
    setUpgradeState(PrepareState);
    setUpgradeProgress(0);
    const QString file = localPath(path);
    if (!QFile::exists(file)) {
        LOG_V() << "error occurred! file exists: 0";
        return setUpgradeState(UpgradeFailed);
    }
    // The rest comes through the callback. It holds a bare pointer to this object, which must
    // therefore live as long as reports can come.
    installer_.start({.camera = camera->link().record,
                      .uuid = camera->link().uuid,
                      .file = file,
                      .onReport = std::bind_front(&Develop::UpgradeFirmwareCallBack, this)});
}

void Develop::UpgradeFirmwareCallBack(int percent, Status status) {
    setUpgradeProgress(percent);
    // Handled before the switch because it asks for an action: the state stays as it was, and only
    // the signal goes out.
    if (status == FirmwareInstaller::kMustReconnect) return emit reconnectDevice();
    // Folds the installer's steps into fewer states. There is no default, so a compiler can warn
    // when Status gains a value that isn't handled.
    switch (status) {
        case Status::CannotOpenFile:
        case Status::Failed:
            return setUpgradeState(UpgradeFailed);
        case Status::Preparing:
        case Status::NeedsDriver:
            return setUpgradeState(PrepareState);
        case Status::Uploading:
            return setUpgradeState(Uploading);
        // The file has arrived, but the camera isn't done with it, so this isn't success yet.
        case Status::Received:
        case Status::WaitingForCamera:
            return setUpgradeState(Upgrading);
        case Status::Succeeded:
            return setUpgradeState(UpgradeSuccess);
    }
}

void Develop::setUpgradeState(UpgradeState state) {
    // The new value is stored before the signal, so a listener that reads it back gets the new
    // one.
    if (std::exchange(upgradeState_, state) != state) emit upgradeStateChanged();
}

void Develop::setUpgradeProgress(int percent) {
    // Reports of 40, 40 and 41 after 0 give two signals, not three.
    if (std::exchange(upgradeProgress_, percent) != percent) emit upgradeProgressChanged();
}

}  // namespace Webcam

#include "moc_develop.cpp"

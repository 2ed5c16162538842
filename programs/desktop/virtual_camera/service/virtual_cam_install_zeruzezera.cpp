/*
 * Tracks whether the virtual camera is installed and visible to video programs, and runs the setup
 * program that adds or removes it. The changing state belongs to this object's thread: the worker
 * threads and the pool hand their results over with invokeMethod, so no lock is needed. A request
 * passes through runSetup() into the pool and comes back in onInstallEnded() or
 * onUnInstallEnded(), which look for the device again before they announce success. The stored
 * flag for a removed camera decides whether prepareFor() may install without being asked.
 */
#include "desktop/virtual_camera/service/virtual_cam_install_zeruzezera.h"

#include "desktop/common/app_settings.h"
#include "desktop/common/kor_translator.h"
#include "foundation/log.h"
#include "platform/system/clock.h"
#include "platform/system/thread_name.h"
#include "platform/system/user_presence.h"
#include "vcam/feeder_control.h"
#include "vcam/virtual_camera_mode.h"

namespace Webcam {
namespace {

using LoopbackState = platform::LoopbackCamera::State;

}  // namespace

// The threads are declared after the members they use, so destruction stops and joins them while
// those members still exist.
VirtualCamInstallZeruzezera::VirtualCamInstallZeruzezera(SetupProgram setup) : setup_(std::move(setup)) {
    runs_.setMaxThreadCount(1);
    statusCheck_.setInterval(std::chrono::seconds(1));
    connect(&statusCheck_, &QTimer::timeout, this,
            &VirtualCamInstallZeruzezera::onCheckVirtualCameraStatusTimeout);
    vulkanTest_ = std::jthread([this](const std::stop_token& stop) {
        platform::nameThisThread("vulkan test");
        // The capture is evaluated on the test's thread, before the call is posted; only the
        // result reaches this object's thread.
        QMetaObject::invokeMethod(this,
                                  [this, usable = setup_.SupportVulkan(stop)] { setSupportVulkan(usable); });
    });
    // Nothing tells of a driver that is loaded for the virtual camera, or of another user's call.
    loopbackWatch_ = std::jthread([this](const std::stop_token& stop) {
        platform::nameThisThread("loopback watch");
        // Who was at the screen before needs a moment to let go of it.
        for (bool sawWindow = false; platform::clock::sleep(std::chrono::seconds(2), stop);
             sawWindow = platform::userSeesHisWindows()) {
            // sawWindow comes from the end of the round before. With windows visible from the
            // start, the round after 2 s asks for nobody and the one after 4 s does.
            const std::string other = sawWindow ? platform::LoopbackCamera::otherUser() : "";
            QMetaObject::invokeMethod(this, [this, name = QString::fromStdString(other)] {
                lookForLoopback();
                setOtherUser(hasVirtualCamera_ && supportVirtualCamera_ ? name : QString());
            });
        }
    });
}

void VirtualCamInstallZeruzezera::setSupportVirtualCamera(bool support) {
    // The new value is stored before the signal, so a slot that reads the property already gets
    // it. An equal value emits nothing.
    if (std::exchange(supportVirtualCamera_, support) != support) emit supportVirtualCameraChanged();
}

void VirtualCamInstallZeruzezera::setHasVirtualCamera(bool has) {
    if (std::exchange(hasVirtualCamera_, has) != has) emit hasVirtualCameraChanged();
}

void VirtualCamInstallZeruzezera::setSupportVulkan(bool support) {
    if (std::exchange(supportVulkan_, support) != support) emit supportVulkanChanged();
}

QString VirtualCamInstallZeruzezera::whyUnseen() const {
    // Trouble with the loopback device goes before another user's call; the states without trouble
    // fall through to that.
    switch (loopback_) {
        case LoopbackState::Missing:
            return "virtual_loopback_missing";
        case LoopbackState::Refused:
            return "virtual_loopback_refused";
        case LoopbackState::Taken:
            return "virtual_loopback_taken";
        default:
            break;
    }
    if (otherUser_.isEmpty()) return "";
    return KorTranslator::instance()->translateText("virtual_loopback_user_%1").replace("%1", otherUser_);
}

bool VirtualCamInstallZeruzezera::lookForDevice() {
    // This has to come first, since lookForLoopback() reads hasVirtualCamera_.
    setHasVirtualCamera(IsVirtualCameraInstalled());
    lookForLoopback();
    return hasVirtualCamera_;
}

void VirtualCamInstallZeruzezera::lookForLoopback() {
    const LoopbackState loopback = hasVirtualCamera_
                                       ? platform::LoopbackCamera::state(korva::vcam::kVirtualCameraName)
                                       : LoopbackState::NotNeeded;
    // The watch calls this every 2 s, so the rest must run on a change alone: Missing to Present
    // starts the feeder once, Present to Present does nothing.
    if (std::exchange(loopback_, loopback) == loopback) return;
    // The device may have come since the user signed in.
    if (loopback == LoopbackState::Present) runs_.start(korva::vcam::feeder::start);
    emit whyUnseenChanged();
}

void VirtualCamInstallZeruzezera::setOtherUser(const QString& name) {
    if (std::exchange(otherUser_, name) != name) emit whyUnseenChanged();
}

void VirtualCamInstallZeruzezera::prepareFor(bool supportedCamera) {
    AppSettings& settings = *AppSettings::instance();
    setSupportVirtualCamera(supportedCamera);
    // A device that is found clears the flag, however it came to be installed. So if it vanishes
    // later, the next supported camera installs it again.
    if (lookForDevice()) {
        settings.setUserUnInstallVcam(false);
    } else if (supportedCamera && !settings.userUnInstallVcam()) {
        installVcam();
    }
}

void VirtualCamInstallZeruzezera::registerAgain() {
    // Without a device there is nothing to renew, and a camera that the user removed stays
    // removed.
    if (!lookForDevice()) return;
    LOG_I() << "re-register virtual camera after version change";
    installVcam();
}

void VirtualCamInstallZeruzezera::prepareModels(std::chrono::milliseconds delay) {
    QTimer::singleShot(delay, this, [this] {
        // Assigning a jthread stops and joins the one it replaces, so a second call would wait
        // here for the first preparation to end.
        modelPreparation_ = std::jthread([this](const std::stop_token& stop) {
            platform::nameThisThread("model setup");
            if (!setup_.PrepareModels(stop)) LOG_W() << "the models are not prepared";
        });
    });
}

void VirtualCamInstallZeruzezera::installVcam() {
    // Stays set until onInstallEnded(), which clears it on success and failure alike.
    if (std::exchange(installing_, true)) return;
    runSetup(&SetupProgram::RegisterCom, &VirtualCamInstallZeruzezera::onInstallEnded);
}

void VirtualCamInstallZeruzezera::unInstallVcam() {
    // Sent before the setup program is queued, so that the preview is asked to let go before the
    // removal starts.
    emit requestDirectPreview();
    runSetup(&SetupProgram::UnregisterCom, &VirtualCamInstallZeruzezera::onUnInstallEnded);
}

void VirtualCamInstallZeruzezera::runSetup(bool (SetupProgram::*run)() const,
                                           void (VirtualCamInstallZeruzezera::*then)(bool)) {
    runs_.start([this, run, then] {
        platform::nameThisThread("vcam setup");
        // The setup program runs while the capture is being made, on the pool's thread; `then`
        // follows on this object's thread.
        QMetaObject::invokeMethod(this, [this, then, success = (setup_.*run)()] { (this->*then)(success); });
    });
}

/// The setup program reports success whatever came of its work, so only the device itself counts.
void VirtualCamInstallZeruzezera::onInstallEnded(bool success) {
    installing_ = false;
    if (!success) {
        LOG_E() << "failed to install virtual camera";
        return emit virtualCameraInstallFailed();
    }
    AppSettings& settings = *AppSettings::instance();
    const bool comesLate = settings.getMacVirtualCameraReboot() > 1;
    // An installation that brought no device counts as a removal, so prepareFor() doesn't repeat
    // it for every camera. After a reported failure the flag stays as it was. For a late device,
    // such as with a value of 2, the flag is cleared and no look is taken yet.
    settings.setUserUnInstallVcam(!comesLate && !lookForDevice());
    if (comesLate) return statusCheck_.start();
    // Fresh from the lookForDevice() above, which has run whenever this line is reached.
    hasVirtualCamera_ ? emit virtualCameraInstallStatus() : emit virtualCameraInstallFailed();
}

void VirtualCamInstallZeruzezera::onCheckVirtualCameraStatusTimeout() {
    // The timer goes on, once a second, until the device is there; no result is announced before
    // that.
    if (!lookForDevice()) return;
    statusCheck_.stop();
    AppSettings::instance()->setUserUnInstallVcam(false);
    emit virtualCameraInstallStatus();
}

void VirtualCamInstallZeruzezera::onUnInstallEnded(bool success) {
    if (!success) {
        LOG_E() << "failed to uninstall virtual camera";
        return emit virtualCameraUnInstallFailed();
    }
    const bool stillThere = lookForDevice();
    LOG_I() << "uninstall virtual camera is : " << stillThere;
    // Set only if the device is really gone. Otherwise prepareFor() would install it again for the
    // next supported camera.
    AppSettings::instance()->setUserUnInstallVcam(!stillThere);
    emit requestDirectPreview();
    if (stillThere) return emit virtualCameraUnInstallFailed();
    emit requestExitManualColorPicking();
    emit virtualCameraUnInstallStatus();
}

}  // namespace Webcam

#include "moc_virtual_cam_install_zeruzezera.cpp"

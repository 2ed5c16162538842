#pragma once

#include <QObject>
#include <QThreadPool>
#include <QTimer>
#include <thread>

#include "desktop/virtual_camera/service/setup_program.h"
#include "platform/devices/loopback_camera.h"

namespace Webcam {

/// Whether the virtual camera can be used, and its installation and removal. The setup program runs in the
/// background; signals tell what came of it. QML knows this object as "VirtualCamInstall".
class VirtualCamInstallZeruzezera : public QObject {
    Q_OBJECT
    /// The active camera's model can feed the virtual camera.
    Q_PROPERTY(bool supportVirtualCamera READ supportVirtualCamera WRITE setSupportVirtualCamera NOTIFY
                   supportVirtualCameraChanged)
    Q_PROPERTY(
        bool hasVirtualCamera READ hasVirtualCamera WRITE setHasVirtualCamera NOTIFY hasVirtualCameraChanged)
    /// Why video programs don't see the installed virtual camera or its picture, and what to do: a
    /// translation key, or the text itself where that names somebody. Empty while nothing stands in their
    /// way.
    Q_PROPERTY(QString whyUnseen READ whyUnseen NOTIFY whyUnseenChanged)
    /// Who has the virtual camera, if it is another user of this PC.
    Q_PROPERTY(QString otherUser READ otherUser NOTIFY whyUnseenChanged)
    /// True until the test, which begins with this object, says otherwise.
    Q_PROPERTY(bool supportVulkan READ supportVulkan WRITE setSupportVulkan NOTIFY supportVulkanChanged)

public:
    explicit VirtualCamInstallZeruzezera(SetupProgram setup);

    [[nodiscard]] bool supportVirtualCamera() const { return supportVirtualCamera_; }
    void setSupportVirtualCamera(bool support);
    [[nodiscard]] bool hasVirtualCamera() const { return hasVirtualCamera_; }
    void setHasVirtualCamera(bool has);
    [[nodiscard]] QString whyUnseen() const;
    [[nodiscard]] QString otherUser() const { return otherUser_; }
    [[nodiscard]] bool supportVulkan() const { return supportVulkan_; }
    void setSupportVulkan(bool support);

    /// Looks among the system's devices now, and returns the new hasVirtualCamera(): others may have removed
    /// it.
    Q_INVOKABLE bool lookForDevice();
    /// For a camera that became the active one: installs the virtual camera, unless the user has removed it.
    void prepareFor(bool supportedCamera);
    /// What an older version of the program registered may point to files that are gone.
    void registerAgain();
    /// For a version's first start, since the caches are this user's own and no installer can fill them.
    void prepareModels(std::chrono::milliseconds delay);

    /// Does nothing while an installation runs.
    Q_INVOKABLE void installVcam();
    Q_INVOKABLE void unInstallVcam();

signals:
    void supportVirtualCameraChanged();
    void hasVirtualCameraChanged();
    void whyUnseenChanged();
    void supportVulkanChanged();
    /// The device has come, or has gone.
    void virtualCameraInstallStatus();
    void virtualCameraUnInstallStatus();
    /// The device hasn't come, or hasn't gone.
    void virtualCameraInstallFailed();
    void virtualCameraUnInstallFailed();
    /// Asks for a restart, of the program if `enable`, else of the computer. The texts are translation keys.
    void systemExtensionMessage(bool enable, const QString& title, const QString& des);
    void requestExitManualColorPicking();
    /// The preview has to let go of the virtual camera, which is being removed.
    void requestDirectPreview();

private:
    void lookForLoopback();
    void setOtherUser(const QString& name);
    void runSetup(bool (SetupProgram::*run)() const, void (VirtualCamInstallZeruzezera::*then)(bool success));
    void onInstallEnded(bool success);
    void onUnInstallEnded(bool success);
    void onCheckVirtualCameraStatusTimeout();

    const SetupProgram setup_;
    bool supportVirtualCamera_ = true;
    bool hasVirtualCamera_ = false;
    platform::LoopbackCamera::State loopback_ = platform::LoopbackCamera::State::NotNeeded;
    QString otherUser_;
    bool supportVulkan_ = true;
    bool installing_ = false;
    QTimer statusCheck_;  ///< Waits for a device that the system adds late.
    QThreadPool runs_;    ///< One at a time, in the order of the requests.
    std::jthread vulkanTest_;
    std::jthread loopbackWatch_;
    std::jthread modelPreparation_;
};

}  // namespace Webcam

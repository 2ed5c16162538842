#pragma once

#include <QObject>
#include <QTimer>

#include "desktop/updates/firmware/firmware_installer.h"

namespace Webcam {

class CameraPreviewer;
class CameraZeruzezera;

/// What the developer panel switches, and its upgrade of the active camera from a file. QML knows it as
/// "Develop".
class Develop : public QObject {
    Q_OBJECT
    // Kept in memory.
    /// The log gets the preview's frame rate each second.
    Q_PROPERTY(bool showFPS READ showFPS WRITE setShowFPS NOTIFY showFPSChanged)
    /// The preview says what it shows.
    Q_PROPERTY(bool showUI MEMBER showUi_ NOTIFY showUIChanged)
    /// The preview draws boxes round the people whom the camera could follow.
    Q_PROPERTY(bool showAlgoDetectTrackingRect READ showAlgoDetectTrackingRect WRITE
                   setShowAlgoDetectTrackingRect NOTIFY algoDetectTrackingRectChanged)
    /// The camera draws the boxes of its tracking into its picture.
    Q_PROPERTY(
        bool showTrackingRect READ showTrackingRect WRITE setShowTrackingRect NOTIFY showTrackingRectChanged)
    /// The camera sends those boxes, and the preview draws them.
    Q_PROPERTY(bool showTrackingRectInApp READ showTrackingRectInApp WRITE setShowTrackingRectInApp NOTIFY
                   showTrackingRectInAppChanged)

    // Kept in the settings.
    Q_PROPERTY(bool useTestServer READ useTestServer WRITE setUseTestServer NOTIFY useTestServerChanged)
    Q_PROPERTY(bool printParamsFromCamera READ printParamsFromCamera WRITE setPrintParamsFromCamera NOTIFY
                   printParamsFromCameraChanged)
    Q_PROPERTY(AiServiceEnvironment aiServiceEnvironment READ aiServiceEnvironment WRITE
                   setAiServiceEnvironment NOTIFY aiServiceEnvironmentChanged)
    Q_PROPERTY(bool useAlgoAlign READ useAlgoAlign WRITE setUseAlgoAlign NOTIFY useAlgoAlignChanged)
    /// The panel says milliseconds; the alignment counts frames of 4 ms.
    Q_PROPERTY(
        int audioAlignDelay READ audioAlignDelay WRITE setAudioAlignDelay NOTIFY audioAlignDelayChanged)
    Q_PROPERTY(bool enableResampledPcmDebug READ enableResampledPcmDebug WRITE setEnableResampledPcmDebug
                   NOTIFY enableResampledPcmDebugChanged)

    Q_PROPERTY(UpgradeState upgradeState READ upgradeState NOTIFY upgradeStateChanged)
    /// In percent.
    Q_PROPERTY(int upgradeProgress READ upgradeProgress NOTIFY upgradeProgressChanged)

public:
    enum UpgradeState { NoState, PrepareState, Uploading, UpgradeFailed, Upgrading, UpgradeSuccess };
    Q_ENUM(UpgradeState)
    enum AiServiceEnvironment { Test, PreRelease, Production };
    Q_ENUM(AiServiceEnvironment)

    Develop(const CameraZeruzezera& cameras, const CameraPreviewer& previewer, FirmwareInstaller& installer);

    [[nodiscard]] bool showFPS() const { return frameRate_.isActive(); }
    void setShowFPS(bool show);
    [[nodiscard]] bool showAlgoDetectTrackingRect() const { return showDetectedRect_; }
    void setShowAlgoDetectTrackingRect(bool show);
    [[nodiscard]] bool showTrackingRect() const { return rectInCamera_; }
    void setShowTrackingRect(bool show);
    [[nodiscard]] bool showTrackingRectInApp() const { return rectInApp_; }
    void setShowTrackingRectInApp(bool show);

    [[nodiscard]] bool useTestServer() const;
    void setUseTestServer(bool use);
    [[nodiscard]] bool printParamsFromCamera() const;
    void setPrintParamsFromCamera(bool print);
    [[nodiscard]] AiServiceEnvironment aiServiceEnvironment() const;
    void setAiServiceEnvironment(AiServiceEnvironment environment);
    [[nodiscard]] bool useAlgoAlign() const;
    void setUseAlgoAlign(bool use);
    [[nodiscard]] int audioAlignDelay() const;
    void setAudioAlignDelay(int frames);
    [[nodiscard]] bool enableResampledPcmDebug() const;
    void setEnableResampledPcmDebug(bool enable);

    [[nodiscard]] UpgradeState upgradeState() const { return upgradeState_; }
    [[nodiscard]] int upgradeProgress() const { return upgradeProgress_; }
    /// Takes a path or a file's URL. Nothing happens without a camera, or while any upgrade runs.
    Q_INVOKABLE void startUpgrade(const QString& path);
    /// The path of a file's URL; any other text stays as it is.
    Q_INVOKABLE static QString localPath(const QString& pathOrUrl);
    /// The camera comes back as a USB disk.
    Q_INVOKABLE void enterStorageMode() const;

signals:
    void showFPSChanged();
    void showUIChanged();
    void algoDetectTrackingRectChanged();
    void showTrackingRectChanged();
    void showTrackingRectInAppChanged();
    void useTestServerChanged();
    void printParamsFromCameraChanged();
    void aiServiceEnvironmentChanged();
    void useAlgoAlignChanged();
    void audioAlignDelayChanged();
    void enableResampledPcmDebugChanged();
    void upgradeStateChanged();
    void upgradeProgressChanged();
    /// The user is to pull the camera out and plug it in again.
    void reconnectDevice();

private:
    void UpgradeFirmwareCallBack(int percent, FirmwareInstaller::Status status);
    void setUpgradeState(UpgradeState state);
    void setUpgradeProgress(int percent);

    const CameraZeruzezera& cameras_;
    FirmwareInstaller& installer_;
    QTimer frameRate_;
    int frames_ = 0;  ///< Of this second.
    bool showUi_ = false;
    bool showDetectedRect_ = false;
    bool rectInCamera_ = false;
    bool rectInApp_ = false;
    UpgradeState upgradeState_ = NoState;
    int upgradeProgress_ = 0;
};

}  // namespace Webcam

#pragma once

#include <QByteArray>
#include <QObject>
#include <QString>
#include <atomic>

#include "desktop/common/settings/access_tokens.h"
#include "desktop/common/settings/hotkey_settings.h"
#include "desktop/common/settings/login.h"
#include "desktop/common/settings/settings_file.h"
#include "desktop/common/single.h"

namespace Webcam {

/// Every setting of the user and of the program, in "startup.ini" among the program's data. Each getter
/// answers its default while nothing is stored, and (but for hotkeyDotVisible) stores nothing. Any thread may
/// call the getters. The keys and their defaults stand in settings/setting_keys.h.
class AppSettings : public QObject, public Single<AppSettings> {
    Q_OBJECT
    Q_PROPERTY(QString capturePath READ capturePath WRITE setCapturePath NOTIFY capturePathChanged)
    Q_PROPERTY(QString recordingPath READ recordingPath WRITE setRecordingPath NOTIFY recordingPathChanged)
    Q_PROPERTY(QString curLanguage READ curLanguage WRITE setCurLanguage NOTIFY curLanguageChanged)
    Q_PROPERTY(bool presetExpand READ presetExpand WRITE setPresetExpand NOTIFY presetExpandChanged)
    Q_PROPERTY(QString recordFormat READ recordFormat WRITE setRecordFormat NOTIFY recordFormatChanged)
    Q_PROPERTY(bool enableGlobalHotkey READ enableGlobalHotkey WRITE setEnableGlobalHotkey NOTIFY
                   enableGlobalHotkeyChanged)
    Q_PROPERTY(bool hotkeyDotVisible READ hotkeyDotVisible)
    Q_PROPERTY(
        bool enableReportData READ enableReportData WRITE setEnableReportData NOTIFY enableReportDataChanged)
    Q_PROPERTY(bool enableReportSettings READ enableReportSettings WRITE setEnableReportSettings NOTIFY
                   enableReportSettingsChanged)
    Q_PROPERTY(bool userUnInstallVcam READ userUnInstallVcam WRITE setUserUnInstallVcam NOTIFY
                   userUnInstallVcamChanged)
    Q_PROPERTY(bool enableHostAdjustMicrophoneVolume READ enableHostAdjustMicrophoneVolume WRITE
                   setEnableHostAdjustMicrophoneVolume NOTIFY enableHostAdjustVolumeChanged)
    Q_PROPERTY(bool enableTrackRegionGuide READ enableTrackRegionGuide WRITE setEnableTrackRegionGuide NOTIFY
                   enableTrackRegionGuideChanged)
    Q_PROPERTY(bool isFirstTimeChromaKey READ isFirstTimeChromaKey WRITE setIsFirstTimeChromaKey NOTIFY
                   firstTimeChromaKeyChanged)
    Q_PROPERTY(
        QString aiRecordingPath READ aiRecordingPath WRITE setAiRecordingPath NOTIFY aiRecordingPathChanged)
    Q_PROPERTY(bool enableMeetingReminder READ enableMeetingReminder WRITE setEnableMeetingReminder NOTIFY
                   enableMeetingReminderChanged)
    Q_PROPERTY(bool enableAutoSummary READ enableAutoSummary WRITE setEnableAutoSummary NOTIFY
                   enableAutoSummaryChanged)
    Q_PROPERTY(QString transcriptionLanguage READ transcriptionLanguage WRITE setTranscriptionLanguage NOTIFY
                   transcriptionLanguageChanged)
    Q_PROPERTY(
        bool isFirstTimeLogin READ isFirstTimeLogin WRITE setIsFirstTimeLogin NOTIFY firstTimeLoginChanged)
    Q_PROPERTY(
        bool showFeatureGuide READ showFeatureGuide WRITE setShowFeatureGuide NOTIFY showFeatureGuideChanged)
    Q_PROPERTY(bool showAutoSummaryReminder READ showAutoSummaryReminder WRITE setShowAutoSummaryReminder
                   NOTIFY showAutoSummaryReminderChanged)
    Q_PROPERTY(bool showPrivacyAgreementPrompt READ showPrivacyAgreementPrompt WRITE
                   setShowPrivacyAgreementPrompt NOTIFY showPrivacyAgreementPromptChanged)
    Q_PROPERTY(bool showViewRecordingWebsite READ showViewRecordingWebsite WRITE setShowViewRecordingWebsite
                   NOTIFY showViewRecordingWebsiteChanged)
    Q_PROPERTY(bool showClickViewRecording READ showClickViewRecording WRITE setShowClickViewRecording NOTIFY
                   showClickViewRecordingChanged)
    Q_PROPERTY(bool showStopRecordingNoNetwork READ showStopRecordingNoNetwork WRITE
                   setShowStopRecordingNoNetwork NOTIFY showStopRecordingNoNetworkChanged)
    Q_PROPERTY(
        int closeWindowType READ closeWindowType WRITE setCloseWindowType NOTIFY closeWindowTypeChanged)
    Q_PROPERTY(QString startupIniPath READ GetStartupIniFile CONSTANT)

public:
    AppSettings();

    static QString GetStartupIniFile();
    /// Writes everything to disk now.
    void sync();

    // Folders and preferences. A media folder that is gone is answered with the system's own.
    QString curLanguage() const;
    void setCurLanguage(const QString& language);
    QString capturePath() const;
    void setCapturePath(const QString& folder);
    QString recordingPath() const;
    void setRecordingPath(const QString& folder);
    bool presetExpand() const;
    void setPresetExpand(bool expand);
    QString recordFormat() const;
    void setRecordFormat(const QString& format);

    // Meeting recorder.
    QString aiRecordingPath() const;
    void setAiRecordingPath(const QString& folder);
    bool enableAutoSummary() const;
    void setEnableAutoSummary(bool enable);
    bool enableMeetingReminder() const;
    void setEnableMeetingReminder(bool enable);
    bool isFirstTimeLogin() const;
    void setIsFirstTimeLogin(bool first);
    QString transcriptionLanguage() const;
    void setTranscriptionLanguage(const QString& language);
    QString GetDefaultTranscriptionLanguage() const;
    bool showAutoSummaryReminder() const;
    void setShowAutoSummaryReminder(bool show);
    bool showClickViewRecording() const;
    void setShowClickViewRecording(bool show);
    bool showFeatureGuide() const;
    void setShowFeatureGuide(bool show);
    bool showPrivacyAgreementPrompt() const;
    void setShowPrivacyAgreementPrompt(bool show);
    bool showStopRecordingNoNetwork() const;
    void setShowStopRecordingNoNetwork(bool show);
    bool showViewRecordingWebsite() const;
    void setShowViewRecordingWebsite(bool show);

    // The program.
    Q_INVOKABLE QString appName() const;
    Q_INVOKABLE static QString getVersion();
    Q_INVOKABLE bool enableDevelop() const;
    QString getAppVersion() const;  ///< The version that ran last.
    void setAppVersion(const QString& version);
    QString getTranslationVersion() const;
    void setTranslationVersion(const QString& version);
    int getUiColorMode() const;
    void setUiColorMode(int mode);
    int closeWindowType() const;
    void setCloseWindowType(int type);
    bool getRestartWithAdmin() const;
    void setRestartWithAdmin(bool restart);
    QString getSelectedAudioDevice() const;
    void setSelectedAudioDevice(const QString& device);
    bool enableGlobalHotkey() const;
    void setEnableGlobalHotkey(bool enable);
    bool hotkeyDotVisible();  ///< True for the first call ever.
    bool enableReportData() const;
    void setEnableReportData(bool enable);
    bool getEnableReportLog() const;
    bool enableReportSettings() const;
    void setEnableReportSettings(bool enable);
    bool enableHostAdjustMicrophoneVolume() const;
    void setEnableHostAdjustMicrophoneVolume(bool enable);
    bool isFirstTimeChromaKey() const;
    void setIsFirstTimeChromaKey(bool first);
    /// The serial number of the camera that is set to have its pause areas edited; empty when none is.
    QString areasEditedOn() const;
    void setAreasEditedOn(const QString& serial);
    // The cameras that are to be mirrored again when their tracking angles are set.
    QString mirrorOffOn() const;
    void setMirrorOffOn(const QString& serial);
    QString verticalMirrorOffOn() const;
    void setVerticalMirrorOffOn(const QString& serial);
    QString getProbeHint() const;
    void setProbeHint(const QString& hint);
    QString getOverlayTextFontFamily() const;
    bool hasOverlayTextFontFamily() const;
    void setOverlayTextFontFamily(const QString& family);
    bool userUnInstallVcam() const;
    void setUserUnInstallVcam(bool uninstalled);
    int getMacVirtualCameraReboot() const;
    QString getAppIgnoreUpdateTime() const;
    Q_INVOKABLE void setAppIgnoreUpdateTime();
    QString getFirmwareIgnoreUpdateTime() const;
    Q_INVOKABLE void setFirmwareIgnoreUpdateTime();
    bool getIgnoreDeskViewError() const;
    Q_INVOKABLE void setIgnoreDeskViewError();
    bool getIgnoreWhiteboardError() const;
    Q_INVOKABLE void setIgnoreWhiteboardError();
    Q_INVOKABLE bool shouldAskUserAboutCollectingData() const;
    Q_INVOKABLE bool showVirtualCamera() const;

    // Guides that are still to be shown.
    Q_INVOKABLE bool enableAutoFraming() const;
    Q_INVOKABLE void setAutoFramingGuideEnabled(bool enable);
    Q_INVOKABLE bool enableBackVirtualPop() const;
    Q_INVOKABLE void setBackVirtualPop(bool enable);
    Q_INVOKABLE bool enableBeginnerGuideOstrel() const;
    Q_INVOKABLE void setOstrelBeginnerGuideEnabled(bool enable);
    Q_INVOKABLE bool enableBeginnerGuideHostVZT2() const;
    Q_INVOKABLE void setHostVZT2BeginnerGuideEnabled(bool enable);
    Q_INVOKABLE bool enableBeginnerGuidePTZVZT2() const;
    Q_INVOKABLE void setPTZVZT2BeginnerGuideEnabled(bool enable);
    Q_INVOKABLE bool enableDeskViewGuide() const;
    Q_INVOKABLE void setDeskViewGuideEnabled(bool enable);
    Q_INVOKABLE bool enableDragGuide() const;
    Q_INVOKABLE void setDragGuideDisabled();
    Q_INVOKABLE bool enableHorizontalCorrectionGuide() const;
    Q_INVOKABLE void setHorizontalCorrectionGuideEnabled(bool enable);
    Q_INVOKABLE bool enableHorizontalCorrectionRemind() const;
    Q_INVOKABLE void setHorizontalCorrectionRemindEnabled(bool enable);
    Q_INVOKABLE bool enableHostDeckViewPop() const;
    Q_INVOKABLE void setHostDeckViewPop(bool enable);
    Q_INVOKABLE bool enableOverheadGuide() const;
    Q_INVOKABLE void setOverheadGuideEnabled(bool enable);
    Q_INVOKABLE bool enablePTZDeckViewPop() const;
    Q_INVOKABLE void setPTZDeckViewPop(bool enable);
    Q_INVOKABLE bool enableSmartboardPop() const;
    Q_INVOKABLE void setSmartboardPop(bool enable);
    bool enableTrackRegionGuide() const;
    void setEnableTrackRegionGuide(bool enable);
    Q_INVOKABLE bool enableWhiteboardGuide() const;
    Q_INVOKABLE void setWhiteboardGuideEnabled(bool enable);

    // Developer panel.
    bool getUseTestServer() const;
    void setUseTestServer(bool use);
    int getAiServiceEnvironment() const;  ///< 0 test, 1 pre-release, 2 production.
    void setAiServiceEnvironment(int environment);
    int getAudioAlignDelay() const;  ///< Frames of 4 ms.
    void setAudioAlignDelay(int frames);
    int getCameraStatusFreq() const;  ///< Milliseconds between two polls of a camera.
    bool getEnableResampledPcmDebug() const;
    void setEnableResampledPcmDebug(bool enable);
    bool getPrintParams() const;
    void setPrintParams(bool print);
    bool getUseAlgoAlign() const;
    void setUseAlgoAlign(bool use);

    // Kept in memory only.
    bool isApplicationActive() const { return applicationActive_; }
    void setApplicationActive(bool active);
    bool ignoreFpsTooLowTip() const { return ignoreFpsTooLowTip_; }
    Q_INVOKABLE void setIgnoreFPSToLowTip() { ignoreFpsTooLowTip_ = true; }

    // Access tokens of the remote control.
    void SetToken(const QString& token, qint64 createdSeconds) { tokens_.add(token, createdSeconds); }
    bool IsTokenValid(const QString& token) const { return tokens_.isValid(token); }
    void RemoveToken(const QString& token) { tokens_.remove(token); }

    // Hotkeys, by the numbers of Hotkey::Type (0 to 25), as texts such as "Alt + Up".
    static QString defaultHotkey(int slot) { return HotkeySettings::defaultKeys(slot); }
    QString getHotkey(int slot) const { return hotkeys_.keys(slot); }
    void setHotkey(int slot, const QString& keys) { hotkeys_.setKeys(slot, keys); }
    bool isHotkeyEnabled(int slot) const { return hotkeys_.isEnabled(slot); }
    void setHotkeyEnabled(int slot, bool enabled) { hotkeys_.setEnabled(slot, enabled); }
    /// The user's name for the device hotkeys 0 to 3; empty without one.
    QString getHotkeyDeviceName(int index) const { return hotkeys_.deviceName(index); }
    /// The same, or else a name in the current language.
    QString shownHotkeyDeviceName(int index) const {
        return hotkeys_.deviceName(index, HotkeySettings::defaultDeviceName(index));
    }
    void setHotkeyDeviceName(int index, const QString& name) { hotkeys_.setDeviceName(index, name); }
    void clearHotkeyDeviceNames() { hotkeys_.clearDeviceNames(); }

    // The user's login. A second start of the program hands over the address that the web login called.
    void AnalyzeParameters(const QString& text);
    QString getPcToken() const { return login_.token(); }
    QString getRegion() const { return login_.region(); }
    void ClearUserInfo() { login_.clear(); }

    // The one downloaded firmware that waits to be installed.
    static QString GetDownloadDir();
    static QString GetFirmwareFilePath(quint16 productId);  ///< Empty for a product without one.
    static bool UpdateDownloadedFirmware(const QString& version, const QByteArray& firmware,
                                         quint16 productId);
    static bool FindDownloadedFirmware(QString& version, quint16 productId);
    static void ClearDownloadDir();

public slots:
    /// Falls back to the system's folder, for good, where a media folder went with its drive.
    void checkMediaFolders();

signals:
    void capturePathChanged();
    void recordingPathChanged();
    void aiRecordingPathChanged();
    void enableMeetingReminderChanged();
    void enableAutoSummaryChanged();
    void transcriptionLanguageChanged();
    void firstTimeLoginChanged();
    void showFeatureGuideChanged();
    void showAutoSummaryReminderChanged();
    void showPrivacyAgreementPromptChanged();
    void showViewRecordingWebsiteChanged();
    void showClickViewRecordingChanged();
    void showStopRecordingNoNetworkChanged();
    void closeWindowTypeChanged();
    void notificationLogged();  ///< The user has logged in.
    void curLanguageChanged();
    void enableGlobalHotkeyChanged();
    void applicationStateChanged();
    void enableReportDataChanged();
    void userUnInstallVcamChanged();
    void enableReportSettingsChanged();
    void enableHostAdjustVolumeChanged();
    void recordFormatChanged();
    void enableTrackRegionGuideChanged();
    void firstTimeChromaKeyChanged();
    void presetExpandChanged();

private:
    using Changed = void (AppSettings::*)();

    template <class T>
    void storeAndTell(Setting<T> setting, const QVariant& value, Changed changed);
    /// The same, unless the setting has this value already.
    template <class T, class Value>
    void change(Setting<T> setting, const Value& value, Changed changed);

    SettingsFile file_;
    AccessTokens tokens_{file_};
    HotkeySettings hotkeys_{file_};
    Login login_{file_};
    std::atomic<bool> applicationActive_ = true;
    std::atomic<bool> ignoreFpsTooLowTip_ = false;
};

}  // namespace Webcam

#pragma once

#include <QByteArray>
#include <QObject>
#include <QString>
#include <atomic>
#include <optional>

#include "desktop/common/settings/access_tokens.h"
#include "desktop/common/settings/hotkey_settings.h"
#include "desktop/common/settings/login.h"
#include "desktop/common/settings/setting_keys.h"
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
    /// What the main window's close button does.
    enum CloseWindowType { HideWindow = 0, QuitProgram = 1 };
    Q_ENUM(CloseWindowType)

    AppSettings();

    static QString GetStartupIniFile();
    /// Writes everything to disk now.
    void sync();

    // Folders and preferences. A media folder that is gone is answered with the system's own.
    QString curLanguage() const;
    void setCurLanguage(const QString& language);
    QString capturePath() const;
    void setCapturePath(const QString& folder) {
        change(setting::kCapturePath, folder, &AppSettings::capturePathChanged);
    }
    QString recordingPath() const;
    void setRecordingPath(const QString& folder) {
        change(setting::kRecordingPath, folder, &AppSettings::recordingPathChanged);
    }
    bool presetExpand() const { return file_.get(setting::kPresetExpand); }
    void setPresetExpand(bool expand) {
        change(setting::kPresetExpand, expand, &AppSettings::presetExpandChanged);
    }
    QString recordFormat() const { return file_.get(setting::kRecordFormat); }
    void setRecordFormat(const QString& format) {
        storeAndTell(setting::kRecordFormat, format, &AppSettings::recordFormatChanged);
    }

    // Meeting recorder.
    QString aiRecordingPath() const;
    void setAiRecordingPath(const QString& folder) {
        storeAndTell(setting::kAiRecordingPath, folder, &AppSettings::aiRecordingPathChanged);
    }
    bool enableAutoSummary() const { return file_.get(setting::kEnableAutoSummary); }
    void setEnableAutoSummary(bool enable) {
        change(setting::kEnableAutoSummary, enable, &AppSettings::enableAutoSummaryChanged);
    }
    bool enableMeetingReminder() const { return file_.get(setting::kEnableMeetingReminder); }
    void setEnableMeetingReminder(bool enable) {
        change(setting::kEnableMeetingReminder, enable, &AppSettings::enableMeetingReminderChanged);
    }
    bool isFirstTimeLogin() const { return file_.get(setting::kIsFirstTimeLogin); }
    void setIsFirstTimeLogin(bool first) {
        change(setting::kIsFirstTimeLogin, first, &AppSettings::firstTimeLoginChanged);
    }
    QString transcriptionLanguage() const;
    void setTranscriptionLanguage(const QString& language) {
        change(setting::kTranscriptionLanguage, language, &AppSettings::transcriptionLanguageChanged);
    }
    QString GetDefaultTranscriptionLanguage() const;
    bool showAutoSummaryReminder() const { return file_.get(setting::kShowAutoSummaryReminder); }
    void setShowAutoSummaryReminder(bool show) {
        change(setting::kShowAutoSummaryReminder, show, &AppSettings::showAutoSummaryReminderChanged);
    }
    bool showClickViewRecording() const { return file_.get(setting::kShowClickViewRecording); }
    void setShowClickViewRecording(bool show) {
        change(setting::kShowClickViewRecording, show, &AppSettings::showClickViewRecordingChanged);
    }
    bool showFeatureGuide() const { return file_.get(setting::kShowFeatureGuide); }
    void setShowFeatureGuide(bool show) {
        change(setting::kShowFeatureGuide, show, &AppSettings::showFeatureGuideChanged);
    }
    bool showPrivacyAgreementPrompt() const { return file_.get(setting::kShowPrivacyAgreementPrompt); }
    void setShowPrivacyAgreementPrompt(bool show) {
        change(setting::kShowPrivacyAgreementPrompt, show, &AppSettings::showPrivacyAgreementPromptChanged);
    }
    bool showStopRecordingNoNetwork() const { return file_.get(setting::kShowStopRecordingNoNetwork); }
    void setShowStopRecordingNoNetwork(bool show) {
        change(setting::kShowStopRecordingNoNetwork, show, &AppSettings::showStopRecordingNoNetworkChanged);
    }
    bool showViewRecordingWebsite() const { return file_.get(setting::kShowViewRecordingWebsite); }
    void setShowViewRecordingWebsite(bool show) {
        change(setting::kShowViewRecordingWebsite, show, &AppSettings::showViewRecordingWebsiteChanged);
    }

    // The program.
    Q_INVOKABLE QString appName() const;
    Q_INVOKABLE static QString getVersion();
    Q_INVOKABLE bool enableDevelop() const { return file_.get(setting::kEnableDevelop); }
    /// The version that ran last.
    QString getAppVersion() const { return file_.get(setting::kAppVersion); }
    void setAppVersion(const QString& version) { file_.set(setting::kAppVersion, version); }
    QString getTranslationVersion() const { return file_.get(setting::kTranslationVersion); }
    void setTranslationVersion(const QString& version) { file_.set(setting::kTranslationVersion, version); }
    int getUiColorMode() const { return file_.get(setting::kUiColorMode); }
    void setUiColorMode(int mode) { file_.set(setting::kUiColorMode, mode); }
    int closeWindowType() const { return file_.get(setting::kCloseWindowType); }
    void setCloseWindowType(int type) {
        storeAndTell(setting::kCloseWindowType, type, &AppSettings::closeWindowTypeChanged);
    }
    QString getSelectedAudioDevice() const;
    /// Cameras of one model have microphones of one name. Empty in settings that only know the name.
    QString getSelectedAudioDeviceId() const { return file_.get(setting::kSelectedAudioDeviceId); }
    void setSelectedAudioDevice(const QString& name, const QString& id);
    bool enableGlobalHotkey() const { return file_.get(setting::kEnableGlobalHotkey); }
    void setEnableGlobalHotkey(bool enable) {
        change(setting::kEnableGlobalHotkey, enable, &AppSettings::enableGlobalHotkeyChanged);
    }
    bool hotkeyDotVisible();  ///< True for the first call ever.
    bool enableReportData() const { return file_.get(setting::kEnableDataReport); }
    void setEnableReportData(bool enable) {
        change(setting::kEnableDataReport, enable, &AppSettings::enableReportDataChanged);
    }
    bool getEnableReportLog() const { return file_.get(setting::kEnableReportLog); }
    bool enableReportSettings() const { return file_.get(setting::kEnableReportSettings); }
    void setEnableReportSettings(bool enable) {
        change(setting::kEnableReportSettings, enable, &AppSettings::enableReportSettingsChanged);
    }
    /// Whether the program may tell its maker of its use and its crashes. Nothing until the user was asked.
    std::optional<bool> mayReport() const {
        return enableReportSettings() ? std::nullopt : std::optional(enableReportData());
    }
    bool enableHostAdjustMicrophoneVolume() const { return file_.get(setting::kAllowAdjustMicrophoneVolume); }
    void setEnableHostAdjustMicrophoneVolume(bool enable) {
        storeAndTell(setting::kAllowAdjustMicrophoneVolume, enable,
                     &AppSettings::enableHostAdjustVolumeChanged);
    }
    bool isFirstTimeChromaKey() const { return file_.get(setting::kIsFirstTimeChromaKey); }
    void setIsFirstTimeChromaKey(bool first) {
        change(setting::kIsFirstTimeChromaKey, first, &AppSettings::firstTimeChromaKeyChanged);
    }
    /// The serial number of the camera that is set to have its pause areas edited; empty when none is.
    QString areasEditedOn() const { return file_.get(setting::kAreasEditedOn); }
    void setAreasEditedOn(const QString& serial) { file_.set(setting::kAreasEditedOn, serial); }
    // The cameras that are to be mirrored again when their tracking angles are set.
    QString mirrorOffOn() const { return file_.get(setting::kMirrorOffOn); }
    void setMirrorOffOn(const QString& serial) { file_.set(setting::kMirrorOffOn, serial); }
    QString verticalMirrorOffOn() const { return file_.get(setting::kVerticalMirrorOffOn); }
    void setVerticalMirrorOffOn(const QString& serial) { file_.set(setting::kVerticalMirrorOffOn, serial); }
    QString getProbeHint() const { return file_.get(setting::kProbeHint); }
    void setProbeHint(const QString& hint);
    QString getOverlayTextFontFamily() const;
    bool hasOverlayTextFontFamily() const;
    void setOverlayTextFontFamily(const QString& family);
    bool userUnInstallVcam() const { return file_.get(setting::kUserUninstallVcam); }
    void setUserUnInstallVcam(bool uninstalled) { file_.set(setting::kUserUninstallVcam, uninstalled); }
    int getMacVirtualCameraReboot() const { return file_.get(setting::kMacVirtualCameraReboot); }
    QString getAppIgnoreUpdateTime() const { return file_.get(setting::kAppUpdateIgnored); }
    Q_INVOKABLE void setAppIgnoreUpdateTime();
    QString getFirmwareIgnoreUpdateTime() const { return file_.get(setting::kFirmwareUpdateIgnored); }
    Q_INVOKABLE void setFirmwareIgnoreUpdateTime();
    /// The uuid of the camera that was sent into its USB mode for a firmware, until it is on its way back.
    QString firmwareSentTo() const { return file_.get(setting::kFirmwareSentTo); }
    void setFirmwareSentTo(const QString& uuid);
    bool getIgnoreDeskViewError() const { return file_.get(setting::kIgnoreDeskViewError); }
    Q_INVOKABLE void setIgnoreDeskViewError() { file_.set(setting::kIgnoreDeskViewError, true); }
    bool getIgnoreWhiteboardError() const { return file_.get(setting::kIgnoreWhiteboardError); }
    Q_INVOKABLE void setIgnoreWhiteboardError();
    Q_INVOKABLE bool shouldAskUserAboutCollectingData() const { return enableReportData(); }
    Q_INVOKABLE bool showVirtualCamera() const { return true; }

    // Guides that are still to be shown.
    Q_INVOKABLE bool enableAutoFraming() const { return file_.get(setting::kEnableAutoframingGuide); }
    Q_INVOKABLE void setAutoFramingGuideEnabled(bool enable) {
        file_.set(setting::kEnableAutoframingGuide, enable);
    }
    Q_INVOKABLE bool enableBackVirtualPop() const { return file_.get(setting::kEnableBackVirtualGuide); }
    Q_INVOKABLE void setBackVirtualPop(bool enable) { file_.set(setting::kEnableBackVirtualGuide, enable); }
    // The beginner guides are shown once; there is no way back.
    Q_INVOKABLE bool enableBeginnerGuideOstrel() const {
        return file_.get(setting::kEnableBeginnerGuideOstrel);
    }
    Q_INVOKABLE void setOstrelBeginnerGuideEnabled(bool) {
        file_.set(setting::kEnableBeginnerGuideOstrel, false);
    }
    Q_INVOKABLE bool enableBeginnerGuideHostVZT2() const {
        return file_.get(setting::kEnableBeginnerGuideHost);
    }
    Q_INVOKABLE void setHostVZT2BeginnerGuideEnabled(bool) {
        file_.set(setting::kEnableBeginnerGuideHost, false);
    }
    Q_INVOKABLE bool enableBeginnerGuidePTZVZT2() const {
        return file_.get(setting::kEnableBeginnerGuideGimbal);
    }
    Q_INVOKABLE void setPTZVZT2BeginnerGuideEnabled(bool) {
        file_.set(setting::kEnableBeginnerGuideGimbal, false);
    }
    Q_INVOKABLE bool enableDeskViewGuide() const { return file_.get(setting::kEnableDeskviewGuide); }
    Q_INVOKABLE void setDeskViewGuideEnabled(bool enable) {
        file_.set(setting::kEnableDeskviewGuide, enable);
    }
    Q_INVOKABLE bool enableDragGuide() const { return file_.get(setting::kEnableDragGuide); }
    Q_INVOKABLE void setDragGuideDisabled() { file_.set(setting::kEnableDragGuide, false); }
    Q_INVOKABLE bool enableHorizontalCorrectionGuide() const {
        return file_.get(setting::kEnableHorizontalCorrectionGuide);
    }
    Q_INVOKABLE void setHorizontalCorrectionGuideEnabled(bool enable) {
        file_.set(setting::kEnableHorizontalCorrectionGuide, enable);
    }
    Q_INVOKABLE bool enableHorizontalCorrectionRemind() const {
        return file_.get(setting::kEnableHorizontalCorrectionRemind);
    }
    Q_INVOKABLE void setHorizontalCorrectionRemindEnabled(bool enable) {
        file_.set(setting::kEnableHorizontalCorrectionRemind, enable);
    }
    Q_INVOKABLE bool enableHostDeckViewPop() const { return file_.get(setting::kEnableHostDeskViewGuide); }
    Q_INVOKABLE void setHostDeckViewPop(bool enable) {
        if (enable != enableHostDeckViewPop()) file_.set(setting::kEnableHostDeskViewGuide, enable);
    }
    Q_INVOKABLE bool enableOverheadGuide() const { return file_.get(setting::kEnableOverheadGuide); }
    Q_INVOKABLE void setOverheadGuideEnabled(bool enable) {
        file_.set(setting::kEnableOverheadGuide, enable);
    }
    Q_INVOKABLE bool enablePTZDeckViewPop() const { return file_.get(setting::kEnableGimbalDeskViewGuide); }
    Q_INVOKABLE void setPTZDeckViewPop(bool enable) {
        if (enable != enablePTZDeckViewPop()) file_.set(setting::kEnableGimbalDeskViewGuide, enable);
    }
    Q_INVOKABLE bool enableSmartboardPop() const { return file_.get(setting::kEnableSmartboardGuide); }
    Q_INVOKABLE void setSmartboardPop(bool enable) { file_.set(setting::kEnableSmartboardGuide, enable); }
    bool enableTrackRegionGuide() const { return file_.get(setting::kEnableTrackRegionGuide); }
    void setEnableTrackRegionGuide(bool enable) {
        change(setting::kEnableTrackRegionGuide, enable, &AppSettings::enableTrackRegionGuideChanged);
    }
    Q_INVOKABLE bool enableWhiteboardGuide() const { return file_.get(setting::kEnableWhiteboardGuide); }
    Q_INVOKABLE void setWhiteboardGuideEnabled(bool enable) {
        file_.set(setting::kEnableWhiteboardGuide, enable);
    }

    // Developer panel.
    bool getUseTestServer() const { return file_.get(setting::kUseTestServer); }
    void setUseTestServer(bool use) { file_.set(setting::kUseTestServer, use); }
    /// 0 test, 1 pre-release, 2 production.
    int getAiServiceEnvironment() const { return file_.get(setting::kAiServiceEnvironment); }
    void setAiServiceEnvironment(int environment) { file_.set(setting::kAiServiceEnvironment, environment); }
    /// Frames of 4 ms.
    int getAudioAlignDelay() const { return file_.get(setting::kAudioAlignDelay); }
    void setAudioAlignDelay(int frames) { file_.set(setting::kAudioAlignDelay, frames); }
    /// Milliseconds between two polls of a camera.
    int getCameraStatusFreq() const { return file_.get(setting::kCameraStatusFreq); }
    bool getEnableResampledPcmDebug() const { return file_.get(setting::kEnableResampledPcmDebug); }
    void setEnableResampledPcmDebug(bool enable) { file_.set(setting::kEnableResampledPcmDebug, enable); }
    bool getPrintParams() const { return file_.get(setting::kPrintParams); }
    void setPrintParams(bool print) { file_.set(setting::kPrintParams, print); }
    bool getUseAlgoAlign() const { return file_.get(setting::kUseAlgoAlign); }
    void setUseAlgoAlign(bool use) { file_.set(setting::kUseAlgoAlign, use); }

    // Kept in memory only.
    bool isApplicationActive() const { return applicationActive_; }
    void setApplicationActive(bool active);
    bool ignoreFpsTooLowTip() const { return ignoreFpsTooLowTip_; }
    Q_INVOKABLE void setIgnoreFPSToLowTip() { ignoreFpsTooLowTip_ = true; }

    // Access tokens of the remote control.
    void SetToken(const QString& token, qint64 createdSeconds) { tokens_.add(token, createdSeconds); }
    bool ClaimToken(const QString& token, const QString& address) { return tokens_.claim(token, address); }
    std::chrono::seconds tokensLast() const { return tokens_.last(); }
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
    void storeAndTell(Setting<T> setting, const QVariant& value, Changed changed) {
        file_.set(setting, value);
        emit(this->*changed)();
    }
    /// The same, unless the setting has this value already.
    template <class T, class Value>
    void change(Setting<T> setting, const Value& value, Changed changed) {
        if (file_.get(setting) != value) storeAndTell(setting, value, changed);
    }

    SettingsFile file_;
    AccessTokens tokens_{file_};
    HotkeySettings hotkeys_{file_};
    Login login_{file_};
    std::atomic<bool> applicationActive_ = true;
    std::atomic<bool> ignoreFpsTooLowTip_ = false;
};

}  // namespace Webcam

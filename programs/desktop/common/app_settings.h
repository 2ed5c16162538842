#pragma once

#include <QByteArray>
#include <QObject>
#include <QString>
#include <atomic>
#include <optional>

#include "desktop/common/settings/access_tokens.h"
#include "desktop/common/settings/hotkey_settings.h"
#include "desktop/common/settings/login.h"
#include "desktop/common/settings/settings_file.h"
#include "desktop/common/single.h"

namespace Webcam {

/// A setting that C++ uses: its getter and its setter, its key in the file, and what it answers while nothing
/// is stored there.
#define SETTING(type, getter, setter, key, fallback) \
    type getter() const {                            \
        return file_.get(key, type(fallback));       \
    }                                                \
    void setter(const type& value) {                 \
        file_.store(key, value);                     \
    }

/// A setting that is a property for the views as well. Its signal is told OnChange, or OnEachWrite.
#define VIEW_SETTING(type, getter, setter, signal, told, key, fallback) \
    Q_PROPERTY(type getter READ getter WRITE setter NOTIFY signal)      \
public:                                                                 \
    type getter() const {                                               \
        return file_.get(key, type(fallback));                          \
    }                                                                   \
    void setter(const type& value) {                                    \
        if (told == OnChange && value == getter()) return;              \
        file_.store(key, value);                                        \
        emit signal();                                                  \
    }                                                                   \
    Q_SIGNAL void signal();

/// Whether a guide is still to be shown: what the views ask, and what they call to store `value`.
#define GUIDE_SETTING(getter, setter, value, key) \
    Q_INVOKABLE bool getter() const {             \
        return file_.get(key, true);              \
    }                                             \
    Q_INVOKABLE void setter {                     \
        file_.store(key, value);                  \
    }

/// Every setting of the user and of the program, in "startup.ini" among the program's data. Most are one line
/// here. Each getter answers its default while nothing is stored, and (but for hotkeyDotVisible) stores
/// nothing. Any thread may call the getters.
class AppSettings : public QObject, public Single<AppSettings> {
    Q_OBJECT
    Q_PROPERTY(QString capturePath READ capturePath WRITE setCapturePath NOTIFY capturePathChanged)
    Q_PROPERTY(QString recordingPath READ recordingPath WRITE setRecordingPath NOTIFY recordingPathChanged)
    Q_PROPERTY(QString curLanguage READ curLanguage WRITE setCurLanguage NOTIFY curLanguageChanged)
    Q_PROPERTY(
        QString aiRecordingPath READ aiRecordingPath WRITE setAiRecordingPath NOTIFY aiRecordingPathChanged)
    Q_PROPERTY(bool userUnInstallVcam READ userUnInstallVcam WRITE setUserUnInstallVcam NOTIFY
                   userUnInstallVcamChanged)

    enum Told { OnChange, OnEachWrite };

public:
    /// What the main window's close button does.
    enum CloseWindowType { HideWindow = 0, QuitProgram = 1 };
    Q_ENUM(CloseWindowType)

    AppSettings();

    static QString GetStartupIniFile();
    /// Returns when everything is on the disk, which takes as long as that needs.
    void sync();

    // Folders and preferences. A media folder that is gone is answered with the system's own.
    QString curLanguage() const;
    void setCurLanguage(const QString& language);
    QString capturePath() const;
    void setCapturePath(const QString& folder);
    QString recordingPath() const;
    void setRecordingPath(const QString& folder);
    VIEW_SETTING(bool, presetExpand, setPresetExpand, presetExpandChanged, OnChange,
                 "preference/preset_expand", false)
    VIEW_SETTING(QString, recordFormat, setRecordFormat, recordFormatChanged, OnEachWrite, "record/format",
                 "mp4")

    // Windows, while they aren't maximized.
    VIEW_SETTING(int, mainWindowWidth, setMainWindowWidth, mainWindowWidthChanged, OnChange,
                 "MainWindow/normalWidth", 1320)
    VIEW_SETTING(int, mainWindowHeight, setMainWindowHeight, mainWindowHeightChanged, OnChange,
                 "MainWindow/normalHeight", 724)
    VIEW_SETTING(bool, mainWindowMaximized, setMainWindowMaximized, mainWindowMaximizedChanged, OnChange,
                 "MainWindow/wasMaximized", false)
    VIEW_SETTING(int, playerWidth, setPlayerWidth, playerWidthChanged, OnChange,
                 "TeleprompterPlayerWindow/normalWidth", 330)
    VIEW_SETTING(int, playerHeight, setPlayerHeight, playerHeightChanged, OnChange,
                 "TeleprompterPlayerWindow/normalHeight", 560)

    // Meeting recorder.
    QString aiRecordingPath() const;
    void setAiRecordingPath(const QString& folder);
    QString transcriptionLanguage() const;
    void setTranscriptionLanguage(const QString& language);
    QString GetDefaultTranscriptionLanguage() const;
    VIEW_SETTING(bool, enableAutoSummary, setEnableAutoSummary, enableAutoSummaryChanged, OnChange,
                 "airecording/enable_auto_summary", false)
    VIEW_SETTING(bool, enableMeetingReminder, setEnableMeetingReminder, enableMeetingReminderChanged,
                 OnChange, "airecording/enable_meeting_reminder", false)
    VIEW_SETTING(bool, isFirstTimeLogin, setIsFirstTimeLogin, firstTimeLoginChanged, OnChange,
                 "airecording/is_first_time_login", true)
    /// Until when the sign-in that is under way in the browser counts, in ISO form; empty without one.
    SETTING(QString, signInUntil, setSignInUntil, "userinfo/sign_in_until", "")
    VIEW_SETTING(bool, showClickViewRecording, setShowClickViewRecording, showClickViewRecordingChanged,
                 OnChange, "airecording/show_click_view_recording", true)
    VIEW_SETTING(bool, showFeatureGuide, setShowFeatureGuide, showFeatureGuideChanged, OnChange,
                 "airecording/show_feature_guide", true)
    VIEW_SETTING(bool, showPrivacyAgreementPrompt, setShowPrivacyAgreementPrompt,
                 showPrivacyAgreementPromptChanged, OnChange, "airecording/show_privacy_agreement_prompt",
                 true)

    // The program.
    Q_INVOKABLE QString appName() const;
    Q_INVOKABLE static QString getVersion();
    Q_INVOKABLE bool enableDevelop() const;
    /// The version that ran last.
    SETTING(QString, getAppVersion, setAppVersion, "app_version", "")
    SETTING(QString, getTranslationVersion, setTranslationVersion, "translation_version", "")
    SETTING(int, getUiColorMode, setUiColorMode, "ui_color_mode", 0)
    VIEW_SETTING(int, closeWindowType, setCloseWindowType, closeWindowTypeChanged, OnEachWrite,
                 "close_window_type", QuitProgram)
    QString getSelectedAudioDevice() const;
    /// Cameras of one model have microphones of one name. Empty in settings that only know the name.
    QString getSelectedAudioDeviceId() const;
    void setSelectedAudioDevice(const QString& name, const QString& id);
    VIEW_SETTING(bool, enableReportData, setEnableReportData, enableReportDataChanged, OnChange,
                 "enable_data_report", false)
    VIEW_SETTING(bool, enableReportSettings, setEnableReportSettings, enableReportSettingsChanged, OnChange,
                 "enable_report_settings", true)
    bool getEnableReportLog() const { return file_.get("enable_report_log", false); }
    /// Whether the program may tell its maker of its use and its crashes. Nothing until the user was asked.
    std::optional<bool> mayReport() const {
        return enableReportSettings() ? std::nullopt : std::optional(enableReportData());
    }
    VIEW_SETTING(bool, enableHostAdjustMicrophoneVolume, setEnableHostAdjustMicrophoneVolume,
                 enableHostAdjustVolumeChanged, OnEachWrite, "allow_adjust_microphone_volume", false)
    /// The serial number of the camera that is set to have its pause areas edited; empty when none is.
    SETTING(QString, areasEditedOn, setAreasEditedOn, "areas/edited_on", "")
    // The cameras that are to be mirrored again when their tracking angles are set.
    SETTING(QString, mirrorOffOn, setMirrorOffOn, "areas/mirror_off_on", "")
    SETTING(QString, verticalMirrorOffOn, setVerticalMirrorOffOn, "areas/vertical_mirror_off_on", "")
    SETTING(QString, getProbeHint, setProbeHint, "hwaccel/probe_hint", "")
    QString getOverlayTextFontFamily() const;
    bool hasOverlayTextFontFamily() const;
    void setOverlayTextFontFamily(const QString& family);
    SETTING(bool, userUnInstallVcam, setUserUnInstallVcam, "VirtualCamera/UserUninstallVcam", false)
    int getMacVirtualCameraReboot() const { return file_.get("VirtualCamera/MacVirtualCameraReboot", 0); }
    QString getAppIgnoreUpdateTime() const;
    Q_INVOKABLE void setAppIgnoreUpdateTime();
    QString getFirmwareIgnoreUpdateTime() const;
    Q_INVOKABLE void setFirmwareIgnoreUpdateTime();
    /// The uuid of the camera that was sent into its USB mode for a firmware, until it is on its way back.
    SETTING(QString, firmwareSentTo, setFirmwareSentTo, "update/firmware_sent_to", "")
    bool getIgnoreDeskViewError() const;
    bool getIgnoreWhiteboardError() const;

    // Guides that are still to be shown.
    GUIDE_SETTING(enableHorizontalCorrectionGuide, setHorizontalCorrectionGuideEnabled(bool show), show,
                  "enable_horizontal_correction_guide")
    GUIDE_SETTING(enableHostDeckViewPop, setHostDeckViewPop(bool show), show, "enable_host_deskView_guide")
    GUIDE_SETTING(enablePTZDeckViewPop, setPTZDeckViewPop(bool show), show, "enable_PTZ_deskView_guide")
    GUIDE_SETTING(enableSmartboardPop, setSmartboardPop(bool show), show, "enable_smartboard_guide")
    GUIDE_SETTING(enableWhiteboardGuide, setWhiteboardGuideEnabled(bool show), show,
                  "enable_whiteboard_guide")
    VIEW_SETTING(bool, enableTrackRegionGuide, setEnableTrackRegionGuide, enableTrackRegionGuideChanged,
                 OnChange, "enable_track_region_guide", true)
    // These are shown once.
    GUIDE_SETTING(enableDragGuide, setDragGuideDisabled(), false, "enable_drag_guide")
    GUIDE_SETTING(enableBeginnerGuideOstrel, setOstrelBeginnerGuideEnabled(bool), false,
                  "enable_beginner_guide_ostrel")
    GUIDE_SETTING(enableBeginnerGuideHostVZT2, setHostVZT2BeginnerGuideEnabled(bool), false,
                  "enable_beginner_guide_VZTHost")
    GUIDE_SETTING(enableBeginnerGuidePTZVZT2, setPTZVZT2BeginnerGuideEnabled(bool), false,
                  "enable_beginner_guide_VztPTZ")
    GUIDE_SETTING(enableBackVirtualPop, setBackVirtualPop(bool show), show, "enable_backVirtual_guide")

    // Developer panel.
    SETTING(bool, getUseTestServer, setUseTestServer, "develop/use_test_server", false)
    /// 0 test, 1 pre-release, 2 production.
    SETTING(int, getAiServiceEnvironment, setAiServiceEnvironment, "develop/ai_service_environment", 2)
    /// Frames of 4 ms.
    SETTING(int, getAudioAlignDelay, setAudioAlignDelay, "develop/audio_align_delay", 50)
    /// Milliseconds between two polls of a camera.
    SETTING(int, getCameraStatusFreq, setCameraStatusFreq, "develop/camera_status_freq", 1000)
    SETTING(bool, getEnableResampledPcmDebug, setEnableResampledPcmDebug,
            "develop/enable_resampled_pcm_debug", false)
    SETTING(bool, getPrintParams, setPrintParams, "develop/print_params", false)
    SETTING(bool, getUseAlgoAlign, setUseAlgoAlign, "develop/use_algo_align", true)

    // No view reads these; their names are kept.
    Q_PROPERTY(QString startupIniPath READ GetStartupIniFile CONSTANT)
    Q_PROPERTY(QString transcriptionLanguage READ transcriptionLanguage WRITE setTranscriptionLanguage NOTIFY
                   transcriptionLanguageChanged)
    VIEW_SETTING(bool, enableGlobalHotkey, setEnableGlobalHotkey, enableGlobalHotkeyChanged, OnChange,
                 "enable_global_hotkey", false)
    VIEW_SETTING(bool, isFirstTimeChromaKey, setIsFirstTimeChromaKey, firstTimeChromaKeyChanged, OnChange,
                 "is_first_time_chroma_key", true)
    Q_PROPERTY(bool hotkeyDotVisible READ hotkeyDotVisible)
    bool hotkeyDotVisible();  ///< True for the first call ever.
    VIEW_SETTING(bool, showAutoSummaryReminder, setShowAutoSummaryReminder, showAutoSummaryReminderChanged,
                 OnChange, "airecording/show_auto_summary_reminder", true)
    VIEW_SETTING(bool, showStopRecordingNoNetwork, setShowStopRecordingNoNetwork,
                 showStopRecordingNoNetworkChanged, OnChange, "airecording/show_stop_recording_no_network",
                 true)
    VIEW_SETTING(bool, showViewRecordingWebsite, setShowViewRecordingWebsite, showViewRecordingWebsiteChanged,
                 OnChange, "airecording/show_view_recording_website", true)
    GUIDE_SETTING(enableAutoFraming, setAutoFramingGuideEnabled(bool show), show, "enable_autoframing_guide")
    GUIDE_SETTING(enableDeskViewGuide, setDeskViewGuideEnabled(bool show), show, "enable_deskview_guide")
    GUIDE_SETTING(enableHorizontalCorrectionRemind, setHorizontalCorrectionRemindEnabled(bool show), show,
                  "enable_horizontal_correction_remind")
    GUIDE_SETTING(enableOverheadGuide, setOverheadGuideEnabled(bool show), show, "enable_overhead_guide")
    Q_INVOKABLE void setIgnoreDeskViewError();
    Q_INVOKABLE void setIgnoreWhiteboardError();
    Q_INVOKABLE bool shouldAskUserAboutCollectingData() const { return enableReportData(); }
    Q_INVOKABLE bool showVirtualCamera() const { return true; }

    // Kept in memory only.
    bool isApplicationActive() const { return applicationActive_; }
    void setApplicationActive(bool active);
    bool ignoreFpsTooLowTip() const { return ignoreFpsTooLowTip_; }
    Q_INVOKABLE void setIgnoreFPSToLowTip() { ignoreFpsTooLowTip_ = true; }

    // Access tokens of the remote control.
    void SetToken(const QString& token, qint64 createdSeconds) { tokens_.add(token, createdSeconds); }
    bool ClaimToken(const QString& token, const QString& address) { return tokens_.claim(token, address); }
    bool anyTokenUsed() const { return tokens_.anyUsed(); }
    std::chrono::seconds tokensLast() const { return tokens_.last(); }
    void EndUnusedTokens() { tokens_.endUnused(); }
    void EndTokens() { tokens_.endAll(); }

    // Hotkeys, by the numbers of Hotkey::Type (0 to 25), as texts such as "Alt + Up".
    static QString defaultHotkey(int slot) { return HotkeySettings::defaultKeys(slot); }
    QString getHotkey(int slot) const { return hotkeys_.keys(slot); }
    void setHotkey(int slot, const QString& keys) { hotkeys_.setKeys(slot, keys); }
    bool isHotkeyEnabled(int slot) const { return hotkeys_.isEnabled(slot, enableGlobalHotkey()); }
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
    void transcriptionLanguageChanged();
    void notificationLogged();  ///< The user has logged in.
    void curLanguageChanged();
    void applicationStateChanged();
    void userUnInstallVcamChanged();

private:
    /// Tells it, unless the file has this text already.
    void changeText(const char* key, const QString& text, void (AppSettings::*changed)());

    SettingsFile file_;
    AccessTokens tokens_{file_};
    HotkeySettings hotkeys_{file_};
    Login login_{file_};
    std::atomic<bool> applicationActive_ = true;
    std::atomic<bool> ignoreFpsTooLowTip_ = false;
};
#undef SETTING
#undef VIEW_SETTING
#undef GUIDE_SETTING

}  // namespace Webcam

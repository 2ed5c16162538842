#include "desktop/common/app_settings.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QStandardPaths>

#include "desktop/common/build_info.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/region.h"

namespace Webcam {
namespace {

constexpr char kCapturePath[] = "preference/capture_path";
constexpr char kRecordingPath[] = "preference/recording_path";
constexpr char kAiRecordingPath[] = "airecording/ai_recording_path";
constexpr char kTranscriptionLanguage[] = "airecording/transcription_language";
constexpr char kFontFamily[] = "overlay/text_font_family";
constexpr char kHotkeyDot[] = "enable_hotkey_dot";
constexpr char kDevelop[] = "enable_develop";
constexpr char kToken[] = "Token/";
constexpr char kNeverUpdated[] = "19700101-000000";
constexpr qint64 kTokenSeconds = 24 * 60 * 60;

QString now() {
    return QDateTime::currentDateTime().toString("yyyyMMdd-hhmmss");
}

QString existingFolder(const QString& stored, QStandardPaths::StandardLocation instead) {
    return !stored.isEmpty() && QDir(stored).exists() ? stored : QStandardPaths::writableLocation(instead);
}

bool isFresh(qint64 createdSeconds) {
    return QDateTime::currentSecsSinceEpoch() - createdSeconds < kTokenSeconds;
}

QString digestKey(const QString& token) {
    return kToken + QCryptographicHash::hash(token.toUtf8(), QCryptographicHash::Sha256).toHex();
}

/// Earlier versions stored the token itself.
QString plainKey(const QString& token) {
    return kToken + token;
}

}  // namespace

AppSettings::AppSettings() : file_(GetStartupIniFile()) {
    if (!file_.contains(kDevelop)) file_.store(kDevelop, false);
    forgetExpiredTokens();
    const QString recordings = file_.text(kAiRecordingPath);
    if (!recordings.isEmpty() && !QDir(recordings).exists()) file_.remove(kAiRecordingPath);
}

QString AppSettings::GetStartupIniFile() {
    return PathHelper::GetAppLocalDataDir() + "/startup.ini";
}

void AppSettings::sync() {
    file_.sync();
}

void AppSettings::storeAndTell(const QString& key, const QVariant& value, Changed changed) {
    file_.store(key, value);
    emit(this->*changed)();
}

// Folders and preferences.

QString AppSettings::curLanguage() const {
    const QString stored = file_.text("preference/language");
    return stored.isEmpty() ? Helper::GetSystemLanguage() : stored;
}

void AppSettings::setCurLanguage(const QString& language) {
    if (language == curLanguage()) return;
    file_.store("preference/language", language);
    file_.sync();
    emit curLanguageChanged();
}

QString AppSettings::capturePath() const {
    return existingFolder(file_.text(kCapturePath), QStandardPaths::PicturesLocation);
}
void AppSettings::setCapturePath(const QString& folder) {
    change(kCapturePath, file_.text(kCapturePath), folder, &AppSettings::capturePathChanged);
}

QString AppSettings::recordingPath() const {
    return existingFolder(file_.text(kRecordingPath), QStandardPaths::MoviesLocation);
}
void AppSettings::setRecordingPath(const QString& folder) {
    change(kRecordingPath, file_.text(kRecordingPath), folder, &AppSettings::recordingPathChanged);
}

void AppSettings::checkMediaFolders() {
    setCapturePath(capturePath());
    setRecordingPath(recordingPath());
}

bool AppSettings::presetExpand() const {
    return file_.flag("preference/preset_expand", false);
}
void AppSettings::setPresetExpand(bool expand) {
    change("preference/preset_expand", presetExpand(), expand, &AppSettings::presetExpandChanged);
}

QString AppSettings::recordFormat() const {
    return file_.text("record/format", "mp4");
}
void AppSettings::setRecordFormat(const QString& format) {
    storeAndTell("record/format", format, &AppSettings::recordFormatChanged);
}

// Meeting recorder.

QString AppSettings::aiRecordingPath() const {
    return file_.text(kAiRecordingPath, PathHelper::GetAppLocalDataDir() + "/airecordingcache");
}
void AppSettings::setAiRecordingPath(const QString& folder) {
    storeAndTell(kAiRecordingPath, folder, &AppSettings::aiRecordingPathChanged);
}

bool AppSettings::enableAutoSummary() const {
    return file_.flag("airecording/enable_auto_summary", false);
}
void AppSettings::setEnableAutoSummary(bool enable) {
    change("airecording/enable_auto_summary", enableAutoSummary(), enable,
           &AppSettings::enableAutoSummaryChanged);
}

bool AppSettings::enableMeetingReminder() const {
    return file_.flag("airecording/enable_meeting_reminder", false);
}
void AppSettings::setEnableMeetingReminder(bool enable) {
    change("airecording/enable_meeting_reminder", enableMeetingReminder(), enable,
           &AppSettings::enableMeetingReminderChanged);
}

bool AppSettings::isFirstTimeLogin() const {
    return file_.flag("airecording/is_first_time_login", true);
}
void AppSettings::setIsFirstTimeLogin(bool first) {
    change("airecording/is_first_time_login", isFirstTimeLogin(), first, &AppSettings::firstTimeLoginChanged);
}

QString AppSettings::transcriptionLanguage() const {
    return file_.text(kTranscriptionLanguage, GetDefaultTranscriptionLanguage());
}
void AppSettings::setTranscriptionLanguage(const QString& language) {
    change(kTranscriptionLanguage, file_.text(kTranscriptionLanguage), language,
           &AppSettings::transcriptionLanguageChanged);
}

QString AppSettings::GetDefaultTranscriptionLanguage() const {
    static const QHash<QString, QString> codes{
        {"English", "en_US"},
        {"Chinese-Simplified", "zh_CN"},
        {"Chinese-Traditional", "zh_TW"},
        {"de", "de_DE"},
        {"es", "es_ES"},
        {"fr", "fr_FR"},
        {"id", "id_ID"},
        {"it", "it_IT"},
        {"ja", "ja_JP"},
        {"ko", "ko_KR"},
        {"pt", "pt_PT"},
        {"ru", "ru_RU"},
        {"th", "th_TH"},
        {"tr", "tr_TR"},
        {"ms", "ms_MY"},
        {"hi", "hi_IN"},
        {"nl", "nl_NL"},
        {"vi", "vi_VN"},
        {"pl", "pl_PL"},
        {"ar", "ar_SA"},
    };
    return codes.value(curLanguage(), "AUTO");  // The service then finds out itself.
}

bool AppSettings::showAutoSummaryReminder() const {
    return file_.flag("airecording/show_auto_summary_reminder", true);
}
void AppSettings::setShowAutoSummaryReminder(bool show) {
    change("airecording/show_auto_summary_reminder", showAutoSummaryReminder(), show,
           &AppSettings::showAutoSummaryReminderChanged);
}

bool AppSettings::showClickViewRecording() const {
    return file_.flag("airecording/show_click_view_recording", true);
}
void AppSettings::setShowClickViewRecording(bool show) {
    change("airecording/show_click_view_recording", showClickViewRecording(), show,
           &AppSettings::showClickViewRecordingChanged);
}

bool AppSettings::showFeatureGuide() const {
    return file_.flag("airecording/show_feature_guide", true);
}
void AppSettings::setShowFeatureGuide(bool show) {
    change("airecording/show_feature_guide", showFeatureGuide(), show, &AppSettings::showFeatureGuideChanged);
}

bool AppSettings::showPrivacyAgreementPrompt() const {
    return file_.flag("airecording/show_privacy_agreement_prompt", true);
}
void AppSettings::setShowPrivacyAgreementPrompt(bool show) {
    change("airecording/show_privacy_agreement_prompt", showPrivacyAgreementPrompt(), show,
           &AppSettings::showPrivacyAgreementPromptChanged);
}

bool AppSettings::showStopRecordingNoNetwork() const {
    return file_.flag("airecording/show_stop_recording_no_network", true);
}
void AppSettings::setShowStopRecordingNoNetwork(bool show) {
    change("airecording/show_stop_recording_no_network", showStopRecordingNoNetwork(), show,
           &AppSettings::showStopRecordingNoNetworkChanged);
}

bool AppSettings::showViewRecordingWebsite() const {
    return file_.flag("airecording/show_view_recording_website", true);
}
void AppSettings::setShowViewRecordingWebsite(bool show) {
    change("airecording/show_view_recording_website", showViewRecordingWebsite(), show,
           &AppSettings::showViewRecordingWebsiteChanged);
}

// The program.

QString AppSettings::appName() const {
    return build::kName;
}
QString AppSettings::getVersion() {
    return QString("v%1_build%2").arg(build::kShortVersion, build::kBuildNumber);
}

bool AppSettings::enableDevelop() const {
    return file_.flag(kDevelop, false);
}

QString AppSettings::getAppVersion() const {
    return file_.text("app_version");
}
void AppSettings::setAppVersion(const QString& version) {
    file_.store("app_version", version);
}

QString AppSettings::getTranslationVersion() const {
    return file_.text("translation_version");
}
void AppSettings::setTranslationVersion(const QString& version) {
    file_.store("translation_version", version);
}

int AppSettings::getUiColorMode() const {
    return file_.number("ui_color_mode", 0);
}
void AppSettings::setUiColorMode(int mode) {
    file_.store("ui_color_mode", mode);
}

int AppSettings::closeWindowType() const {
    return file_.number("close_window_type", 1);
}
void AppSettings::setCloseWindowType(int type) {
    storeAndTell("close_window_type", type, &AppSettings::closeWindowTypeChanged);
}

bool AppSettings::getRestartWithAdmin() const {
    return file_.flag("restart_with_admin", false);
}
void AppSettings::setRestartWithAdmin(bool restart) {
    file_.store("restart_with_admin", restart);
    file_.sync();
}

QString AppSettings::getSelectedAudioDevice() const {
    return file_.text("selected_audio_device", KorTranslator::instance()->translateText("None"));
}
void AppSettings::setSelectedAudioDevice(const QString& device) {
    if (device != getSelectedAudioDevice()) file_.store("selected_audio_device", device);
}

bool AppSettings::enableGlobalHotkey() const {
    return file_.flag("enable_global_hotkey", false);
}
void AppSettings::setEnableGlobalHotkey(bool enable) {
    change("enable_global_hotkey", enableGlobalHotkey(), enable, &AppSettings::enableGlobalHotkeyChanged);
}

bool AppSettings::hotkeyDotVisible() {
    if (file_.contains(kHotkeyDot)) return file_.flag(kHotkeyDot, false);
    file_.store(kHotkeyDot, false);
    return true;
}

bool AppSettings::enableReportData() const {
    return file_.flag("enable_data_report", false);
}
void AppSettings::setEnableReportData(bool enable) {
    change("enable_data_report", enableReportData(), enable, &AppSettings::enableReportDataChanged);
}
bool AppSettings::shouldAskUserAboutCollectingData() const {
    return enableReportData();
}

bool AppSettings::getEnableReportLog() const {
    return file_.flag("enable_report_log", false);
}

bool AppSettings::enableReportSettings() const {
    return file_.flag("enable_report_settings", true);
}
void AppSettings::setEnableReportSettings(bool enable) {
    change("enable_report_settings", enableReportSettings(), enable,
           &AppSettings::enableReportSettingsChanged);
}

bool AppSettings::enableHostAdjustMicrophoneVolume() const {
    return file_.flag("allow_adjust_microphone_volume", false);
}
void AppSettings::setEnableHostAdjustMicrophoneVolume(bool enable) {
    storeAndTell("allow_adjust_microphone_volume", enable, &AppSettings::enableHostAdjustVolumeChanged);
}

bool AppSettings::isFirstTimeChromaKey() const {
    return file_.flag("is_first_time_chroma_key", true);
}
void AppSettings::setIsFirstTimeChromaKey(bool first) {
    change("is_first_time_chroma_key", isFirstTimeChromaKey(), first,
           &AppSettings::firstTimeChromaKeyChanged);
}

QString AppSettings::getProbeHint() const {
    return file_.text("hwaccel/probe_hint");
}
void AppSettings::setProbeHint(const QString& hint) {
    file_.store("hwaccel/probe_hint", hint);
    file_.sync();
}

QString AppSettings::getOverlayTextFontFamily() const {
    return file_.text(kFontFamily).trimmed();
}
bool AppSettings::hasOverlayTextFontFamily() const {
    return !getOverlayTextFontFamily().isEmpty();
}
void AppSettings::setOverlayTextFontFamily(const QString& family) {
    if (family.trimmed().isEmpty()) return;
    file_.store(kFontFamily, family.trimmed());
    file_.sync();
}

bool AppSettings::userUnInstallVcam() const {
    return file_.flag("VirtualCamera/UserUninstallVcam", false);
}
void AppSettings::setUserUnInstallVcam(bool uninstalled) {
    file_.store("VirtualCamera/UserUninstallVcam", uninstalled);
}
int AppSettings::getMacVirtualCameraReboot() const {
    return file_.number("VirtualCamera/MacVirtualCameraReboot", 0);
}
bool AppSettings::showVirtualCamera() const {
    return true;
}

QString AppSettings::getAppIgnoreUpdateTime() const {
    return file_.text("update/app_ignore_time", kNeverUpdated);
}
void AppSettings::setAppIgnoreUpdateTime() {
    file_.store("update/app_ignore_time", now());
}

QString AppSettings::getFirmwareIgnoreUpdateTime() const {
    return file_.text("update/firmware_ignore_time", kNeverUpdated);
}
void AppSettings::setFirmwareIgnoreUpdateTime() {
    file_.store("update/firmware_ignore_time", now());
}

bool AppSettings::getIgnoreDeskViewError() const {
    return file_.flag("notify/ignoreDeskViewError", false);
}
void AppSettings::setIgnoreDeskViewError() {
    file_.store("notify/ignoreDeskViewError", true);
}

bool AppSettings::getIgnoreWhiteboardError() const {
    return file_.flag("notify/ignoreWhiteboardError", false);
}
void AppSettings::setIgnoreWhiteboardError() {
    LOG_I() << "setIgnoreWhiteboardError";
    file_.store("notify/ignoreWhiteboardError", true);
}

// Guides that are still to be shown.

bool AppSettings::enableAutoFraming() const {
    return file_.flag("enable_autoframing_guide", true);
}
void AppSettings::setAutoFramingGuideEnabled(bool enable) {
    file_.store("enable_autoframing_guide", enable);
}

bool AppSettings::enableBackVirtualPop() const {
    return file_.flag("enable_backVirtual_guide", true);
}
void AppSettings::setBackVirtualPop(bool enable) {
    file_.store("enable_backVirtual_guide", enable);
}

// The beginner guides are shown once; there is no way back.
bool AppSettings::enableBeginnerGuideOstrel() const {
    return file_.flag("enable_beginner_guide_ostrel", true);
}
void AppSettings::setOstrelBeginnerGuideEnabled(bool) {
    file_.store("enable_beginner_guide_ostrel", false);
}

bool AppSettings::enableBeginnerGuideHostVZT2() const {
    return file_.flag("enable_beginner_guide_VZTHost", true);
}
void AppSettings::setHostVZT2BeginnerGuideEnabled(bool) {
    file_.store("enable_beginner_guide_VZTHost", false);
}

bool AppSettings::enableBeginnerGuidePTZVZT2() const {
    return file_.flag("enable_beginner_guide_VztPTZ", true);
}
void AppSettings::setPTZVZT2BeginnerGuideEnabled(bool) {
    file_.store("enable_beginner_guide_VztPTZ", false);
}

bool AppSettings::enableDeskViewGuide() const {
    return file_.flag("enable_deskview_guide", true);
}
void AppSettings::setDeskViewGuideEnabled(bool enable) {
    file_.store("enable_deskview_guide", enable);
}

bool AppSettings::enableDragGuide() const {
    return file_.flag("enable_drag_guide", true);
}
void AppSettings::setDragGuideDisabled() {
    file_.store("enable_drag_guide", false);
}

bool AppSettings::enableHorizontalCorrectionGuide() const {
    return file_.flag("enable_horizontal_correction_guide", true);
}
void AppSettings::setHorizontalCorrectionGuideEnabled(bool enable) {
    file_.store("enable_horizontal_correction_guide", enable);
}

bool AppSettings::enableHorizontalCorrectionRemind() const {
    return file_.flag("enable_horizontal_correction_remind", true);
}
void AppSettings::setHorizontalCorrectionRemindEnabled(bool enable) {
    file_.store("enable_horizontal_correction_remind", enable);
}

bool AppSettings::enableHostDeckViewPop() const {
    return file_.flag("enable_host_deskView_guide", true);
}
void AppSettings::setHostDeckViewPop(bool enable) {
    if (enable != enableHostDeckViewPop()) file_.store("enable_host_deskView_guide", enable);
}

bool AppSettings::enableOverheadGuide() const {
    return file_.flag("enable_overhead_guide", true);
}
void AppSettings::setOverheadGuideEnabled(bool enable) {
    file_.store("enable_overhead_guide", enable);
}

bool AppSettings::enablePTZDeckViewPop() const {
    return file_.flag("enable_PTZ_deskView_guide", true);
}
void AppSettings::setPTZDeckViewPop(bool enable) {
    if (enable != enablePTZDeckViewPop()) file_.store("enable_PTZ_deskView_guide", enable);
}

bool AppSettings::enableSmartboardPop() const {
    return file_.flag("enable_smartboard_guide", true);
}
void AppSettings::setSmartboardPop(bool enable) {
    file_.store("enable_smartboard_guide", enable);
}

bool AppSettings::enableTrackRegionGuide() const {
    return file_.flag("enable_track_region_guide", true);
}
void AppSettings::setEnableTrackRegionGuide(bool enable) {
    change("enable_track_region_guide", enableTrackRegionGuide(), enable,
           &AppSettings::enableTrackRegionGuideChanged);
}

bool AppSettings::enableWhiteboardGuide() const {
    return file_.flag("enable_whiteboard_guide", true);
}
void AppSettings::setWhiteboardGuideEnabled(bool enable) {
    file_.store("enable_whiteboard_guide", enable);
}

// Developer panel.

bool AppSettings::getUseTestServer() const {
    return file_.flag("develop/use_test_server", false);
}
void AppSettings::setUseTestServer(bool use) {
    file_.store("develop/use_test_server", use);
}

int AppSettings::getAiServiceEnvironment() const {
    return file_.number("develop/ai_service_environment", 2);
}
void AppSettings::setAiServiceEnvironment(int environment) {
    file_.store("develop/ai_service_environment", environment);
}

int AppSettings::getAudioAlignDelay() const {
    return file_.number("develop/audio_align_delay", 50);
}
void AppSettings::setAudioAlignDelay(int milliseconds) {
    file_.store("develop/audio_align_delay", milliseconds);
}

int AppSettings::getCameraStatusFreq() const {
    return file_.number("develop/camera_status_freq", 1000);
}

bool AppSettings::getEnableResampledPcmDebug() const {
    return file_.flag("develop/enable_resampled_pcm_debug", false);
}
void AppSettings::setEnableResampledPcmDebug(bool enable) {
    file_.store("develop/enable_resampled_pcm_debug", enable);
}

bool AppSettings::getPrintParams() const {
    return file_.flag("develop/print_params", false);
}
void AppSettings::setPrintParams(bool print) {
    file_.store("develop/print_params", print);
}

bool AppSettings::getUseAlgoAlign() const {
    return file_.flag("develop/use_algo_align", true);
}
void AppSettings::setUseAlgoAlign(bool use) {
    file_.store("develop/use_algo_align", use);
}

// Kept in memory only.

void AppSettings::setApplicationActive(bool active) {
    if (applicationActive_.exchange(active) != active) emit applicationStateChanged();
}

// Access tokens.

void AppSettings::SetToken(const QString& token, qint64 createdSeconds) {
    if (file_.contains(digestKey(token)) || file_.contains(plainKey(token))) return;
    file_.store(digestKey(token), createdSeconds);
}

bool AppSettings::IsTokenValid(const QString& token) const {
    for (const QString& key : {digestKey(token), plainKey(token)})
        if (file_.contains(key)) return isFresh(file_.seconds(key));
    return false;
}

void AppSettings::RemoveToken(const QString& token) {
    file_.remove(digestKey(token));
    file_.remove(plainKey(token));
}

void AppSettings::forgetExpiredTokens() {
    for (const QString& key : file_.keys())
        if (key.contains(kToken) && !isFresh(file_.seconds(key))) file_.remove(key);
    file_.sync();
}

}  // namespace Webcam

#include "moc_app_settings.cpp"

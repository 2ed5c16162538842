#include "desktop/common/app_settings.h"

#include <QDateTime>
#include <QDir>
#include <QStandardPaths>

#include "desktop/common/build_info.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/region.h"
#include "desktop/common/settings/firmware_store.h"
#include "desktop/common/settings/setting_keys.h"

namespace Webcam {

using namespace setting;

namespace {

QString now() {
    return QDateTime::currentDateTime().toString("yyyyMMdd-hhmmss");
}

QString existingFolder(const QString& stored, QStandardPaths::StandardLocation instead) {
    return !stored.isEmpty() && QDir(stored).exists() ? stored : QStandardPaths::writableLocation(instead);
}

}  // namespace

AppSettings::AppSettings() : file_(GetStartupIniFile()) {
    if (!file_.contains(kEnableDevelop.key)) file_.set(kEnableDevelop, false);
    const QString recordings = file_.get(kAiRecordingPath);
    if (!recordings.isEmpty() && !QDir(recordings).exists()) file_.remove(kAiRecordingPath.key);
    sync();
}

QString AppSettings::GetStartupIniFile() {
    return PathHelper::GetAppLocalDataDir() + "/startup.ini";
}

void AppSettings::sync() {
    file_.sync();
}

template <class T>
void AppSettings::storeAndTell(Setting<T> setting, const QVariant& value, Changed changed) {
    file_.set(setting, value);
    emit(this->*changed)();
}

template <class T, class Value>
void AppSettings::change(Setting<T> setting, const Value& value, Changed changed) {
    if (file_.get(setting) != value) storeAndTell(setting, value, changed);
}

// Folders and preferences.

QString AppSettings::curLanguage() const {
    const QString stored = file_.get(kLanguage);
    return stored.isEmpty() ? Helper::GetSystemLanguage() : stored;
}

void AppSettings::setCurLanguage(const QString& language) {
    if (language == curLanguage()) return;
    file_.set(kLanguage, language);
    file_.sync();
    emit curLanguageChanged();
}

QString AppSettings::capturePath() const {
    return existingFolder(file_.get(kCapturePath), QStandardPaths::PicturesLocation);
}
void AppSettings::setCapturePath(const QString& folder) {
    change(kCapturePath, folder, &AppSettings::capturePathChanged);
}

QString AppSettings::recordingPath() const {
    return existingFolder(file_.get(kRecordingPath), QStandardPaths::MoviesLocation);
}
void AppSettings::setRecordingPath(const QString& folder) {
    change(kRecordingPath, folder, &AppSettings::recordingPathChanged);
}

void AppSettings::checkMediaFolders() {
    setCapturePath(capturePath());
    setRecordingPath(recordingPath());
}

bool AppSettings::presetExpand() const {
    return file_.get(kPresetExpand);
}
void AppSettings::setPresetExpand(bool expand) {
    change(kPresetExpand, expand, &AppSettings::presetExpandChanged);
}

QString AppSettings::recordFormat() const {
    return file_.get(kRecordFormat);
}
void AppSettings::setRecordFormat(const QString& format) {
    storeAndTell(kRecordFormat, format, &AppSettings::recordFormatChanged);
}

// Meeting recorder.

QString AppSettings::aiRecordingPath() const {
    return file_.text(kAiRecordingPath.key, PathHelper::GetAppLocalDataDir() + "/airecordingcache");
}
void AppSettings::setAiRecordingPath(const QString& folder) {
    storeAndTell(kAiRecordingPath, folder, &AppSettings::aiRecordingPathChanged);
}

bool AppSettings::enableAutoSummary() const {
    return file_.get(kEnableAutoSummary);
}
void AppSettings::setEnableAutoSummary(bool enable) {
    change(kEnableAutoSummary, enable, &AppSettings::enableAutoSummaryChanged);
}

bool AppSettings::enableMeetingReminder() const {
    return file_.get(kEnableMeetingReminder);
}
void AppSettings::setEnableMeetingReminder(bool enable) {
    change(kEnableMeetingReminder, enable, &AppSettings::enableMeetingReminderChanged);
}

bool AppSettings::isFirstTimeLogin() const {
    return file_.get(kIsFirstTimeLogin);
}
void AppSettings::setIsFirstTimeLogin(bool first) {
    change(kIsFirstTimeLogin, first, &AppSettings::firstTimeLoginChanged);
}

QString AppSettings::transcriptionLanguage() const {
    return file_.text(kTranscriptionLanguage.key, GetDefaultTranscriptionLanguage());
}
void AppSettings::setTranscriptionLanguage(const QString& language) {
    change(kTranscriptionLanguage, language, &AppSettings::transcriptionLanguageChanged);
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
    return file_.get(kShowAutoSummaryReminder);
}
void AppSettings::setShowAutoSummaryReminder(bool show) {
    change(kShowAutoSummaryReminder, show, &AppSettings::showAutoSummaryReminderChanged);
}

bool AppSettings::showClickViewRecording() const {
    return file_.get(kShowClickViewRecording);
}
void AppSettings::setShowClickViewRecording(bool show) {
    change(kShowClickViewRecording, show, &AppSettings::showClickViewRecordingChanged);
}

bool AppSettings::showFeatureGuide() const {
    return file_.get(kShowFeatureGuide);
}
void AppSettings::setShowFeatureGuide(bool show) {
    change(kShowFeatureGuide, show, &AppSettings::showFeatureGuideChanged);
}

bool AppSettings::showPrivacyAgreementPrompt() const {
    return file_.get(kShowPrivacyAgreementPrompt);
}
void AppSettings::setShowPrivacyAgreementPrompt(bool show) {
    change(kShowPrivacyAgreementPrompt, show, &AppSettings::showPrivacyAgreementPromptChanged);
}

bool AppSettings::showStopRecordingNoNetwork() const {
    return file_.get(kShowStopRecordingNoNetwork);
}
void AppSettings::setShowStopRecordingNoNetwork(bool show) {
    change(kShowStopRecordingNoNetwork, show, &AppSettings::showStopRecordingNoNetworkChanged);
}

bool AppSettings::showViewRecordingWebsite() const {
    return file_.get(kShowViewRecordingWebsite);
}
void AppSettings::setShowViewRecordingWebsite(bool show) {
    change(kShowViewRecordingWebsite, show, &AppSettings::showViewRecordingWebsiteChanged);
}

// The program.

QString AppSettings::appName() const {
    return build::kName;
}
QString AppSettings::getVersion() {
    return QString("v%1_build%2").arg(build::kShortVersion, build::kBuildNumber);
}

bool AppSettings::enableDevelop() const {
    return file_.get(kEnableDevelop);
}

QString AppSettings::getAppVersion() const {
    return file_.get(kAppVersion);
}
void AppSettings::setAppVersion(const QString& version) {
    file_.set(kAppVersion, version);
}

QString AppSettings::getTranslationVersion() const {
    return file_.get(kTranslationVersion);
}
void AppSettings::setTranslationVersion(const QString& version) {
    file_.set(kTranslationVersion, version);
}

int AppSettings::getUiColorMode() const {
    return file_.get(kUiColorMode);
}
void AppSettings::setUiColorMode(int mode) {
    file_.set(kUiColorMode, mode);
}

int AppSettings::closeWindowType() const {
    return file_.get(kCloseWindowType);
}
void AppSettings::setCloseWindowType(int type) {
    storeAndTell(kCloseWindowType, type, &AppSettings::closeWindowTypeChanged);
}

bool AppSettings::getRestartWithAdmin() const {
    return file_.get(kRestartWithAdmin);
}
void AppSettings::setRestartWithAdmin(bool restart) {
    file_.set(kRestartWithAdmin, restart);
    file_.sync();
}

QString AppSettings::getSelectedAudioDevice() const {
    return file_.text(kSelectedAudioDevice.key,
                      KorTranslator::instance()->translateText(kSelectedAudioDevice.fallback));
}
void AppSettings::setSelectedAudioDevice(const QString& device) {
    if (device != getSelectedAudioDevice()) file_.set(kSelectedAudioDevice, device);
}

bool AppSettings::enableGlobalHotkey() const {
    return file_.get(kEnableGlobalHotkey);
}
void AppSettings::setEnableGlobalHotkey(bool enable) {
    change(kEnableGlobalHotkey, enable, &AppSettings::enableGlobalHotkeyChanged);
}

bool AppSettings::hotkeyDotVisible() {
    if (file_.contains(kEnableHotkeyDot.key)) return file_.get(kEnableHotkeyDot);
    file_.set(kEnableHotkeyDot, false);
    return true;
}

bool AppSettings::enableReportData() const {
    return file_.get(kEnableDataReport);
}
void AppSettings::setEnableReportData(bool enable) {
    change(kEnableDataReport, enable, &AppSettings::enableReportDataChanged);
}
bool AppSettings::shouldAskUserAboutCollectingData() const {
    return enableReportData();
}

bool AppSettings::getEnableReportLog() const {
    return file_.get(kEnableReportLog);
}

bool AppSettings::enableReportSettings() const {
    return file_.get(kEnableReportSettings);
}
void AppSettings::setEnableReportSettings(bool enable) {
    change(kEnableReportSettings, enable, &AppSettings::enableReportSettingsChanged);
}

bool AppSettings::enableHostAdjustMicrophoneVolume() const {
    return file_.get(kAllowAdjustMicrophoneVolume);
}
void AppSettings::setEnableHostAdjustMicrophoneVolume(bool enable) {
    storeAndTell(kAllowAdjustMicrophoneVolume, enable, &AppSettings::enableHostAdjustVolumeChanged);
}

bool AppSettings::isFirstTimeChromaKey() const {
    return file_.get(kIsFirstTimeChromaKey);
}
void AppSettings::setIsFirstTimeChromaKey(bool first) {
    change(kIsFirstTimeChromaKey, first, &AppSettings::firstTimeChromaKeyChanged);
}

QString AppSettings::areasEditedOn() const {
    return file_.get(kAreasEditedOn);
}
void AppSettings::setAreasEditedOn(const QString& serial) {
    file_.set(kAreasEditedOn, serial);
}

QString AppSettings::mirrorOffOn() const {
    return file_.get(kMirrorOffOn);
}
void AppSettings::setMirrorOffOn(const QString& serial) {
    file_.set(kMirrorOffOn, serial);
}

QString AppSettings::verticalMirrorOffOn() const {
    return file_.get(kVerticalMirrorOffOn);
}
void AppSettings::setVerticalMirrorOffOn(const QString& serial) {
    file_.set(kVerticalMirrorOffOn, serial);
}

QString AppSettings::getProbeHint() const {
    return file_.get(kProbeHint);
}
void AppSettings::setProbeHint(const QString& hint) {
    file_.set(kProbeHint, hint);
    file_.sync();
}

QString AppSettings::getOverlayTextFontFamily() const {
    return file_.get(kOverlayFontFamily).trimmed();
}
bool AppSettings::hasOverlayTextFontFamily() const {
    return !getOverlayTextFontFamily().isEmpty();
}
void AppSettings::setOverlayTextFontFamily(const QString& family) {
    if (family.trimmed().isEmpty()) return;
    file_.set(kOverlayFontFamily, family.trimmed());
    file_.sync();
}

bool AppSettings::userUnInstallVcam() const {
    return file_.get(kUserUninstallVcam);
}
void AppSettings::setUserUnInstallVcam(bool uninstalled) {
    file_.set(kUserUninstallVcam, uninstalled);
}
int AppSettings::getMacVirtualCameraReboot() const {
    return file_.get(kMacVirtualCameraReboot);
}
bool AppSettings::showVirtualCamera() const {
    return true;
}

QString AppSettings::getAppIgnoreUpdateTime() const {
    return file_.get(kAppUpdateIgnored);
}
void AppSettings::setAppIgnoreUpdateTime() {
    file_.set(kAppUpdateIgnored, now());
}

QString AppSettings::getFirmwareIgnoreUpdateTime() const {
    return file_.get(kFirmwareUpdateIgnored);
}
void AppSettings::setFirmwareIgnoreUpdateTime() {
    file_.set(kFirmwareUpdateIgnored, now());
}

bool AppSettings::getIgnoreDeskViewError() const {
    return file_.get(kIgnoreDeskViewError);
}
void AppSettings::setIgnoreDeskViewError() {
    file_.set(kIgnoreDeskViewError, true);
}

bool AppSettings::getIgnoreWhiteboardError() const {
    return file_.get(kIgnoreWhiteboardError);
}
void AppSettings::setIgnoreWhiteboardError() {
    LOG_I() << "setIgnoreWhiteboardError";
    file_.set(kIgnoreWhiteboardError, true);
}

// Guides that are still to be shown.

bool AppSettings::enableAutoFraming() const {
    return file_.get(kEnableAutoframingGuide);
}
void AppSettings::setAutoFramingGuideEnabled(bool enable) {
    file_.set(kEnableAutoframingGuide, enable);
}

bool AppSettings::enableBackVirtualPop() const {
    return file_.get(kEnableBackVirtualGuide);
}
void AppSettings::setBackVirtualPop(bool enable) {
    file_.set(kEnableBackVirtualGuide, enable);
}

// The beginner guides are shown once; there is no way back.
bool AppSettings::enableBeginnerGuideOstrel() const {
    return file_.get(kEnableBeginnerGuideOstrel);
}
void AppSettings::setOstrelBeginnerGuideEnabled(bool) {
    file_.set(kEnableBeginnerGuideOstrel, false);
}

bool AppSettings::enableBeginnerGuideHostVZT2() const {
    return file_.get(kEnableBeginnerGuideHost);
}
void AppSettings::setHostVZT2BeginnerGuideEnabled(bool) {
    file_.set(kEnableBeginnerGuideHost, false);
}

bool AppSettings::enableBeginnerGuidePTZVZT2() const {
    return file_.get(kEnableBeginnerGuideGimbal);
}
void AppSettings::setPTZVZT2BeginnerGuideEnabled(bool) {
    file_.set(kEnableBeginnerGuideGimbal, false);
}

bool AppSettings::enableDeskViewGuide() const {
    return file_.get(kEnableDeskviewGuide);
}
void AppSettings::setDeskViewGuideEnabled(bool enable) {
    file_.set(kEnableDeskviewGuide, enable);
}

bool AppSettings::enableDragGuide() const {
    return file_.get(kEnableDragGuide);
}
void AppSettings::setDragGuideDisabled() {
    file_.set(kEnableDragGuide, false);
}

bool AppSettings::enableHorizontalCorrectionGuide() const {
    return file_.get(kEnableHorizontalCorrectionGuide);
}
void AppSettings::setHorizontalCorrectionGuideEnabled(bool enable) {
    file_.set(kEnableHorizontalCorrectionGuide, enable);
}

bool AppSettings::enableHorizontalCorrectionRemind() const {
    return file_.get(kEnableHorizontalCorrectionRemind);
}
void AppSettings::setHorizontalCorrectionRemindEnabled(bool enable) {
    file_.set(kEnableHorizontalCorrectionRemind, enable);
}

bool AppSettings::enableHostDeckViewPop() const {
    return file_.get(kEnableHostDeskViewGuide);
}
void AppSettings::setHostDeckViewPop(bool enable) {
    if (enable != enableHostDeckViewPop()) file_.set(kEnableHostDeskViewGuide, enable);
}

bool AppSettings::enableOverheadGuide() const {
    return file_.get(kEnableOverheadGuide);
}
void AppSettings::setOverheadGuideEnabled(bool enable) {
    file_.set(kEnableOverheadGuide, enable);
}

bool AppSettings::enablePTZDeckViewPop() const {
    return file_.get(kEnableGimbalDeskViewGuide);
}
void AppSettings::setPTZDeckViewPop(bool enable) {
    if (enable != enablePTZDeckViewPop()) file_.set(kEnableGimbalDeskViewGuide, enable);
}

bool AppSettings::enableSmartboardPop() const {
    return file_.get(kEnableSmartboardGuide);
}
void AppSettings::setSmartboardPop(bool enable) {
    file_.set(kEnableSmartboardGuide, enable);
}

bool AppSettings::enableTrackRegionGuide() const {
    return file_.get(kEnableTrackRegionGuide);
}
void AppSettings::setEnableTrackRegionGuide(bool enable) {
    change(kEnableTrackRegionGuide, enable, &AppSettings::enableTrackRegionGuideChanged);
}

bool AppSettings::enableWhiteboardGuide() const {
    return file_.get(kEnableWhiteboardGuide);
}
void AppSettings::setWhiteboardGuideEnabled(bool enable) {
    file_.set(kEnableWhiteboardGuide, enable);
}

// Developer panel.

bool AppSettings::getUseTestServer() const {
    return file_.get(kUseTestServer);
}
void AppSettings::setUseTestServer(bool use) {
    file_.set(kUseTestServer, use);
}

int AppSettings::getAiServiceEnvironment() const {
    return file_.get(kAiServiceEnvironment);
}
void AppSettings::setAiServiceEnvironment(int environment) {
    file_.set(kAiServiceEnvironment, environment);
}

int AppSettings::getAudioAlignDelay() const {
    return file_.get(kAudioAlignDelay);
}
void AppSettings::setAudioAlignDelay(int frames) {
    file_.set(kAudioAlignDelay, frames);
}

int AppSettings::getCameraStatusFreq() const {
    return file_.get(kCameraStatusFreq);
}

bool AppSettings::getEnableResampledPcmDebug() const {
    return file_.get(kEnableResampledPcmDebug);
}
void AppSettings::setEnableResampledPcmDebug(bool enable) {
    file_.set(kEnableResampledPcmDebug, enable);
}

bool AppSettings::getPrintParams() const {
    return file_.get(kPrintParams);
}
void AppSettings::setPrintParams(bool print) {
    file_.set(kPrintParams, print);
}

bool AppSettings::getUseAlgoAlign() const {
    return file_.get(kUseAlgoAlign);
}
void AppSettings::setUseAlgoAlign(bool use) {
    file_.set(kUseAlgoAlign, use);
}

// Kept in memory only.

void AppSettings::setApplicationActive(bool active) {
    if (applicationActive_.exchange(active) != active) emit applicationStateChanged();
}

// Login and firmware.

void AppSettings::AnalyzeParameters(const QString& text) {
    if (login_.takeAddress(text)) emit notificationLogged();
}

QString AppSettings::GetDownloadDir() {
    return FirmwareStore().folder();
}

QString AppSettings::GetFirmwareFilePath(quint16 productId) {
    return FirmwareStore().firmwareFile(productId);
}

bool AppSettings::UpdateDownloadedFirmware(const QString& version, const QByteArray& firmware,
                                           quint16 productId) {
    return FirmwareStore().store(version, firmware, productId);
}

bool AppSettings::FindDownloadedFirmware(QString& version, quint16 productId) {
    const std::optional<QString> found = FirmwareStore().versionFor(productId);
    if (found) version = *found;
    return found.has_value();
}

void AppSettings::ClearDownloadDir() {
    FirmwareStore().clear();
}

}  // namespace Webcam

#include "moc_app_settings.cpp"

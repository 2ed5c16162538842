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

QString AppSettings::recordingPath() const {
    return existingFolder(file_.get(kRecordingPath), QStandardPaths::MoviesLocation);
}

void AppSettings::checkMediaFolders() {
    setCapturePath(capturePath());
    setRecordingPath(recordingPath());
}

// Meeting recorder.

QString AppSettings::aiRecordingPath() const {
    return file_.text(kAiRecordingPath.key, PathHelper::GetAppLocalDataDir() + "/airecordingcache");
}

QString AppSettings::transcriptionLanguage() const {
    return file_.text(kTranscriptionLanguage.key, GetDefaultTranscriptionLanguage());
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

// The program.

QString AppSettings::appName() const {
    return build::kName;
}

QString AppSettings::getVersion() {
    return QString("v%1_build%2").arg(build::kShortVersion, build::kBuildNumber);
}

QString AppSettings::getSelectedAudioDevice() const {
    return file_.text(kSelectedAudioDevice.key,
                      KorTranslator::instance()->translateText(kSelectedAudioDevice.fallback));
}

void AppSettings::setSelectedAudioDevice(const QString& name, const QString& id) {
    if (name != getSelectedAudioDevice()) file_.set(kSelectedAudioDevice, name);
    file_.set(kSelectedAudioDeviceId, id);
}

bool AppSettings::hotkeyDotVisible() {
    if (file_.contains(kEnableHotkeyDot.key)) return file_.get(kEnableHotkeyDot);
    file_.set(kEnableHotkeyDot, false);
    return true;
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

void AppSettings::setAppIgnoreUpdateTime() {
    file_.set(kAppUpdateIgnored, now());
}

void AppSettings::setFirmwareIgnoreUpdateTime() {
    file_.set(kFirmwareUpdateIgnored, now());
}

void AppSettings::setFirmwareSentTo(const QString& uuid) {
    file_.set(kFirmwareSentTo, uuid);
    file_.sync();  // It is for the case that the program is killed.
}

void AppSettings::setIgnoreWhiteboardError() {
    LOG_I() << "setIgnoreWhiteboardError";
    file_.set(kIgnoreWhiteboardError, true);
}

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

/*
 * Holds the settings that need more than a plain read and write: fallbacks worked out at the time
 * of the call, checks of folders, and signals told only on a change. Values go through file_ under
 * the keys below, and a getter's fallback is normally not stored, so it can still follow the
 * system or the language. Login and firmware calls are passed on to login_ and to a FirmwareStore
 * made for each call.
 */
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

namespace {

// What is one line in the header has its key there.
constexpr char kLanguage[] = "preference/language";
constexpr char kCapturePath[] = "preference/capture_path";
constexpr char kRecordingPath[] = "preference/recording_path";
constexpr char kAiRecordingPath[] = "airecording/ai_recording_path";
constexpr char kTranscriptionLanguage[] = "airecording/transcription_language";
constexpr char kEnableDevelop[] = "enable_develop";
constexpr char kHotkeyDot[] = "enable_hotkey_dot";
constexpr char kAudioDevice[] = "selected_audio_device";
constexpr char kAudioDeviceId[] = "selected_audio_device_id";
constexpr char kOverlayFontFamily[] = "overlay/text_font_family";
constexpr char kAppUpdateIgnored[] = "update/app_ignore_time";
constexpr char kFirmwareUpdateIgnored[] = "update/firmware_ignore_time";
constexpr char kIgnoreDeskViewError[] = "notify/ignoreDeskViewError";
constexpr char kIgnoreWhiteboardError[] = "notify/ignoreWhiteboardError";
// In the same format as now(), and earlier than any time that now() gives.
constexpr char kNeverIgnored[] = "19700101-000000";

// Local time in a fixed width from year to second, so comparing two such texts compares their
// times.
QString now() {
    return QDateTime::currentDateTime().toString("yyyyMMdd-hhmmss");
}

// The test for empty text is needed because QDir takes an empty path as the working directory,
// which would pass as an existing folder.
QString existingFolder(const QString& stored, QStandardPaths::StandardLocation instead) {
    return !stored.isEmpty() && QDir(stored).exists() ? stored : QStandardPaths::writableLocation(instead);
}

}  // namespace

AppSettings::AppSettings() : file_(GetStartupIniFile()) {
    if (!file_.contains(kEnableDevelop)) file_.store(kEnableDevelop, false);
    const QString recordings = file_.text(kAiRecordingPath);
    // Without the key, aiRecordingPath() answers its default again. This is checked only here, so
    // a folder that vanishes later is still answered until the next start.
    if (!recordings.isEmpty() && !QDir(recordings).exists()) file_.remove(kAiRecordingPath);
}

QString AppSettings::GetStartupIniFile() {
    return PathHelper::GetAppLocalDataDir() + "/startup.ini";
}

void AppSettings::sync() {
    file_.sync();
}

// Compares with the text in the file, not with what the getter answers. Storing a folder that was
// only a fallback so far therefore writes it and emits the signal, which checkMediaFolders()
// relies on.
void AppSettings::changeText(const char* key, const QString& text, void (AppSettings::*changed)()) {
    if (file_.text(key) == text) return;
    file_.store(key, text);
    emit(this->*changed)();
}

// Folders and preferences.

QString AppSettings::curLanguage() const {
    const QString stored = file_.text(kLanguage);
    return stored.isEmpty() ? Helper::GetSystemLanguage() : stored;
}

void AppSettings::setCurLanguage(const QString& language) {
    // Compares with the answer, unlike changeText(): choosing the system's language while nothing
    // is stored writes nothing, and the program goes on following the system.
    if (language == curLanguage()) return;
    file_.store(kLanguage, language);
    emit curLanguageChanged();
}

QString AppSettings::capturePath() const {
    // The stored path stays in the file when its folder is missing, so the folder counts again
    // once it is back, unless checkMediaFolders() ran in between.
    return existingFolder(file_.text(kCapturePath), QStandardPaths::PicturesLocation);
}

void AppSettings::setCapturePath(const QString& folder) {
    changeText(kCapturePath, folder, &AppSettings::capturePathChanged);
}

QString AppSettings::recordingPath() const {
    return existingFolder(file_.text(kRecordingPath), QStandardPaths::MoviesLocation);
}

void AppSettings::setRecordingPath(const QString& folder) {
    changeText(kRecordingPath, folder, &AppSettings::recordingPathChanged);
}

// Each getter answers the fallback for a missing folder, and the setter then stores it. With an
// existing folder the setter finds the same text and does nothing; with nothing stored yet, the
// system's folder is written.
void AppSettings::checkMediaFolders() {
    setCapturePath(capturePath());
    setRecordingPath(recordingPath());
}

// Meeting recorder.

QString AppSettings::aiRecordingPath() const {
    return file_.text(kAiRecordingPath, PathHelper::GetAppLocalDataDir() + "/airecordingcache");
}

// Stores and signals on each call, even with the same folder.
void AppSettings::setAiRecordingPath(const QString& folder) {
    file_.store(kAiRecordingPath, folder);
    emit aiRecordingPathChanged();
}

QString AppSettings::transcriptionLanguage() const {
    // Until the user picks one, the default follows the current language, so it can differ from
    // one call to the next.
    return file_.text(kTranscriptionLanguage, GetDefaultTranscriptionLanguage());
}

void AppSettings::setTranscriptionLanguage(const QString& language) {
    changeText(kTranscriptionLanguage, language, &AppSettings::transcriptionLanguageChanged);
}

QString AppSettings::GetDefaultTranscriptionLanguage() const {
    // Built at the first call and then shared. The lookup needs the exact name: "de" gives
    // "de_DE", while "DE" isn't found.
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

bool AppSettings::enableDevelop() const {
    return file_.flag(kEnableDevelop, false);
}

QString AppSettings::getSelectedAudioDevice() const {
    // The fallback is a translated word, so it changes with the language for as long as no name is
    // stored.
    return file_.text(kAudioDevice, KorTranslator::instance()->translateText("None"));
}

QString AppSettings::getSelectedAudioDeviceId() const {
    return file_.text(kAudioDeviceId);
}

// A name equal to the current answer isn't written, which keeps the translated fallback out of the
// file. The id is written regardless, as another microphone may have the same name.
void AppSettings::setSelectedAudioDevice(const QString& name, const QString& id) {
    if (name != getSelectedAudioDevice()) file_.store(kAudioDevice, name);
    file_.store(kAudioDeviceId, id);
}

// The missing key marks the first call: it stores false and answers true, and later calls find the
// false. Since it writes, it can't be const.
bool AppSettings::hotkeyDotVisible() {
    if (file_.contains(kHotkeyDot)) return file_.flag(kHotkeyDot, false);
    file_.store(kHotkeyDot, false);
    return true;
}

QString AppSettings::getOverlayTextFontFamily() const {
    return file_.text(kOverlayFontFamily).trimmed();
}

bool AppSettings::hasOverlayTextFontFamily() const {
    // Goes by the trimmed text, so an entry of nothing but spaces counts as no font.
    return !getOverlayTextFontFamily().isEmpty();
}

void AppSettings::setOverlayTextFontFamily(const QString& family) {
    // Blank text is ignored rather than stored, so this can replace the font but not clear it.
    if (family.trimmed().isEmpty()) return;
    file_.store(kOverlayFontFamily, family.trimmed());
}

QString AppSettings::getAppIgnoreUpdateTime() const {
    return file_.text(kAppUpdateIgnored, kNeverIgnored);
}

void AppSettings::setAppIgnoreUpdateTime() {
    file_.store(kAppUpdateIgnored, now());
}

QString AppSettings::getFirmwareIgnoreUpdateTime() const {
    return file_.text(kFirmwareUpdateIgnored, kNeverIgnored);
}

void AppSettings::setFirmwareIgnoreUpdateTime() {
    file_.store(kFirmwareUpdateIgnored, now());
}

bool AppSettings::getIgnoreDeskViewError() const {
    return file_.flag(kIgnoreDeskViewError, false);
}

// Goes one way: no method of this class sets it back to false.
void AppSettings::setIgnoreDeskViewError() {
    file_.store(kIgnoreDeskViewError, true);
}

bool AppSettings::getIgnoreWhiteboardError() const {
    return file_.flag(kIgnoreWhiteboardError, false);
}

void AppSettings::setIgnoreWhiteboardError() {
    LOG_I() << "setIgnoreWhiteboardError";
    file_.store(kIgnoreWhiteboardError, true);
}

void AppSettings::setApplicationActive(bool active) {
    // exchange() sets the value and returns the old one in a single step, so when two threads
    // report the same change, only one emits. The value starts as true, so a first call with true
    // is silent.
    if (applicationActive_.exchange(active) != active) emit applicationStateChanged();
}

// Login and firmware.

void AppSettings::AnalyzeParameters(const QString& text) {
    // The signal goes out only if login_ accepted the text as a login address.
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

// version is changed only when a firmware was found; otherwise the caller's text stays as it was.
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

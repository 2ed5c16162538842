/*
 * Maps the system's language and region to the program's own language names, and those names to
 * translation files. A language name from GetSystemLanguage is a key for GetTranslationFilePathIn,
 * which both path functions share with different folders. FindTranslationFile then chooses between
 * the two by whether the downloaded file exists.
 */
#include "desktop/common/region.h"

#include <QFileInfo>
#include <QHash>
#include <QLocale>

#include "desktop/common/app_settings.h"
#include "desktop/common/path_helper.h"
#include "foundation/services_file.h"
#include "platform/system/locale.h"

namespace Webcam::Helper {

bool IsChinaRegion() {
    return services_file::isChinaRegion();
}

QString GetSystemLanguage() {
    static const QStringList codes{"fr", "de", "it", "ja", "ko", "pt", "ru", "es"};
    const QString language = QString::fromStdString(platform::systemLocale().language);
    // The language code alone doesn't tell the two scripts apart, so the region decides.
    if (language == "zh") return IsChinaRegion() ? "Chinese-Simplified" : "Chinese-Traditional";
    // These codes are handed on unchanged and must therefore also be keys of the table in
    // GetTranslationFilePathIn.
    return codes.contains(language) ? language : "English";
}

QString GetSystemLanguageName() {
    const QLocale::Language language =
        QLocale::codeToLanguage(QString::fromStdString(platform::systemLocale().language));
    // Qt answers AnyLanguage for a code that it doesn't know; that would make a useless name, so
    // English stands in.
    return QLocale::languageToString(language == QLocale::AnyLanguage ? QLocale::English : language);
}

QString GetTranslationFilePathIn(const QString& language, const QString& folder) {
    static const QHash<QString, QString> names{
        {"Chinese-Simplified", "zh-CN"},
        {"Chinese-Traditional", "zh-TW"},
        {"de", "de-DE"},
        {"es", "es-ES"},
        {"fr", "fr-FR"},
        {"id", "id-ID"},
        {"it", "it-IT"},
        {"ja", "ja-JP"},
        {"ko", "ko-KR"},
        {"pt", "pt-PT"},
        {"ru", "ru-RU"},
        {"th", "th-TH"},
        {"tr", "tr-TR"},
        {"ms", "ms-MS"},
        {"hi", "hi-HI"},
        {"nl", "nl-NL"},
        {"vi", "vi-VI"},
        {"pl", "pl-PL"},
        {"ar", "ar-AR"},
    };
    // "English" has no entry and gets its file through the fallback, as does every unknown name.
    // The parts are joined without a separator: "de" below "x/" gives "x/de-DE.json", but below
    // "x" it would give "xde-DE.json".
    return folder + names.value(language, "en-US") + ".json";
}

QString GetTranslationFilePath(const QString& language) {
    return GetTranslationFilePathIn(language, PathHelper::GetTranslationDir());
}

QString GetBuiltinTranslationFilePath(const QString& language) {
    // The slash is added here because this folder, unlike the one of the downloaded tables, comes
    // without it.
    return GetTranslationFilePathIn(language, PathHelper::GetAppTranslationDir() + "/");
}

QString FindTranslationFile(const QString& language) {
    const QString downloaded = GetTranslationFilePath(language);
    if (QFileInfo::exists(downloaded)) return downloaded;
    AppSettings& settings = *AppSettings::instance();
    // Writing the settings would hold up the first frame in the new language.
    if (!settings.getTranslationVersion().isEmpty()) settings.setTranslationVersion({});
    return GetBuiltinTranslationFilePath(language);
}

}  // namespace Webcam::Helper

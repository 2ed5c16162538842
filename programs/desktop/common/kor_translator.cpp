/*
 * Fills the table of shown texts and switches it between languages. A switch builds the table in
 * layers: English, then the shipped table, then the file found for the language, each replacing
 * the keys it shares with those before. Only when that succeeds is the language stored, the signal
 * emitted and each registered object called.
 */
#include "desktop/common/kor_translator.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/common/region.h"

namespace Webcam {

bool KorTranslator::load(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        LOG_W() << "Application translation file can't be installed: " << path;
        return false;
    }
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(file.readAll(), &error);
    if (document.isNull()) {
        LOG_W() << "Json format error:" << int(error.error);
        return false;
    }
    // Valid JSON that is not an object gives an empty one, so the load succeeds and adds nothing.
    const QJsonObject texts = document.object();
    for (auto text = texts.begin(); text != texts.end(); ++text)
        table_.insert(text.key(), text.value().toString());
    return true;
}

bool KorTranslator::loadLanguage(const QString& language) {
    const QString englishFile = Helper::GetBuiltinTranslationFilePath("English");
    const QHash<QString, QString> before = std::exchange(table_, english_);
    // The table is empty here, so the copy kept for later switches holds nothing but English.
    // After a failed load the next switch tries again.
    if (english_.isEmpty() && load(englishFile)) english_ = table_;

    const QString file = Helper::FindTranslationFile(language);
    LOG_I() << "language_file: " << file;
    // A downloaded table may be older than the program, or damaged.
    const QString shipped = Helper::GetBuiltinTranslationFilePath(language);
    const bool hasShipped = file != shipped && QFile::exists(shipped) && load(shipped);
    if (file == englishFile || load(file)) return true;
    LOG_E() << "load language failed! " << file;
    // A missing file still counts as success, with English underneath. The old texts return only
    // when the file exists, can't be loaded and no shipped table was loaded.
    if (hasShipped || !QFile::exists(file)) return true;
    if (!before.isEmpty()) table_ = before;
    return false;
}

// The context and the number are ignored, so equal keys get equal texts everywhere.
QString KorTranslator::translate(const char*, const char* sourceText, const char*, int) const {
    return translateText(QString::fromUtf8(sourceText));
}

void KorTranslator::onChangeLanguage(const QString& language) {
    if (language.isEmpty() || !loadLanguage(language)) return;
    AppSettings::instance()->setCurLanguage(language);
    emit languageChanged();
    for (IDynamicUpdate* object : std::as_const(registry_))
        object->UpdateTranslation();
    LOG_I() << "change language success: " << language;
}

}  // namespace Webcam

#include "moc_kor_translator.cpp"

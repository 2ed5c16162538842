/*
 * Keeps scripts and settings in two JSON files and turns them into TeleprompterData and back.
 * load() checks the form of each file and puts aside one it can't use, so that its content isn't
 * lost to the next save(). Where that fails, the path stays in inTheWay_, and write() tries again
 * before it puts anything there. Each file is written whole and replaces the old one in a single
 * step.
 */
#include "desktop/teleprompter/store/teleprompter_files.h"

#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QSaveFile>

#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "foundation/files.h"
#include "foundation/text.h"

namespace Webcam {
namespace {

constexpr int kVersion = 1;
constexpr char kTag[] = "[TeleprompterManager] ";

// The files' form

qint64 timeFrom(const QJsonValue& value) {
    // A number or a string counts, "12" as 12, and anything below 0 becomes 0. Without the test of
    // the type, true would read as 1.
    return value.isDouble() || value.isString() ? std::max(value.toVariant().toLongLong(), 0LL) : 0;
}

TeleprompterScript parseScript(const QJsonObject& json) {
    // -1 marks an element that has no id or is no object at all; scriptsFromJson() leaves it out.
    TeleprompterScript script{.id = json.contains("id") ? json["id"].toInt() : -1,
                              .title = json["title"].toString(),
                              .content = json["content"].toString(),
                              .createdAt = timeFrom(json["createdAt"]),
                              .updatedAt = timeFrom(json["updatedAt"])};
    if (script.title.trimmed().isEmpty()) script.title = defaultScriptTitle(script.id);
    return script;
}

QList<TeleprompterScript> scriptsFromJson(const QJsonArray& json) {
    QList<TeleprompterScript> scripts;
    for (const QJsonValue element : json)
        if (const TeleprompterScript script = parseScript(element.toObject()); script.id >= 0)
            scripts += script;
    return scripts;
}

QJsonArray scriptsToJson(const QList<TeleprompterScript>& scripts) {
    QJsonArray json;
    // parseScript() reads these same keys; a name changed on one side only would lose that member
    // at the next load.
    for (const TeleprompterScript& script : scripts)
        json += QJsonObject{{"id", script.id},
                            {"title", script.title},
                            {"content", script.content},
                            {"createdAt", script.createdAt},
                            {"updatedAt", script.updatedAt}};
    return json;
}

QJsonObject settingsToJson(const TeleprompterSettings& settings) {
    return {{"scrollSpeed", settings.scrollSpeed},
            {"countdownEnabled", settings.countdownEnabled},
            {"countdownSec", settings.countdownSec},
            {"guideLineEnabled", settings.guideLineEnabled},
            {"loopEnabled", settings.loopEnabled},
            {"fontSize", settings.fontSize},
            {"textColor", settings.textColor},
            {"backgroundColor", settings.backgroundColor},
            {"backgroundOpacity", settings.backgroundOpacity},
            {"playerAlwaysOnTop", settings.playerAlwaysOnTop}};
}

/// A missing key has its default, while a value of the wrong type reads as 0 or false.
TeleprompterSettings settingsFromJson(const QJsonObject& json) {
    // The defaults are a fresh TeleprompterSettings passed through settingsToJson(), so a new key
    // must be added there to have one here.
    const QJsonObject defaults = settingsToJson({});
    const auto value = [&](const char* key) { return json.contains(key) ? json[key] : defaults[key]; };
    const auto colour = [&](const char* key) {
        // An empty string counts as missing here, and so does a value that is no string.
        return (json[key].toString().isEmpty() ? defaults : json)[key].toString();
    };
    // playerAlwaysOnTop is the exception among the flags: a value of the wrong type reads as true.
    const TeleprompterSettings settings{.scrollSpeed = value("scrollSpeed").toDouble(),
                                        .countdownEnabled = value("countdownEnabled").toBool(),
                                        .countdownSec = value("countdownSec").toInt(),
                                        .guideLineEnabled = value("guideLineEnabled").toBool(),
                                        .loopEnabled = value("loopEnabled").toBool(),
                                        .fontSize = value("fontSize").toInt(),
                                        .textColor = colour("textColor"),
                                        .backgroundColor = colour("backgroundColor"),
                                        .backgroundOpacity = value("backgroundOpacity").toDouble(),
                                        .playerAlwaysOnTop = value("playerAlwaysOnTop").toBool(true)};
    return settings.bounded();
}

// The disk

bool putAside(const QString& path) {
    return files::putAside(text::pathFromUtf8(path.toStdString()));
}

bool EnsureParentDirectory(const QString& path) {
    const QString folder = QFileInfo(path).absolutePath();
    if (QDir().mkpath(folder)) return true;
    LOG_E() << kTag << "Failed to create storage directory: " << folder;
    return false;
}

bool WriteJsonAtomically(const QString& path, const QJsonDocument& document) {
    if (!EnsureParentDirectory(path)) return false;
    const QByteArray bytes = document.toJson(QJsonDocument::Indented);
    // Writes beside the old file and replaces it only in commit(), so every return before that
    // leaves the old content in place.
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly)) {
        LOG_E() << kTag << "Failed to open storage file for atomic write: " << path
                << ", error=" << file.errorString();
        return false;
    }
    // Qt 6.4 commits a file whose buffer can't be written, so a full disk has to show before.
    if (const qint64 written = file.write(bytes); written != bytes.size() || !file.flush()) {
        LOG_E() << kTag << "Failed to write complete storage file: " << path << ", expected=" << bytes.size()
                << ", actual=" << written << ", error=" << file.errorString();
        file.cancelWriting();
        return false;
    }
    if (file.commit()) return true;
    LOG_E() << kTag << "Failed to commit storage file: " << path << ", error=" << file.errorString();
    return false;
}

}  // namespace

TeleprompterFiles::TeleprompterFiles() : folder_(PathHelper::GetAppLocalDataDir() + "/teleprompter") {}

TeleprompterData TeleprompterFiles::load() {
    const QJsonObject settings = read(settingsFilePath(), "settings", QJsonValue::Object);
    const QJsonObject scripts = read(scriptsFilePath(), "scripts", QJsonValue::Array);
    const QJsonArray list = scripts["scripts"].toArray();
    TeleprompterData data{.scripts = scriptsFromJson(list),
                          .currentScriptId = scripts["currentScriptId"].toInt(-1),
                          .settings = settingsFromJson(settings["settings"].toObject())};
    if (data.scripts.size() < list.size()) {  // Some are of a form that isn't known here.
        // The original has to be moved before save() writes the shorter list. If one of 5 elements
        // has no id, the new file holds the other 4, and the one put aside still has all 5.
        keepAside(scriptsFilePath());
        save(data);
    }
    return data;
}

bool TeleprompterFiles::save(const TeleprompterData& data) {
    const QJsonObject scripts{{"version", kVersion},
                              {"currentScriptId", data.currentScriptId},
                              {"scripts", scriptsToJson(data.scripts)}};
    const QJsonObject settings{{"version", kVersion}, {"settings", settingsToJson(data.settings)}};
    // When the scripts can't be written, the settings aren't tried.
    return write(scriptsFilePath(), scripts) && write(settingsFilePath(), settings);
}

QJsonObject TeleprompterFiles::read(const QString& path, const char* member, QJsonValue::Type type) {
    QFile file(path);
    // A file that doesn't exist is no error: the empty object leads load() to no scripts, a
    // current script of -1 and the default settings.
    if (!file.exists()) return {};
    if (file.open(QIODevice::ReadOnly)) {
        const QJsonDocument document = QJsonDocument::fromJson(file.readAll());
        // Broken JSON gives a null document, whose members are undefined, so this one test catches
        // it as well as a member of the wrong type.
        if (document[QLatin1String(member)].type() == type) return document.object();
        // Windows doesn't let a file be moved while it is still open here.
        file.close();
    }
    keepAside(path);
    return {};
}

void TeleprompterFiles::keepAside(const QString& path) {
    if (!putAside(path)) inTheWay_ += path;
}

bool TeleprompterFiles::write(const QString& path, const QJsonObject& content) {
    // Refuses only while the file that couldn't be put aside is still there and still can't be
    // moved; one deleted meanwhile doesn't block saving.
    if (inTheWay_.contains(path) && QFile::exists(path) && !putAside(path)) return false;
    // From here on the path is free for our own file; if it stayed noted, each later save would
    // put aside the file written before.
    inTheWay_ -= path;
    return WriteJsonAtomically(path, QJsonDocument(content));
}

}  // namespace Webcam

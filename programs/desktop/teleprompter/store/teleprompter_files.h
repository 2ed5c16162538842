#pragma once

#include <QJsonObject>
#include <QSet>

#include "desktop/teleprompter/store/teleprompter_records.h"

namespace Webcam {

/// "scripts.json" and "setting.json". One thread at a time may use it. Failures are told in the log.
class TeleprompterFiles {
public:
    TeleprompterFiles();

    [[nodiscard]] QString scriptsFilePath() const { return folder_ + "/scripts.json"; }
    [[nodiscard]] QString settingsFilePath() const { return folder_ + "/setting.json"; }

    /// The scripts come in the file's order. A file that can't be read counts as empty, and is kept under
    /// another name.
    [[nodiscard]] TeleprompterData load();
    /// Each file is replaced whole or not at all. When the scripts can't be written, the settings aren't.
    /// Returns whether both are.
    bool save(const TeleprompterData& data);

private:
    /// A file of ours has its content as this member of this type.
    [[nodiscard]] QJsonObject read(const QString& path, const char* member, QJsonValue::Type type);
    void keepAside(const QString& path);
    [[nodiscard]] bool write(const QString& path, const QJsonObject& content);

    QString folder_;
    /// Unreadable files that could not be renamed either. They may hold the user's only copy.
    QSet<QString> inTheWay_;
};

}  // namespace Webcam

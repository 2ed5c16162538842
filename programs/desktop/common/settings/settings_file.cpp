#include "desktop/common/settings/settings_file.h"

#include <QFile>
#include <algorithm>

#include "desktop/common/log.h"
#include "desktop/common/settings/settings_room.h"

namespace Webcam {
namespace {

bool isControl(char byte) {
    return byte != '\t' && static_cast<unsigned char>(byte) < ' ';
}

/// Empty, a comment, the name of a section, or a key with its value.
bool isIniLine(const QByteArray& rawLine) {
    const QByteArray line = rawLine.trimmed();
    if (std::ranges::any_of(line, isControl)) return false;
    if (line.isEmpty() || line.startsWith(';') || line.startsWith('#')) return true;
    return line.startsWith('[') ? line.contains(']') : line.indexOf('=') > 0;
}

/// QSettings skips most of what it can't read without a word, and leaves it out when it next writes.
bool isDamaged(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return false;
    file.skip(file.peek(3) == "\xEF\xBB\xBF" ? 3 : 0);  // Some editors begin a file with this mark.
    return !std::ranges::all_of(file.readAll().split('\n'), isIniLine);
}

}  // namespace

SettingsFile::SettingsFile(const QString& path) : QSettings(path, QSettings::IniFormat) {
    if (status() != QSettings::FormatError && !isDamaged(path)) return;
    const QString kept = path + ".damaged";
    QFile::remove(kept);
    LOG_W() << "settings file is damaged, kept as " << kept << ": " << QFile::copy(path, kept);
}

bool SettingsFile::contains(const QString& key) const {
    const std::scoped_lock guard(lock_);
    return QSettings::contains(key);
}

QStringList SettingsFile::keys() const {
    const std::scoped_lock guard(lock_);
    return allKeys();
}

QVariant SettingsFile::read(const QString& key) const {
    const std::scoped_lock guard(lock_);
    return value(key);
}

bool SettingsFile::flag(const QString& key, bool fallback) const {
    const QVariant stored = read(key);
    return stored.isValid() ? stored.toString().compare("true", Qt::CaseInsensitive) == 0 : fallback;
}

int SettingsFile::number(const QString& key, int fallback) const {
    const QVariant stored = read(key);
    return stored.isValid() ? stored.toInt() : fallback;
}

QString SettingsFile::text(const QString& key, const QString& fallback) const {
    const QVariant stored = read(key);
    return stored.isValid() ? stored.toString() : fallback;
}

void SettingsFile::store(const QString& key, const QVariant& value) {
    const std::scoped_lock guard(lock_);
    setValue(key, value);
}

void SettingsFile::remove(const QString& key) {
    const std::scoped_lock guard(lock_);
    QSettings::remove(key);
}

void SettingsFile::sync() {
    const std::scoped_lock guard(lock_);
    if (hasRoomForSettings(fileName())) QSettings::sync();
}

bool SettingsFile::event(QEvent* event) {
    const std::scoped_lock guard(lock_);
    return QSettings::event(event);
}

}  // namespace Webcam

/*
 * Puts one lock around a QSettings object for an INI file, so that several threads can share it.
 * The typed getters fetch a copy through read() and convert it after the lock is released. Changes
 * stay in memory until sync() or Qt's own delayed write.
 */
#include "desktop/common/settings_file.h"

#include <QFile>

#include "desktop/common/log.h"

namespace Webcam {

SettingsFile::SettingsFile(const QString& path) : QSettings(path, QSettings::IniFormat) {
    if (status() != QSettings::FormatError) return;
    const QString kept = path + ".damaged";
    // QFile::copy() doesn't overwrite, so an earlier copy has to go first.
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
    // Any stored text other than "true" gives false and not the fallback.
    return stored.isValid() ? stored.toString().compare("true", Qt::CaseInsensitive) == 0 : fallback;
}

int SettingsFile::number(const QString& key, int fallback) const {
    const QVariant stored = read(key);
    return stored.isValid() ? stored.toInt() : fallback;
}

qint64 SettingsFile::seconds(const QString& key) const {
    // A missing key gives 0, as there is no fallback.
    return read(key).toLongLong();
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
    QSettings::sync();
}

bool SettingsFile::event(QEvent* event) {
    // Qt's delayed write arrives as an event, so it needs the lock too, or it could run while
    // another thread is in store().
    const std::scoped_lock guard(lock_);
    return QSettings::event(event);
}

}  // namespace Webcam

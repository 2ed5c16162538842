#include "desktop/common/settings/settings_file.h"

#include <QFile>
#include <QFileInfo>
#include <QSettings>
#include <QTemporaryFile>
#include <algorithm>

#include "desktop/common/log.h"

namespace Webcam {
namespace {

constexpr std::chrono::milliseconds kGathering{200};
constexpr std::chrono::seconds kUntilRoom{5};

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

void keepAside(const QString& damaged) {
    const QString kept = damaged + ".damaged";
    QFile::remove(kept);
    LOG_W() << "settings file is damaged, kept as " << kept << ": " << QFile::copy(damaged, kept);
}

/// Where the disk is full, Qt puts an empty or half file in the place of the old one, and all settings are
/// lost.
bool hasRoomFor(const QString& path) {
    constexpr qint64 kMore = 32 << 10;  // A write of this size isn't only buffered.
    const QByteArray content(QFileInfo(path).size() + kMore, ' ');
    QTemporaryFile trial(path + ".XXXXXX");
    const bool written = trial.open() && trial.write(content) == content.size();
    if (!written) LOG_W() << "no room for the settings: " << trial.errorString();
    return written;
}

/// What else has come into the file meanwhile stays.
bool writeChanges(const QString& path, const QVariantMap& changes) {
    if (!hasRoomFor(path)) return false;
    QSettings file(path, QSettings::IniFormat);
    for (auto change = changes.begin(); change != changes.end(); ++change)
        change->isValid() ? file.setValue(change.key(), *change) : file.remove(change.key());
    file.sync();
    return file.status() != QSettings::AccessError;
}

}  // namespace

SettingsFile::SettingsFile(const QString& path) : path_(path) {
    nextWrite_.setSingleShot(true);
    nextWrite_.callOnTimeout([this] { writeNow(); });
    const QSettings file(path, QSettings::IniFormat);
    if (file.status() == QSettings::FormatError || isDamaged(path)) keepAside(path);
    for (const QString& key : file.allKeys())
        values_[key] = file.value(key);
}

SettingsFile::~SettingsFile() {
    sync();
}

bool SettingsFile::contains(const QString& key) const {
    return read(key).isValid();
}

QStringList SettingsFile::keys() const {
    const std::scoped_lock guard(lock_);
    return values_.keys();
}

QVariant SettingsFile::read(const QString& key) const {
    const std::scoped_lock guard(lock_);
    return values_.value(key);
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
    QVariant& stored = values_[key];
    if (stored.isValid() && stored.toString() == value.toString()) return;
    if (unwritten_.isEmpty()) writeIn(kGathering);
    stored = unwritten_[key] = value;
}

void SettingsFile::remove(const QString& key) {
    const std::scoped_lock guard(lock_);
    for (const QString& stored : values_.keys()) {
        if (stored != key && !(key.endsWith('/') && stored.startsWith(key))) continue;
        if (unwritten_.isEmpty()) writeIn(kGathering);
        values_.remove(stored);
        unwritten_[stored] = {};
    }
}

void SettingsFile::sync() {
    writeNow();
    writer_.flush();
}

void SettingsFile::writeIn(std::chrono::milliseconds pause) {
    QMetaObject::invokeMethod(&nextWrite_, [this, pause] { nextWrite_.start(pause); });
}

void SettingsFile::writeNow() {
    writer_.post(path_, [this] { write(); });
}

void SettingsFile::write() {
    std::unique_lock guard(lock_);
    QVariantMap changes = std::exchange(unwritten_, {});
    guard.unlock();
    if (changes.isEmpty() || writeChanges(path_, changes)) return;
    guard.lock();
    changes.insert(unwritten_);  // What has changed since counts.
    unwritten_ = changes;
    writeIn(kUntilRoom);
}

}  // namespace Webcam

#pragma once

#include <QSettings>
#include <mutex>

namespace Webcam {

/// A key of the settings, with what it answers while nothing is stored: a bool, an int or a text.
template <class T>
struct Setting {
    const char* key;
    T fallback;
};

/// The program's settings on disk. Any thread may read and write them. What is written reaches the disk with
/// the next turn of the event loop, or at once with sync().
class SettingsFile : private QSettings {
public:
    /// A damaged file is kept beside the new one, under its name and ".damaged"; what can be read of it still
    /// holds.
    explicit SettingsFile(const QString& path);

    bool contains(const QString& key) const;
    QStringList keys() const;

    /// The stored value or, without one, the fallback. A value of another kind reads as false or 0.
    bool get(Setting<bool> setting) const { return flag(setting.key, setting.fallback); }
    int get(Setting<int> setting) const;
    QString get(Setting<const char*> setting) const { return text(setting.key, setting.fallback); }
    bool flag(const QString& key, bool fallback) const;
    QString text(const QString& key, const QString& fallback = {}) const;

    template <class T>
    void set(Setting<T> setting, const QVariant& value) {
        store(setting.key, value);
    }
    void store(const QString& key, const QVariant& value);
    void remove(const QString& key);
    void sync();

private:
    bool event(QEvent* event) override;  // The deferred write.
    QVariant read(const QString& key) const;

    mutable std::recursive_mutex lock_;
};

}  // namespace Webcam

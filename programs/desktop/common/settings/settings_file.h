#pragma once

#include <QSettings>
#include <mutex>
#include <type_traits>

namespace Webcam {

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
    bool flag(const QString& key, bool fallback) const;
    int number(const QString& key, int fallback) const;
    QString text(const QString& key, const QString& fallback = {}) const;
    /// The one of them that fits the fallback.
    template <class T>
    T get(const QString& key, const T& fallback) const {
        if constexpr (std::is_same_v<T, bool>)
            return flag(key, fallback);
        else if constexpr (std::is_same_v<T, int>)
            return number(key, fallback);
        else
            return text(key, fallback);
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

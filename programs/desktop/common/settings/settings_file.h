#pragma once

#include <QTimer>
#include <QVariantMap>
#include <mutex>
#include <type_traits>

#include "desktop/common/file_writer.h"

namespace Webcam {

/// The program's settings. They are read once; from then on any thread may read and write them, and none
/// waits for the disk, which can take seconds. A change goes there in the background, a moment later,
/// together with those that came meanwhile: a window that is resized changes its settings with every step.
class SettingsFile {
public:
    /// A damaged file is kept beside the new one, under its name and ".damaged"; what can be read of it still
    /// holds.
    explicit SettingsFile(const QString& path);
    ~SettingsFile();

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
    /// With "group/", all of the group.
    void remove(const QString& key);
    /// Returns when all is on the disk, or can't be written now.
    void sync();

private:
    QVariant read(const QString& key) const;
    void writeIn(std::chrono::milliseconds pause);
    void writeNow();
    void write();  ///< On the writer's thread.

    const QString path_;
    mutable std::mutex lock_;  ///< Guards these two.
    QVariantMap values_;
    QVariantMap unwritten_;  ///< The changes that the file doesn't have yet; a removed key has no value.
    QTimer nextWrite_;
    FileWriter writer_;
};

}  // namespace Webcam

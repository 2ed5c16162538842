#pragma once

#include <QObject>
#include <QThreadPool>
#include <functional>
#include <memory>
#include <string>

#include "platform/devices/audio_volume.h"

namespace Webcam {

/// How loud the program hears a microphone. The sound system is asked on a thread of the object's own; all
/// else is for the GUI thread. QML knows it as "AudioInputDeviceZeruzezera".
class AudioInputDeviceZeruzezera : public QObject {
    Q_OBJECT
    /// 0 to 1; 0 while no microphone is bound.
    Q_PROPERTY(float volume READ volume WRITE setVolume NOTIFY volumeChanged)

public:
    explicit AudioInputDeviceZeruzezera(QObject* parent = nullptr);
    ~AudioInputDeviceZeruzezera() override;

    /// Binds to the microphone with this id, to none when it is empty or there isn't one.
    void UpdateDevice(const std::string& id);

    float volume() const { return volume_; }
    void setVolume(float volume);

signals:
    void volumeChanged();

private:
    void post(std::function<void()> work);
    void readVolume();
    void show(float volume);

    float volume_ = 0;
    int writes_ = 0;  ///< By the user; a volume that was read before the last one is out of date.
    std::unique_ptr<platform::AudioVolume> bound_;  ///< Only the worker touches it.
    QThreadPool worker_;                            ///< One thread, so requests keep their order.
};

}  // namespace Webcam

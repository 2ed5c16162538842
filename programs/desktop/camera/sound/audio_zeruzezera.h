#pragma once

#include <QObject>
#include <QStringList>
#include <QThreadPool>
#include <functional>
#include <vector>

#include "desktop/camera/sound/audio_input_device_zeruzezera.h"
#include "media/microphone_capture.h"

namespace Webcam {

/// The microphones of the PC and the one that recordings use: the user's choice, or a camera's own when that
/// is gone. Microphones are looked for on a thread of the object's own; all else is for the GUI thread. QML
/// knows it as "AudioZeruzezera".
class AudioZeruzezera : public QObject {
    Q_OBJECT
    Q_PROPERTY(QStringList audioDevices READ audioDevices NOTIFY audioDevicesChanged)
    Q_PROPERTY(
        int audioDeviceIndex READ audioDeviceIndex WRITE setAudioDeviceIndex NOTIFY audioDeviceIndexChanged)
    Q_PROPERTY(bool isSelectedMicrophoneFromCamera READ isSelectedMicrophoneFromCamera NOTIFY
                   isSelectedMicrophoneFromCameraChanged)
    Q_PROPERTY(bool supportAllowHostAdjustVolume READ supportAllowHostAdjustVolume NOTIFY
                   supportAllowHostAdjustVolumeChanged)
    Q_PROPERTY(bool audioDeviceValid READ audioDeviceValid NOTIFY audioDeviceValidChanged)

    // No view reads this; its name is kept.
    Q_PROPERTY(bool hasOstrelAudioDevice READ hasOstrelAudioDevice NOTIFY hasOstrelAudioDeviceChanged)

public:
    struct Cameras {
        /// Whether a camera is active, or a meeting that may have outlived its camera.
        std::function<bool()> hasActive;
        /// Whether the microphone of this name works, as far as the cameras can tell.
        std::function<bool(const QString& name)> isMicrophoneValid;
        /// What the user calls the camera with this device path; empty for one that isn't known yet.
        std::function<QString(const std::string& path)> nameOfCamera = [](const std::string&) {
            return QString();
        };
    };
    explicit AudioZeruzezera(Cameras cameras, QObject* parent = nullptr);
    ~AudioZeruzezera() override;

    /// As the user tells them apart: those of one name are called after their cameras.
    QStringList audioDevices() const;
    int audioDeviceIndex() const { return selected_.index; }
    bool isSelectedMicrophoneFromCamera() const;
    /// Only the second generation of cameras leaves its microphone's volume to the PC.
    bool supportAllowHostAdjustVolume() const { return supportAllowHostAdjustVolume_; }
    bool audioDeviceValid() const;
    bool hasOstrelAudioDevice() const;

    /// Whether the microphone with this id is plugged in. Cameras of one model share the name of theirs.
    bool has(const std::string& id) const;
    /// What a recording opens.
    const media::AudioInputDeviceInfo& selectedDevice() const { return selected_; }
    AudioInputDeviceZeruzezera& inputDevice() { return inputDevice_; }
    float microphoneVolume() const { return inputDevice_.volume(); }

    /// Looks for microphones, if a camera or a meeting is active. During a detection it looks once more after
    /// that.
    Q_INVOKABLE
    void detectAudioDevice();
    void detectAudioDeviceIfIdle();

public slots:
    /// Looks for microphones a second later, once for all changes until then.
    void onDeviceChanged();
    void setAudioDeviceIndex(int index);
    void clearSupportHostVolumeWhenNoCamera();

signals:
    void audioDevicesChanged();
    /// Another microphone may be the selected one.
    void audioDeviceIndexChanged();
    void isSelectedMicrophoneFromCameraChanged();
    void supportAllowHostAdjustVolumeChanged();
    void audioDeviceValidChanged();
    void hasOstrelAudioDeviceChanged();
    void audioInputLostDuringRecording();
    /// The user's choice is there, or back after another one stood in for it.
    void audioInputFound();
    void inputDeviceSwitchedByUser();

private:
    void apply(std::vector<media::AudioInputDeviceInfo> devices);
    void select(const media::AudioInputDeviceInfo& device);
    void storeSelection() const;

    const Cameras cameras_;
    AudioInputDeviceZeruzezera inputDevice_;
    std::vector<media::AudioInputDeviceInfo> devices_;
    media::AudioInputDeviceInfo selected_;
    QString currentName_;  ///< The selected microphone's, as shown and stored.
    bool scheduled_ = false;
    bool detecting_ = false;
    bool detectAgain_ = false;
    bool supportAllowHostAdjustVolume_ = false;
    QThreadPool worker_;
};

}  // namespace Webcam

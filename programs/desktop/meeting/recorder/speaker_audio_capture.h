#pragma once

#include <QObject>
#include <functional>
#include <future>
#include <memory>
#include <string>
#include <thread>

#include "desktop/meeting/recorder/audio_format_info.h"
#include "platform/devices/audio_capture.h"

namespace Webcam {

/// Like platform::AudioCapture::open, in whose place tests put devices of their own.
using OpenAudioStream = std::function<std::unique_ptr<platform::AudioCapture>(
    platform::AudioSource source, const std::string& id, platform::AudioFailure& failure)>;

/// Captures what the PC plays and what the microphone hears, on one thread with a clock of its own: every
/// 10 ms it hands over a block of each, which is silence where a device has delivered too little. The thread
/// that owns the object calls it.
class SpeakerAudioCapture : public QObject {
    Q_OBJECT

public:
    /// It runs on the capture's thread and must be quick; the data is valid during the call.
    using SyncCallback = std::function<void(const SyncBlocks& blocks)>;

    explicit SpeakerAudioCapture(OpenAudioStream open = platform::AudioCapture::open);
    ~SpeakerAudioCapture() override;

    /// An empty id stands for the default device. Waits up to 10 seconds; true when at least one of the two
    /// streams runs.
    [[nodiscard]] bool StartCaptureSync(const std::string& speakerId, const std::string& micId,
                                        SyncCallback callback);
    /// The callback is not called after it. Harmless when nothing runs.
    void StopCapture();

    /// Of the last start; all zero for a stream that didn't start.
    [[nodiscard]] AudioFormatInfo GetSpeakerFormat() const { return formats_.speaker; }
    [[nodiscard]] AudioFormatInfo GetMicFormat() const { return formats_.mic; }

signals:
    void audioSourceStartFailed(bool microphone_failed, bool speaker_failed);
    /// Another loudspeaker has become the default while a capture runs.
    void deviceChanged();

private:
    struct Formats {
        AudioFormatInfo speaker;
        AudioFormatInfo mic;
    };
    struct Request {
        std::string speakerId;
        std::string micId;
        SyncCallback callback;
        std::promise<Formats> started;
    };

    [[nodiscard]] static Formats awaitStart(std::future<Formats> started);
    void SyncTimeSliceThreadWin(const std::stop_token& stop, Request request) const;
    void StartDeviceMonitoring();
    void StopDeviceMonitoring();
    void OnDeviceChanged();

    const OpenAudioStream open_;
    Formats formats_;
    std::unique_ptr<platform::DefaultAudioWatch> notification_client_;
    std::jthread capture_thread_;
};

}  // namespace Webcam

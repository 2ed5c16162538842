#pragma once

#include <functional>
#include <span>
#include <stop_token>
#include <string>
#include <thread>
#include <vector>

#include "platform/devices/audio_capture.h"

namespace media {

/// A microphone as users choose it.
struct AudioInputDeviceInfo {
    static constexpr const char* kNone = "None";

    std::string name = kNone;  ///< kNone stands for the system's default microphone.
    std::string id = kNone;
    int index = 0;  ///< In the system's list.
    platform::AudioFormat
        format;          ///< As captured, so with two channels at most; all 0 when it can't be read.
    std::string camera;  ///< The display name of the camera that it is built into, if any.
};

std::vector<AudioInputDeviceInfo> GetAudioInputDevices();

/// Captures a microphone, on a thread of its own, from its construction to its destruction.
class MicrophoneCapture {
public:
    struct Callbacks {
        /// Interleaved samples with one or two channels, and what they are. Never called after the
        /// destruction.
        std::function<void(std::span<const std::byte> samples, const platform::AudioFormat& format)> onSound;
        /// The microphone didn't open, or delivers what can't be recorded; nothing will come. One that is
        /// unplugged later just falls silent.
        std::function<void()> onFailed;
    };

    /// Returns at once. Both callbacks come on the capture's thread, and mustn't destroy it.
    MicrophoneCapture(AudioInputDeviceInfo device, Callbacks callbacks);

private:
    void run(std::stop_token stop);

    const AudioInputDeviceInfo device_;
    const Callbacks callbacks_;
    std::jthread thread_;
};

/// Puts the means of the even channels on the left and those of the odd ones on the right. False for samples
/// other than floats and integers of 16 or 32 bits.
bool DownmixToStereo(const platform::AudioPacket& packet, const platform::AudioFormat& format,
                     std::vector<std::byte>& stereo);

}  // namespace media

#pragma once

#include <cstdint>
#include <fstream>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "platform/devices/audio_capture.h"

namespace uvc {

/// Writes the sound of the first camera microphone into a file, on a thread of its own, until it is
/// destroyed: 48 kHz, mono, 16 bits, without a header, in whole seconds.
class AudioRecorder {
public:
    /// Nothing, with a log line, when there is no such microphone or the file can't be written.
    static std::unique_ptr<AudioRecorder> start(const std::string& file);

private:
    AudioRecorder(std::unique_ptr<platform::AudioCapture> microphone, std::ofstream file);

    void run(const std::stop_token& stop);
    bool write(const platform::AudioPacket& packet);

    const std::unique_ptr<platform::AudioCapture> microphone_;
    std::ofstream file_;
    std::vector<std::int16_t> second_;
    std::jthread worker_;
};

}  // namespace uvc

#pragma once

#include <QString>
#include <cstdint>
#include <fstream>
#include <memory>
#include <span>
#include <vector>

#include "desktop/meeting/recorder/audio_task_queue.h"
#include "desktop/meeting/recorder/stream_resampler.h"

namespace vexa::asp {
class AspAlignHandlerImpl;
}

namespace Webcam {

/// Makes the one signal of a meeting from its two streams: both are resampled, then aligned and levelled, or
/// plainly mixed where the settings say so. One thread at a time uses it, for one recording.
class AudioMixer {
public:
    AudioMixer();
    ~AudioMixer();

    /// With the delay of the settings. Without it, the streams are plainly mixed.
    [[nodiscard]] bool startAlignment();
    /// For the first task, and again when the devices have changed.
    [[nodiscard]] bool setSpeakerFormat(const AudioFormatInfo& format);
    [[nodiscard]] bool setMicFormat(const AudioFormatInfo& format);
    /// Both formats must be set again before the next task.
    void releaseResamplers();
    /// Both resampled streams and the result are also written there as bare floats, while the settings ask
    /// for it. The folder is made.
    void openDebugFiles(const QString& folder);
    /// The remark ends their lines in the log.
    void closeDebugFiles(const char* remark);

    enum class Microphone { Heard, Muted };
    /// The task's part of the signal, valid until the next call; empty when the task is lost. A stream that
    /// comes alone keeps its full level.
    [[nodiscard]] std::span<const float> ProcessAudioTask(const AudioTask& task, Microphone microphone);

private:
    [[nodiscard]] std::span<const float> combine(std::span<const float> speaker, std::span<const float> mic);
    [[nodiscard]] std::span<const float> align(std::span<const float> speaker, std::span<const float> mic);
    [[nodiscard]] std::span<const float> MixAudio(std::span<const float> speaker, std::span<const float> mic);

    StreamResampler speaker_resampler_{"Speaker"};
    StreamResampler mic_resampler_{"Microphone"};
    std::unique_ptr<vexa::asp::AspAlignHandlerImpl> align_handler_;
    std::vector<float> mixed_;
    std::uint64_t processed_ = 0;
    std::ofstream speaker_pcm_debug_;
    std::ofstream mic_pcm_debug_;
    std::ofstream algo_pcm_debug_;
};

}  // namespace Webcam

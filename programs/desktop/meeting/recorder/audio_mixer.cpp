/*
 * Makes one mono signal from the loudspeaker and microphone blocks of a task. Each stream has its
 * own resampler, which also brings it to the task's frame count. A stream that comes alone is
 * returned as it is; two go through the alignment handler, or are averaged when there is no
 * handler, the settings don't want it or it fails. Results are views of buffers that the next task
 * uses again, so the caller must be done with one before it passes the next.
 */
#include "desktop/meeting/recorder/audio_mixer.h"

#include <QDir>
#include <algorithm>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/meeting/recorder/level_stats.h"
#include "desktop/meeting/recorder/mixed_signal.h"
#include "media/alignment/asp_align_handler.h"

namespace Webcam {
namespace {

/// The handler takes the real length from the first block.
constexpr int kFirstAlignBlock = 1024;

// Holds a pointer and no copy, so the samples must outlive it. The size is in bytes: 480 samples
// give 1920.
vexa::asp::AspAudioBuffer monoBuffer(std::span<const float> samples) {
    return {.data = samples.data(),
            .byteSize = static_cast<std::int32_t>(samples.size_bytes()),
            .channels = 1,
            .channelIndex = 0,
            .sampleRate = kMixedRate};
}

// On a stream that isn't open this only sets its error state, so combine() needn't ask each file
// before it writes.
void write(std::ofstream& file, std::span<const float> samples) {
    file.write(reinterpret_cast<const char*>(samples.data()),
               static_cast<std::streamsize>(samples.size_bytes()));
}

}  // namespace

AudioMixer::AudioMixer() = default;

// Debug files that are still open are closed by their own destructors, without a line in the log.
AudioMixer::~AudioMixer() {
    if (align_handler_) LOG_I() << "Audio alignment processor stopped!";
    releaseResamplers();
}

bool AudioMixer::startAlignment() {
    // One setting limits both directions, ahead and behind. It is clamped first, so a value out of
    // range becomes the nearest limit and doesn't reach the handler.
    const int delay = std::clamp(AppSettings::instance()->getAudioAlignDelay(), vexa::asp::kLowestDelayLimit,
                                 vexa::asp::kHighestDelayLimit);
    LOG_I() << "Audio alignment delay: " << delay;
    auto handler = std::make_unique<vexa::asp::AspAlignHandlerImpl>(
        vexa::asp::AspAlignConfig{.samplerate = kMixedRate,
                                  .cache = kFirstAlignBlock,
                                  .max_ahead_delay = delay,
                                  .max_behind_delay = delay});
    // The handler becomes a member only after Init has succeeded. Until then align_handler_ stays
    // as it was, and while it is null combine() mixes plainly.
    if (const int result = handler->Init(); result != vexa::asp::kAlignOk) {
        LOG_E() << "Failed to initialize audio alignment: " << result;
        return false;
    }
    align_handler_ = std::move(handler);
    LOG_I() << "Audio alignment initialized!";
    return true;
}

bool AudioMixer::setSpeakerFormat(const AudioFormatInfo& format) {
    return speaker_resampler_.InitializeResampler(format);
}

bool AudioMixer::setMicFormat(const AudioFormatInfo& format) {
    return mic_resampler_.InitializeResampler(format);
}

void AudioMixer::releaseResamplers() {
    if (speaker_resampler_.release()) LOG_I() << "Speaker resampler cleaned up!";
    if (mic_resampler_.release()) LOG_I() << "Mic resampler cleaned up!";
}

void AudioMixer::openDebugFiles(const QString& folder) {
    QDir().mkpath(folder);
    const std::filesystem::path path = QDir(folder).filesystemPath();
    // Opening empties a file left by an earlier recording in the same folder. Without the binary
    // flag, Windows would write each byte 0x0A as two and spoil the floats.
    speaker_pcm_debug_.open(path / "speaker_resampled_48000hz_mono.pcm", std::ios::binary);
    mic_pcm_debug_.open(path / "mic_resampled_48000hz_mono.pcm", std::ios::binary);
    algo_pcm_debug_.open(path / "algorithm_output_48000hz_mono.pcm", std::ios::binary);
}

void AudioMixer::closeDebugFiles(const char* remark) {
    const auto close = [remark](std::ofstream& file, const char* name) {
        if (!file.is_open()) return;
        file.close();
        LOG_I() << "PCM file closed for " << name << remark;
    };
    close(speaker_pcm_debug_, "speaker");
    close(mic_pcm_debug_, "mic");
    close(algo_pcm_debug_, "algorithm output");
}

std::span<const float> AudioMixer::ProcessAudioTask(const AudioTask& task, Microphone microphone) {
    // An empty block is passed on here too; the tests for a missing stream come only after both
    // resamplers have run.
    if (!speaker_resampler_.ResampleAudio(task.speaker_data)) {
        LOG_E() << "Failed to resample speaker audio";
        return {};
    }
    if (!mic_resampler_.ResampleAudio(task.mic_data)) {
        LOG_E() << "Failed to resample mic audio";
        return {};
    }
    const std::size_t count = task.target_frames;
    if (count == 0) {
        LOG_W() << "Audio task target frame count is zero, skipping";
        return {};
    }
    // Without a microphone block the loudspeaker isn't halved, and muting makes no difference. A
    // task with neither stream also ends here.
    if (task.mic_data.empty()) return speaker_resampler_.EnsureFixedFrameCount(count);
    const std::span<float> mic = mic_resampler_.EnsureFixedFrameCount(count);
    const bool muted = microphone == Microphone::Muted;
    // The samples are silenced but the stream stays, so a plain mix still halves the loudspeaker:
    // 0.8 becomes 0.4, where a missing microphone would leave 0.8.
    if (muted) std::ranges::fill(mic, 0.0f);
    if (task.speaker_data.empty()) return mic;

    const std::span<float> speaker = speaker_resampler_.EnsureFixedFrameCount(count);
    // Counts only tasks that have both streams, as the others have returned by now.
    if (++processed_ % kBlocksBetweenLogLines == 0) {
        LOG_I() << "[AIRecordDebug][Resampled] ts=" << task.timestamp.count() << " speaker_frames=" << count
                << " mic_frames=" << count << " muted=" << muted
                << ComputeLevelStats(speaker).describe("speaker") << ComputeLevelStats(mic).describe("mic");
    }
    return combine(speaker, mic);
}

std::span<const float> AudioMixer::combine(std::span<const float> speaker, std::span<const float> mic) {
    const AppSettings& settings = *AppSettings::instance();
    // The setting is read for each task, so a change takes effect within a running recording. It
    // can't bring in the handler if startAlignment wasn't called or failed.
    const auto result =
        align_handler_ && settings.getUseAlgoAlign() ? align(speaker, mic) : MixAudio(speaker, mic);
    const bool hasDebugFiles =
        speaker_pcm_debug_.is_open() || mic_pcm_debug_.is_open() || algo_pcm_debug_.is_open();
    // Turning the setting off leaves the files open. Turned on again, it appends right after the
    // last sample, and nothing in the files marks the gap.
    if (hasDebugFiles && settings.getEnableResampledPcmDebug()) {
        write(speaker_pcm_debug_, speaker);
        write(mic_pcm_debug_, mic);
        write(algo_pcm_debug_, result);
    }
    return result;
}

std::span<const float> AudioMixer::align(std::span<const float> speaker, std::span<const float> mic) {
    auto output = monoBuffer({});
    // The microphone is the first argument, the loudspeaker the second; swapping them would
    // exchange their roles in the alignment.
    const int code = align_handler_->Process(monoBuffer(mic), monoBuffer(speaker), output);
    // A good code alone isn't enough, since the handler may return no samples. The length is the
    // handler's own: 1920 bytes make 480 floats.
    if (code == vexa::asp::kAlignOk && output.data && output.byteSize > 0)
        return {output.data, static_cast<std::size_t>(output.byteSize) / sizeof(float)};
    LOG_W() << "Audio align process failed (code=" << code << "), falling back to MixAudio";
    return MixAudio(speaker, mic);
}

/// Both are equally long, and within -1 and 1, so the mix is too.
std::span<const float> AudioMixer::MixAudio(std::span<const float> speaker, std::span<const float> mic) {
    // The loudspeaker sets the length, and the buffer is kept between tasks, so equal blocks need
    // no new memory.
    mixed_.resize(speaker.size());
    // Halving first keeps the sum in range without clipping: 1.0 and 1.0 give 1.0, and 0.6 and
    // -0.2 give 0.2.
    std::ranges::transform(speaker, mic, mixed_.begin(),
                           [](float played, float heard) { return 0.5f * played + 0.5f * heard; });
    return mixed_;
}

}  // namespace Webcam

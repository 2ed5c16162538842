#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "desktop/meeting/recorder/audio_format_info.h"

namespace Webcam {

/// A copy of what both streams gave in the same 10 ms, waiting to be processed.
struct AudioTask {
    std::vector<std::byte> speaker_data;  ///< Empty when the stream doesn't run.
    std::vector<std::byte> mic_data;
    std::size_t target_frames = 0;  ///< How many samples of the mixed signal it stands for.
    std::chrono::milliseconds timestamp{};
};

/// Carries captured blocks to a processing thread of its own. The capture never waits for that thread: of
/// more than a second of sound the oldest is dropped.
class AudioTaskQueue {
public:
    using Process = std::function<void(const AudioTask& task)>;

    void start(Process process);
    /// Returns when all that was queued has been processed.
    void stop();
    /// Drops what was queued while no thread ran.
    void clear();

    /// For the capture's thread.
    void ProcessSyncAudioData(const SyncBlocks& blocks);

private:
    void push(AudioTask task);
    void AudioProcessingThread(const std::stop_token& stop, const Process& process);

    std::uint64_t accepted_ = 0;
    std::uint64_t dropped_ = 0;
    std::mutex queue_mutex_;
    std::condition_variable_any queue_cv_;
    std::deque<AudioTask> task_queue_;
    std::jthread processing_thread_;
};

}  // namespace Webcam

/*
 * Copies captured speaker and mic blocks into a bounded queue and hands them, oldest first, to a
 * callback on a thread of its own. ProcessSyncAudioData() checks the formats, works out the mixed
 * length and pushes; AudioProcessingThread() pops. One mutex guards the deque, and neither the
 * copying of the samples nor the callback runs under it. Blocks pushed while stop() waits are
 * still processed and prolong that wait.
 */
#include "desktop/meeting/recorder/audio_task_queue.h"

#include <utility>

#include "desktop/common/log.h"
#include "desktop/meeting/recorder/mixed_signal.h"
#include "media/recorder/sound_track.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

constexpr std::size_t kMostTasks = 100;
/// Waking the thread costs as much as processing a task, so it is woken for several; fewer wait at most so
/// long.
constexpr std::size_t kTasksWorthWaking = 5;
constexpr std::chrono::milliseconds kLongestWait{100};
constexpr int kDropsBetweenWarnings = 100;

std::string describe(const AudioFormatInfo& format) {
    return qelog::StringPrintf("(sr=%d, ch=%d, bpf=%d)", format.rate, format.channels, format.frameBytes());
}

void logCaptured(const SyncBlocks& blocks, std::size_t targetFrames) {
    LOG_I() << "[AIRecordDebug][CaptureIn] ts=" << blocks.timestamp.count()
            << " speaker_frames=" << blocks.speaker.frames() << " mic_frames=" << blocks.mic.frames()
            << " target_frames=" << targetFrames << " speaker_fmt" << describe(blocks.speaker.format)
            << " mic_fmt" << describe(blocks.mic.format) << " has_speaker=" << !blocks.speaker.data.empty()
            << " has_mic=" << !blocks.mic.data.empty();
}

}  // namespace

void AudioTaskQueue::start(Process process) {
    processing_thread_ =
        std::jthread(std::bind_front(&AudioTaskQueue::AudioProcessingThread, this), std::move(process));
}

void AudioTaskQueue::stop() {
    // Assigning an empty jthread requests the stop and joins; the stop token also ends a
    // wait_for() under way.
    processing_thread_ = {};
}

void AudioTaskQueue::clear() {
    const std::lock_guard lock(queue_mutex_);
    task_queue_.clear();
}

void AudioTaskQueue::ProcessSyncAudioData(const SyncBlocks& blocks) {
    const AudioBlock& speaker = blocks.speaker;
    const AudioBlock& mic = blocks.mic;
    // A side without data passes whatever its format, because a stream that doesn't run is
    // allowed.
    const auto isBroken = [](const AudioBlock& block) {
        return !block.data.empty() && !media::SoundTrack::canRecord(block.format);
    };
    if (isBroken(speaker) || isBroken(mic)) {
        LOG_E() << "Invalid capture format in ProcessSyncAudioData";
        return;
    }
    const AudioBlock& clock = speaker.data.empty() ? mic : speaker;
    if (clock.data.empty()) return;
    // The length is converted to the mixed rate, rounded down: 441 frames at 44100 Hz become 441 *
    // 48000 / 44100 = 480 samples.
    const std::size_t targetFrames =
        clock.frames() * kMixedRate / static_cast<std::size_t>(clock.format.rate);
    if (++accepted_ % kBlocksBetweenLogLines == 0) logCaptured(blocks, targetFrames);
    push({.speaker_data = {speaker.data.begin(), speaker.data.end()},
          .mic_data = {mic.data.begin(), mic.data.end()},
          .target_frames = targetFrames,
          .timestamp = blocks.timestamp});
}

void AudioTaskQueue::push(AudioTask task) {
    std::unique_lock lock(queue_mutex_);
    // Checked before the insertion, so the deque never holds more than 100 tasks.
    const bool full = task_queue_.size() >= kMostTasks;
    if (full) task_queue_.pop_front();
    task_queue_.push_back(std::move(task));
    const bool wake = task_queue_.size() >= kTasksWorthWaking;
    lock.unlock();
    // Notified after unlocking, so that the woken thread doesn't at once block on the mutex.
    if (wake) queue_cv_.notify_one();
    if (full && ++dropped_ % kDropsBetweenWarnings == 0)
        LOG_W() << "Audio processing queue full, dropping tasks. Total dropped: " << dropped_;
}

void AudioTaskQueue::AudioProcessingThread(const std::stop_token& stop, const Process& process) {
    platform::nameThisThread("meeting mixer");
    LOG_I() << "Audio processing thread started";
    std::unique_lock lock(queue_mutex_);
    // A stop request alone doesn't end the loop; the queue must be empty too.
    while (!stop.stop_requested() || !task_queue_.empty()) {
        if (task_queue_.empty()) {
            // The result doesn't matter: after five tasks, the timeout or a stop, the loop looks
            // at the queue again, so one to four tasks get processed as well.
            queue_cv_.wait_for(lock, stop, kLongestWait,
                               [this] { return task_queue_.size() >= kTasksWorthWaking; });
            continue;
        }
        const AudioTask task = std::move(task_queue_.front());
        task_queue_.pop_front();
        lock.unlock();
        process(task);
        lock.lock();
    }
    LOG_I() << "Audio processing thread stopped";
}

}  // namespace Webcam

/*
 * Records the loudspeaker and the microphone into one MP3 file and a series of slices. Captured
 * blocks go into a task queue, whose consumer mixes them and passes the result to the encoder, the
 * ring for sound marks and the slice writer. The state runs from Idle to Recording, to Paused and
 * back, and through Stopping or Cancelling to Idle again; blocks enter the queue only while
 * Recording. Whatever changes the mixer or the encoder must call stopProcessing first. A change of
 * device replaces the capture and the resamplers, while the files stay open.
 */
#include "desktop/meeting/recorder/ai_recorder.h"

#include <utility>

#include "desktop/camera/sound/audio_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/meeting/recorder/audio_encoder_ffmpeg.h"
#include "desktop/meeting/recorder/audio_mixer.h"
#include "desktop/meeting/recorder/audio_task_queue.h"
#include "desktop/meeting/recorder/capture_devices.h"
#include "desktop/meeting/recorder/level_stats.h"
#include "desktop/meeting/recorder/opus_file.h"

namespace Webcam {
namespace {

std::string describe(const AudioFormatInfo& format) {
    return qelog::StringPrintf("SR=%dHz, CH=%d, bytes_per_frame=%d", format.rate, format.channels,
                               format.frameBytes());
}

}  // namespace

AiRecorder::AiRecorder(AudioZeruzezera& microphones, OpenAudioStream open)
    : microphones_(microphones), capture_(std::move(open)), task_queue_(std::make_unique<AudioTaskQueue>()) {
    // Queued, so that receivers don't run inside the capture's own call.
    connect(&capture_, &SpeakerAudioCapture::audioSourceStartFailed, this,
            &AiRecorder::audioSourceStartFailed, Qt::QueuedConnection);
    connect(&capture_, &SpeakerAudioCapture::deviceChanged, this, &AiRecorder::onSpeakerDeviceChanged);
    connect(&microphones_, &AudioZeruzezera::audioDeviceIndexChanged, this, &AiRecorder::onMicDeviceChanged);
    connect(&slices_, &SliceWriter::oggSliceReady, this, &AiRecorder::oggSliceReady);
}

AiRecorder::~AiRecorder() {
    if (isRunning()) {
        // Receivers must not be called back by an object that is being destroyed.
        blockSignals(true);
        StopRecording(true);
    }
    // Covers a StopRecording(false) whose queued completion has not run yet; otherwise it does
    // nothing.
    completeStop();
}

bool AiRecorder::isRunning() const {
    return state_ == RecordingState::Recording || state_ == RecordingState::Paused;
}

bool AiRecorder::StartRecording(const QString& meeting_id, const QString& output_dir) {
    // This also refuses a start between StopRecording(false) and its queued completion, when the
    // state is still Stopping.
    if (state_ != RecordingState::Idle) {
        LOG_W() << "Cannot start recording, current state is " << static_cast<int>(state_.load());
        return false;
    }
    meeting_id_ = meeting_id;
    output_dir_ = output_dir;
    if (!prepareRecording()) {
        // The capture may already run when a later step fails, so it is stopped before the mixer
        // and the encoder go.
        capture_.StopCapture();
        mixer_.reset();
        mixed_encoder_.reset();
        return false;
    }
    slices_.start(meeting_id_, output_dir_);
    mark_ring_.start(meeting_id_);
    recorded_samples_ = 0;
    if (AppSettings::instance()->getEnableResampledPcmDebug()) mixer_->openDebugFiles(output_dir_ + "_debug");
    // The state changes last: blocks that arrive before everything is ready are dropped by the
    // capture's callback.
    startProcessing();
    state_ = RecordingState::Recording;
    LOG_I() << "Recording started: " << meeting_id_;
    return true;
}

/// The steps of a start that can fail.
bool AiRecorder::prepareRecording() {
    const auto step = [](bool succeeded, const char* success, const char* failure) {
        (succeeded ? LOG_I() : LOG_E()) << (succeeded ? success : failure);
        return succeeded;
    };
    mixer_ = std::make_unique<AudioMixer>();
    mixed_encoder_ = std::make_unique<AudioEncoderFFmpeg>();
    if (!mixer_->startAlignment()) return false;
    if (!step(startCapture(), "Audio capture started!", "Failed to start audio capture")) return false;
    LOG_I() << "Detected input formats: Speaker: " << describe(capture_.GetSpeakerFormat())
            << " Microphone: " << describe(capture_.GetMicFormat());
    // The formats are known only once the capture runs, which is why the resamplers are set up
    // after it.
    return step(mixer_->setSpeakerFormat(capture_.GetSpeakerFormat()), "Speaker resampler initialized!",
                "Failed to initialize speaker resampler") &&
           step(mixer_->setMicFormat(capture_.GetMicFormat()), "Microphone resampler initialized!",
                "Failed to initialize microphone resampler") &&
           step(mixed_encoder_->StartEncoding(output_dir_ + "/" + kMp3Name, AudioEncoderFFmpeg::Format::Auto,
                                              kMeetingFileRate, 1, kMixedRate, 1),
                "Mixed encoder initialized!", "Failed to start encoding");
}

bool AiRecorder::startCapture() {
    selected_mic_ = microphones_.selectedDevice();
    const std::string micId = GetSelectedMicDeviceId(selected_mic_, GetMicrophoneDevices());
    // Missing means that a microphone is chosen but not among the devices. Having chosen none at
    // all doesn't count.
    micMissing_ =
        micId.empty() && !selected_mic_.id.empty() && selected_mic_.id != media::AudioInputDeviceInfo::kNone;
    return capture_.StartCaptureSync({}, micId, [this](const SyncBlocks& blocks) {
        // The exchange tells the loss once for each start of the capture, and not at all if the
        // microphone was missing from the beginning.
        if (blocks.micGone && !micMissing_.exchange(true)) emit microphoneLost();
        // Blocks are dropped during a pause, so the file holds no silence for it and the recorded
        // duration stands still.
        if (state_ == RecordingState::Recording) task_queue_->ProcessSyncAudioData(blocks);
    });
}

void AiRecorder::startProcessing() {
    task_queue_->start([this](const AudioTask& task) {
        using enum AudioMixer::Microphone;
        // The mute is read for each block, so it takes effect without a restart.
        WriteMixedAudioBuffer(mixer_->ProcessAudioTask(task, muted_ ? Muted : Heard));
    });
}

/// Afterwards all that was captured has been written, and no other thread touches the recording.
void AiRecorder::stopProcessing() {
    // The capture goes first, so that no block arrives once the queue has stopped.
    capture_.StopCapture();
    task_queue_->stop();
}

void AiRecorder::WriteMixedAudioBuffer(std::span<const float> samples) {
    if (samples.empty()) return;
    if (++mixedBlocks_ % kBlocksBetweenLogLines == 0) {
        LOG_I() << "[AIRecordDebug][Mixed] mixed_frames=" << samples.size()
                << ComputeLevelStats(samples).describe("mixed");
    }
    mixed_encoder_->WriteSamples(samples.data(), samples.size());
    recorded_samples_ += samples.size();
    // A block after which the encoder reports an error reaches neither the ring nor the slices.
    if (mixed_encoder_->HasWriteError()) {
        LOG_E() << "MP3 encoding write error detected, emitting encodingError signal";
        emit encodingError();
        return;
    }
    mark_ring_.append(samples);
    slices_.append(samples);
}

bool AiRecorder::PauseRecording() {
    if (state_ != RecordingState::Recording) {
        LOG_W() << "Cannot pause recording, current state is not Recording";
        return false;
    }
    // The capture keeps running, and blocks already queued are still written.
    state_ = RecordingState::Paused;
    LOG_I() << "Recording paused: " << meeting_id_;
    return true;
}

bool AiRecorder::ContinueRecording() {
    if (state_ != RecordingState::Paused) {
        LOG_W() << "Cannot continue recording, current state is not Paused";
        return false;
    }
    state_ = RecordingState::Recording;
    LOG_I() << "Recording continued: " << meeting_id_;
    return true;
}

bool AiRecorder::StopRecording(bool wait_for_exit) {
    if (!isRunning()) {
        LOG_W() << "Cannot stop recording, current state is " << static_cast<int>(state_.load());
        return false;
    }
    // From here on a second stop or cancel is refused, and the capture's callback lets no more
    // blocks in.
    state_ = RecordingState::Stopping;
    stopProcessing();
    LOG_I() << "Audio capture stopped!";
    // The MP3 must be finished before mp3FileReady offers it to others.
    releaseRecording();
    emit mp3FileReady(meeting_id_, kMp3Name, output_dir_ + "/" + kMp3Name);
    mark_ring_.clear();
    slices_.finish();
    awaitsCompletion_ = true;
    if (wait_for_exit) {
        completeStop();
    } else {
        // The caller gets its result before the last signal, and the state stays Stopping until
        // the event loop runs this.
        QMetaObject::invokeMethod(this, &AiRecorder::completeStop, Qt::QueuedConnection);
    }
    return true;
}

void AiRecorder::completeStop() {
    // The flag lets the completion happen once, whether the queued call or the destructor comes
    // first.
    if (!std::exchange(awaitsCompletion_, false)) return;
    // Sent before becomeIdle, which clears the id. A slot connected directly can't start the next
    // recording yet, because the state is still Stopping.
    emit allMettingFileFlushComplete(meeting_id_);
    LOG_I() << "Recording stopped: " << meeting_id_;
    becomeIdle();
}

/// Finishes the MP3 and the debug files.
void AiRecorder::releaseRecording() {
    // Ended before the log line, so that the byte count includes what the encoder still held.
    mixed_encoder_->StopEncoding();
    LOG_I() << "Mixed encoder stopped! Total bytes written: " << mixed_encoder_->BytesWritten();
    mixed_encoder_.reset();
    // The state must still be Cancelling here, so becomeIdle may only follow later.
    mixer_->closeDebugFiles(state_ == RecordingState::Cancelling ? " (cancelled)" : "");
    mixer_.reset();
}

bool AiRecorder::CancelRecording() {
    if (!isRunning()) {
        LOG_W() << "Cannot cancel recording, current state is not Recording or Paused";
        return false;
    }
    state_ = RecordingState::Cancelling;
    stopProcessing();
    // No file is announced after a cancel, and the slices are given up instead of finished.
    slices_.cancel();
    releaseRecording();
    // After a normal stop the count stays until the next start, so the duration can still be read
    // then.
    recorded_samples_ = 0;
    LOG_I() << "Recording cancelled: " << meeting_id_;
    becomeIdle();
    return true;
}

void AiRecorder::becomeIdle() {
    state_ = RecordingState::Idle;
    meeting_id_.clear();
    output_dir_.clear();
    mark_ring_.start({});
}

std::uint64_t AiRecorder::GetRecordedDurationMs() const {
    // Multiplying first keeps the milliseconds: at 48000 samples a second, 72000 samples give
    // 1500, where dividing first would give 1000.
    return recorded_samples_ * 1000 / kMixedRate;
}

bool AiRecorder::WriteMarkOpusFromRingBuffer(const QString& meeting_id,
                                             const QString& opus_output_path) const {
    // MarkTaker calls this on its worker thread, so it works on a copy of the ring's samples and
    // leaves the mixer and the encoder alone.
    const std::vector<float> samples = mark_ring_.CopyMarkAudioRingPcm(meeting_id);
    if (samples.empty()) return false;
    if (opus_output_path.isEmpty()) {
        LOG_W() << "WriteMarkOpusFromRingBuffer: empty opus_output_path";
        return false;
    }
    return EncodePcm48kMonoToOpusAtPath(opus_output_path, samples);
}

void AiRecorder::onSpeakerDeviceChanged() {
    if (!isRunning()) return;
    LOG_I() << "System speaker device changed during recording, restarting capture...";
    RestartAudioCapture();
}

void AiRecorder::onMicDeviceChanged() {
    if (!isRunning()) return;
    const media::AudioInputDeviceInfo& selected = microphones_.selectedDevice();
    // The same id needs a restart only if that microphone was missing, as when it is plugged in
    // again.
    if (selected.id == selected_mic_.id && !micMissing_) {
        LOG_I() << "Mic device index changed but device name/ID unchanged, skipping reinitialization";
        return;
    }
    // Where there is no loudspeaker either, a restart would end the recording.
    if (micMissing_ && microphones_.audioDevices().isEmpty()) {
        LOG_I() << "No microphone is left, its stream stays silent until there is one";
        return;
    }
    LOG_I() << "Mic device changed: " << selected_mic_.name << " -> " << selected.name;
    LOG_I() << "Mic device changed during recording, restarting capture...";
    RestartAudioCapture();
}

/// The recording goes on in the same files.
void AiRecorder::RestartAudioCapture() {
    LOG_I() << "Restarting audio capture...";
    // The queue's thread uses the mixer, so it has to rest before the resamplers are replaced.
    stopProcessing();
    mixer_->releaseResamplers();
    if (const char* failure = reopenDevices()) {
        LOG_E() << failure;
        capture_.StopCapture();
        // The state is still Recording during a restart, so the new capture may have queued blocks
        // already. They are discarded because nothing will process them.
        task_queue_->clear();
        // The state is left as it is, so the recording still has to be stopped or cancelled, and a
        // later change of device tries again.
        emit captureError(failure);
        return;
    }
    startProcessing();
    LOG_I() << "Audio capture restarted successfully after device change";
    emit captureRestarted();
}

/// Null, or what went wrong.
const char* AiRecorder::reopenDevices() {
    // This also looks up the chosen microphone anew and decides again whether it is missing.
    if (!startCapture()) return "Failed to restart audio capture after device change";
    LOG_I() << "Audio capture restarted successfully after device change";
    LOG_I() << "New device formats after change:\n  Speaker: " << describe(capture_.GetSpeakerFormat())
            << "\n  Microphone: " << describe(capture_.GetMicFormat());
    if (!mixer_->setSpeakerFormat(capture_.GetSpeakerFormat()))
        return "Failed to reinitialize speaker resampler after device change";
    if (!mixer_->setMicFormat(capture_.GetMicFormat()))
        return "Failed to reinitialize mic resampler after device change";
    return nullptr;
}

}  // namespace Webcam

#include "moc_ai_recorder.cpp"

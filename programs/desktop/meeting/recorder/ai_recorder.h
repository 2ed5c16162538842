#pragma once

#include <QObject>
#include <atomic>
#include <cstdint>
#include <memory>
#include <span>

#include "desktop/meeting/ai_recording_enums.h"
#include "desktop/meeting/recorder/mark_ring.h"
#include "desktop/meeting/recorder/slice_writer.h"
#include "desktop/meeting/recorder/speaker_audio_capture.h"
#include "media/microphone_capture.h"

namespace Webcam {

class AudioEncoderFFmpeg;
class AudioMixer;
class AudioTaskQueue;
class AudioZeruzezera;

/// Records what the PC plays and what the microphone hears as one mono signal: into one MP3 file, into Opus
/// slices of five minutes, and into a ring from which the clips of marks are cut. It follows the default
/// loudspeaker and the selected microphone. All is for the GUI thread, unless said otherwise; a call that
/// doesn't fit the state answers false and changes nothing.
class AiRecorder : public QObject {
    Q_OBJECT

public:
    static constexpr const char* kMp3Name = "audio_paly_0.mp3";

    explicit AiRecorder(AudioZeruzezera& microphones, OpenAudioStream open = platform::AudioCapture::open);
    /// Completes a stop that is under way, with its signal. A running recording is finished without signals.
    ~AiRecorder() override;

    /// The folder must exist. Waits up to 10 seconds for the devices; one of the two is enough.
    [[nodiscard]] bool StartRecording(const QString& meeting_id, const QString& output_dir);
    /// Finishes the files at once. The stop is completed through the event loop, or before the call returns
    /// when `wait_for_exit` says so; until then the state is Stopping.
    bool StopRecording(bool wait_for_exit);
    /// Completes a stop that didn't wait. Otherwise it does nothing.
    void completeStop();
    /// Ends without a last slice and without any further signal of files; afterwards nothing writes into the
    /// folder, which is the caller's to remove.
    bool CancelRecording();
    bool PauseRecording();
    bool ContinueRecording();

    [[nodiscard]] RecordingState GetRecordingState() const { return state_; }
    /// Without pauses. It holds until the next start or cancel.
    [[nodiscard]] std::uint64_t GetRecordedDurationMs() const;

    /// A muted microphone is recorded as silence.
    void setMicrophoneMuted(bool muted) { muted_ = muted; }

    /// Writes the last 30 seconds of this meeting as an Opus file. It takes a while, so it is for a worker
    /// thread, which must end before the recorder does. False once the meeting is stopped.
    [[nodiscard]] bool WriteMarkOpusFromRingBuffer(const QString& meeting_id,
                                                   const QString& opus_output_path) const;

signals:
    /// The capture didn't start again after a change of devices; nothing more is recorded.
    void captureError(const QString& error);
    /// It comes through the event loop, after the start or the change of devices that it tells of.
    void audioSourceStartFailed(bool microphone_failed, bool speaker_failed);
    /// Nothing more comes from the microphone; the recording goes on without it.
    void microphoneLost();
    /// The devices were opened anew. If one of them is missing, audioSourceStartFailed follows.
    void captureRestarted();
    /// The MP3 can't be written. It comes from the processing thread, for each block until the stop.
    void encodingError();
    /// A slice is whole. Only the last has `check_disk_space` false.
    void oggSliceReady(const QString& meeting_id, const QString& slice_name, const QString& slice_path,
                       int slice_index, bool check_disk_space);
    void mp3FileReady(const QString& meeting_id, const QString& mp3_name, const QString& mp3_path);
    /// All files are written; the state is still Stopping.
    void allMettingFileFlushComplete(const QString& meeting_id);

private:
    [[nodiscard]] bool isRunning() const;
    [[nodiscard]] bool prepareRecording();
    [[nodiscard]] bool startCapture();
    void startProcessing();
    void stopProcessing();
    void releaseRecording();
    void becomeIdle();

    void onMicDeviceChanged();
    void onSpeakerDeviceChanged();
    void RestartAudioCapture();
    [[nodiscard]] const char* reopenDevices();

    void WriteMixedAudioBuffer(std::span<const float> samples);

    AudioZeruzezera& microphones_;
    media::AudioInputDeviceInfo selected_mic_;  ///< The microphone that is being recorded.
    /// It isn't heard, so its return is a change too.
    std::atomic<bool> micMissing_ = false;
    QString meeting_id_;
    QString output_dir_;
    std::atomic<RecordingState> state_ = RecordingState::Idle;
    std::atomic<std::uint64_t> recorded_samples_ = 0;
    std::atomic<bool> muted_ = false;
    std::uint64_t mixedBlocks_ = 0;

    // In the order of the sound's way. The queue's thread uses the four after it, and others only while it
    // doesn't run; the ring has a mutex of its own.
    SpeakerAudioCapture capture_;
    const std::unique_ptr<AudioTaskQueue> task_queue_;
    std::unique_ptr<AudioMixer> mixer_;
    std::unique_ptr<AudioEncoderFFmpeg> mixed_encoder_;
    MarkRing mark_ring_;
    SliceWriter slices_;
    bool awaitsCompletion_ = false;  ///< A stop has done all but tell that it is complete.
};

}  // namespace Webcam

#pragma once

#include <QObject>
#include <QVariantMap>
#include <atomic>
#include <functional>

#include "desktop/camera/sound/audio_zeruzezera.h"
#include "desktop/preview/previewer.h"
#include "media/recorder/recorder.h"

namespace Webcam {

/// Records the preview and the selected microphone into the user's folder, and says how it went.
class VideoRecording : public QObject {
    Q_OBJECT

public:
    /// Usage events go to `report`.
    VideoRecording(const AudioZeruzezera& microphones,
                   std::function<void(const char* event, const QVariantMap& properties)> report);

    /// Takes the pictures of this stream, which was made with these checks.
    void follow(const Previewer& stream);
    Previewer::RecorderChecks checks();

    RecorderState state() const { return state_; }
    /// Minutes and seconds, as "62:05".
    QString time() const;
    bool stutters() const { return recorder_.stutters(); }
    bool mute() const { return recorder_.mute(); }
    void setMute(bool mute);

    /// From start() until it is told to stop or fails; state() follows a moment later.
    bool isActive() const { return recorder_.isActive(); }
    /// Whether the file takes the pictures of `next` after those of `before`.
    bool canFollow(const CaptureParams& before, const CaptureParams& next) const;

    /// `isVirtual`: the stream is the virtual camera's.
    void start(bool isVirtual);
    void stop(FinishRecordReason reason);
    /// Stops because of something that the user is told with this translation key. Nothing while none runs.
    void breakOff(const QString& reason);
    /// The stream sends no more pictures.
    void onStalled() { recorder_.stop(media::RecorderError::CameraDisconnected); }
    void pause() { recorder_.pause(); }
    void resume(bool isVirtual);
    /// Stops, and returns when the file is whole.
    void finish(FinishRecordReason reason);

    /// The file that was being recorded when the program last ended without a word, as after a crash or a
    /// power failure. It plays up to its last seconds. Empty when there is none, and from the second call on.
    QString takeCutOff();

    /// Another stream is on its way. None of its pictures is taken before awaitEffects().
    void skipPictures();
    /// Takes the pictures from now on; those of the virtual camera when it shows the chosen effects.
    void awaitEffects(bool isVirtual);
    /// Answers effectsAwaited().
    void takePictures(int beginning);

signals:
    /// No picture is taken until takePictures() tells that the effects show which the user has chosen.
    void effectsAwaited(int beginning);
    void stateChanged();
    void timeChanged();
    void muteChanged();
    /// There is a file, whatever has ended the recording.
    void saved(const QString& folder);
    /// Why it has ended by itself, or hasn't begun, as a translation key.
    void failed(const QString& reason);

private:
    void onState(RecorderState state, RecorderError error);
    void onDuration(qint64 milliseconds);
    void onFinished(RecorderError error);
    void onMicrophoneLost();

    const AudioZeruzezera& microphones_;
    const std::function<void(const char* event, const QVariantMap& properties)> report_;
    RecorderState state_ = RecorderState::Idle;
    FinishRecordReason reason_ = FinishRecordReason::Default;
    QString folder_;
    QString file_;
    std::string microphone_;  ///< The id of the one that is being recorded.
    qint64 seconds_ = 0;
    int beginnings_ = 0;  ///< Also after pauses and with each other stream.
    /// Since when the pictures are those that the last of them waits for.
    std::atomic<std::int64_t> recordedFrom_ = Previewer::kNever;
    media::Recorder recorder_;
};

}  // namespace Webcam

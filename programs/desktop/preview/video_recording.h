#pragma once

#include <QObject>
#include <QVariantMap>
#include <functional>

#include "desktop/camera/sound/audio_zeruzezera.h"
#include "desktop/preview/preview_record_enums.h"
#include "media/recorder/recorder.h"

namespace Webcam {

/// Records the preview and the selected microphone into the user's folder, and says how it went.
class VideoRecording : public QObject {
    Q_OBJECT

public:
    /// Usage events go to `report`.
    VideoRecording(const AudioZeruzezera& microphones,
                   std::function<void(const char* event, const QVariantMap& properties)> report);

    /// Where the pictures go.
    media::Recorder& recorder() { return recorder_; }

    RecorderState state() const { return state_; }
    /// Minutes and seconds, as "62:05".
    QString time() const;
    bool mute() const { return recorder_.mute(); }
    void setMute(bool mute);

    /// From start() until it is told to stop or fails; state() follows a moment later.
    bool isActive() const { return recorder_.isActive(); }
    /// The file takes the pictures of any stream of its shape. AVI holds a camera's samples as they are.
    bool takesOtherStreams() const { return file_.endsWith(".mp4"); }

    void start();
    void stop(FinishRecordReason reason);
    void pause() { recorder_.pause(); }
    void resume() { recorder_.resume(); }
    /// Stops, and returns when the file is whole.
    void finish(FinishRecordReason reason);

    /// The file that was being recorded when the program last ended without a word, as after a crash or a
    /// power failure. It plays up to its last seconds. Empty when there is none, and from the second call on.
    QString takeCutOff();

signals:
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
    QString microphone_;
    qint64 seconds_ = 0;
    media::Recorder recorder_;
};

}  // namespace Webcam

/*
 * Drives the recorder for the preview and turns its reports into signals, usage events and a file
 * that is kept or taken away. start() checks, makes the file and leaves a note of it on disk.
 * Pictures then go straight from the stream to the recorder, while the recorder's states and
 * lengths are queued to this object's thread, where the plain fields are changed. Each Idle state
 * ends in onFinished(), which judges the file and drops the note. Pictures count only from
 * recordedFrom_ on, which start, resume and each change of stream set anew.
 */
#include "desktop/preview/video_recording.h"

#include <QCoreApplication>
#include <QFileInfo>

#include "desktop/common/app_settings.h"
#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/preview/media_file.h"
#include "desktop/preview/preview_facts.h"
#include "foundation/files.h"
#include "media/recorder/disk_room.h"
#include "platform/devices/microphone_access.h"

namespace Webcam {
namespace {

// Compares the pairs as numbers while compiling, since onState() casts one enum to the other: a
// renumbered value stops the build instead of showing a wrong state.
template <class Theirs, class Ours>
constexpr bool equal(std::initializer_list<std::pair<Theirs, Ours>> pairs) {
    return std::ranges::all_of(pairs, [](auto pair) { return int(pair.first) == int(pair.second); });
}
// The views know the recorder's states and errors by the same numbers.
static_assert(equal<media::RecorderState, RecorderState>({
    {media::RecorderState::Idle, RecorderState::Idle},
    {media::RecorderState::Starting, RecorderState::Starting},
    {media::RecorderState::Recording, RecorderState::Recording},
    {media::RecorderState::Paused, RecorderState::Paused},
    {media::RecorderState::Stopping, RecorderState::Stopping},
}));
static_assert(equal<media::RecorderError, RecorderError>({
    {media::RecorderError::NoError, RecorderError::NoError},
    {media::RecorderError::ResourceError, RecorderError::ResourceError},
    {media::RecorderError::CameraDisconnected, RecorderError::CameraDisconnected},
    {media::RecorderError::AudioDeviceLost, RecorderError::AudioDeviceLost},
    {media::RecorderError::InsufficientDiskSpace, RecorderError::InsufficientDiskSpace},
    {media::RecorderError::AudioDeviceOpenError, RecorderError::AudioDeviceOpenError},
    {media::RecorderError::Unknown, RecorderError::Unknown},
}));

/// A smaller file holds no picture yet.
constexpr qint64 kLargestHeader = 16 << 10;

/// As the usage statistics know it.
const char* nameOf(FinishRecordReason reason) {
    // Each case returns its own text; the empty one is left for a number outside the cases.
    switch (reason) {
        case FinishRecordReason::Default:
            return "default";
        case FinishRecordReason::MainWindowClicked:
            return "main_window_clicked";
        case FinishRecordReason::SwitchToolbar:
            return "switch_toolbar";
        case FinishRecordReason::AppClosed:
            return "app_closed";
        case FinishRecordReason::CameraDisconnected:
            return "camera_disconnected";
        case FinishRecordReason::Minimum:
            return "minimum";
        case FinishRecordReason::InsufficientDiskSpace:
            return "insufficient_disk_space";
        case FinishRecordReason::Others:
            return "others";
    }
    return "";
}

/// Names the running recording, so that the next start can tell of it.
std::filesystem::path noteOfRecording() {
    // start() writes the note, onFinished() removes it, and what is found by takeCutOff() stems
    // from a run that did not get that far.
    return (PathHelper::GetAppLocalDataDir() + "/recording.txt").toStdU16String();
}

/// A file that a recording has begun and not ended. Without a picture it is taken away.
bool holdsPictures(const QString& file) {
    // A missing file has size 0 and so counts as one without pictures. The limit is 16384 bytes: a
    // file of just that size is removed, one of 16385 is kept.
    if (QFileInfo(file).size() > kLargestHeader) return true;
    QFile::remove(file);
    return false;
}

// The translation key for the user, and the reason that the usage statistics get in place of the
// one given to stop().
struct Failure {
    const char* text;
    FinishRecordReason reason;
};

Failure failureOf(RecorderError error) {
    switch (error) {
        case RecorderError::ResourceError:
            return {"video_disk_no_enough", FinishRecordReason::InsufficientDiskSpace};
        case RecorderError::CameraDisconnected:
            return {"screen_stuttering", FinishRecordReason::CameraDisconnected};
        case RecorderError::AudioDeviceLost:
            return {"recording_stop_tip_because_mic_disconnect", FinishRecordReason::Others};
        case RecorderError::InsufficientDiskSpace:
            return {"recording_stop_tip_because_storage_lower_200MB",
                    FinishRecordReason::InsufficientDiskSpace};
        // Takes AudioDeviceOpenError and Unknown; start() also uses the latter's text when it
        // can't make a file.
        default:
            return {"video_record_error", FinishRecordReason::Others};
    }
}

}  // namespace

// The recorder is the last member, so it is built after the fields that its callbacks lead to, and
// destroyed before them.
VideoRecording::VideoRecording(const AudioZeruzezera& microphones,
                               std::function<void(const char*, const QVariantMap&)> report)
    : microphones_(microphones),
      report_(std::move(report)),
      // The recorder calls back on its own threads.
      recorder_({.onState =
                     [this](media::RecorderState state, media::RecorderError error) {
                         // Queued even if called on this object's own thread, so states arrive in
                         // order and the fields need no lock.
                         QMetaObject::invokeMethod(
                             this,
                             [=, this] {
                                 onState(static_cast<RecorderState>(state),
                                         static_cast<RecorderError>(error));
                             },
                             Qt::QueuedConnection);
                     },
                 .onDuration =
                     [this, told = qint64(0)](std::chrono::milliseconds length) mutable {
                         // It comes with each picture, and the clock shows seconds.
                         const qint64 seconds = length.count() / 1000;
                         // At 999 ms the second is still 0 and nothing is queued; at 1000 ms it is
                         // 1 and one call goes out, then none until 2000 ms. The value outlives a
                         // recording, so the next one may first send a 0, which onDuration()
                         // ignores.
                         if (std::exchange(told, seconds) == seconds) return;
                         QMetaObject::invokeMethod(
                             this, [=, this] { onDuration(length.count()); }, Qt::QueuedConnection);
                     }}) {
    connect(&microphones, &AudioZeruzezera::audioInputLostDuringRecording, this,
            &VideoRecording::onMicrophoneLost);
}

void VideoRecording::follow(const Previewer& stream) {
    const auto add = [this](const auto& picture, const VideoSourceInfo& source) {
        recorder_.add(picture, source);
    };
    // Direct, so the recorder gets the picture on the thread that emits it and no event loop
    // delays it. Pictures and packets share the lambda, and the recorder's overloads tell them
    // apart.
    connect(&stream, &Previewer::videoFrameProduced, this, add, Qt::DirectConnection);
    connect(&stream, &Previewer::videoPacketProduced, this, add, Qt::DirectConnection);
}

Previewer::RecorderChecks VideoRecording::checks() {
    // The stream asks through these for as long as it has them, and both reach into this object,
    // which must therefore outlive their use.
    return {.wantedFrom = [this] { return isActive() ? recordedFrom_.load() : Previewer::kNever; },
            .backlogged = [this] { return recorder_.isBacklogged(); }};
}

QString VideoRecording::time() const {
    // Minutes don't turn into hours: 3725 seconds give 62:05, and 6000 give 100:00, as 2 is only
    // the least width.
    return QString("%1:%2").arg(seconds_ / 60, 2, 10, QChar('0')).arg(seconds_ % 60, 2, 10, QChar('0'));
}

void VideoRecording::setMute(bool mute) {
    if (mute == recorder_.mute()) return;
    recorder_.setMute(mute);
    emit muteChanged();
}

void VideoRecording::start(bool isVirtual) {
    // Both are needed, as state_ lags behind the recorder. Just after a start it is still Idle
    // though the recorder is active; after a stop onFinished() may still have to read file_ and
    // reason_, which a new start would replace.
    if (state_ != RecorderState::Idle || isActive()) {
        LOG_W() << "recorder is not idle, ignore startRecord";
        return;
    }
    if (const std::string refusal = platform::microphoneRefusal(); !refusal.empty()) {
        emit failed(QString::fromStdString(refusal));
        return;
    }
    const AppSettings& settings = *AppSettings::instance();
    const bool isMp4 = settings.recordFormat() != "avi";
    const media::AudioInputDeviceInfo& microphone = microphones_.selectedDevice();
    const QString folder = settings.recordingPath();
    if (!media::hasRoomToRecord(folder.toStdU16String())) {
        emit failed("airecording.disk_full_before");
        return;
    }
    const auto file = newMediaFile(folder, QDateTime::currentDateTime(), isMp4 ? "mp4" : "avi");
    if (!file) {
        emit failed(failureOf(RecorderError::Unknown).text);
        return;
    }
    // Before the recorder starts, because checks() hands out recordedFrom_ as soon as it is
    // active, and a time left from the last recording would let early pictures in.
    awaitEffects(isVirtual);
    if (!recorder_.start({.path = file->toStdU16String(),
                          .isMp4 = isMp4,
                          .device = microphone,
                          .keepsRawSound = settings.enableDevelop()})) {
        QFile::remove(*file);
        return;
    }
    LOG_I() << "recording_path: " << *file;
    files::replace(noteOfRecording(), file->toStdString());
    // Set after the start, yet in time for onState(), which is queued and can't run before this
    // method returns to the event loop.
    folder_ = folder;
    file_ = *file;
    microphone_ = microphone.id;
    reason_ = FinishRecordReason::Default;
    report_("start_recording", {{"audio_device", QString::fromStdString(microphone.name)}});
}

void VideoRecording::stop(FinishRecordReason reason) {
    // Without this a late stop() would replace the reason of a recording that is already ending,
    // before onFinished() reports it.
    if (!isActive()) return;
    reason_ = reason;
    recorder_.stop();
}

/// AVI holds a camera's samples as they are. All else is encoded, and scaled to the file's size.
bool VideoRecording::canFollow(const CaptureParams& before, const CaptureParams& next) const {
    // Going from 1920x1080 to 1280x720 is fine, as both are wide; to 1080x1920 is not. A square
    // picture counts as wide.
    const bool isEncoded = file_.endsWith(".mp4") || (before.isVirtual && next.isVirtual);
    return isEncoded && (before.width < before.height) == (next.width < next.height);
}

void VideoRecording::breakOff(const QString& reason) {
    // stop() has the same check, but the message must not go out either when nothing runs. It goes
    // out at once, while saved() waits for the Idle state.
    if (!isActive()) return;
    stop(FinishRecordReason::Default);
    emit failed(reason);
}

void VideoRecording::resume(bool isVirtual) {
    awaitEffects(isVirtual);
    recorder_.resume();
}

void VideoRecording::skipPictures() {
    recordedFrom_ = Previewer::kNever;
    // Makes answers to earlier requests stale: if effects were awaited as number 3 and the stream
    // changes, the count is 4 and takePictures(3) does nothing.
    ++beginnings_;
}

void VideoRecording::awaitEffects(bool isVirtual) {
    skipPictures();
    // Only the virtual camera needs an answer from outside; for other streams the request is
    // answered right here.
    isVirtual ? emit effectsAwaited(beginnings_) : takePictures(beginnings_);
}

void VideoRecording::takePictures(int beginning) {
    constexpr std::int64_t kFrameTime = 1000 / kVirtualRate;  // The picture before may still be on its way.
    // The time is set one frame ahead, in milliseconds: a rate of 30 would give 33.
    if (beginning == beginnings_) recordedFrom_ = media::CameraStream::now() + kFrameTime;
}

// Must run on this object's thread, as posted events can only be sent from there. The recorder
// finishes first, so that its last state is already queued when the events are sent, and
// onFinished() has run on return.
void VideoRecording::finish(FinishRecordReason reason) {
    stop(reason);
    recorder_.finish();
    QCoreApplication::sendPostedEvents(this);  // How it ended, for which no event loop may run any more.
}

// To be called before the first start(), which replaces the note. During a recording it would take
// the running file for a cut-off one, and remove it if it is still small.
QString VideoRecording::takeCutOff() {
    const auto note = files::read(noteOfRecording());
    if (!note) return {};
    std::error_code ignored;
    std::filesystem::remove(noteOfRecording(), ignored);
    const QString file = QString::fromStdString(*note);
    return holdsPictures(file) ? file : QString();
}

/// The signal comes whenever the selected microphone is replaced, also while the recorded one is still there.
void VideoRecording::onMicrophoneLost() {
    if (!isActive() || microphone_ == media::AudioInputDeviceInfo::kNone || microphones_.has(microphone_))
        return;
    // Goes to the recorder with an error, not through stop(), so onFinished() derives both message
    // and reason from the error.
    recorder_.stop(media::RecorderError::AudioDeviceLost);
}

void VideoRecording::onState(RecorderState state, RecorderError error) {
    LOG_I() << "update record status: " << static_cast<int>(state) << ", error: " << static_cast<int>(error);
    state_ = state;
    // Goes out before onFinished() has judged the file. A slot that called start() straight from
    // here would replace file_ and reason_ too early.
    emit stateChanged();
    if (state == RecorderState::Idle) onFinished(error);
}

void VideoRecording::onDuration(qint64 milliseconds) {
    if (std::exchange(seconds_, milliseconds / 1000) == milliseconds / 1000) return;
    emit timeChanged();
    LOG_I() << "Update RecordingTime: " << time() << ", duration: " << milliseconds;
}

// Once the program closes, the signals from here are blocked until the method returns, but the
// usage event is still reported, as it is a plain call.
void VideoRecording::onFinished(RecorderError error) {
    // At the program's end no window is to come up for it.
    const QSignalBlocker untold(reason_ == FinishRecordReason::AppClosed ? this : nullptr);
    // Kept for the report, since the next line sets the clock back to 0.
    const qint64 seconds = seconds_;
    onDuration(0);
    std::error_code ignored;
    std::filesystem::remove(noteOfRecording(), ignored);
    // After a clean end the file only has to exist; after an error it must also be larger than a
    // header, or it is removed.
    const bool kept = error == RecorderError::NoError ? QFile::exists(file_) : holdsPictures(file_);
    const bool endedByUser =
        reason_ != FinishRecordReason::Default && reason_ != FinishRecordReason::CameraDisconnected;
    if (kept) emit saved(folder_);
    if (error == RecorderError::NoError) {
        // The recorder ended well, but the file is no longer in its place.
        if (!kept) emit failed("recording_is_gone");
    } else if (error == RecorderError::CameraDisconnected && endedByUser) {
        emit failed("recording_too_short");  // The user was quicker than the first picture.
    } else {
        // The error's reason wins over the one from stop(). In the branch above the user's own
        // stays, such as main_window_clicked.
        const Failure failure = failureOf(error);
        reason_ = failure.reason;
        emit failed(failure.text);
    }
    report_("finish_recording", {{"ending_reason", nameOf(reason_)},
                                 {"file_size", Helper::GetFileSize(file_)},
                                 {"kor_duration", seconds}});
}

}  // namespace Webcam

#include "moc_video_recording.cpp"

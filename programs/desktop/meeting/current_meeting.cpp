#include "desktop/meeting/current_meeting.h"

#include <QFile>

#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "desktop/meeting/recorder/ai_recorder.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kTick = 100ms;
/// Others fill the disk too, and the last slice needs room.
constexpr auto kDiskCheck = 10s;
// In MiB.
constexpr qint64 kRoomToStart = 500;
constexpr qint64 kRoomToGoOn = 200;

}  // namespace

CurrentMeeting::CurrentMeeting(AiRecorder& recorder, MeetingStore& store)
    : recorder_(recorder), store_(store) {
    ticker_.setInterval(kTick);
    connect(&ticker_, &QTimer::timeout, this, &CurrentMeeting::followDuration);
    diskWatch_.setInterval(kDiskCheck);
    connect(&diskWatch_, &QTimer::timeout, this, &CurrentMeeting::checkDisk);
    connect(&marks_, &MarkTaker::taken, this, &CurrentMeeting::addMark);
    connect(&recorder, &AiRecorder::captureError, this, [this] { stop(Ending::RecorderFailed); });
    connect(&recorder, &AiRecorder::encodingError, this, &CurrentMeeting::onEncodingError);
    connect(&recorder, &AiRecorder::oggSliceReady, this,
            [this](const QString&, const QString&, const QString&, int, bool check) {
                if (check) checkDisk();
            });
    connect(&recorder, &AiRecorder::allMettingFileFlushComplete, this, [this] { store_.finish(record_); });
}

MeetingState CurrentMeeting::state() const {
    switch (recorder_.GetRecordingState()) {
        case RecordingState::Recording:
            return MeetingState::Recording;
        case RecordingState::Paused:
            return MeetingState::Paused;
        default:
            return MeetingState::Idle;
    }
}

std::chrono::milliseconds CurrentMeeting::duration() const {
    return std::chrono::milliseconds(recorder_.GetRecordedDurationMs());
}

CurrentMeeting::Start CurrentMeeting::start() {
    waitUntilSaved();
    const std::optional<MeetingRecord> created = store_.create();
    if (!created) return Start::NoFolder;
    record_ = *created;
    const bool roomy = hasRoom(kRoomToStart);
    if (!roomy || !recorder_.StartRecording(record_.id(), record_.folder)) {
        store_.remove(record_);
        return roomy ? Start::RecorderFailed : Start::DiskFull;
    }
    marks_.begin(record_);
    toldDuration_ = 0s;
    ticker_.start();
    diskWatch_.start();
    emit durationChanged();
    emit marksChanged();
    emit stateChanged();
    return Start::Started;
}

void CurrentMeeting::pause() {
    if (recorder_.PauseRecording()) emit stateChanged();
}

void CurrentMeeting::resume() {
    if (recorder_.ContinueRecording()) emit stateChanged();
}

void CurrentMeeting::stop(Ending ending) {
    if (!isOn()) return;
    emit aboutToStop();
    marks_.finish();  // Clips are cut from what the stop clears.
    recorder_.StopRecording(false);
    record_.duration = duration();
    if (record_.status == MeetingRecord::Status::Recording) record_.status = MeetingRecord::Status::Finished;
    announceEnd(isFileGone() ? Ending::FileGone : ending);
}

void CurrentMeeting::cancel() {
    if (!isOn()) return;
    marks_.finish();
    recorder_.CancelRecording();
    store_.remove(record_);
    announceEnd(Ending::Cancelled);
}

void CurrentMeeting::waitUntilSaved() {
    recorder_.completeStop();
    store_.flush();
}

bool CurrentMeeting::hasRoom(qint64 mebibytes) const {
    const qint64 free = Helper::GetAvailableDiskSpace(record_.folder);
    if (free < mebibytes) LOG_W() << "only " << free << " MiB are free for the meeting";
    return free >= mebibytes;
}

/// Writing goes on without an error when the MP3 is deleted or moved.
bool CurrentMeeting::isFileGone() const {
    return !QFile::exists(record_.folder + "/" + AiRecorder::kMp3Name);
}

void CurrentMeeting::followDuration() {
    const std::chrono::milliseconds now = duration();
    const auto seconds = std::chrono::floor<std::chrono::seconds>(now);
    if (std::exchange(toldDuration_, seconds) != seconds) emit durationChanged();
    if (now >= longest_) stop(Ending::TooLong);
}

void CurrentMeeting::checkDisk() {
    if (!isOn()) return;
    if (isFileGone()) return stop(Ending::FileGone);
    if (!hasRoom(kRoomToGoOn)) stop(Ending::DiskFull);
}

void CurrentMeeting::onEncodingError() {
    if (!isOn()) return;
    record_.status = MeetingRecord::Status::Interrupted;
    stop(hasRoom(kRoomToGoOn) ? Ending::RecorderFailed : Ending::DiskFull);
}

void CurrentMeeting::addMark(const MeetingMark& mark) {
    record_.marks += mark;
    store_.save(record_);
    emit marksChanged();
}

void CurrentMeeting::announceEnd(Ending ending) {
    ticker_.stop();
    diskWatch_.stop();
    emit stateChanged();
    emit ended(ending);
}

}  // namespace Webcam

#include "moc_current_meeting.cpp"

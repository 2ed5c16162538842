/*
 * Gives each requested mark a number and the recorder's position at once, has its files written on
 * a single worker thread, and reports the result on the object's own thread. Sound, photos and
 * notes go straight to writeFile, while a picture of the screens first waits for the windows to
 * vanish and then goes through grabScreens. Both ways meet in post, and end in announce. Call
 * begin before the first mark and finish before the next begin, because announce still reads the
 * folder.
 */
#include "desktop/meeting/marks/mark_taker.h"

#include <QCoreApplication>
#include <QDir>

#include "desktop/meeting/marks/screen_mark_capture_helper.h"
#include "desktop/meeting/recorder/ai_recorder.h"
#include "desktop/preview/video_frames.h"
#include "foundation/files.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using AiRecordHelper::MarkRole;
using Kind = MeetingMark::Kind;

/// By then other programs have drawn what our windows covered.
constexpr auto kTimeToVanish = 200ms;
/// The user's, when the desktop asks him. Our windows are hidden for so long.
constexpr auto kTimeToAnswer = 60s;
/// The desktop's, when it needn't ask.
constexpr std::chrono::milliseconds kTimeToTake = 2s;

}  // namespace

MarkTaker::MarkTaker(const AiRecorder& recorder) : recorder_(recorder) {
    worker_.setObjectName("meeting marks");
    worker_.setMaxThreadCount(1);
    windowsGone_.setSingleShot(true);
    connect(&windowsGone_, &QTimer::timeout, this, &MarkTaker::grabScreens);
}

// Defined here because the header only declares ScreenCaptureWindowGuard, and unique_ptr needs the
// whole type to delete it.
MarkTaker::~MarkTaker() = default;

void MarkTaker::begin(const MeetingRecord& meeting) {
    meetingId_ = meeting.id();
    folder_ = meeting.folder;
    count_ = 0;
}

void MarkTaker::finish() {
    // A picture still waiting for its 200 ms is taken now rather than lost.
    if (windowsGone_.isActive()) grabScreens();
    // Jobs get 2000 ms; after that a question still open on the desktop is given up, so that the
    // unlimited wait below can end.
    if (!worker_.waitForDone(kTimeToTake.count())) question_.request_stop();
    worker_.waitForDone();
    // The worker has only queued its announcements. They are delivered here, so none arrives after
    // the meeting is over.
    QCoreApplication::sendPostedEvents(this, QEvent::MetaCall);
}

void MarkTaker::takeAudio() {
    // The position is that of the request, but the sound is copied from the ring only when the
    // worker reaches this job.
    writeFile(nextOrder({.kind = Kind::Audio}), MarkRole::AudioMarkOpus,
              [&recorder = recorder_, meetingId = meetingId_](const QString& path) {
                  return recorder.WriteMarkOpusFromRingBuffer(meetingId, path);
              });
}

void MarkTaker::takePhoto(const QVideoFrame& frame) {
    writeFile(nextOrder({.kind = Kind::Photo}), MarkRole::PhotoJpg,
              [frame](const QString& path) { return saveVideoFrame(frame, path); });
}

void MarkTaker::takeScreens() {
    // The guard lives from here until announce, and so also marks that a picture is under way.
    if (guard_) return;
    screens_ = nextOrder({.kind = Kind::Screen});
    emit windowsAsideChanged(true);
    guard_ = std::make_unique<ScreenCaptureWindowGuard>();
    windowsGone_.start(kTimeToVanish);
}

void MarkTaker::takeNote(const QString& text) {
    writeFile(nextOrder({.kind = Kind::Note, .text = text}), MarkRole::NoteText, [text](const QString& path) {
        return files::replace(path.toStdU16String(), text.toStdString() + "\n");
    });
}

/// An id such as "003_12-05" sorts the files, and tells a person where in the recording they belong.
MarkTaker::Order MarkTaker::nextOrder(MeetingMark mark) {
    mark.position = std::chrono::milliseconds(recorder_.GetRecordedDurationMs());
    const QString moment = clockText(mark.position).replace(':', '-');
    // A mark that fails later has used up its number, so the numbers on disk may have gaps.
    return {.mark = mark, .id = QString("%1_%2").arg(++count_, 3, 10, QChar('0')).arg(moment)};
}

void MarkTaker::writeFile(const Order& order, MarkRole role, std::function<bool(const QString&)> write) {
    post(order.mark, [folder = folder_, id = order.id, role, write = std::move(write)] {
        QString path;
        // The write runs only with a resolved path; an empty list tells announce that the mark
        // failed.
        const bool written = AiRecordHelper::ResolveMeetingMarkPath(folder, role, id, 0, path) && write(path);
        return written ? QStringList(path) : QStringList();
    });
}

void MarkTaker::grabScreens() {
    // Needed when finish calls this early, or the timer would take the picture a second time.
    windowsGone_.stop();
    question_ = std::stop_source();
    // The timer holds the stop source of this picture, so when it fires late it can't stop the
    // question of a later one.
    QTimer::singleShot(kTimeToAnswer, this, [question = question_]() mutable { question.request_stop(); });
    post(screens_.mark, [folder = folder_, id = screens_.id, stop = question_.get_token()] {
        QStringList paths;
        CaptureAllMonitorsToMarkFiles(folder, id, paths, stop);
        return paths;
    });
}

void MarkTaker::post(const MeetingMark& mark, std::function<QStringList()> writeFiles) {
    worker_.start([this, mark, writeFiles = std::move(writeFiles)] {
        // The files are written in the capture's initialiser, thus on the worker; only announce
        // runs on this object's thread.
        QMetaObject::invokeMethod(this, [this, mark, paths = writeFiles()] { announce(mark, paths); });
    });
}

void MarkTaker::announce(MeetingMark mark, const QStringList& paths) {
    const bool isScreen = mark.kind == Kind::Screen;
    if (isScreen) {
        guard_.reset();
        emit windowsAsideChanged(false);
    }
    // One file is enough: if one of two monitors fails, the mark is taken with the other's
    // picture.
    if (paths.isEmpty())
        return emit failed(isScreen ? "airecording.mark_screen_failed" : "airecording.mark_failed");
    for (const QString& path : paths)
        mark.files += QDir(folder_).relativeFilePath(path);
    emit taken(mark);
}

}  // namespace Webcam

#include "moc_mark_taker.cpp"

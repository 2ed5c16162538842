#pragma once

#include <QObject>
#include <QTimer>

#include "desktop/meeting/ai_recording_enums.h"
#include "desktop/meeting/marks/mark_taker.h"
#include "desktop/meeting/records/meeting_store.h"

namespace Webcam {

/// The meeting that is being recorded, from its folder to its entry in the list. It ends by itself at the
/// limits of duration and disk, when the recorder fails, and when its file is gone.
class CurrentMeeting : public QObject {
    Q_OBJECT

public:
    enum class Start { Started, DiskFull, NoFolder, RecorderFailed };
    enum class Ending { ByUser, WithProgram, Cancelled, TooLong, DiskFull, RecorderFailed, FileGone };

    CurrentMeeting(AiRecorder& recorder, MeetingStore& store);

    /// Nobody waits for the usual end in a test.
    void setLongest(std::chrono::milliseconds duration) { longest_ = duration; }

    /// Idle also while the last slice of a stopped meeting is being written.
    [[nodiscard]] MeetingState state() const;
    /// Recording or paused.
    [[nodiscard]] bool isOn() const { return state() != MeetingState::Idle; }
    /// Of this meeting, or of the last one.
    [[nodiscard]] const MeetingRecord& record() const { return record_; }
    [[nodiscard]] std::chrono::milliseconds duration() const;
    /// Only for a meeting that is on.
    [[nodiscard]] MarkTaker& marks() { return marks_; }

    /// Only while none is on. A failure leaves no folder behind.
    [[nodiscard]] Start start();
    void pause();
    void resume();
    /// The last slice is written in the background.
    void stop(Ending ending);
    /// Ends the meeting and deletes its folder.
    void cancel();
    /// Returns when a stopped meeting is whole on the disk.
    void waitUntilSaved();

signals:
    void stateChanged();
    /// At each new second.
    void durationChanged();
    void marksChanged();
    /// The last moment for a mark.
    void aboutToStop();
    /// Nothing more is recorded; the last files may still be on their way.
    void ended(Webcam::CurrentMeeting::Ending ending);

private:
    [[nodiscard]] bool hasRoom(qint64 mebibytes) const;
    [[nodiscard]] bool isFileGone() const;
    void followDuration();
    void checkDisk();
    void onEncodingError();
    void addMark(const MeetingMark& mark);
    void announceEnd(Ending ending);

    AiRecorder& recorder_;
    MeetingStore& store_;
    std::chrono::milliseconds longest_ = std::chrono::hours(5);
    MeetingRecord record_;
    MarkTaker marks_{recorder_};
    std::chrono::seconds toldDuration_{};
    QTimer ticker_;
    QTimer diskWatch_;
};

}  // namespace Webcam

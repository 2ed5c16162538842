#pragma once

#include <QObject>
#include <QThreadPool>

#include "desktop/meeting/records/meeting_record.h"

namespace Webcam {

/// The meetings on this PC: one folder each, in the user's place for meetings or in an earlier one. The disk
/// is the truth. It is read and written on one thread of the store's own, in the order of the calls.
class MeetingStore : public QObject {
    Q_OBJECT

public:
    MeetingStore();

    /// The meetings that are over, the newest first, as they were at the last refresh().
    [[nodiscard]] const QList<MeetingRecord>& meetings() const { return meetings_; }
    /// Reads the folders anew. A meeting whose recording was broken off gets what can be saved of it.
    void refresh();

    /// Makes the folder of a meeting that begins now; nothing when it can't be made. One meeting at a time
    /// is open, until finish() or remove().
    [[nodiscard]] std::optional<MeetingRecord> create();
    void save(const MeetingRecord& record);
    /// Enters the sound files that are in the folder, and puts the meeting on the list.
    void finish(const MeetingRecord& record);
    /// Deletes the folder with all that is in it.
    void remove(const MeetingRecord& record);

    /// Returns when all is on the disk.
    void flush() { worker_.waitForDone(); }

signals:
    void meetingsChanged();

private:
    void show(const QList<MeetingRecord>& meetings);

    QList<MeetingRecord> meetings_;
    QString openFolder_;
    QThreadPool worker_;
};

}  // namespace Webcam

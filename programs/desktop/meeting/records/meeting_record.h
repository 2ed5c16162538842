#pragma once

#include <QDateTime>
#include <QList>
#include <QStringList>
#include <chrono>
#include <optional>

namespace Webcam {

/// A moment of a meeting that the user wants to keep.
struct MeetingMark {
    enum class Kind { Audio, Photo, Screen, Note };

    Kind kind = Kind::Audio;
    std::chrono::milliseconds position{};  ///< In the recording.
    QStringList files{};                   ///< Relative to the meeting's folder; one for each monitor.
    QString text{};                        ///< Of a note.

    bool operator==(const MeetingMark&) const = default;
};

/// What is known of one meeting. It is kept as "meeting.json" among the meeting's files, so a folder can be
/// moved or deleted as a whole.
struct MeetingRecord {
    enum class Status {
        Recording,
        Finished,
        Interrupted,  ///< The program or the disk gave out before the recording was finished.
    };

    QString folder;
    QDateTime started{};
    Status status = Status::Recording;
    std::chrono::milliseconds duration{};
    QString mp3{};  ///< The names of the sound files; they are entered when the recording is over.
    QStringList slices{};
    QList<MeetingMark> marks{};

    /// The name of its folder.
    [[nodiscard]] QString id() const { return folder.section('/', -1); }

    bool operator==(const MeetingRecord&) const = default;
};

/// As the file and the views know it: "audio", "photo", "screen" or "note".
[[nodiscard]] QString nameOf(MeetingMark::Kind kind);
/// "07:05", or "1:07:05" from the first hour on.
[[nodiscard]] QString clockText(std::chrono::milliseconds time);

/// Nothing when the folder has no record, or a damaged one.
[[nodiscard]] std::optional<MeetingRecord> readMeetingRecord(const QString& folder);
/// A failure is logged, and leaves the record before.
void writeMeetingRecord(const MeetingRecord& record);

}  // namespace Webcam

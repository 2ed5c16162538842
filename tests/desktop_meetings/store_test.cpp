/*
 * Checks how the store writes meetings to their folders and finds them again. A test creates
 * meetings, puts sound files into their folders and finishes some of them; a second store then
 * reads the same places, as the next start of the program does. The work is queued, so flush comes
 * before a result is read, and the list itself arrives by a posted event.
 */
#include "desktop/common/app_settings.h"
#include "desktop/meeting/records/meeting_store.h"
#include "support/command_output.h"
#include "support/running_program.h"

using namespace Webcam;
using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

class MeetingStoreTest : public testing::Test {
protected:
    /// Like the recorder's before it is finished: its header doesn't tell its length.
    static void writeMp3(const MeetingRecord& meeting, int seconds) {
        // ffmpeg writes to its standard output, where it can't go back to fill in the length. The
        // quotes keep a folder with a space in one piece.
        commandOutput("ffmpeg -v error -f lavfi -i sine=r=16000:d=" + std::to_string(seconds) +
                      " -f mp3 - >'" + meeting.folder.toStdString() + "/audio_paly_0.mp3'");
    }
    void write(const MeetingRecord& meeting, const std::string& name, const std::string& content) {
        pc_.write(meeting.folder.toStdString() + "/" + name, content);
    }
    /// What the next start of the program lists.
    QList<MeetingRecord> listed() {
        store_.flush();
        MeetingStore later;
        later.refresh();
        later.flush();
        QCoreApplication::sendPostedEvents(&later);
        return later.meetings();
    }

    // Comes first so that it exists before the settings and the store, and outlives them.
    ScratchPc pc_;
    AppSettings settings_;
    MeetingStore store_;
};

TEST_F(MeetingStoreTest, ListsMeetingsOfEveryPlaceThatTheUserHasChosen) {
    QList<MeetingRecord> meetings;
    // The same place twice must not list its meetings twice, and "%1" must not be taken for a
    // placeholder.
    for (const char* place : {"first", "first", "second %1"}) {
        settings_.setAiRecordingPath(QString::fromStdString(pc_.folder() / place));
        MeetingRecord meeting = store_.create().value();
        writeMp3(meeting, 1);
        // Each meeting starts a second after the one before. The newest is listed first, which is
        // why the expected list grows at its front.
        meeting.started = QDateTime::fromSecsSinceEpoch(1'800'000'000 + meetings.size());
        meeting.status = MeetingRecord::Status::Finished;
        meeting.duration = 1s;
        meeting.marks = {
            {.kind = MeetingMark::Kind::Note, .position = 500ms, .files = {"a"}, .text = "预算"}};
        store_.finish(meeting);
        // Set after finish, so the second store has to find the sound file by itself.
        meeting.mp3 = "audio_paly_0.mp3";
        meetings.prepend(meeting);
    }
    EXPECT_EQ(listed(), meetings);

    QDir(meetings.takeAt(1).folder).removeRecursively();
    EXPECT_EQ(listed(), meetings);
}

TEST_F(MeetingStoreTest, SavesWhatAKilledProgramLeft) {
    const MeetingRecord killed = store_.create().value();
    writeMp3(killed, 7);
    // Slice 10 is written before 9, and by the alphabet it would also come first. The list must
    // order them by number.
    for (const char* name : {"audio_media_10.opus", "audio_media_9.opus", "unfinished_audio_media_11.opus"})
        write(killed, name, "sound");
    store_.refresh();
    store_.flush();
    // The store that created the meeting still runs, so its refresh must not treat the recording
    // as left behind.
    EXPECT_EQ(readMeetingRecord(killed.folder)->status, MeetingRecord::Status::Recording) << "it still runs";

    const MeetingRecord withoutSound = store_.create().value();
    // Three bytes hold no sound, so this meeting isn't listed.
    write(withoutSound, "audio_paly_0.mp3", "ID3");

    const QList<MeetingRecord> meetings = listed();
    ASSERT_EQ(meetings.size(), 1);
    EXPECT_EQ(meetings[0].status, MeetingRecord::Status::Interrupted);
    // No length was stored, so it has to come from the seven seconds of sound itself.
    EXPECT_NEAR(double(meetings[0].duration.count()), 7000, 200);
    EXPECT_THAT(meetings[0].slices, ElementsAre("audio_media_9.opus", "audio_media_10.opus"));
    EXPECT_FALSE(QFile::exists(killed.folder + "/unfinished_audio_media_11.opus"));

    // The record breaks off in the middle. The meeting must be restored from its sound once more,
    // with the same duration.
    write(killed, "meeting.json", "{\"started\":");
    EXPECT_EQ(listed().value(0).duration, meetings[0].duration) << "a damaged record hides no recording";
}

}  // namespace

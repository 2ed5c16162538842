#include <QSignalSpy>
#include <numeric>

#include "desktop/meeting/recorder/audio_encoder_ffmpeg.h"
#include "desktop/meeting/recorder/mark_ring.h"
#include "desktop/meeting/recorder/opus_file.h"
#include "desktop/meeting/recorder/slice_writer.h"
#include "sound.h"
#include "support/full_disk.h"

using namespace Webcam;
using Format = AudioEncoderFFmpeg::Format;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Encoder : public InMeetingFolder {
protected:
    bool start(const QString& name, Format format = Format::Auto) {
        return encoder.StartEncoding(folder + "/" + name, format, 16000, 1, kRate, 0);
    }
    void write(const Sound& sound) { encoder.WriteSamples(sound.data(), sound.size()); }

    AudioEncoderFFmpeg encoder;
};

TEST_F(Encoder, WritesEveryFormatThatHasAContainerAndRefusesTheOthers) {
    for (const char* name : {"a.wav", "a.flac", "a.aac", "a.pcm"})
        EXPECT_FALSE(start(name)) << name;
    EXPECT_FALSE(start("a.mp3", static_cast<Format>(7)));
    EXPECT_FALSE(start("missing/a.mp3"));
    EXPECT_THAT(files(), IsEmpty());

    for (const char* name : {"a.MP3", "a.m4a", "a.opus", "a.ogg"}) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(start(name));
        EXPECT_FALSE(start("second.mp3"));
        write(tone(700, 0.7));
        write(tone(700, 0.003));
        encoder.StopEncoding();
        EXPECT_FALSE(encoder.IsEncoding() || encoder.HasWriteError());
        EXPECT_GT(encoder.BytesWritten(), 2000u);
        EXPECT_NEAR(secondsOfTone(decoded(folder + "/" + name), 700), 0.7, 0.025);
    }
}

TEST_F(Encoder, KeepsSoundThatIsShorterThanOneFrame) {
    ASSERT_TRUE(start("short.opus"));
    write(tone(700, 0.01));
    EXPECT_EQ(encoder.BytesWritten(), 0u);
    encoder.StopEncoding();
    EXPECT_EQ(decoded(folder + "/short.opus").size(), 480u);
}

TEST_F(Encoder, LeavesAnMp3ThatPlaysIfItIsNeverStopped) {
    ASSERT_TRUE(start("running.mp3"));
    for (int block = 0; block < 350; ++block)
        write(tone(700, 0.01));
    EXPECT_GT(secondsOfTone(decoded(folder + "/running.mp3"), 700), 2.5);
}

TEST_F(Encoder, TellsOfAnEndThatTheDiskRefusedUntilTheNextStart) {
    ASSERT_TRUE(start("a.opus"));
    write(tone(700, 0.5));
    {
        const FullDisk full;
        EXPECT_FALSE(encoder.HasWriteError());
        encoder.StopEncoding();
        EXPECT_FALSE(start("b.opus"));
    }
    EXPECT_TRUE(encoder.HasWriteError());
    EXPECT_EQ(encoder.BytesWritten(), 0u);
    EXPECT_TRUE(start("b.opus"));
    EXPECT_FALSE(encoder.HasWriteError());
}

class Slices : public InMeetingFolder {
protected:
    Slices() { slices.start("m1", folder); }

    /// Each as "name index check_disk_space", by their names.
    QStringList announced() {
        QCoreApplication::processEvents();
        QStringList lines;
        for (const QVariantList& slice : ready) {
            EXPECT_EQ(slice[0], "m1");
            EXPECT_EQ(slice[2], folder + "/" + slice[1].toString());
            lines += slice[1].toString() + " " + slice[3].toString() + " " + slice[4].toString();
        }
        lines.sort();
        return lines;
    }

    SliceWriter slices{kRate};
    QSignalSpy ready{&slices, &SliceWriter::oggSliceReady};
};

TEST_F(Slices, AreCutAtTheExactSampleAndTheRestBeginsTheNext) {
    slices.append(tone(500, 0.75));
    slices.append(tone(900, 1.5));
    slices.finish();
    EXPECT_THAT(announced(), ElementsAre("audio_media_0.opus 0 true", "audio_media_1.opus 1 true",
                                         "audio_media_2.opus 2 false"));
    const Sound first = decoded(folder + "/audio_media_0.opus");
    EXPECT_EQ(first.size(), 48000u);
    EXPECT_NEAR(secondsOfTone(first, 900), 0.25, 0.015);
    EXPECT_EQ(decoded(folder + "/audio_media_2.opus").size(), 12000u);
}

TEST_F(Slices, ThatFailLeaveAGapInTheNumbersAndNoFile) {
    {
        const FullDisk full(100);
        slices.append(tone(500, 1));
    }
    slices.append(tone(500, 1));
    slices.finish();
    EXPECT_THAT(announced(), ElementsAre("audio_media_1.opus 1 true"));
    EXPECT_THAT(files(), ElementsAre("audio_media_1.opus"));
}

TEST_F(Slices, OfACancelledRecordingAreNotAnnouncedInTheNext) {
    std::thread([&] { slices.append(tone(500, 1.5)); }).join();
    slices.cancel();
    EXPECT_THAT(files().filter("unfinished"), IsEmpty());

    slices.start("m1", folder);
    slices.append(tone(500, 0.1));
    slices.finish();
    EXPECT_THAT(announced(), ElementsAre("audio_media_0.opus 0 false"));
}

using Clips = InMeetingFolder;

TEST_F(Clips, AreTheLastThirtySecondsOfTheirOwnMeeting) {
    Sound counted(45 * kRate);
    std::iota(counted.begin(), counted.end(), 0.0f);
    MarkRing ring;
    ring.start("m1");
    EXPECT_THAT(ring.CopyMarkAudioRingPcm("m1"), IsEmpty());
    ring.append(std::span(counted).first(478));
    EXPECT_EQ(ring.CopyMarkAudioRingPcm("m1").size(), 478u);
    for (std::size_t at = 478; at < counted.size(); at += 478)
        ring.append(std::span(counted).subspan(at, std::min<std::size_t>(478, counted.size() - at)));

    EXPECT_TRUE(ring.CopyMarkAudioRingPcm("m1") == Sound(counted.begin() + 15 * kRate, counted.end()));
    EXPECT_THAT(ring.CopyMarkAudioRingPcm("m2"), IsEmpty());
    EXPECT_THAT(ring.CopyMarkAudioRingPcm(""), IsEmpty());
}

TEST_F(Clips, AreWholeOrNotThereAtAll) {
    EXPECT_TRUE(EncodePcm48kMonoToOpusAtPath(folder + "\\good.opus", tone(500, 0.2)));
    // The disk has room for the start of this one, which takes about 1.4 MB.
    const FullDisk full(1'200'000);
    Sound noise(110 * kRate);
    std::ranges::generate(noise, [] { return static_cast<float>(std::rand() % 100) / 1000; });
    EXPECT_FALSE(EncodePcm48kMonoToOpusAtPath(folder + "/broken.opus", noise));
    EXPECT_THAT(files(), ElementsAre("good.opus"));
}

}  // namespace

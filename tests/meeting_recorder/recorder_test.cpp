#include <QSignalSpy>

#include "desktop/camera/sound/audio_zeruzezera.h"
#include "desktop/common/kor_translator.h"
#include "desktop/meeting/recorder/ai_recorder.h"
#include "support/camsim.h"
#include "support/ffmpeg_tool.h"
#include "support/full_disk.h"
#include "support/sound_server.h"
#include "tone_devices.h"

using namespace Webcam;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Recorder : public InMeetingFolder {
protected:
    explicit Recorder(const OpenAudioStream& open = {})
        : recorder(microphones, open ? open : devices.opener()) {
        const auto note = [this](auto signal, const char* name) {
            QObject::connect(&recorder, signal, &receiver, [this, name] { told.push_back(name); });
        };
        note(&AiRecorder::captureError, "capture error");
        note(&AiRecorder::audioSourceStartFailed, "source failed");
        note(&AiRecorder::captureRestarted, "restarted");
        note(&AiRecorder::oggSliceReady, "slice");
        note(&AiRecorder::mp3FileReady, "mp3");
        note(&AiRecorder::allMettingFileFlushComplete, "complete");
    }

    void record(std::chrono::milliseconds time) {
        const std::uint64_t end = recorder.GetRecordedDurationMs() + time.count();
        ASSERT_TRUE(eventually([&] { return recorder.GetRecordedDurationMs() >= end; }));
    }
    void detectMicrophones() {
        QSignalSpy detected(&microphones, &AudioZeruzezera::audioDevicesChanged);
        microphones.detectAudioDevice();
        ASSERT_TRUE(detected.wait(30000));
    }
    [[nodiscard]] double recordedSeconds() const {
        return static_cast<double>(recorder.GetRecordedDurationMs()) / 1000;
    }
    [[nodiscard]] Sound mp3() const { return decoded(folder + "/audio_paly_0.mp3"); }

    KorTranslator translator;
    ToneDevices devices;
    AudioZeruzezera microphones{{.hasActive = [] { return true; }}};
    AiRecorder recorder;
    std::vector<std::string> told;
    QObject receiver;
};

TEST_F(Recorder, WritesBothVoicesWithoutThePauseIntoMp3SliceAndClip) {
    ASSERT_TRUE(recorder.StartRecording("m1", folder));
    EXPECT_FALSE(recorder.StartRecording("m2", folder) || recorder.ContinueRecording());
    record(700ms);
    ASSERT_TRUE(recorder.PauseRecording());
    EXPECT_FALSE(recorder.PauseRecording());
    const double beforePause = recordedSeconds();
    QTest::qWait(1200);
    EXPECT_LT(recordedSeconds(), beforePause + 1.02);  // At most what the queue held.
    EXPECT_TRUE(recorder.WriteMarkOpusFromRingBuffer("m1", folder + "/clip.opus"));
    EXPECT_FALSE(recorder.WriteMarkOpusFromRingBuffer("m2", folder + "/other.opus"));
    EXPECT_NEAR(secondsOf(decoded(folder + "/clip.opus")), recordedSeconds(), 0.001);
    ASSERT_TRUE(recorder.ContinueRecording());
    record(700ms);

    ASSERT_TRUE(recorder.StopRecording(false));
    EXPECT_FALSE(recorder.StartRecording("m2", folder) || recorder.StopRecording(false) ||
                 recorder.CancelRecording());
    EXPECT_FALSE(recorder.WriteMarkOpusFromRingBuffer("m1", folder + "/late.opus"));
    ASSERT_TRUE(eventually([&] { return recorder.GetRecordingState() == RecordingState::Idle; }));
    EXPECT_THAT(told, ElementsAre("mp3", "slice", "complete"));
    EXPECT_THAT(files(), ElementsAre("audio_media_0.opus", "audio_paly_0.mp3", "clip.opus"));
    for (const Sound& sound : {mp3(), decoded(folder + "/audio_media_0.opus")}) {
        EXPECT_NEAR(secondsOf(sound), recordedSeconds(), 0.04);
        EXPECT_GT(secondsOfTone(sound, ToneDevices::kSpeakerHertz), 0.7);
        EXPECT_GT(secondsOfTone(sound, ToneDevices::kMicHertz), 0.7);
    }
}

TEST_F(Recorder, CompletesAStopOnceAndBeforeItReturnsWhenAskedTo) {
    QObject::connect(&recorder, &AiRecorder::allMettingFileFlushComplete, &receiver, [&](const QString& id) {
        EXPECT_EQ(id, "m1");
        EXPECT_EQ(recorder.GetRecordingState(), RecordingState::Stopping);
        EXPECT_TRUE(QFile::remove(folder + "/audio_media_0.opus"));
    });
    for (const bool waitAtOnce : {true, false}) {
        ASSERT_TRUE(recorder.StartRecording("m1", folder));
        record(50ms);
        ASSERT_TRUE(recorder.StopRecording(waitAtOnce));
        if (!waitAtOnce) recorder.completeStop();
        EXPECT_EQ(recorder.GetRecordingState(), RecordingState::Idle);
        QCoreApplication::processEvents();
        EXPECT_THAT(std::exchange(told, {}), ElementsAre("mp3", "slice", "complete"));
    }
}

TEST_F(Recorder, CancelsWithoutAWordAndClosesTheDebugFilesWhateverTheSettingIsThen) {
    settings.setEnableResampledPcmDebug(true);
    recorder.setMicrophoneMuted(true);
    ASSERT_TRUE(recorder.StartRecording("m1", folder));
    record(600ms);
    settings.setEnableResampledPcmDebug(false);
    ASSERT_TRUE(recorder.CancelRecording());
    QCoreApplication::processEvents();

    EXPECT_EQ(recorder.GetRecordingState(), RecordingState::Idle);
    EXPECT_EQ(recorder.GetRecordedDurationMs(), 0u);
    EXPECT_THAT(told, IsEmpty());
    EXPECT_THAT(files(), ElementsAre("audio_paly_0.mp3"));
    EXPECT_EQ(secondsOfTone(mp3(), ToneDevices::kMicHertz), 0);
    const QFileInfoList debugFiles = QDir(folder + "_debug").entryInfoList(QDir::Files);
    EXPECT_EQ(debugFiles.size(), 3);
    for (const QFileInfo& file : debugFiles)
        EXPECT_TRUE(file.size() >= 60 * 480 * 4 && file.size() % (480 * 4) == 0) << file.size();
}

TEST_F(Recorder, UndoesAFailedStartAndStartsWithOneDevice) {
    EXPECT_FALSE(recorder.StartRecording("m1", folder + "/missing"));
    devices.mic = ToneDevices::floats(48000, 13);
    EXPECT_FALSE(recorder.StartRecording("m1", folder));
    devices = {.speaker = {}, .mic = {}};
    EXPECT_FALSE(recorder.StartRecording("m1", folder));
    EXPECT_THAT(files(), IsEmpty());

    devices = {.speaker = {}};
    ASSERT_TRUE(recorder.StartRecording("m1", folder));
    EXPECT_THAT(told, IsEmpty());
    record(100ms);
    EXPECT_THAT(told, ElementsAre("source failed", "source failed"));
}

TEST_F(Recorder, TellsOfAFullDiskAndAnnouncesOnlyWhatPlays) {
    const QSignalSpy mp3Ready(&recorder, &AiRecorder::mp3FileReady);
    bool failed = false;
    QObject::connect(&recorder, &AiRecorder::encodingError, &receiver, [&] { failed = true; });
    ASSERT_TRUE(recorder.StartRecording("m1", folder));
    record(1100ms);
    {
        const FullDisk full(QFileInfo(folder + "/audio_paly_0.mp3").size() + 100);
        ASSERT_TRUE(eventually([&] { return failed; }));
        ASSERT_TRUE(recorder.StopRecording(true));
    }
    QCoreApplication::processEvents();
    EXPECT_THAT(told, ElementsAre("mp3", "complete"));
    EXPECT_THAT(files(), ElementsAre("audio_paly_0.mp3"));
    EXPECT_GT(secondsOfTone(decoded(mp3Ready.at(0).at(2).toString()), ToneDevices::kMicHertz), 0.3);
}

TEST_F(Recorder, FollowsTheChoiceBetweenMicrophonesOfOneName) {
    const Camsim cameras({"--camera", "4c06", "--camera", "4c06"});
    detectMicrophones();
    ASSERT_EQ(microphones.audioDevices().value(0), microphones.audioDevices().value(1));
    microphones.setAudioDeviceIndex(0);
    ASSERT_TRUE(recorder.StartRecording("m1", folder));
    for (const int choice : {1, 1, 0}) {
        microphones.setAudioDeviceIndex(choice);
        EXPECT_EQ(devices.micId, microphones.selectedDevice().id);
    }
    EXPECT_THAT(told, ElementsAre("restarted", "restarted"));
}

class RecorderWithSoundServer : public Recorder {
protected:
    RecorderWithSoundServer() : Recorder(platform::AudioCapture::open) {}

    void playTone(int hertz, const std::string& sink) {
        server.play(
            madeByFfmpeg(pc.folder() / (sink + ".wav"),
                         "-f lavfi -i sine=duration=60:sample_rate=8000:frequency=" + std::to_string(hertz)),
            sink);
    }

    SoundServer server{pc};
};

TEST_F(RecorderWithSoundServer, FollowsTheDefaultLoudspeakerAndOutlivesTheMicrophone) {
    SoundServer::addLoudspeaker("headphones", 32000);
    playTone(500, "speaker");
    playTone(900, "headphones");
    playTone(1300, "room");
    detectMicrophones();
    ASSERT_TRUE(recorder.StartRecording("m1", folder));
    record(1s);
    SoundServer::control("set-default-sink headphones");
    record(1s);
    server.unplugMicrophone();
    record(1s);
    EXPECT_THAT(told, ElementsAre("restarted"));
    detectMicrophones();
    record(200ms);
    ASSERT_TRUE(recorder.StopRecording(true));

    EXPECT_THAT(told, ElementsAre("restarted", "mp3", "slice", "complete"));
    const Sound sound = mp3();
    EXPECT_NEAR(secondsOf(sound), recordedSeconds(), 0.04);
    EXPECT_GT(secondsOfTone(sound, 500), 0.4);
    EXPECT_GT(secondsOfTone(sound, 900), 1);
    EXPECT_GT(secondsOfTone(sound, 1300), 1);
}

TEST_F(RecorderWithSoundServer, HearsAMicrophoneThatIsBackBeforeItWasMissed) {
    detectMicrophones();
    ASSERT_TRUE(recorder.StartRecording("m1", folder));
    server.unplugMicrophone();
    server.plugMicrophone();
    playTone(1300, "room");
    record(200ms);
    detectMicrophones();
    record(1500ms);
    ASSERT_TRUE(recorder.StopRecording(true));
    EXPECT_GT(secondsOfTone(mp3(), 1300), 0.4);
}

TEST_F(RecorderWithSoundServer, GoesOnWhenTheSoundServerIsStartedAnew) {
    detectMicrophones();
    ASSERT_TRUE(recorder.StartRecording("m1", folder));
    record(200ms);
    server.restart();
    playTone(500, "speaker");
    ASSERT_TRUE(eventually([] {
        return SoundServer::control("list short source-outputs").find("protocol-native") != std::string::npos;
    }));
    record(1500ms);
    ASSERT_TRUE(recorder.StopRecording(true));
    EXPECT_GT(secondsOfTone(mp3(), 500), 0.4);
}

TEST_F(RecorderWithSoundServer, TellsWhenNoDeviceIsLeftAndStillWritesWhatItHas) {
    detectMicrophones();
    ASSERT_TRUE(recorder.StartRecording("m1", folder));
    record(200ms);
    qputenv("PULSE_SERVER", "unix:/nowhere");
    detectMicrophones();
    QCoreApplication::processEvents();
    EXPECT_EQ(recorder.GetRecordingState(), RecordingState::Recording);
    ASSERT_TRUE(recorder.StopRecording(false));
    ASSERT_TRUE(eventually([&] { return recorder.GetRecordingState() == RecordingState::Idle; }));
    EXPECT_THAT(told, ElementsAre("capture error", "source failed", "mp3", "slice", "complete"));
}

}  // namespace

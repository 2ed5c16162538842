/*
 * Records from a simulated camera into real files and decodes them again to see what was kept. The
 * camera's stream feeds the recorder from its callbacks, and the recorder reports state, error and
 * length through its own; the fixture stores these under one mutex and wakes the waiting test. A
 * test typically starts a recording, waits for a length or a state, disturbs the camera, the
 * microphone or the disk, and then asks end() for the outcome. The camera's flashes and beeps
 * serve to compare picture and sound.
 */
#include "media/recorder/recorder.h"

#include <condition_variable>
#include <deque>

#include <gmock/gmock.h>

extern "C" {
#include <libavcodec/packet.h>
#include <libavutil/frame.h>
}

#include "platform/system/clock.h"
#include "recorded_file.h"
#include "support/camsim.h"
#include "support/full_disk.h"
#include "support/scratch_pc.h"

namespace {

using namespace std::chrono_literals;
using namespace media;
using std::chrono::milliseconds;

// Pictures per second, and also the distance in picture numbers from one flash to the next: one
// flash a second.
constexpr int kRate = 30;

/// A camera whose picture feeds a recorder, as programs do it.
class RecorderTest : public testing::Test {
protected:
    RecorderTest() {
        const auto device = platform::listVideoStreamDevices().at(0);
        EXPECT_EQ(stream_.open(device, 1280, 720, kRate), platform::VideoStreamStart::Success);
        EXPECT_TRUE(comes([this] { return frames_ >= kRate / 2; }));  // By then the camera's clock is known.
    }

    // The ending of the name selects the container. With sound, at(0) throws if the PC has no
    // microphone; without it, the device stays unset.
    RecorderParams file(const char* name, bool withSound = true) const {
        RecorderParams params{.path = pc_.folder() / name, .isMp4 = std::string(name).ends_with("mp4")};
        if (withSound) params.device = GetAudioInputDevices().at(0);
        return params;
    }
    // The condition runs with the mutex held, so it may read the fields but must not lock again.
    // The long limit costs time only when a test fails.
    template <class Condition>
    bool comes(Condition condition) {
        std::unique_lock lock(mutex_);
        return changed_.wait_for(lock, 60s, condition);
    }
    bool reaches(RecorderState state) {
        return comes([&] { return state_ == state; });
    }
    // Measures what the recorder says it has recorded, not the time on the wall.
    bool lasts(milliseconds length) {
        return comes([&] { return length_ >= length; });
    }
    // The lock is given back before lasts() takes the same mutex, which would otherwise block for
    // good.
    bool goesOnFor(milliseconds time) {
        std::unique_lock lock(mutex_);
        const milliseconds length = length_ + time;
        lock.unlock();
        return lasts(length);
    }
    /// How the recording ended.
    RecorderError end() {
        // State and error are stored under one lock, so the error read here belongs to the state
        // that was waited for.
        EXPECT_TRUE(reaches(RecorderState::Idle));
        return error_;
    }

    // Members are destroyed from the bottom up: first the stream, which calls the recorder, then
    // the recorder, which uses the mutex and the fields. Keep this order, or a late callback would
    // reach something already gone.
    const ScratchPc pc_;
    const Camsim camera_;
    std::mutex mutex_;
    std::condition_variable changed_;
    RecorderState state_ = RecorderState::Idle;
    RecorderError error_ = RecorderError::NoError;
    // The last length reported. Tests that record several times and wait for a length set it to
    // zero in between, or the wait would end at once on the old value.
    milliseconds length_{0};
    int frames_ = 0;
    int sentForEachFrame_ = 1;       ///< More than one: the others got lost on this PC.
    std::vector<std::string> sent_;  ///< The camera's pictures while it was recorded.

    Recorder recorder_{{.onState =
                            [this](RecorderState state, RecorderError error) {
                                std::lock_guard lock(mutex_);
                                state_ = state;
                                error_ = error;
                                changed_.notify_all();
                            },
                        .onDuration =
                            [this](milliseconds length) {
                                std::lock_guard lock(mutex_);
                                length_ = length;
                                changed_.notify_all();
                            }}};
    CameraStream stream_{{.onFrame =
                              [this](const auto& frame, const auto& info) {
                                  // Gives each frame its place in the camera's count. With two
                                  // sent for each frame the places run 0, 2, 4, as if every other
                                  // picture had been lost.
                                  frame->pkt_pos = frames_ * sentForEachFrame_;
                                  // Called before the mutex is taken, because the recorder's own
                                  // callbacks lock it too.
                                  recorder_.add(frame, info);
                                  std::lock_guard lock(mutex_);
                                  ++frames_;
                                  changed_.notify_all();
                              },
                          .onSample =
                              [this](const auto& sample, const auto& info) {
                                  // The picture is noted before the recorder gets it, so that
                                  // whatever lands in the file is already in the list.
                                  if (recorder_.isActive())
                                      sent_.emplace_back(reinterpret_cast<const char*>(sample->data),
                                                         sample->size);
                                  recorder_.add(sample, info);
                                  return true;
                              },
                          .onLost = [this] { recorder_.stop(); },
                          .keepsPace = [this] { return recorder_.isActive(); }}};
};

/// How long after the nearest flash each beep comes; the camera sends both at once.
std::vector<double> beepsAfterFlashes(const RecordedFile& recorded) {
    // Flashes are a second apart, so a beep is normally at most half a second from the nearest.
    // Pairs 0.4 seconds or more apart are left out as unrelated: with flashes at 2 and 3, a beep
    // at 2.03 gives 0.03 and one at 2.45 gives nothing. Without flashes the result is empty.
    const auto flashes = recorded.flashes(kRate);
    std::vector<double> distances;
    for (const double beep : recorded.beeps()) {
        const auto nearest =
            std::ranges::min_element(flashes, {}, [&](double flash) { return std::abs(beep - flash); });
        if (nearest != flashes.end() && std::abs(beep - *nearest) < 0.4) distances.push_back(beep - *nearest);
    }
    return distances;
}

TEST_F(RecorderTest, KeepsPictureAndSoundTogetherOverAPause) {
    const RecorderParams params = file("recording.mp4");
    ASSERT_TRUE(recorder_.start(params));
    // A second start is refused and must leave the running recording as it is.
    EXPECT_FALSE(recorder_.start(params));
    ASSERT_TRUE(lasts(2300ms));
    recorder_.pause();
    const milliseconds paused = length_;
    // Not a whole number of seconds, so the flashes go on at another point of their rhythm. A
    // shift between picture and sound could not hide behind the period.
    std::this_thread::sleep_for(1250ms);
    EXPECT_EQ(length_, paused);
    recorder_.resume();
    ASSERT_TRUE(lasts(4600ms));
    recorder_.stop();
    ASSERT_EQ(end(), RecorderError::NoError);

    const RecordedFile recorded(params.path);
    EXPECT_EQ(recorded.videoCodec, "h264");
    EXPECT_EQ(recorded.audioCodec, "aac");
    const double length = std::chrono::duration<double>(length_).count();
    // One and a half pictures at 30 a second. The paused time must not show up in the file.
    EXPECT_NEAR(recorded.pictures.back().time, length, 0.05);
    EXPECT_NEAR(static_cast<double>(recorded.sound.size()) / recorded.rate, length, 0.2);

    const std::vector<double> distances = beepsAfterFlashes(recorded);
    ASSERT_GE(distances.size(), 3U);
    EXPECT_THAT(distances, testing::Each(testing::AllOf(testing::Ge(-0.06), testing::Le(0.06))));
    // The bounds above allow a constant offset; this one demands that it stays the same across the
    // pause.
    EXPECT_THAT(distances, testing::Each(testing::DoubleNear(distances.front(), 0.01)));
}

TEST_F(RecorderTest, GoesOnWithTheSoundAfterAHoleInIt) {
    const RecorderParams params = file("recording.mp4");
    ASSERT_TRUE(recorder_.start(params));
    // The microphone has to be open before it hangs. Hanging from the start is another case, which
    // ends with AudioDeviceOpenError.
    ASSERT_TRUE(reaches(RecorderState::Recording));
    Camsim::tell({"set", camera_.serial(), "hang.microphone=1"});
    ASSERT_TRUE(goesOnFor(2500ms));
    Camsim::tell({"set", camera_.serial(), "hang.microphone=0"});
    ASSERT_TRUE(goesOnFor(2500ms));
    recorder_.stop();
    ASSERT_EQ(end(), RecorderError::NoError);
    const RecordedFile recorded(params.path);
    const std::vector<double> distances = beepsAfterFlashes(recorded);
    ASSERT_FALSE(distances.empty());
    // The hole ends about 2.5 seconds before the file does, so a beep in the last 1.5 seconds
    // can't come from before it.
    EXPECT_GT(recorded.beeps().back(), recorded.pictures.back().time - 1.5) << "it came after the hole";
    EXPECT_NEAR(distances.back(), 0, 0.1);
}

TEST_F(RecorderTest, KeepsTheCamerasOwnPicturesInAvi) {
    RecorderParams params = file("recording.avi");
    params.keepsRawSound = true;
    // Muting silences the track in the video but doesn't leave it out, as the checks on the sound
    // below show.
    recorder_.setMute(true);
    ASSERT_TRUE(recorder_.start(params));
    ASSERT_TRUE(lasts(1s));
    recorder_.stop();
    ASSERT_EQ(end(), RecorderError::NoError);

    const RecordedFile recorded(params.path);
    EXPECT_EQ(recorded.videoCodec, "mjpeg");
    EXPECT_EQ(recorded.audioCodec, "pcm_s16le");
    auto next = sent_.begin();
    for (const RecordedFile::Picture& picture : recorded.pictures) {
        // The search goes on from the last match, so the pictures must be the camera's bytes,
        // unchanged and in order. Ones left out between them are allowed, and so is a repeated
        // one, since next stays on its match.
        next = std::find(next, sent_.end(), picture.packet);
        ASSERT_NE(next, sent_.end()) << "at " << picture.time;
    }
    // The length is checked first because Each() also passes on an empty list.
    EXPECT_GT(recorded.sound.size(), 0.7 * recorded.rate);
    EXPECT_THAT(recorded.sound, testing::Each(0));
    // Channels and rate are part of the name: two channels at 48000 give
    // "recording-2_48000_16.pcm".
    const std::string raw = "recording-" + std::to_string(params.device.format.channels) + "_" +
                            std::to_string(params.device.format.rate) + "_16.pcm";
    EXPECT_GT(std::filesystem::file_size(pc_.folder() / raw), 10'000U);
}

TEST_F(RecorderTest, FillsARecordingWithoutMicrophoneWithSilence) {
    for (const char* name : {"silent.mp4", "silent.avi"}) {
        const RecorderParams params = file(name, false);
        length_ = 0s;
        ASSERT_TRUE(recorder_.start(params));
        ASSERT_TRUE(lasts(500ms));
        recorder_.stop();
        ASSERT_EQ(end(), RecorderError::NoError);
        const RecordedFile recorded(params.path);
        EXPECT_FALSE(recorded.pictures.empty()) << name;
        // One value is kept per sample whatever the number of channels, so size divided by rate is
        // the length in seconds. The silence has to be as long as the pictures.
        EXPECT_NEAR(static_cast<double>(recorded.sound.size()) / recorded.rate,
                    std::chrono::duration<double>(length_).count(), 0.05)
            << name;
    }
}

TEST_F(RecorderTest, KnowsWhetherThePcKeptUpWithTheCamera) {
    // The third round shows that a bad recording doesn't leave its mark on the next one.
    for (const int sent : {1, 2, 1}) {
        sentForEachFrame_ = sent;
        length_ = 0s;
        ASSERT_TRUE(recorder_.start(file("recording.mp4", false)));
        ASSERT_TRUE(lasts(500ms));
        recorder_.stop();
        ASSERT_EQ(end(), RecorderError::NoError);
        EXPECT_EQ(recorder_.stutters(), sent > 1);
    }
}

/// Each way to fail has its own word, and none leaves a file behind that has no picture.
TEST_F(RecorderTest, SaysWhyNothingWasRecorded) {
    // Halves the waits for a microphone or a camera that doesn't answer.
    const platform::clock::Faster faster(2);
    const struct {
        const char* obstacle;
        RecorderError error;
    } cases[] = {{"fail.microphone", RecorderError::AudioDeviceOpenError},
                 {"hang.microphone", RecorderError::AudioDeviceOpenError},
                 {"hang.stream", RecorderError::CameraDisconnected}};
    const RecorderParams params = file("nothing.mp4");
    for (const auto& [obstacle, error] : cases) {
        Camsim::tell({"set", camera_.serial(), std::string(obstacle) + "=1"});
        std::this_thread::sleep_for(100ms);  // Pictures that are on their way.
        // The start itself succeeds even with the obstacle in place; the failure arrives later
        // with the Idle state.
        ASSERT_TRUE(recorder_.start(params));
        EXPECT_EQ(end(), error) << obstacle;
        EXPECT_FALSE(std::filesystem::exists(params.path)) << obstacle;
        // Taken away before the next case, or two obstacles would act together and the error could
        // be that of the wrong one.
        Camsim::tell({"set", camera_.serial(), std::string(obstacle) + "=0"});
    }
    recorder_.start(params);
    recorder_.stop();
    // Any error will do here. What counts is that a recording without a picture isn't called a
    // success.
    EXPECT_NE(end(), RecorderError::NoError) << "stopped before the first picture";
    EXPECT_FALSE(std::filesystem::exists(params.path));

    std::filesystem::create_directory(pc_.folder() / "folder.mp4");
    // A folder that doesn't exist, and a folder standing where the file should go.
    for (const char* nowhere : {"missing/file.mp4", "folder.mp4"}) {
        recorder_.start(file(nowhere));
        EXPECT_EQ(end(), RecorderError::ResourceError) << nowhere;
    }
    // Clearing up after a failure must not remove what was there before.
    EXPECT_TRUE(std::filesystem::exists(pc_.folder() / "folder.mp4"));
}

TEST_F(RecorderTest, EndsWellBeforeTheDiskIsFull) {
    const RecorderParams params = file("recording.mp4");
    ASSERT_TRUE(recorder_.start(params));
    ASSERT_TRUE(lasts(300ms));
    // Reports 500 MiB free, 500 x 1024 x 1024 bytes, without filling the disk. The recorder has to
    // notice during the recording and close the file properly.
    pc_.write("pc/facts.json", R"({"freeDiskBytes": 524288000})");
    EXPECT_EQ(end(), RecorderError::InsufficientDiskSpace);
    const RecordedFile recorded(params.path);
    ASSERT_FALSE(recorded.pictures.empty());
    EXPECT_NEAR(recorded.pictures.back().time, std::chrono::duration<double>(length_).count(), 0.05);
}

TEST_F(RecorderTest, NeverCallsAFileSavedThatTheDiskRefused) {
    for (const char* name : {"refused.avi", "refused.mp4"}) {
        length_ = 0s;
        ASSERT_TRUE(recorder_.start(file(name)));
        ASSERT_TRUE(reaches(RecorderState::Recording));
        // The limit comes only after recording has begun, so it hits the writing and not the
        // opening of the file.
        const FullDisk full(10'000);
        // The refusal may show up while recording or only when the file is finished, so either a
        // length or the Idle state ends the wait. Whichever it was is left open, and end()
        // decides.
        comes([this] { return length_ >= 500ms || state_ == RecorderState::Idle; });
        recorder_.stop();
        EXPECT_EQ(end(), RecorderError::ResourceError) << name;
    }
}

TEST_F(RecorderTest, LeavesAFileThatPlaysWhenTheDiskFillsAtOnce) {
    constexpr rlim_t kRoom = 1'200'000;
    for (const char* name : {"cut.mp4", "cut.avi"}) {
        const RecorderParams params = file(name);
        {
            // The limit is there from the start, with room for a few pictures. Nobody calls
            // stop(): the recorder has to end by itself. The inner block lifts the limit before
            // the file is read.
            const FullDisk full(kRoom);
            ASSERT_TRUE(recorder_.start(params));
            EXPECT_EQ(end(), RecorderError::ResourceError) << name;
        }
        const RecordedFile recorded(params.path);
        EXPECT_GE(recorded.pictures.size(), 3U) << name;
    }
}

TEST_F(RecorderTest, TakesACameraThatFallsSilentForALostOne) {
    const RecorderParams params = file("recording.mp4");
    ASSERT_TRUE(recorder_.start(params));
    ASSERT_TRUE(lasts(300ms));
    // Made faster only now, so that the first 300 ms are recorded at normal speed and just the
    // wait for the silent camera gets shorter.
    const platform::clock::Faster faster(10);
    Camsim::tell({"set", camera_.serial(), "hang.stream=1"});
    EXPECT_EQ(end(), RecorderError::CameraDisconnected);
    EXPECT_FALSE(RecordedFile(params.path).pictures.empty());
}

TEST_F(RecorderTest, SavesWhatItHasWhenTheCameraIsPulledOut) {
    const RecorderParams params = file("recording.mp4");
    ASSERT_TRUE(recorder_.start(params));
    ASSERT_TRUE(lasts(500ms));
    Camsim::tell({"unplug", camera_.serial()});
    // Pulling the camera out is reported through onLost, which calls stop(), so it ends like a
    // normal recording. A camera that merely falls silent gives CameraDisconnected instead.
    EXPECT_EQ(end(), RecorderError::NoError);
    EXPECT_FALSE(RecordedFile(params.path).pictures.empty());
}

}  // namespace

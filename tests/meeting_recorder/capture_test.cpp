#include <QSignalSpy>
#include <deque>
#include <numeric>

#include "desktop/meeting/recorder/capture_devices.h"
#include "desktop/meeting/recorder/capture_stream.h"
#include "tone_devices.h"

using namespace Webcam;
using namespace std::chrono_literals;
using platform::AudioCapture;
using platform::AudioPacket;
using testing::Each;
using testing::ElementsAre;

namespace {

/// A mono device at 1000 Hz, so a sample is a millisecond and a block has ten. Its samples count from 1.
class CountingDevice : public AudioCapture {
public:
    struct Packet {
        int frames = 0;
        bool silent = false;
    };

    const platform::AudioFormat& format() const override { return format_; }
    Read read(AudioPacket& packet, std::chrono::milliseconds) override {
        if (packets.empty()) return gone ? Read::Failed : Read::Nothing;
        const auto [frames, silent] = packets.front();
        packets.pop_front();
        samples_.resize(frames);
        std::ranges::generate(samples_, [this] { return ++count_; });
        packet = {.data = std::as_bytes(std::span(samples_)), .frames = frames, .silent = silent};
        return Read::Samples;
    }

    std::deque<Packet> packets;
    bool gone = false;

private:
    const platform::AudioFormat format_{.bits = 16, .channels = 1, .rate = 1000};
    std::vector<std::int16_t> samples_;
    std::int16_t count_ = 0;
};

class Stream : public testing::Test {
protected:
    std::vector<std::int16_t> block(std::chrono::milliseconds lag = {}) {
        const auto data = stream.takeBlock(lag).data;
        const auto* samples = reinterpret_cast<const std::int16_t*>(data.data());
        EXPECT_EQ(data.size(), 20u);
        return {samples, samples + data.size() / 2};
    }

    CountingDevice* device = new CountingDevice;
    CaptureStream stream{std::unique_ptr<AudioCapture>(device)};
};

TEST_F(Stream, JoinsPacketsOfAnySizeAndGivesSilenceForWhatIsMissing) {
    device->packets = {{3}, {4}};
    EXPECT_THAT(block(), Each(0));
    device->packets = {{1}, {.frames = 4, .silent = true}, {97}};
    EXPECT_THAT(block(), Each(0)) << "a late packet would interrupt the sound";
    device->packets = {{1}};
    EXPECT_THAT(block(), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 0, 0));
    EXPECT_THAT(block(), ElementsAre(0, 0, 13, 14, 15, 16, 17, 18, 19, 20));
    device->gone = true;
    for (int last = 30; last <= 110; last += 10)
        EXPECT_EQ(block().back(), last);
    EXPECT_THAT(block(), Each(0));
}

TEST_F(Stream, LosesNothingOfBurstsButDoesNotStayLate) {
    int last = 0;
    for (int tick = 0; tick < 700; ++tick) {
        if (tick % 20 == 0) device->packets = {{200}};
        ASSERT_EQ(block().back(), last += 10);
    }
    // The device gives 300 ms too much, once.
    device->packets = {{300}};
    for (int tick = 0; tick < 700; ++tick) {
        device->packets.push_back({10});
        last = block().back();
    }
    EXPECT_NEAR(last, 14300 - 100, 20);
}

TEST_F(Stream, LeavesSoundThatBeganDuringAStallAtItsTime) {
    device->packets = {{300}};
    int silent = 0;
    auto lag = 600ms;
    for (; block(lag).front() == 0; lag -= 10ms)
        ++silent;
    EXPECT_EQ(silent, 30 + 11) << "it began in the middle, and the reserve comes before it";
    for (int last = 20; last <= 300; last += 10)
        EXPECT_EQ(block(std::max(lag -= 10ms, 0ms)).back(), last);
}

class Capture : public InMeetingFolder {
protected:
    ToneDevices devices;
    SpeakerAudioCapture capture{devices.opener()};
    QSignalSpy failures{&capture, &SpeakerAudioCapture::audioSourceStartFailed};
};

TEST_F(Capture, RunsWithTheStreamsThatStartAndTellsWhichDidNot) {
    const auto good = ToneDevices::floats(22050, 2);
    const platform::AudioFormat packed{.bits = 24, .channels = 2, .rate = 48000};
    const struct {
        std::optional<platform::AudioFormat> speaker, mic;
        std::size_t speakerFrames, micFrames;
    } cases[] = {{{}, packed, 0, 0},
                 {good, packed, 220, 0},
                 {{}, good, 0, 220},
                 {ToneDevices::floats(44100, 2), ToneDevices::floats(48000, 1), 441, 480}};
    for (const auto& [speaker, mic, speakerFrames, micFrames] : cases) {
        devices = {.speaker = speaker, .mic = mic};
        std::atomic<int> calls = 0;
        const auto expectFrames = [&, speakerFrames = speakerFrames,
                                   micFrames = micFrames](const SyncBlocks& blocks) {
            EXPECT_EQ(blocks.speaker.frames(), speakerFrames);
            EXPECT_EQ(blocks.mic.frames(), micFrames);
            EXPECT_NEAR(blocks.timestamp.count(), QDateTime::currentMSecsSinceEpoch(), 20'000);
            ++calls;
        };
        const bool started = capture.StartCaptureSync({}, {}, expectFrames);
        EXPECT_EQ(started, speakerFrames + micFrames > 0);
        if (started) {
            EXPECT_FALSE(capture.StartCaptureSync({}, {}, expectFrames));
            EXPECT_TRUE(eventually([&] { return calls > 3; }));
        }
        capture.StopCapture();
    }
    EXPECT_THAT(failures,
                ElementsAre(QVariantList{true, true}, QVariantList{true, false}, QVariantList{false, true}));
}

TEST_F(Capture, GivesUpOnADeviceThatHangsAndOpensNoFurtherOne) {
    const platform::clock::Faster faster(100);
    std::atomic<int> opened = 0;
    SpeakerAudioCapture hanging([&](auto source, const auto& id, auto& failure) {
        ++opened;
        platform::clock::sleep(100s);
        return devices.opener()(source, id, failure);
    });
    const QSignalSpy failed(&hanging, &SpeakerAudioCapture::audioSourceStartFailed);
    EXPECT_FALSE(hanging.StartCaptureSync({}, {}, [](const SyncBlocks&) { ADD_FAILURE(); }));
    EXPECT_THAT(failed, ElementsAre(QVariantList{true, true}));
    EXPECT_EQ(opened, 1);
}

TEST_F(Capture, KeepsTheSoundOfAStall) {
    // The stall is the only time in which this device delivers: 500 ms of sound, as one packet.
    auto* device = new CountingDevice;
    SpeakerAudioCapture stalling([&](auto source, const auto&, auto&) {
        return std::unique_ptr<AudioCapture>(source == platform::AudioSource::Microphone ? device : nullptr);
    });
    std::vector<std::int16_t> heard;
    std::atomic<int> last = 0;
    bool stalled = false;
    ASSERT_TRUE(stalling.StartCaptureSync({}, {}, [&](const SyncBlocks& blocks) {
        const auto* samples = reinterpret_cast<const std::int16_t*>(blocks.mic.data.data());
        std::copy_if(samples, samples + blocks.mic.frames(), std::back_inserter(heard),
                     [](std::int16_t sample) { return sample != 0; });
        if (!heard.empty()) last = heard.back();
        if (std::exchange(stalled, true)) return;
        std::this_thread::sleep_for(520ms);
        device->packets = {{500}};
    }));
    EXPECT_TRUE(eventually([&] { return last == 500; }));
    stalling.StopCapture();
    EXPECT_EQ(heard.size(), 500U);
}

TEST(SelectedMicrophone, IsFoundByItsIdThenItsNameThenAPartOfIt) {
    const std::vector<platform::AudioEndpoint> devices = {{.id = "nameless"},
                                                          {.id = "long", .friendlyName = "USB HEADSET (2)"},
                                                          {.id = "first", .friendlyName = "Headset"},
                                                          {.id = "second", .friendlyName = "Headset"},
                                                          {.id = "odd", .friendlyName = "None such"}};
    const struct {
        const char *name, *id, *found;
    } cases[] = {{"Headset", "second", "second"},
                 {"Headset", "gone", "first"},
                 {"headset", "gone", "long"},
                 {"My headset", "gone", "first"},
                 {"Array", "gone", ""},
                 {"Headset", "", ""},
                 {"None", "None", ""}};
    for (const auto& [name, id, found] : cases)
        EXPECT_EQ(GetSelectedMicDeviceId({.name = name, .id = id}, devices), found) << name << ", " << id;
}

}  // namespace

#include <latch>
#include <limits>

#include "desktop/meeting/recorder/audio_mixer.h"
#include "sound.h"

using namespace Webcam;
using namespace std::chrono_literals;
using enum AudioMixer::Microphone;
using testing::Each;
using testing::ElementsAre;
using testing::FloatNear;

namespace {

constexpr AudioFormatInfo floats(int rate) {
    return {.samples = AudioFormatInfo::Samples::Float, .bits = 32, .channels = 1, .rate = rate};
}

template <class Sample>
std::vector<std::byte> bytesOf(const std::vector<Sample>& samples) {
    const auto bytes = std::as_bytes(std::span(samples));
    return {bytes.begin(), bytes.end()};
}

class Mixer : public InMeetingFolder {
protected:
    Mixer() { EXPECT_TRUE(mixer.setSpeakerFormat(floats(kRate)) && mixer.setMicFormat(floats(kRate))); }

    Sound process(const AudioTask& task, AudioMixer::Microphone microphone = Heard) {
        const auto result = mixer.ProcessAudioTask(task, microphone);
        return {result.begin(), result.end()};
    }
    Sound mix(const Sound& speaker, const Sound& mic, AudioMixer::Microphone microphone = Heard) {
        return process({bytesOf(speaker), bytesOf(mic), speaker.empty() ? mic.size() : speaker.size()},
                       microphone);
    }

    /// How many samples later an impulse in the microphone comes out.
    std::ptrdiff_t latency() {
        Sound block(480), output;
        block[0] = 0.5f;
        for (int blocks = 0; blocks < 120; ++blocks, block[0] = 0)
            std::ranges::copy(mix(Sound(480), block), std::back_inserter(output));
        return std::ranges::max_element(output) - output.begin();
    }

    AudioMixer mixer;
};

TEST_F(Mixer, HalvesTwoStreamsKeepsOneAsItIsAndMutesOnlyTheMicrophone) {
    settings.setUseAlgoAlign(false);
    ASSERT_TRUE(mixer.startAlignment());
    EXPECT_THAT(mix({0.8f, 1, 1}, {0.8f, 1, -1}), ElementsAre(0.8f, 1, 0));
    EXPECT_THAT(mix({0.8f}, {0.4f}, Muted), ElementsAre(0.4f));
    EXPECT_THAT(mix({0.8f}, {}, Muted), ElementsAre(0.8f));
    EXPECT_THAT(mix({}, {0.4f}, Muted), ElementsAre(0));
    EXPECT_THAT(mix({}, {0.4f, NAN, INFINITY, 12, 3, -3}), ElementsAre(0.4f, 0, 0, 0, 1, -1));
}

TEST_F(Mixer, KeepsASurplusForTheNextBlockAndPadsAShortfall) {
    EXPECT_THAT(mix({0, 0}, {0.2f, 0.4f, 0.6f}), ElementsAre(0.1f, 0.2f));
    EXPECT_THAT(mix({0, 0, 0}, {0.8f}), ElementsAre(0.3f, 0.4f, 0));
    EXPECT_THAT(mix({0}, {1}), ElementsAre(0.5f));
}

TEST_F(Mixer, BringsOtherRatesAndSampleFormatsToItsOwn) {
    ASSERT_TRUE(mixer.setSpeakerFormat({.bits = 32, .channels = 1, .rate = 44100}));
    ASSERT_TRUE(mixer.setMicFormat({.bits = 16, .channels = 1, .rate = 16000}));
    const AudioTask task{bytesOf(std::vector<std::int32_t>(441, 1 << 30)),
                         bytesOf(std::vector<std::int16_t>(160, 1 << 13)), 480};
    EXPECT_EQ(process(task).size(), 480u);
    process(task);
    EXPECT_THAT(process(task), Each(FloatNear(0.375f, 0.001f)));
    EXPECT_FALSE(mixer.setMicFormat({.bits = 16, .channels = 13, .rate = 48000}));
}

TEST_F(Mixer, AlignsWithTheDelayOfTheSettingsWithinItsLimits) {
    for (const auto& [setting, frames] :
         {std::pair(50, 50), {5, 10}, {std::numeric_limits<int>::max(), 250}}) {
        settings.setAudioAlignDelay(setting);
        ASSERT_TRUE(mixer.startAlignment());
        EXPECT_EQ(latency(), 10496 + (frames - 50) * 192) << setting;
    }
}

TEST(TaskQueue, DropsTheOldestWhenItsThreadIsStuckAndProcessesTheRestAtTheStop) {
    const std::vector<std::byte> bytes(220 * 4);
    AudioTaskQueue queue;
    const auto capture = [&](int time) {
        queue.ProcessSyncAudioData({.mic = {bytes, floats(22050)}, .timestamp = time * 1ms});
    };
    std::latch stuck(1), released(1);
    std::vector<std::int64_t> times;
    queue.start([&](const AudioTask& task) {
        EXPECT_EQ(task.target_frames, 478u);
        times.push_back(task.timestamp.count());
        if (times.size() == 1) stuck.count_down();
        released.wait();
    });
    capture(0);
    stuck.wait();
    for (int time = 1; time <= 130; ++time)
        capture(time);
    released.count_down();
    queue.stop();
    ASSERT_EQ(times.size(), 101u);
    EXPECT_EQ(times[1], 31);
    EXPECT_EQ(times.back(), 130);
}

}  // namespace

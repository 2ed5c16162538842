/*
 * Records from a simulated camera's microphone and checks what the first delivery holds, then
 * checks the downmix to two channels on its own. A recording lasts until a callback brings sound
 * or a failure; both callbacks fill one outcome under a mutex, and the test thread waits for it.
 * The microphone's properties come from a JSON file in a scratch folder, which has to be written
 * before the devices are listed.
 */
#include "media/microphone_capture.h"

#include <condition_variable>
#include <cstring>
#include <mutex>

#include <gtest/gtest.h>

#include "support/camsim.h"
#include "support/scratch_pc.h"

namespace {

using namespace std::chrono_literals;
using platform::AudioFormat;

/// What a capture brought until the first sound or failure.
struct Outcome {
    std::vector<std::byte> samples;
    AudioFormat format;
    bool failed = false;
};

Outcome capture(const media::AudioInputDeviceInfo& device) {
    std::mutex mutex;
    std::condition_variable changed;
    bool done = false;
    Outcome outcome;
    const auto finish = [&](const Outcome& how) {
        std::lock_guard lock(mutex);
        // More callbacks can arrive before the capture is destroyed, so only the first one may
        // fill the outcome.
        if (!done) outcome = how;
        done = true;
        changed.notify_one();
    };
    {
        const media::MicrophoneCapture running(device,
                                               {.onSound =
                                                    [&](auto samples, const AudioFormat& format) {
                                                        finish({{samples.begin(), samples.end()}, format});
                                                    },
                                                .onFailed = [&] { finish({.failed = true}); }});
        // Declared after the capture, the lock is released before the capture is destroyed, so a
        // callback still waiting for the mutex can finish.
        std::unique_lock lock(mutex);
        EXPECT_TRUE(changed.wait_for(lock, 60s, [&] { return done; }));
    }
    return outcome;
}

TEST(MicrophoneCapture, DeliversTwoChannelsAtMostOrFails) {
    const ScratchPc pc;
    EXPECT_TRUE(capture({}).failed) << "no microphone";
    const Camsim camera;
    const struct {
        const char* facts;
        int channels, bits;
        bool failed;
    } cases[] = {
        {R"({"channels": 1})", 1, 16, false},
        {R"({"channels": 2, "bits": 24})", 2, 24, false},
        {R"({"channels": 6, "bits": 32, "float": true})", 2, 32, false},
        {R"({"channels": 6, "bits": 24})", 0, 0, true},
        {R"({"channels": 6, "silent": true})", 2, 16, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.facts);
        pc.write("pc/facts.json", std::string(R"({"microphone": )") + c.facts + "}");
        const auto devices = media::GetAudioInputDevices();
        ASSERT_EQ(devices.size(), 1u);
        const Outcome outcome = capture(devices[0]);
        EXPECT_EQ(outcome.failed, c.failed);
        if (c.failed) continue;
        EXPECT_EQ(outcome.format.channels, c.channels);
        EXPECT_EQ(outcome.format.bits, c.bits);
        EXPECT_EQ(outcome.format.frameBytes(), devices[0].format.frameBytes());
        EXPECT_EQ(outcome.samples.size(), 480u * static_cast<std::size_t>(outcome.format.frameBytes()));
        const bool silent = std::all_of(outcome.samples.begin(), outcome.samples.end(),
                                        [](auto b) { return b == std::byte{}; });
        EXPECT_EQ(silent, std::strstr(c.facts, "silent") != nullptr);
    }
    // The last facts still stand and the camera is still there, so the same empty device that
    // failed at the top now finds a microphone.
    EXPECT_FALSE(capture({}).failed) << "the default one";
    EXPECT_TRUE(capture({.name = "gone", .id = "camera/gone"}).failed);
}

template <class Sample>
std::vector<Sample> downmix(std::vector<Sample> samples, AudioFormat::Samples kind, int channels) {
    const platform::AudioPacket packet{.data = std::as_bytes(std::span(samples)),
                                       .frames = static_cast<int>(samples.size()) / channels};
    std::vector<std::byte> stereo;
    EXPECT_TRUE(media::DownmixToStereo(packet, {kind, sizeof(Sample) * 8, channels, 48000}, stereo));
    std::vector<Sample> result(stereo.size() / sizeof(Sample));
    std::memcpy(result.data(), stereo.data(), stereo.size());
    return result;
}

TEST(MicrophoneCapture, MixesEvenChannelsLeftAndOddOnesRight) {
    using enum AudioFormat::Samples;
    // Left is (1 + 3 + 8) / 3 = 4 and right (2 + 4 + 9) / 3 = 5; the second frame gives 3 / 3 = 1
    // and 6 / 3 = 2.
    EXPECT_EQ(downmix<float>({1, 2, 3, 4, 8, 9, 0, 0, 0, 0, 3, 6}, Float, 6),
              (std::vector<float>{4, 5, 1, 2}));
    // Left is -65535 / 2, cut towards zero to -32767; right has a single channel and stays 5.
    EXPECT_EQ(downmix<std::int16_t>({-32768, 5, -32767}, Integer, 3), (std::vector<std::int16_t>{-32767, 5}));
    // The left sum of 4'000'000'000 doesn't fit into 32 bits, so it takes a wider type to halve
    // it.
    EXPECT_EQ(downmix<std::int32_t>({2'000'000'000, -3, 2'000'000'000, -4}, Integer, 4),
              (std::vector<std::int32_t>{2'000'000'000, -3}));
}

}  // namespace

#include <gmock/gmock.h>

#include "media/alignment/asp_align_handler.h"
#include "signals.h"
#include "support/allocations.h"
#include "support/speech.h"

namespace {

using namespace vexa::asp;
using testing::HasSubstr;

constexpr AspAlignConfig kOfRecorder{
    .samplerate = kRate, .cache = 1024, .max_ahead_delay = 50, .max_behind_delay = 50};
constexpr int kLatency = 10496;

AspAudioBuffer mono(std::span<const float> samples) {
    return {.data = samples.data(), .byteSize = static_cast<int>(samples.size_bytes()), .sampleRate = kRate};
}

Signal mixed(const Signal& microphone, const Signal& loudspeaker, std::size_t block = 480) {
    AspAlignHandlerImpl handler(kOfRecorder);
    EXPECT_EQ(handler.Init(), kAlignOk);
    Signal mix;
    for (std::size_t first = 0; first + block <= microphone.size(); first += block) {
        AspAudioBuffer output;
        EXPECT_EQ(handler.Process(mono(std::span(microphone).subspan(first, block)),
                                  mono(std::span(loudspeaker).subspan(first, block)), output),
                  kAlignOk);
        EXPECT_EQ(output.byteSize, static_cast<int>(block * sizeof(float)));
        mix.insert(mix.end(), output.data, output.data + output.byteSize / sizeof(float));
    }
    return mix;
}

TEST(AlignHandler, GivesAnImpulseBackAfterItsLatency) {
    Signal impulse(kRate / 2);
    impulse[1000] = 0.1f;
    for (const auto& [block, latency] :
         {std::pair{480, kLatency}, {1024, 10048}, {441, 10620}, {5000, 10608}}) {
        const Signal mix = mixed(impulse, impulse, block);
        EXPECT_EQ(std::ranges::max_element(mix) - mix.begin(), 1000 + latency) << block;
        EXPECT_EQ(std::ranges::count(mix, 0.0f), std::ssize(mix) - 1);
    }
}

TEST(AlignHandler, KeepsTheLevelOfAQuietMixAndHoldsALoudOneBack) {
    const Signal quiet = tone(440, 0.02, kRate);
    EXPECT_GT(likenessDb(mixed(quiet, Signal(kRate)), delayed(tone(440, 0.01, kRate), kLatency)), 60);
    EXPECT_GT(likenessDb(mixed(Signal(kRate), quiet), delayed(tone(440, 0.01, kRate), kLatency)), 60);

    const Signal loud = tone(440, 1, 2 * kRate);
    const Signal mix = mixed(loud, loud);
    EXPECT_LT(peakOf(mix), 0.49f);
    EXPECT_GT(peakOf(std::span(mix).last(kRate / 4)), 0.3f);
}

TEST(AlignHandler, MakesOneVoiceOfSpeechAndItsEcho) {
    const Signal speech = plus(Signal(8 * kRate), realSpeech(), 0.05f);
    // The applied delay is one frame short, so that an echo of 4 ms is left.
    const Signal echo = delayed(speech, 10 * 192);
    const Signal expected = plus(plus(Signal(speech.size()), echo, 0.5f), delayed(speech, 9 * 192), 0.5f);
    EXPECT_GT(likenessDb(mixed(echo, speech), delayed(expected, kLatency)), 60);
}

TEST(AlignHandler, TakesTheNamedChannelAndBearsAnySample) {
    AspAlignHandler handler(
        {.samplerate = kRate, .cache = 1536, .max_ahead_delay = 1, .max_behind_delay = 1});
    ASSERT_EQ(handler.Init(), kAlignOk);
    Signal stereo(2 * 1536);
    for (std::size_t i = 0; i < stereo.size(); i += 2) {
        stereo[i] = -0.5f;
        stereo[i + 1] = 0.01f;
    }
    AspAudioBuffer right = mono(stereo);
    right.channels = 2;
    right.channelIndex = 1;
    Signal reference(1536);
    AspAudioBuffer output;
    ASSERT_EQ(handler.Process(right, mono(reference), output), kAlignOk);
    EXPECT_EQ(output.sampleRate, kRate);
    EXPECT_NEAR(output.data[1535], 0.005f, 1e-6f);

    std::ranges::copy(Signal{NAN, INFINITY, -INFINITY, 1e30f}, reference.begin());
    ASSERT_EQ(handler.Process(right, mono(reference), output), kAlignOk);
    EXPECT_THAT(Signal(output.data, output.data + 1536), testing::Each(testing::FloatNear(0, 0.5f)));
}

TEST(AlignHandler, RefusesInputsThatDoNotMatch) {
    AspAlignHandler handler(kOfRecorder);
    ASSERT_EQ(handler.Init(), kAlignOk);
    const Signal samples(1024);
    const float* const data = samples.data();
    const struct {
        AspAudioBuffer reference;
        int result;
        const char* line;
    } cases[] = {
        {{nullptr, 4096, 1, 0, kRate}, 200, "Process: nullptr input"},
        {{data, 4096, 1, 0, 44100}, 430, "samplerate not the same"},
        {{data, 4096, 2, 0, kRate}, 430, "size not match [(4096, 1), (4096, 2)]"},
        {{data, 4096, 0, 0, kRate}, 430, "size not match"},
        {{data, 4096, 1, 1, kRate}, 430, "size not match"},
    };
    AspAudioBuffer output{.byteSize = 7};
    for (const auto& c : cases) {
        testing::internal::CaptureStderr();
        EXPECT_EQ(handler.Process(mono(samples), c.reference, output), c.result);
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(c.line));
    }
    const AspAudioBuffer tooShort{data, 3, 1, 0, kRate};
    EXPECT_EQ(handler.Process(tooShort, tooShort, output), 430);
    EXPECT_EQ(output.byteSize, 7);
}

TEST(AlignHandler, TellsWhichHalfCouldNotBeMade) {
    const Signal samples(1024);
    const std::pair<AspAlignConfig, int> cases[] = {{{kRate, 1024, 50, 0}, 1101},
                                                    {{kRate, 1024, -1, 50}, 1101},
                                                    {{kRate, 1024, INT32_MAX, INT32_MAX}, 1101},
                                                    {{0, 1024, 50, 50}, 1102},
                                                    {{192000, 1024, 50, 50}, 1102}};
    for (const auto& [config, result] : cases) {
        AspAlignHandler handler(config);
        EXPECT_EQ(handler.Init(), result);
        AspAudioBuffer output;
        EXPECT_EQ(handler.Process(mono(samples), mono(samples), output), result);
        EXPECT_EQ(output.data, nullptr);
    }
}

TEST(AlignHandler, AllocatesOnlyForANewBlockLength) {
    AspAlignHandler handler(kOfRecorder);
    ASSERT_EQ(handler.Init(), kAlignOk);
    const Signal samples = noise(0.1f, 480);
    const auto allocationsOf = [&](int calls) {
        const std::size_t before = allocationsSoFar();
        AspAudioBuffer output;
        for (int call = 0; call < calls; ++call)
            EXPECT_EQ(handler.Process(mono(samples), mono(samples), output), kAlignOk);
        return allocationsSoFar() - before;
    };
    EXPECT_GT(allocationsOf(1), 0u);
    EXPECT_EQ(allocationsOf(500), 0u);
}

}  // namespace

#include "media/alignment/delay/aligner.h"

#include <gmock/gmock.h>

#include "signals.h"
#include "support/speech.h"

namespace {

using namespace vexa::asp;
using testing::Each;
using testing::Optional;

constexpr int kBlock = 480;
constexpr int kBlocksASecond = kRate / kBlock;
constexpr AlignSetup kLimits{.maxAhead = 50, .maxBehind = 50};
using Delays = std::vector<std::optional<int>>;

const Signal& speech() {
    static const Signal samples = realSpeech();
    return samples;
}

std::vector<std::int32_t> blockOf(const Signal& signal, std::size_t first) {
    std::vector<std::int32_t> block(kBlock);
    std::ranges::transform(std::span(signal).subspan(first, kBlock), block.begin(),
                           [](float sample) { return toInteger(sample * kFullScale / 10); });
    return block;
}

/// The applied delay after each block.
Delays delaysFound(const Signal& microphone, const Signal& loudspeaker, const AlignSetup& setup = kLimits) {
    const auto aligner = align_init(kBlock, setup);
    Delays delays;
    for (std::size_t first = 0; first + kBlock <= microphone.size(); first += kBlock) {
        auto nearEnd = blockOf(microphone, first);
        auto reference = blockOf(loudspeaker, first);
        align_process(*aligner, nearEnd, reference);
        delays.push_back(aligner->tde.appliedDelay);
    }
    return delays;
}

Delays from(int second, const Delays& delays) {
    return {delays.begin() + second * kBlocksASecond, delays.end()};
}

auto isAbout(int frames) {
    return Optional(testing::AllOf(testing::Ge(frames - 2), testing::Le(frames + 2)));
}

TEST(Aligner, FindsTheDelayOfSpeechWithinFiveSecondsAndKeepsIt) {
    ASSERT_GT(speech().size(), 20u * kRate);
    for (const int frames : {10, 0, 45, -20}) {
        const Delays delays = from(5, delaysFound(delayed(speech(), std::max(frames, 0) * kAlignFrame),
                                                  delayed(speech(), std::max(-frames, 0) * kAlignFrame)));
        EXPECT_THAT(delays.front(), isAbout(frames));
        EXPECT_EQ(std::ranges::count(delays, delays.front()), std::ssize(delays)) << frames;
    }
}

TEST(Aligner, FindsAFaintEchoInANoisyRoomAndFollowsItsChange) {
    const auto room = [](int delay) {
        const Signal direct = plus(noise(0.003f, speech().size()), delayed(speech(), delay), 0.2f);
        return plus(direct, delayed(speech(), delay + 700), 0.05f);
    };
    for (const auto& [before, after] : {std::pair{2000, 6000}, {6000, 2000}}) {
        const Delays delays = delaysFound(joined(room(before), room(after)), joined(speech(), speech()));
        const std::size_t change = delays.size() / 2;
        // The evidence for a delay that has lasted outweighs ten seconds of another.
        EXPECT_THAT(delays[change + 10 * kBlocksASecond], isAbout(before / kAlignFrame));
        EXPECT_THAT(delays.back(), isAbout(after / kAlignFrame));
    }
}

TEST(Aligner, LeavesSilenceOutOfTheEstimateUnlessToldOtherwise) {
    const Signal faint = plus(Signal(8 * kRate), speech(), 1e-4f);
    const Signal echo = delayed(faint, 10 * kAlignFrame);
    EXPECT_THAT(delaysFound(echo, faint), Each(std::nullopt));
    AlignSetup setup = kLimits;
    setup.mode = TdeMode::EveryFrame;
    EXPECT_THAT(delaysFound(echo, faint, setup).back(), isAbout(10));
    setup.mode = TdeMode::OnlyWatch;
    setup.initialDelay = 30;
    EXPECT_THAT(delaysFound(echo, faint, setup), Each(30));
    setup.initialDelay = 50;
    EXPECT_THAT(delaysFound(echo, faint, setup), Each(std::nullopt));
}

TEST(Aligner, ShiftsEachChannelOfTheReferenceByTheDelay) {
    const auto aligner = align_init(1024, {.channels = 2, .maxAhead = 3, .maxBehind = 2, .initialDelay = 2});
    std::vector<std::int32_t> nearEnd(2048);
    nearEnd[0] = 1;
    nearEnd[1] = 2;
    auto reference = nearEnd;
    align_process(*aligner, nearEnd, reference);
    const int latency = kAlignFrame + 128;
    EXPECT_EQ(nearEnd[2 * latency], 1);
    EXPECT_EQ(nearEnd[2 * latency + 1], 2);
    EXPECT_EQ(reference[2 * (latency + 2 * kAlignFrame)], 1);
    EXPECT_EQ(reference[2 * (latency + 2 * kAlignFrame) + 1], 2);
}

TEST(Aligner, PassesSoundThroughWhenItsHistoryIsTooShortForAnEstimate) {
    testing::internal::CaptureStderr();
    const auto aligner = align_init(kAlignFrame, {.maxAhead = 0, .maxBehind = 1});
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("align_tde_creatcore Error!"));
    std::vector<std::int32_t> nearEnd(kAlignFrame, 1 << 20);
    std::vector<std::int32_t> reference(kAlignFrame, 1 << 21);
    align_process(*aligner, nearEnd, reference);
    EXPECT_THAT(nearEnd, Each(1 << 20));
    EXPECT_THAT(reference, Each(1 << 21));
}

}  // namespace

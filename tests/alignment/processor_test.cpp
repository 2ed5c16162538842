/*
 * Runs the audio processor through its public calls, from parameters to finished samples, and
 * judges the output by level, amplitude or likeness to an expected signal. Tests start from the
 * neutral set that plain() returns and switch on the stages they study. Usually processed() then
 * creates and resets a state and feeds it frame by frame. Where a stage adds delay, the expected
 * signal is shifted by as many samples before the comparison.
 */
#include "media/alignment/processor/processor.h"

#include <bit>

#include <gmock/gmock.h>

#include "signals.h"
#include "support/allocations.h"
#include "support/speech.h"

namespace {

using namespace vexa::asp;
using testing::Each;
using Change = std::function<void(aspIAC3Param&)>;

constexpr int kBlock = 512;
// 400 blocks are 204800 samples, about 4.3 seconds at 48 kHz. Helpers that measure the last
// quarter leave 300 blocks for gains to settle.
constexpr std::size_t kLength = 400 * kBlock;

/// No stage is switched on, but each has values that work.
aspIAC3Param plain(int inputs = 1, int outputs = 1) {
    // The gain targets of 1e9 lie far above the quiet test tones, so a gain stage runs into its
    // maximum and a test can read that maximum off the output. Sets A and B differ, 2 and 4
    // against 3 and 5, so a result also tells which one was used.
    return {.inputChannels = inputs,
            .sampleRate = kRate,
            .frameLength = kBlock,
            .outputChannels = outputs,
            .outputSlots = outputs,
            .bandCount = 2,
            .preFilterCutoffHz = 100,
            .agcTargetPeak = 1e9f,
            .agcMaxGain = 10,
            .inputGain = 1,
            .bandTargetPeakA = {1e9f, 1e9f, 1e9f, 1e9f, 1e9f},
            .bandMaxGainA = {2, 4, 1, 1, 1},
            .bandTargetPeakB = {1e9f, 1e9f, 1e9f, 1e9f, 1e9f},
            .bandMaxGainB = {3, 5, 1, 1, 1},
            .selectorTuning = 100,
            .agcCeilingRefDb = 150,
            .agcCeilingSlope = 1.5f,
            .agcCeilingFloor = 1,
            .eqACount = 1,
            .eqBCount = 1,
            .dualMicOption = 1000,
            .combinerCrossoverHz = 1000,
            .dualMicChannelB = 1,
            .selectorWeights = {50, 4000, 100, 100},
            .eqAFreqHz = {3000},
            .eqAGainDb = {-6},
            .eqAQ = {1},
            .eqBFreqHz = {3000},
            .eqBGainDb = {6},
            .eqBQ = {1},
            .crossoverHz = {1000, 3000, 6000, 9000},
            .suppressorSetup = {2, 2, 2, 2, 2, 2}};
}

// Returns one signal per output slot. Channels lie one after another in a frame, not interleaved.
// The first input's length drives the loop, so the others must be at least as long; samples after
// the last whole frame stay zero in the outputs.
std::vector<Signal> processed(const aspIAC3Param& param, const std::vector<Signal>& inputs) {
    const auto state = aspIAC3InitApi(param);
    if (!state) throw std::invalid_argument("refused");
    aspIAC3ResetApi(*state);
    const bool floats = param.processingMode == ProcessingMode::FloatSamples;
    const std::size_t length = param.frameLength;
    // Input and output share this buffer, so it has to hold whichever has more channels.
    std::vector<std::int32_t> frame(std::max<std::size_t>(inputs.size(), param.outputSlots) * length);
    std::vector<Signal> outputs(param.outputSlots, Signal(inputs[0].size()));
    // Taken after the state and the buffers exist, so the comparison at the end covers only the
    // loop, which must not allocate.
    const std::size_t allocations = allocationsSoFar();
    for (std::size_t first = 0; first + length <= inputs[0].size(); first += length) {
        std::int32_t* word = frame.data();
        for (const Signal& input : inputs) {
            // In float mode the words carry the bit pattern of a float, not a converted number.
            for (const float sample : std::span(input).subspan(first, length))
                *word++ = floats ? std::bit_cast<std::int32_t>(sample) : toInteger(sample);
        }
        EXPECT_EQ(aspIAC3ProcessApi(*state, frame, frame), 0);
        word = frame.data();
        for (Signal& output : outputs) {
            for (float& sample : std::span(output).subspan(first, length))
                sample = floats ? std::bit_cast<float>(*word++) : static_cast<float>(*word++);
        }
    }
    EXPECT_EQ(allocationsSoFar(), allocations);
    return outputs;
}

TEST(Processor, PassesFramesOfAnyLengthThroughAtAnyRate) {
    const Signal input = noise(1e9f, 20000);
    // The latencies fit a block length less its greatest common divisor with the frame length: 512
    // - gcd(512, 480) = 480 and 1024 - gcd(1024, 5000) = 1016. A frame of 1024 holds two whole
    // blocks of 512 and waits for nothing.
    const struct {
        int rate, frame, latency;
    } cases[] = {{48000, 1024, 0},    {48000, 480, 480}, {44100, 441, 255},
                 {96000, 5000, 1016}, {16000, 160, 96},  {8000, 1, 127}};
    for (const auto& c : cases) {
        aspIAC3Param param = plain(2, 1);
        param.sampleRate = c.rate;
        param.frameLength = c.frame;
        param.outputSlots = 3;
        param.inputGain = 0.5f;
        Signal expected = delayed(plus(Signal(input.size()), input, 0.5f), c.latency);
        // processed() skips the samples after the last whole frame, here 20000 % 1024 = 544 in the
        // first case, so the expected signal needs the same gap.
        silence(std::span(expected).last(input.size() % c.frame));
        // All three slots must carry the one output channel. The second input is a constant 5:
        // leaking in at the gain of 0.5 it would add 2.5, more than the tolerance of 1.
        for (const Signal& output : processed(param, {input, Signal(input.size(), 5)}))
            EXPECT_LE(peakOf(plus(output, expected, -1)), 1) << c.rate;
    }
}

TEST(Processor, ReadsItsInputAsModeAndDeviceSay) {
    aspIAC3Param param = plain(3, 3);
    // Device type 5 reads four input signals although inputChannels is 3, and reorders them: the
    // outputs are the fourth, the third and the first. The first is given as 3e9, more than 32
    // bits hold, and must come back limited just below 2^31.
    param.deviceType = 5;
    const auto outputs =
        processed(param, {Signal(kBlock, 3e9f), Signal(kBlock, 1), Signal(kBlock, 2), Signal(kBlock, 3)});
    EXPECT_THAT(outputs, testing::ElementsAre(Each(3), Each(2), Each(2147483008.0f)));
    // Room for three channels is one too few for this device.
    std::vector<std::int32_t> threeChannels(3 * kBlock);
    EXPECT_EQ(aspIAC3ProcessApi(*aspIAC3InitApi(param), threeChannels, threeChannels), kFrameDoesNotFit);

    param = plain();
    param.processingMode = ProcessingMode::FloatSamples;
    // Float samples bypass the input gain: 0.25 must not become 0.5.
    param.inputGain = 2;
    EXPECT_THAT(processed(param, {Signal(kBlock, 0.25f)})[0], Each(0.25f));
}

TEST(Processor, RefusesWhatItsStagesCannotDo) {
    // Switches the selector on before the change, so that the case meets the selector's own
    // limits.
    const auto selector = [](Change change) -> Change {
        return [=](aspIAC3Param& p) { p.enableSelector = true, change(p); };
    };
    const Change changes[] = {
        [](auto& p) { p.outputChannels = 5; },
        [](auto& p) { p.frameLength = 0; },
        [](auto& p) { p.sampleRate = 192000; },
        [](auto& p) { p.deviceType = 5, p.inputChannels = 2; },
        [](auto& p) { p.enablePreFilter = true, p.preFilterCutoffHz = 0; },
        selector([](auto& p) { p.inputChannels = 1; }),
        selector([](auto& p) { p.inputChannels = 2, p.deviceType = 8; }),
        selector([](auto& p) { p.defaultChannel = 4; }),
        selector([](auto& p) { p.sampleRate = 96000, p.selectorWeights.highHertz = 30000; }),
        selector([](auto& p) { p.sampleRate = 16000, p.enableChannelActivity = true; }),
        [](auto& p) { p.enableDualMic = true, p.dualMicChannelB = 4; },
        [](auto& p) { p.enableDualMic = p.enableNoiseSuppression = true, p.outputChannels = 3; },
        [](auto& p) { p.enableCombiner = true, p.deviceType = 3; },
        [](auto& p) { p.enableCombiner = true, p.sampleRate = 44100; },
        [](auto& p) { p.enableMicWeights = true, p.deviceType = 8; },
        [](auto& p) { p.enableNoiseSuppression = true, p.sampleRate = 16000; },
        [](auto& p) {
            p.enableNoiseSuppression = true, p.sampleRate = 44100,
            p.processingMode = ProcessingMode::CappedNoise;
        },
        [](auto& p) { p.enableEqA = true, p.eqACount = 21; },
        [](auto& p) { p.enableEqB = true, p.eqBQ[0] = 0; },
        [](auto& p) { p.enableAgc = true, p.subBlocks = 1.5f; },
        [](auto& p) { p.enableAgc = true, p.subBlocks = 3; },
        [](auto& p) { p.enableBandAgc = true, p.bandCount = 6; },
        [](auto& p) { p.enableBandAgc = true, p.crossoverHz[0] = 24000; },
    };
    // The unchanged set has to be accepted, or the refusals below would prove nothing about the
    // changes.
    EXPECT_TRUE(aspIAC3InitApi(plain(4)));
    for (const Change& change : changes) {
        aspIAC3Param param = plain(4);
        change(param);
        EXPECT_FALSE(aspIAC3InitApi(param)) << "case " << &change - changes;
    }
}

// The result may be unusable, so the caller has to ask isUsable(). An extra draw shifts all later
// values and so changes which sets are tested.
aspIAC3Param randomParameters(std::mt19937& random) {
    const auto oneOf = [&](std::initializer_list<int> values) {
        // Uses the raw generator output, which the C++ standard fixes for a given seed; a standard
        // distribution may differ between libraries.
        return values.begin()[random() % values.size()];
    };
    aspIAC3Param p = plain(oneOf({2, 3, 4}), oneOf({1, 2}));
    for (bool* flag : {&p.enableNoiseSuppression,
                       &p.enablePreFilter,
                       &p.enableAgc,
                       &p.enableSelector,
                       &p.enableDualMic,
                       &p.enableCombiner,
                       &p.enableEqA,
                       &p.enableMicWeights,
                       &p.enableBandAgc,
                       &p.enableEqB,
                       &p.dualMicUseCrossover,
                       &p.combinerSelect,
                       &p.shareNoiseStatistics,
                       &p.suppressorAltGain,
                       &p.suppressorBandShaping,
                       &p.suppressorFromSelector,
                       &p.suppressorStepC,
                       &p.enableAgcCeiling,
                       &p.suppressorStepD,
                       &p.enableChannelActivity,
                       &p.selectorFlag}) {
        *flag = oneOf({0, 1});
    }
    p.sampleRate = oneOf({8000, 16000, 32000, 44100, 48000, 48000, 96000});
    p.deviceType = oneOf({0, 1, 2, 3, 4, 5, 7, 8, 10});
    // Two channels would be refused for this device type.
    if (p.deviceType == 5) p.inputChannels = 3;
    p.processingMode = static_cast<ProcessingMode>(oneOf({0, 1, 2, 3, 4, 5}));
    p.selectorVariant = oneOf({0, 1});
    p.selectorSpan = oneOf({0, 3});
    p.selectorWeights.highHertz = oneOf({0, 4000, 24000});
    p.defaultChannel = oneOf({-1, 1});
    p.bandCount = oneOf({1, 2, 5});
    p.subBlocks = oneOf({0, 4});
    return p;
}

TEST(Processor, RecoversFromDigitalSilenceWithAnyStagesThatItAccepts) {
    const auto afterSilence = [](unsigned seed) {
        return joined(Signal(8 * kBlock), noise(1e8f, 24 * kBlock, seed));
    };
    const std::vector<Signal> inputs{afterSilence(1), afterSilence(2), afterSilence(3), afterSilence(4)};
    std::mt19937 random(1);
    for (int accepted = 0; accepted < 200;) {
        const aspIAC3Param param = randomParameters(random);
        // Refused sets do not count, so the loop goes on until 200 usable ones have run.
        if (!isUsable(param)) continue;
        // A broken state shows as silence, or as no number.
        EXPECT_GT(settledDb(processed(param, inputs)[0]), 60) << "case " << accepted;
        ++accepted;
    }
}

TEST(Processor, FiltersRumbleOut) {
    aspIAC3Param param = plain();
    param.enablePreFilter = true;
    // At its cutoff of 100 Hz the filter passes 0.707, 3 dB less, at 48 kHz, but only 0.126, 18 dB
    // less, at 16 kHz.
    for (const auto& [rate, at100] : {std::pair{48000, 0.707}, {16000, 0.126}}) {
        param.sampleRate = rate;
        const Signal output =
            processed(param, {plus(tone(100, 1e8, kLength, rate), tone(1000, 1e8, kLength, rate))})[0];
        EXPECT_NEAR(amplitudeAt(100, output, rate) / 1e8, at100, 0.01);
        EXPECT_NEAR(amplitudeAt(1000, output, rate) / 1e8, 1, 0.01);
    }
}

TEST(Processor, GivesAllChannelsOneGainAndEachBandItsOwn) {
    aspIAC3Param param = plain(2, 2);
    param.enableAgc = true;
    param.subBlocks = 4;
    // The louder channel decides: 5e8 reaches the target of 1e9 at a gain of 2, so the quiet one
    // is doubled too and does not get the tenfold gain it could take alone. With four sub-blocks
    // the output is late by one of them, 512 / 4 = 128 samples.
    auto outputs = processed(param, {tone(3000, 1e6, kLength), tone(3000, 5e8, kLength)});
    EXPECT_GT(likenessDb(outputs[0], delayed(tone(3000, 2e6, kLength), kBlock / 4)), 60);
    EXPECT_GT(likenessDb(outputs[1], delayed(tone(3000, 1e9, kLength), kBlock / 4)), 60);

    // The tenfold limit no longer shows, although enableAgc is still set. The crossover at 1000 Hz
    // puts 150 Hz into the first band and 9000 Hz into the second, whose limits in set A are 2 and
    // 4.
    param.enableBandAgc = true;
    outputs = processed(param, {tone(150, 1e6, kLength), tone(9000, 1e6, kLength)});
    EXPECT_NEAR(amplitudeAt(150, outputs[0]) / 1e6, 2, 0.01);
    EXPECT_NEAR(amplitudeAt(9000, outputs[1]) / 1e6, 4, 0.01);
}

TEST(Processor, LowersTheBandsFromTheFourthOnByTheLimitersGain) {
    aspIAC3Param param = plain();
    param.enableBandAgc = true;
    param.bandCount = 4;
    // Maximum gains of 1 keep the bands' own gain out of the result. The crossovers below put 1500
    // Hz into the third band and 18000 Hz into the fourth, so only the latter may show the 0.25
    // given to process().
    param.bandMaxGainA = {1, 1, 1, 1};
    param.crossoverHz = {100, 300, 6000};
    GainStage stage(param);
    Signal samples = plus(tone(1500, 1e6, kLength), tone(18000, 1e6, kLength));
    Channels block(1, kBlock);
    // Meets end() exactly only because the length is a multiple of kBlock.
    for (auto first = samples.begin(); first != samples.end(); first += kBlock) {
        std::copy_n(first, kBlock, block[0].begin());
        stage.process(block, {}, 0.25f);
        std::ranges::copy(block[0], first);
    }
    EXPECT_NEAR(amplitudeAt(1500, samples) / 1e6, 1, 0.01);
    EXPECT_NEAR(amplitudeAt(18000, samples) / 1e6, 0.25, 0.01);
}

TEST(Processor, SumsAnArrayTowardOneDirection) {
    // Four microphones hear a tone 48 µs after one another, the second and the fourth at the same time.
    constexpr double kHertz = 1 / (4 * 48e-6);
    // The frequency is 1 / 192 µs, about 5208 Hz, so a delay of 48 µs is a quarter turn.
    const auto heard = [](int quarterTurns) {
        Signal samples(kLength);
        for (std::size_t i = 0; i < kLength; ++i)
            samples[i] = static_cast<float>(
                1e8 * std::sin(2 * std::numbers::pi * (kHertz * i / kRate - quarterTurns / 4.0)));
        return samples;
    };
    const std::vector<Signal> inputs{heard(0), heard(1), heard(2), heard(1)};
    aspIAC3Param param = plain(4);
    param.enableCombiner = true;
    // In a plain average the first and third signals would cancel and half the amplitude would be
    // left. A likeness of 35 dB to the first needs all four brought into step before they are
    // summed.
    EXPECT_GT(likenessDb(processed(param, inputs)[0], delayed(inputs[0], kBlock)), 35);
    // Weight source 1 must all but cancel the same sound: 1e6 out of 1e8 is 40 dB down.
    param.combinerWeightSource = 1;
    EXPECT_LT(amplitudeAt(kHertz, processed(param, inputs)[0]), 1e6);
    param.combinerWeightSource = 2;
    EXPECT_GT(likenessDb(processed(param, inputs)[0], delayed(inputs[0], kBlock)), 100);

    param.deviceType = 2;
    param.enableMicWeights = true;
    // With bins 48000 / 1024 = 46.875 Hz apart, 4687.5 Hz falls exactly on bin 100, so the result
    // shows the weighting there.
    const Signal bin100 = tone(4687.5, 1e8, kLength);
    EXPECT_NEAR(amplitudeAt(4687.5, processed(param, {bin100, bin100, bin100, bin100})[0]) / 1e8, 0.514,
                0.005);
}

TEST(Processor, TakesTheLowBandFromTheQuietestMicrophone) {
    const std::vector<Signal> inputs{plus(tone(150, 1e8, kLength), tone(6000, 1e7, kLength)),
                                     plus(tone(150, 5e7, kLength), tone(6000, 2e7, kLength)),
                                     plus(tone(150, 1e6, kLength), tone(6000, 6e7, kLength))};
    aspIAC3Param param = plain(3, 2);
    param.deviceType = 4;
    param.enableCombiner = param.combinerSelect = true;
    // Below the crossover at 1000 Hz the third microphone is the quietest, with 1e6. Above it the
    // three are averaged: (1e7 + 2e7 + 6e7) / 3 = 3e7.
    auto outputs = processed(param, inputs);
    EXPECT_NEAR(amplitudeAt(150, outputs[0]), 1e6, 2e4);
    EXPECT_NEAR(amplitudeAt(6000, outputs[0]), 3e7, 1e5);
    EXPECT_EQ(peakOf(outputs[1]), 0);

    // Now both outputs share the quietest low band, while above the crossover each keeps its own
    // microphone: 1e7 on the first, 2e7 on the second.
    param.enableDualMic = param.dualMicUseCrossover = true;
    outputs = processed(param, inputs);
    for (const int side : {0, 1}) {
        EXPECT_NEAR(amplitudeAt(150, outputs[side]), 1e6, 1e5);
        EXPECT_NEAR(amplitudeAt(6000, outputs[side]), 1e7 * (side + 1), 1e5);
    }
}

TEST(Processor, ReplacesADeadMicrophone) {
    const std::vector<Signal> inputs{Signal(kLength), noise(1e6f, kLength, 1), noise(1e7f, kLength, 2)};
    aspIAC3Param param = plain(3);
    param.enableDualMic = param.dualMicUseCrossover = true;
    // -1 stands for no selector at all, 0 and 1 for its two variants.
    for (const int variant : {-1, 0, 1}) {
        param.enableSelector = variant >= 0;
        param.selectorVariant = variant;
        param.enableChannelActivity = false;
        EXPECT_EQ(peakOf(std::span(processed(param, inputs)[0]).last(kBlock)), 0) << variant;
        // With the activity check on, the second microphone replaces the dead first one, although
        // the third is ten times as loud.
        param.enableChannelActivity = true;
        EXPECT_GT(likenessDb(processed(param, inputs)[0], delayed(inputs[1], kBlock)), 80) << variant;
    }
}

TEST(Processor, LeavesItsDefaultMicrophoneAndEqualiserOnlyInWind) {
    constexpr std::size_t kLong = 4 * kLength;
    const Signal voice = noise(1e6f, kLong);
    // The same voice at 2, 1 and 3 times its level, so that likeness fails for a wrong microphone.
    // In wind the noises are independent and the second is the weakest.
    const std::vector<Signal> calm{plus(voice, voice), voice, plus(voice, voice, 2)};
    const std::vector<Signal> windy{noise(3e8f, kLong, 1), noise(8e7f, kLong, 2), noise(3e8f, kLong, 3)};
    aspIAC3Param param = plain(3);
    param.enableSelector = true;
    param.deviceType = 4;
    param.defaultChannel = 2;
    param.selectorSpan = 4;
    // The second number is the delay in blocks; for variant 1 it equals selectorSpan.
    for (const auto& [variant, blocksLate] : {std::pair{0, 1}, {1, 4}}) {
        param.selectorVariant = variant;
        param.enableEqA = param.enableEqB = false;
        EXPECT_GT(likenessDb(processed(param, calm)[0], delayed(calm[2], blocksLate * kBlock)), 80)
            << variant;
        EXPECT_GT(likenessDb(processed(param, windy)[0], delayed(windy[1], blocksLate * kBlock)), 80)
            << variant;

        // Equaliser B raises 3 kHz by 6 dB and A lowers it by 6 dB. A rise of more than 1 dB in
        // calm shows B at work; in wind the level may not rise by even 0.5 dB, which rules B out.
        param.enableEqA = param.enableEqB = true;
        EXPECT_GT(settledDb(processed(param, calm)[0]), settledDb(calm[2]) + 1) << variant;
        EXPECT_LT(settledDb(processed(param, windy)[0]), settledDb(windy[1]) + 0.5) << variant;
    }
}

TEST(Processor, FadesFromOneMicrophoneToTheNextForTheSuppressor) {
    // 750 Hz makes 8 whole turns in a block, so every block starts at the same phase. The loud
    // tone is negated, which lets one signed number tell the two apart: 1 for quiet, -4 for loud.
    // The 9 kHz tone makes 96 whole turns and adds nothing to that number.
    const Signal quiet = tone(750, 1e8, kLength / 2);
    const Signal loud = tone(750, -4e8, kLength / 2);
    const Signal high = tone(9000, 1e7, kLength);
    aspIAC3Param param = plain(2);
    param.enableSelector = param.enableNoiseSuppression = param.suppressorFromSelector = true;
    param.selectorWeights.lowBandFadeMs = 215;  // Twenty blocks.
    const Signal output = processed(param, {plus(joined(loud, quiet), high), joined(quiet, loud)})[0];
    const auto inPhaseAt = [&](int block) {
        const auto part = std::span(output).subspan(block * kBlock, kBlock);
        return std::inner_product(part.begin(), part.end(), quiet.begin(), 0.0) /
               energyOf(std::span(quiet).first(kBlock));
    };
    int fading = 0;
    // The microphones swap roles at block 200; the blocks around the swap are left out.
    for (int block = 30; block < 198; ++block)
        EXPECT_NEAR(inPhaseAt(block), 1, 0.01) << block;
    // The second microphone is now at -4 and the output has to climb to the first one's 1.
    // Counting the blocks in between gives the length of the fade.
    for (int block = 204; block < 400; ++block)
        fading += inPhaseAt(block) > -3.9 && inPhaseAt(block) < 0.9;
    EXPECT_NEAR(fading, 20, 1);
    EXPECT_NEAR(inPhaseAt(399), 1, 0.01);
    // The 9 kHz tone is in the first microphone only, yet arrives in full while the low band comes
    // from the second: the choice leaves the high band alone.
    EXPECT_NEAR(amplitudeAt(9000, Signal(output.begin(), output.begin() + kLength / 4)), 1e7, 1e5);
}

TEST(Processor, TakesSteadyNoiseOutOfSpeech) {
    // The first half has hiss alone, the second has speech too. plus() reads as many samples as
    // its first argument has, so realSpeech() must return at least 2 * kLength.
    const Signal speech = plus(Signal(2 * kLength), delayed(realSpeech(), kLength), 1e9f);
    const Signal hiss = noise(1e7f, speech.size());
    const auto beforeSpeech = [](const Signal& samples) {
        return settledDb({samples.begin(), samples.begin() + kLength});
    };
    aspIAC3Param param = plain();
    param.enableNoiseSuppression = true;
    for (const int mode : {1, 2, 4}) {
        for (const bool wiener : {false, true}) {
            SCOPED_TRACE(testing::Message() << mode << " " << wiener);
            param.processingMode = static_cast<ProcessingMode>(mode);
            param.suppressorAltGain = wiener;
            const Signal output = processed(param, {plus(speech, hiss)})[0];
            EXPECT_LT(beforeSpeech(output), beforeSpeech(hiss) - 5);
            EXPECT_GT(likenessDb(output, delayed(speech, kBlock)), 10);
        }
    }
}

TEST(Processor, TakesOutOnlyFaintNoiseWhenItIsKnownOrCapped) {
    aspIAC3Param param = plain(2, 2);
    param.enableNoiseSuppression = true;
    param.deviceType = 8;
    // The channels are 74 dB apart. With statistics of their own only the faint one is lowered;
    // with shared ones the loud one falls as well.
    const std::vector<Signal> inputs{noise(2e4f, kLength), noise(1e8f, kLength)};
    for (const ProcessingMode mode : {ProcessingMode::Normal, ProcessingMode::CappedNoise}) {
        param.processingMode = mode;
        param.shareNoiseStatistics = false;
        const auto outputs = processed(param, inputs);
        EXPECT_LT(settledDb(outputs[0]), settledDb(inputs[0]) - 10);
        EXPECT_NEAR(settledDb(outputs[1]), settledDb(inputs[1]), 1);
        param.shareNoiseStatistics = true;
        EXPECT_LT(settledDb(processed(param, inputs)[1]), settledDb(inputs[1]) - 10);
    }
}

}  // namespace

/*
 * Runs the sound chain on one frame per call. Samples become floats, are pre-filtered and wait in
 * a queue until whole blocks can be taken; each block passes the optional stages, and a second
 * queue turns the blocks back into a frame. The state's constructor makes the stages once, and
 * each block only asks which of them exist. The wind report in the state is filled by the spatial
 * stage and read by later stages in the same block, so their order matters.
 */
#include "media/alignment/processor/processor.h"

#include <bit>

namespace vexa::asp {
namespace {

/// Where the microphones are among the four channels of the device that delivers one more.
constexpr std::array kThreeOfFour = {3, 2, 0};

bool hasFloatSamples(const aspIAC3Param& param) {
    return param.processingMode == ProcessingMode::FloatSamples;
}

// The four-channel device sends four channels whatever `inputChannels` says: with frames of 160
// samples it needs 640 words. Longer spans are accepted.
bool framesFit(const aspIAC3Param& param, std::size_t inputSize, std::size_t outputSize) {
    const std::size_t length = param.frameLength;
    const int channels = picksThreeOfFourChannels(param) ? 4 : param.inputChannels;
    return inputSize >= channels * length && outputSize >= param.outputSlots * length;
}

void readFrame(const aspIAC3Param& param, std::span<const std::int32_t> input, Channels& frame) {
    const auto amplified = [gain = param.inputGain](std::int32_t sample) {
        return static_cast<float>(sample) * gain;
    };
    const std::size_t length = param.frameLength;
    if (picksThreeOfFourChannels(param)) {
        // Frame channel 0 is filled from input channel 3, which starts at word 480 when a frame
        // has 160 samples. Channel 1 comes from input 2 and channel 2 from input 0; input 1 is
        // dropped.
        for (int channel = 0; channel < std::ssize(kThreeOfFour); ++channel)
            std::ranges::transform(input.subspan(kThreeOfFour[channel] * length, length),
                                   frame[channel].begin(), amplified);
        return;
    }
    // In float mode each word already holds the bits of a float, and the input gain isn't applied.
    const auto words = input.first(frame.all().size());
    if (hasFloatSamples(param))
        std::ranges::transform(words, frame.all().begin(),
                               [](std::int32_t word) { return std::bit_cast<float>(word); });
    else
        std::ranges::transform(words, frame.all().begin(), amplified);
}

void writeFrame(const aspIAC3Param& param, const Channels& frame, std::span<std::int32_t> output) {
    std::int32_t* next = output.data();
    for (int slot = 0; slot < param.outputSlots; ++slot, next += param.frameLength) {
        const ConstSamples channel = frame[slot < frame.count() ? slot : 0];
        if (hasFloatSamples(param))
            std::ranges::transform(channel, next,
                                   [](float sample) { return std::bit_cast<std::int32_t>(sample); });
        else
            std::ranges::transform(channel, next, [](float sample) { return toInteger(sample); });
    }
}

void processSpectra(aspIAC3State& state, Synthesizer& synthesizer) {
    const std::span<const Spectrum> spectra = state.spatial->process(state.inputBlock, state.wind);
    if (state.noise) state.noise->process(spectra, state.wind);
    // The block still holds the previous output, which a channel without a spectrum would
    // otherwise play again.
    silence(state.outputBlock.all());
    for (int channel = 0; channel < std::ssize(spectra); ++channel)
        synthesizer.synthesize(channel, state.noise ? state.noise->result(channel) : spectra[channel],
                               state.outputBlock[channel]);
}

void processBlock(aspIAC3State& state) {
    const Samples output = state.outputBlock.all();
    // Without spectra, output channel n is input channel n, so there must be at least as many
    // inputs as outputs.
    if (state.synthesizer)
        processSpectra(state, *state.synthesizer);
    else
        std::ranges::copy(state.inputBlock.all().first(output.size()), output.begin());
    if (state.equalisers) state.equalisers->process(state.outputBlock, state.wind.blend);
    if (state.gain)
        state.gain->process(state.outputBlock, state.wind, state.noise ? state.noise->limiterGain() : 1);
}

/// A combined array without noise suppression is clipped a little lower than the other spectra.
float clipLevelOfSpectra(const aspIAC3Param& p) {
    return p.enableSelector || p.enableDualMic || p.enableNoiseSuppression ? kFullScale : kLoudestOutput;
}

}  // namespace

// The stages get the member copy, not the caller's `usable`, which may be gone after the call. The
// order of declaration matters too: `format` is computed from `param` and then sizes the queues
// and blocks.
aspIAC3State::aspIAC3State(const aspIAC3Param& usable)
    : param(usable),
      format(blockFormatOf(param)),
      inputFrame(param.inputChannels, param.frameLength),
      inputFifos(aspFifoCreate(param.inputChannels, param.frameLength, format.block, FifoKind::Input)),
      inputBlock(param.inputChannels, format.block),
      outputBlock(param.outputChannels, format.block),
      outputFifos(aspFifoCreate(param.outputChannels, param.frameLength, format.block, FifoKind::Output)),
      outputFrame(param.outputChannels, param.frameLength),
      spatial(SpatialStage::create(param)) {
    if (param.enablePreFilter) {
        preFilters.assign(param.inputChannels,
                          usesFixedPreFilter(param)
                              ? aspPreFilterDefault16k()
                              : aspPreFilterDesign(format.rate, param.preFilterCutoffHz));
    }
    if (param.enableNoiseSuppression) noise.emplace(param);
    // `processBlock` takes a synthesizer as the sign that there is a spatial stage, so the two are
    // made together.
    if (spatial) synthesizer.emplace(param.outputChannels, format.block, clipLevelOfSpectra(param));
    if (param.enableEqA) equalisers.emplace(param);
    if (param.enableAgc || param.enableBandAgc) gain.emplace(param);
}

std::unique_ptr<aspIAC3State> aspIAC3InitApi(const aspIAC3Param& param) {
    return isUsable(param) ? std::make_unique<aspIAC3State>(param) : nullptr;
}

int aspIAC3ProcessApi(aspIAC3State& state, std::span<const std::int32_t> input,
                      std::span<std::int32_t> output) {
    // A refused call leaves the state as it was. After this check the whole input is copied before
    // any output is written, which lets both spans be the same memory.
    if (!framesFit(state.param, input.size(), output.size())) return kFrameDoesNotFit;
    readFrame(state.param, input, state.inputFrame);
    aspPreFilterRun(state.preFilters, state.inputFrame);
    // The queues are made so that they neither overflow nor run short.
    aspFifoPush(state.inputFrame.all(), state.inputFifos);
    // A frame needn't be a whole number of blocks. With 96 samples waiting per channel, a frame of
    // 256 makes 352: two blocks of 160 are processed and 32 wait for the next call.
    while (aspFifoPop(state.inputBlock.all(), state.inputFifos) == 0) {
        processBlock(state);
        aspFifoPush(state.outputBlock.all(), state.outputFifos);
    }
    aspFifoPop(state.outputFrame.all(), state.outputFifos);
    clip(state.outputFrame.all(), kLoudestOutput);
    writeFrame(state.param, state.outputFrame, output);
    return 0;
}

void aspIAC3ResetApi(aspIAC3State& state) {
    std::ranges::for_each(state.preFilters, aspPreFilterReset);
    if (state.spatial) state.spatial->reset();
    if (state.noise) state.noise->reset();
    if (state.synthesizer) state.synthesizer->reset();
    if (state.equalisers) state.equalisers->reset();
    if (state.gain) state.gain->reset();
    // The selector moves the blend on from its last value, so without this the old wind would go
    // on steering the equalisers.
    state.wind = {};
}

}  // namespace vexa::asp

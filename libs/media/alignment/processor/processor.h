#pragma once

#include "media/alignment/processor/equaliser_stage.h"
#include "media/alignment/processor/gain_stage.h"
#include "media/alignment/processor/noise_stage.h"
#include "media/alignment/signal/fifo.h"

/// A chain of stages for the sound of one or several microphones: pre-filter, choice or sum of the
/// microphones, noise suppression, equalisers, gain control. Only what the parameters ask for exists, and all
/// of it is allocated at the start. One thread at a time.
namespace vexa::asp {

/// It stays where it was made, since its stages refer to its parameters.
struct aspIAC3State {
    explicit aspIAC3State(const aspIAC3Param& usable);

    const aspIAC3Param param;
    const BlockFormat format;
    Channels inputFrame;
    aspFifoSet inputFifos;
    Channels inputBlock;
    Channels outputBlock;
    aspFifoSet outputFifos;
    Channels outputFrame;

    std::vector<aspPreFilter> preFilters;
    std::unique_ptr<SpatialStage> spatial;
    WindReport wind;
    std::optional<NoiseStage> noise;
    std::optional<Synthesizer> synthesizer;
    std::optional<EqualiserStage> equalisers;
    std::optional<GainStage> gain;
};

/// What `aspIAC3ProcessApi` answers when the input or the output is too short for a frame.
inline constexpr int kFrameDoesNotFit = 1;

/// Null unless the parameters are usable. Reset the processor before its first frame.
[[nodiscard]] std::unique_ptr<aspIAC3State> aspIAC3InitApi(const aspIAC3Param& param);
/// Takes a frame of each input channel and gives one for each output slot, channel after channel. The two may
/// be the same memory. 0 is success.
[[nodiscard]] int aspIAC3ProcessApi(aspIAC3State& state, std::span<const std::int32_t> input,
                                    std::span<std::int32_t> output);
/// The stages forget what they have learnt. Samples that wait for a whole block or frame stay.
void aspIAC3ResetApi(aspIAC3State& state);

}  // namespace vexa::asp

#include "media/alignment/delay/tde_state.h"

#include "foundation/log.h"

namespace vexa::asp {
namespace {

constexpr int kVoteLength = 100;

std::unique_ptr<AspTdeCore> makeCore(const AlignSetup& setup) {
    auto core = align_tde_creatcore(setup.maxAhead + setup.maxBehind, kVoteLength);
    if (!core) LOG_E() << "align_tde_creatcore Error!";
    return core;
}

/// Whether the frame's last channel is less than 100 dB below full scale.
bool isLoud(ConstSamples frame) {
    const auto magnitude = [](float sample) { return std::abs(sample); };
    const float mean = folded(frame.last(kAlignFrame), magnitude, std::plus<float>()) / kAlignFrame;
    return mean + 2 > 1e-5f * kFullScale;
}

/// Each third sample of the frame's first channel.
TdeStep decimated(ConstSamples frame) {
    const float* const samples = frame.data();
    TdeStep step;
    for (int i = 0; i < kTdeStep; ++i)
        step[i] = samples[i * (kAlignFrame / kTdeStep)];
    return step;
}

void followEstimate(AspTdeState& state) {
    const int estimate = align_tde_getdelay(*state.core);
    if (estimate == 0) return;
    const int candidate = estimate / kTdeStep - state.setup.maxBehind;
    if (candidate != state.lastCandidate) {
        state.lastCandidate = candidate;
        state.hits = 0;
    } else if (state.hits <= state.setup.requiredHits) {
        ++state.hits;
    }
    if (state.hits > state.setup.requiredHits) state.appliedDelay = candidate;
}

}  // namespace

void FrameRing::add(ConstSamples frame) {
    newest_ = (newest_ + 1) % frames_.count();
    std::ranges::copy(frame, frames_[newest_].begin());
}

ConstSamples FrameRing::ago(int frames) const {
    return frames_[(newest_ + frames_.count() - frames) % frames_.count()];
}

AspTdeState align_tde_init(const AlignSetup& setup) {
    const std::optional<int> initial = setup.initialDelay;
    const bool inRange = initial && *initial > -setup.maxBehind && *initial < setup.maxAhead;
    return {.setup = setup,
            .core = makeCore(setup),
            .nearRing = FrameRing(setup.maxBehind, setup.channels),
            .referenceRing = FrameRing(setup.maxAhead + setup.maxBehind, setup.channels),
            .appliedDelay = inRange ? initial : std::nullopt};
}

void align_tde_process(AspTdeState& state, Samples nearFrame, Samples referenceFrame) {
    const AlignSetup& setup = state.setup;
    state.nearRing.add(nearFrame);
    state.referenceRing.add(referenceFrame);
    // Holding the microphone back lets the core find a reference that lags, too.
    const int heldBack = setup.maxBehind - 1;
    const ConstSamples oldNear = state.nearRing.ago(heldBack);
    if (state.core) {
        if (setup.mode != TdeMode::LoudFrames || (isLoud(nearFrame) && isLoud(referenceFrame)))
            align_tde_processcore(*state.core, decimated(referenceFrame), decimated(oldNear));
        if (setup.mode == TdeMode::EveryFrame || setup.mode == TdeMode::LoudFrames) followEstimate(state);
    }
    std::ranges::copy(oldNear, nearFrame.begin());
    std::ranges::copy(state.referenceRing.ago(heldBack + state.appliedDelay.value_or(0)),
                      referenceFrame.begin());
}

void align_tde_reset(AspTdeState& state) {
    state.nearRing.clear();
    state.referenceRing.clear();
    state.hits = 0;
    state.core = makeCore(state.setup);
}

}  // namespace vexa::asp

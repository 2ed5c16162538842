#pragma once

#include <optional>

#include "media/alignment/delay/tde_core.h"

/// Keeps the last frames of both streams, and reads them out at the delay that the core has found.
namespace vexa::asp {

inline constexpr int kAlignFrame = 192;

enum class TdeMode {
    EveryFrame = 0,
    OnlyWatch = 1,   ///< The delay is estimated, but the initial one stays.
    LoudFrames = 3,  ///< Frames in which a stream is silent are left out of the estimate.
};

/// Delays are counted in frames, and are positive when the reference leads.
struct AlignSetup {
    int channels = 1;
    int maxAhead = 0;
    int maxBehind = 0;
    std::optional<int> initialDelay;
    TdeMode mode = TdeMode::LoudFrames;
    /// A new delay is applied when it has come again more often than this.
    int requiredHits = 1;
};

/// The last frames of a stream, each with all its channels.
class FrameRing {
public:
    FrameRing(int frames, int channels) : frames_(frames, channels * kAlignFrame) {}

    void add(ConstSamples frame);
    /// 0 is the newest.
    [[nodiscard]] ConstSamples ago(int frames) const;
    void clear() { silence(frames_.all()); }

private:
    Channels frames_;
    int newest_ = 0;
};

struct AspTdeState {
    AlignSetup setup;
    /// Without it the streams stay as they are.
    std::unique_ptr<AspTdeCore> core;
    FrameRing nearRing;
    FrameRing referenceRing;
    std::optional<int> appliedDelay;
    std::optional<int> lastCandidate;
    int hits = 0;
};

/// Needs a channel, `maxBehind` from 1 on, and `maxAhead` from 0 on.
[[nodiscard]] AspTdeState align_tde_init(const AlignSetup& setup);
/// Replaces a planar frame of each stream. The microphone's is `maxBehind` - 1 frames old, and the
/// reference's older by the applied delay.
void align_tde_process(AspTdeState& state, Samples nearFrame, Samples referenceFrame);
/// Forgets what was heard. The applied delay stays until another is found.
void align_tde_reset(AspTdeState& state);

}  // namespace vexa::asp

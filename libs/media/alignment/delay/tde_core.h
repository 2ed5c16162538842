#pragma once

#include <memory>

#include "media/alignment/delay/tde_estimator.h"
#include "media/alignment/signal/fft.h"

/// Estimates the delay between two streams, step by step, and takes an estimate only when nearly all of the
/// last steps agree on it.
namespace vexa::asp {

inline constexpr int kTdeStep = 64;
using TdeStep = std::array<float, kTdeStep>;

/// What turns one stream into binary spectra: a bit is set while its band is louder than it has been.
struct AspTdeStream {
    std::array<float, 2 * kTdeStep> lastTwoSteps{};
    std::array<float, 32> thresholds{};
    bool hasThresholds = false;
};

struct AspTdeCore {
    AspTdeStream far;
    AspTdeStream nearEnd;
    AspTdeFarHistory farHistory;
    AspTdeEstimator estimator;
    /// The estimator's last answers as a ring, and how often each lag is among them. Lag 0 stands for none.
    std::vector<int> votes;
    std::size_t oldestVote = 0;
    std::vector<int> votesForLag;
    int acceptedIndex = 0;
    aspFftPlan plan;
    std::array<float, 2 * kTdeStep> window{};
};

/// Null when the history is shorter than 2.
[[nodiscard]] std::unique_ptr<AspTdeCore> align_tde_creatcore(int historySize, int voteLength);
/// True when the accepted delay has changed.
bool align_tde_processcore(AspTdeCore& core, const TdeStep& reference, const TdeStep& nearEnd);
/// In samples of the steps; 0 while there is none.
[[nodiscard]] int align_tde_getdelay(const AspTdeCore& core);

}  // namespace vexa::asp

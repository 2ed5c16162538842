#include "media/alignment/delay/tde_core.h"

#include <numbers>

namespace vexa::asp {
namespace {

constexpr int kLength = 2 * kTdeStep;
/// With 32 bands this covers 375 to 4250 Hz of a 48 kHz stream.
constexpr int kFirstBin = 3;
constexpr int kBands = 32;
using Bands = std::array<float, kBands>;

Bands magnitudesAfter(const TdeStep& step, AspTdeStream& stream, AspTdeCore& core) {
    float* const samples = stream.lastTwoSteps.data();
    std::copy_n(samples + kTdeStep, kTdeStep, samples);
    std::ranges::copy(step, samples + kTdeStep);

    std::array<float, kLength> packed;
    for (int i = 0; i < kLength; ++i)
        packed[i] = samples[i] * core.window[i];
    aspRealFft(core.plan, packed, packed);
    Bands magnitudes;
    for (int band = 0; band < kBands; ++band) {
        const float re = packed[kFirstBin + band];
        const float im = packed[kLength - kFirstBin - band];
        magnitudes[band] = std::sqrt(re * re + im * im);
    }
    return magnitudes;
}

BinarySpectrum binarySpectrumAfter(const TdeStep& step, AspTdeStream& stream, AspTdeCore& core) {
    const Bands magnitudes = magnitudesAfter(step, stream, core);
    if (!stream.hasThresholds) {
        std::ranges::transform(magnitudes, stream.thresholds.begin(), [](float first) { return first / 2; });
        stream.hasThresholds = peakOf(magnitudes) > 0;
    }
    BinarySpectrum bits = 0;
    for (int band = 0; band < kBands; ++band) {
        float& threshold = stream.thresholds[band];
        threshold += (magnitudes[band] - threshold) / 64;
        bits |= static_cast<BinarySpectrum>(magnitudes[band] > threshold) << band;
    }
    return bits;
}

/// True when more than four fifths of the votes are for this lag now. No other lag can have reached that.
bool vote(AspTdeCore& core, int lag) {
    int& oldest = core.votes[core.oldestVote];
    --core.votesForLag[oldest];
    oldest = lag;
    core.oldestVote = (core.oldestVote + 1) % core.votes.size();
    return ++core.votesForLag[lag] * 5 > std::ssize(core.votes) * 4;
}

}  // namespace

std::unique_ptr<AspTdeCore> align_tde_creatcore(int historySize, int voteLength) {
    if (historySize < 2) return nullptr;
    auto core = std::make_unique<AspTdeCore>(AspTdeCore{.farHistory = AspTdeFarHistory(historySize),
                                                        .estimator = AspTdeEstimator(historySize),
                                                        .votes = std::vector<int>(voteLength),
                                                        .votesForLag = std::vector<int>(historySize),
                                                        .plan = aspFftCreate(kLength)});
    core->votesForLag[0] = voteLength;
    for (int i = 0; i < kLength; ++i)
        core->window[i] =
            static_cast<float>(std::sqrt(0.5 * (1 - std::cos(2 * std::numbers::pi * i / kLength))));
    return core;
}

bool align_tde_processcore(AspTdeCore& core, const TdeStep& reference, const TdeStep& nearEnd) {
    core.farHistory.add(binarySpectrumAfter(reference, core.far, core));
    const int answer = core.estimator.step(binarySpectrumAfter(nearEnd, core.nearEnd, core), core.farHistory);
    const int lag = std::max(answer, 0);
    if (!vote(core, lag) || lag == 0 || std::abs(lag - core.acceptedIndex) <= 2) return false;
    core.acceptedIndex = lag;
    return true;
}

int align_tde_getdelay(const AspTdeCore& core) {
    return core.acceptedIndex * kTdeStep;
}

}  // namespace vexa::asp

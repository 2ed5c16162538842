#include "media/alignment/delay/tde_estimator.h"

#include <algorithm>
#include <cstdlib>

namespace vexa::asp {
namespace {

/// How long a candidate must have stayed before it wears down the evidence for the last delay at full speed.
constexpr int kHitsForShorterDelay = 10;
constexpr int kHitsForLongerDelay = 1000;
constexpr int kHitsToBeBelieved = 10;
constexpr float kLargestEvidence = 3000;

/// Unlike std::popcount, this becomes vector instructions on every processor.
int countBits(std::uint32_t bits) {
    bits -= (bits >> 1) & 0x55555555;
    bits = (bits & 0x33333333) + ((bits >> 2) & 0x33333333);
    bits = (bits + (bits >> 4)) & 0x0F0F0F0F;
    bits += bits >> 8;
    return static_cast<int>((bits + (bits >> 16)) & 0x3F);
}

bool isAround(int lag, int centre) {
    return lag >= centre - 2 && lag <= centre + 1;
}

}  // namespace

void AspTdeFarHistory::add(BinarySpectrum spectrum) {
    std::shift_right(spectra.begin(), spectra.end(), 1);
    std::shift_right(learningRates.begin(), learningRates.end(), 1);
    const int shifts = 13 - 3 * countBits(spectrum) / 16;
    spectra.front() = spectrum;
    learningRates.front() = spectrum ? 1 / static_cast<float>(1 << shifts) : 0;
}

AspTdeEstimator::AspTdeEstimator(int historySize)
    : lags_(historySize), meanBitCounts_(lags_ + 1, 20 * kBit), histogram_(lags_ + 1), compareDelay_(lags_) {}

int AspTdeEstimator::step(BinarySpectrum nearEnd, const AspTdeFarHistory& far) {
    updateMeans(nearEnd, far);
    const Candidate candidate = findCandidate();
    const bool goodNow = judgeMoment(candidate);
    updateHistogram(candidate);
    const bool supported = histogramSupports(candidate.lag);
    const bool outweighsLast = histogram_[candidate.lag] > lastDelayHistogram_;
    if (lastDelay_ < 0 ? goodNow || supported : supported && (goodNow || outweighsLast)) accept(candidate);
    return lastDelay_;
}

void AspTdeEstimator::updateMeans(BinarySpectrum nearEnd, const AspTdeFarHistory& far) {
    const BinarySpectrum* const spectra = far.spectra.data();
    const float* const rates = far.learningRates.data();
    std::int32_t* const means = meanBitCounts_.data();
    const int lags = lags_;
    for (int i = 0; i < lags; ++i) {
        const int error = countBits(nearEnd ^ spectra[i]) * kBit - means[i];
        // The rate is a power of two, so this is exactly a shift of the error's magnitude.
        means[i] += static_cast<std::int32_t>(static_cast<float>(error) * rates[i]);
    }
}

AspTdeEstimator::Candidate AspTdeEstimator::findCandidate() const {
    const std::int32_t* const means = meanBitCounts_.data();
    Candidate best;
    int worst = 0;
    for (int i = 0; i < lags_; ++i) {
        if (means[i] < best.difference) {
            best.difference = means[i];
            best.lag = i;
        } else {
            worst = std::max(worst, means[i]);
        }
    }
    best.valley = worst - best.difference;
    return best;
}

/// Whether the candidate stands out, and is as good as those that were taken before.
bool AspTdeEstimator::judgeMoment(const Candidate& candidate) {
    constexpr int kLowestBar = 17 * kBit;
    constexpr int kDeepValley = 11 * kBit / 2;
    constexpr int kMargin = 2 * kBit;
    if (candidate.valley > kDeepValley)
        minimumProbability_ =
            std::min(minimumProbability_, std::max(candidate.difference + kMargin, kLowestBar));
    lastDelayProbability_ = std::min(lastDelayProbability_ + 1, kAllBits);
    return candidate.valley > kMargin &&
           candidate.difference < std::max(minimumProbability_, lastDelayProbability_);
}

/// The candidate gains evidence, its neighbours keep theirs, and all other lags lose.
void AspTdeEstimator::updateHistogram(const Candidate& candidate) {
    const int lag = candidate.lag;
    const int lastDelay = lastDelay_;
    candidateHits_ = lag == lastCandidate_ ? std::min(candidateHits_ + 1, kHitsForLongerDelay) : 1;
    lastCandidate_ = lag;

    const float valley = static_cast<float>(candidate.valley) / kAllBits;
    const float lead = static_cast<float>(meanBitCounts_[compareDelay_] - candidate.difference) / kAllBits;
    const bool isYoung = candidateHits_ < (lag < lastDelay ? kHitsForShorterDelay : kHitsForLongerDelay);
    const float lossOfLastDelay = isYoung ? lead : valley;

    float* const evidence = histogram_.data();
    evidence[lag] = std::min(evidence[lag] + valley, kLargestEvidence);
    for (int i = 0; i < lags_; ++i) {
        const float lossOfOthers = isAround(i, lag) ? 0 : valley;
        const float left =
            evidence[i] - (isAround(i, lastDelay) && i != lag ? lossOfLastDelay : lossOfOthers);
        evidence[i] = left > 0 ? left : 0;
    }
}

bool AspTdeEstimator::histogramSupports(int lag) const {
    const auto distance = static_cast<float>(lag - lastDelay_);
    const float fraction =
        distance >= 0 ? std::max(1 - 0.05f * distance, 0.5f) : std::min(0.25f - 0.05f * distance, 1.0f);
    return histogram_[lag] >= std::max(histogram_[compareDelay_] * fraction, 1.5f) &&
           candidateHits_ > kHitsToBeBelieved;
}

void AspTdeEstimator::accept(const Candidate& candidate) {
    if (candidate.lag != lastDelay_) {
        lastDelayHistogram_ = std::min(histogram_[candidate.lag], 250.0f);
        histogram_[compareDelay_] = std::min(histogram_[candidate.lag], histogram_[compareDelay_]);
    }
    if (std::abs(candidate.lag - lastDelay_) > 2) lastDelay_ = candidate.lag;
    lastDelayProbability_ = std::min(candidate.difference, lastDelayProbability_);
    if (lastDelay_ >= 0) compareDelay_ = lastDelay_;
}

}  // namespace vexa::asp

#pragma once

#include <cstdint>
#include <vector>

/// Finds the lag at which the reference's past resembles the microphone most. A spectrum is 32 bits here, one
/// a band, so that comparing two is counting the bits in which they differ.
namespace vexa::asp {

using BinarySpectrum = std::uint32_t;

/// The reference's last spectra, the newest first.
struct AspTdeFarHistory {
    explicit AspTdeFarHistory(int size) : spectra(size), learningRates(size) {}
    void add(BinarySpectrum spectrum);

    std::vector<BinarySpectrum> spectra;
    /// How much a comparison with each spectrum counts: more the more bits it has, and nothing without any.
    std::vector<float> learningRates;
};

class AspTdeEstimator {
public:
    static constexpr int kNoDelay = -2;

    explicit AspTdeEstimator(int historySize);

    /// Takes the microphone's next spectrum. Returns the lag that is believed now, or `kNoDelay`.
    [[nodiscard]] int step(BinarySpectrum nearEnd, const AspTdeFarHistory& far);

private:
    /// Mean differences are counted in this fraction of a bit.
    static constexpr int kBit = 512;
    static constexpr int kAllBits = 32 * kBit;

    /// The lag with the smallest mean difference, and how far that lies below the largest.
    struct Candidate {
        int lag = 0;
        int difference = kAllBits;
        int valley = 0;
    };

    void updateMeans(BinarySpectrum nearEnd, const AspTdeFarHistory& far);
    [[nodiscard]] Candidate findCandidate() const;
    [[nodiscard]] bool judgeMoment(const Candidate& candidate);
    void updateHistogram(const Candidate& candidate);
    [[nodiscard]] bool histogramSupports(int lag) const;
    void accept(const Candidate& candidate);

    const int lags_;
    /// These two have one entry more than there are lags: the one to compare with until a delay is known.
    std::vector<std::int32_t> meanBitCounts_;
    std::vector<float> histogram_;
    int minimumProbability_ = kAllBits;
    int lastDelayProbability_ = kAllBits;
    int lastDelay_ = kNoDelay;
    int lastCandidate_ = kNoDelay;
    int compareDelay_;
    int candidateHits_ = 0;
    float lastDelayHistogram_ = 0;
};

}  // namespace vexa::asp

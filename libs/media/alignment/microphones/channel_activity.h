#pragma once

#include "media/alignment/signal/filters.h"
#include "media/alignment/signal/spectrum.h"

/// Finds the microphones of an array that are broken or covered: they are much quieter than the others.
namespace vexa::asp {

class ChannelActivity {
public:
    static constexpr float kHighPassHertz = 1000;
    /// Where a spectrum's level is measured, block by block and for several blocks at once.
    static constexpr Bins kBinsOfBlock{100, 143};
    static constexpr Bins kBinsOfSpan{128, 171};

    ChannelActivity(int channels, BlockFormat format);

    /// These two change their verdict only after it has been wrong for a while.
    void watchSamples(const Channels& block);
    void watchSpectra(std::span<const Spectrum> spectra);
    /// Judges at once, by levels that were measured over a longer time.
    void judge(ConstSamples levelsDb);
    void reset();

    [[nodiscard]] bool isInactive(int channel) const { return inactive_[channel]; }
    [[nodiscard]] bool anyInactive() const;
    /// The first and the last channel when none is active.
    [[nodiscard]] int firstActive() const;
    [[nodiscard]] int lastActive() const;

private:
    void smoothLevel(int channel, float levelDb);
    void countWeakBlocks(bool (*isWeak)(float level, float loudest), int patience);

    std::vector<aspPreFilter> highPasses_;
    Channels filtered_;
    std::vector<float> levels_;
    std::vector<int> weakBlocks_;
    std::vector<bool> inactive_;
};

}  // namespace vexa::asp

#pragma once

#include "media/alignment/processor/spatial_stage.h"

namespace vexa::asp {

/// A noise suppressor for each output channel, and the order of their steps.
class NoiseStage {
public:
    /// The parameters must outlive it.
    explicit NoiseStage(const aspIAC3Param& param);

    void process(std::span<const Spectrum> spectra, const WindReport& wind);
    [[nodiscard]] const Spectrum& result(int channel) const { return suppressors_[channel].spectrum; }
    /// By how much the last block's highest frequencies were limited.
    [[nodiscard]] float limiterGain() const { return limiterGain_; }
    void reset();

private:
    void prepare(aspNs& ns, const WindReport& wind) const;
    void estimate(aspNs& ns) const;
    void suppress(aspNs& ns, const WindReport& wind);

    const aspIAC3Param& param_;
    std::vector<aspNs> suppressors_;
    float limiterGain_ = 1;
};

}  // namespace vexa::asp

#pragma once

#include "media/alignment/processor/parameters.h"

namespace vexa::asp {

/// Bank A alone, or a blend from bank B in calm air to bank A in wind.
class EqualiserStage {
public:
    explicit EqualiserStage(const aspIAC3Param& param);

    void process(Channels& block, float blend);
    /// Clears the memory of bank A alone.
    void reset();

private:
    using Chain = std::vector<aspBiquad>;

    /// One chain a channel.
    std::vector<Chain> bankA_;
    std::vector<Chain> bankB_;
    std::vector<float> copy_;
};

}  // namespace vexa::asp

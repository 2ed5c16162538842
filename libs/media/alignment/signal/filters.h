#pragma once

#include "media/alignment/signal/samples.h"

/// Recursive filters. They keep their state from one block to the next.
namespace vexa::asp {

/// Any other number passes the samples through.
enum class BiquadType : std::int16_t { Peaking, LowShelf, HighShelf, LowPass, HighPass };

/// One section of the second order. As it is constructed, it passes the samples through.
struct aspBiquad {
    float b0 = 1, b1 = 0, b2 = 0, a1 = 0, a2 = 0;
    float x1 = 0, x2 = 0, y1 = 0, y2 = 0;
};

/// The gain counts for peaking filters and shelves, the quality for peaking filters alone.
[[nodiscard]] aspBiquad aspBiquadDesign(BiquadType type, int rate, float hertz, float gainDb = 0,
                                        float quality = 1);
void aspBiquadRun(aspBiquad& section, Samples samples);
void aspBiquadReset(aspBiquad& section);

/// A high-pass of two sections.
struct aspPreFilter {
    aspBiquad first;
    aspBiquad second;
    float gainBetween = 1;
    float outputGain = 1;
};

[[nodiscard]] aspPreFilter aspPreFilterDesign(int rate, float cornerHertz);
/// For 16 kHz, with its corner near 165 Hz.
[[nodiscard]] aspPreFilter aspPreFilterDefault16k();
/// One filter a channel.
void aspPreFilterRun(std::span<aspPreFilter> filters, Channels& channels);
void aspPreFilterReset(aspPreFilter& filter);

/// One side of a crossover of the fourth order. The two sides of one frequency add up to an all-pass.
class CrossoverSide {
public:
    CrossoverSide(BiquadType side, int rate, float hertz);

    /// Input and output may be the same.
    void run(ConstSamples input, Samples output);
    void reset();

private:
    aspBiquad first_;
    aspBiquad second_;
};

}  // namespace vexa::asp

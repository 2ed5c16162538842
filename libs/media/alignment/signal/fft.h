#pragma once

#include "media/alignment/signal/samples.h"

/// The Fourier transform of N real samples, computed as a complex one of half that length.
///
/// A spectrum is packed into N values: Re X[k] at k for k = 0 … N/2, and -Im X[k] at N - k for the bins
/// between.
namespace vexa::asp {

struct aspFftPlan {
    int length = 0;
    std::vector<int> bitReversed;
    /// At h + j: e^(-iπj/h), for each power of two h up to N/2 and each j below h.
    std::vector<float> twiddleRe;
    std::vector<float> twiddleIm;
    /// The complex transform's work.
    std::vector<float> re;
    std::vector<float> im;
};

/// The length is a power of two from 8 on.
[[nodiscard]] aspFftPlan aspFftCreate(int length);
/// Source and destination may be the same in these two.
void aspRealFft(aspFftPlan& plan, ConstSamples source, Samples destination);
/// Gives N times the samples.
void aspRealIfft(aspFftPlan& plan, ConstSamples source, Samples destination);

}  // namespace vexa::asp

/*
 * Transforms N real samples with a complex transform of N/2 points, by treating each pair of
 * samples as one complex number. The forward direction transforms first and then separates the two
 * interleaved spectra; the inverse merges them first and then transforms. The plan holds the
 * tables and also the working memory, so two calls must not use one plan at once. Both directions
 * read the whole source before they write, so source and destination may be the same memory.
 */
#include "media/alignment/signal/fft.h"

#include <cassert>
#include <numbers>

namespace vexa::asp {
namespace {

/// Joins two neighbouring transforms of `half` points into one.
void join(float* __restrict lowRe, float* __restrict lowIm, float* __restrict highRe,
          float* __restrict highIm, const float* twiddleRe, const float* twiddleIm, int half) {
    for (int j = 0; j < half; ++j) {
        const float re = highRe[j] * twiddleRe[j] - highIm[j] * twiddleIm[j];
        const float im = highRe[j] * twiddleIm[j] + highIm[j] * twiddleRe[j];
        // The high half is written first, since it needs the low values before the sums replace
        // them.
        highRe[j] = lowRe[j] - re;
        highIm[j] = lowIm[j] - im;
        lowRe[j] += re;
        lowIm[j] += im;
    }
}

/// The first two passes need no multiplication.
void transformFourPoints(float* re, float* im) {
    // Bit-reversed order puts points 0, 2, 1, 3 side by side, so each pair is two apart in time.
    // The samples 1, 2, 3, 4 arrive as 1, 3, 2, 4 and give 10, -2+2i, -2 and -2-2i.
    const float sumRe[] = {re[0] + re[1], re[2] + re[3]};
    const float sumIm[] = {im[0] + im[1], im[2] + im[3]};
    const float differenceRe[] = {re[0] - re[1], re[2] - re[3]};
    const float differenceIm[] = {im[0] - im[1], im[2] - im[3]};
    re[0] = sumRe[0] + sumRe[1];
    im[0] = sumIm[0] + sumIm[1];
    re[1] = differenceRe[0] + differenceIm[1];
    im[1] = differenceIm[0] - differenceRe[1];
    re[2] = sumRe[0] - sumRe[1];
    im[2] = sumIm[0] - sumIm[1];
    re[3] = differenceRe[0] - differenceIm[1];
    im[3] = differenceIm[0] + differenceRe[1];
}

/// The forward transform of N/2 points that lie in bit-reversed order. With the two parts swapped it is the
/// inverse one.
void transformComplex(const aspFftPlan& plan, float* re, float* im) {
    // The number of points must be a power of two and at least 4, or the groups of four would run
    // past the end. For N = 512 there are 256 points: 64 groups of four, then six passes of joins,
    // with halves from 4 to 128.
    const int points = plan.length / 2;
    for (int first = 0; first < points; first += 4)
        transformFourPoints(re + first, im + first);
    for (int half = 4; half < points; half *= 2) {
        for (int first = 0; first < points; first += 2 * half) {
            join(re + first, im + first, re + first + half, im + first + half, plan.twiddleRe.data() + half,
                 plan.twiddleIm.data() + half, half);
        }
    }
}

}  // namespace

aspFftPlan aspFftCreate(int length) {
    const int points = length / 2;
    aspFftPlan plan{.length = length,
                    .bitReversed = std::vector<int>(points),
                    .twiddleRe = std::vector<float>(length),
                    .twiddleIm = std::vector<float>(length),
                    .re = std::vector<float>(points),
                    .im = std::vector<float>(points)};
    // The reversal of i is that of i / 2 moved down by one bit, with the lowest bit of i put on
    // top. With 8 points, 3 takes 4 from entry 1, halves it to 2 and adds 4, which gives 6.
    for (int i = 1; i < points; ++i)
        plan.bitReversed[i] = plan.bitReversed[i / 2] / 2 + (i % 2) * (points / 2);
    // One table serves all passes: the factors for a given `half` start at index `half`, so the
    // sets lie end to end. The last set, from `points` on, is for splitting and merging the real
    // spectra.
    for (int half = 1; half <= points; half *= 2) {
        for (int j = 0; j < half; ++j) {
            const double angle = -std::numbers::pi * j / half;
            plan.twiddleRe[half + j] = static_cast<float>(std::cos(angle));
            plan.twiddleIm[half + j] = static_cast<float>(std::sin(angle));
        }
    }
    return plan;
}

void aspRealFft(aspFftPlan& plan, ConstSamples source, Samples destination) {
    assert(std::ssize(source) == plan.length && std::ssize(destination) == plan.length);
    const int points = plan.length / 2;
    float* const re = plan.re.data();
    float* const im = plan.im.data();
    const float* pair = source.data();
    for (const int place : plan.bitReversed) {
        re[place] = *pair++;
        im[place] = *pair++;
    }
    transformComplex(plan, re, im);

    // The even samples went in as real parts and the odd ones as imaginary parts. Their spectra are told
    // apart by symmetry, and joined.
    const float* const twiddleRe = plan.twiddleRe.data() + points;
    const float* const twiddleIm = plan.twiddleIm.data() + points;
    float* const packed = destination.data();
    // Bins 0 and N/2 have no imaginary part, so each takes a single place. Eight ones give 4 in
    // both parts, thus 8 in bin 0 and 0 in bin 4.
    packed[0] = re[0] + im[0];
    packed[points] = re[0] - im[0];
    for (int k = 1; k < points; ++k) {
        const float evenRe = re[k] + re[points - k];
        const float evenIm = im[k] - im[points - k];
        const float oddRe = im[k] + im[points - k];
        const float oddIm = re[points - k] - re[k];
        packed[k] = 0.5f * (evenRe + oddRe * twiddleRe[k] - oddIm * twiddleIm[k]);
        // The imaginary part of bin k is stored negated at N - k. For N = 8, places 0 to 4 hold
        // real parts and places 5, 6 and 7 belong to bins 3, 2 and 1. The inverse relies on this
        // layout and sign.
        packed[2 * points - k] = -0.5f * (evenIm + oddRe * twiddleIm[k] + oddIm * twiddleRe[k]);
    }
}

// Nothing is scaled down here, so a forward and an inverse transform return the samples multiplied
// by N: eight ones come back as eights. Both spans must hold N values.
void aspRealIfft(aspFftPlan& plan, ConstSamples source, Samples destination) {
    const int points = plan.length / 2;
    plan.re[0] = source[0] + source[points];
    plan.im[0] = source[0] - source[points];
    for (int k = 1; k < points; ++k) {
        const float evenRe = source[k] + source[points - k];
        const float evenIm = source[points + k] - source[2 * points - k];
        const float restRe = source[k] - source[points - k];
        const float restIm = -source[points + k] - source[2 * points - k];
        const float oddRe = restRe * plan.twiddleRe[points + k] + restIm * plan.twiddleIm[points + k];
        const float oddIm = restIm * plan.twiddleRe[points + k] - restRe * plan.twiddleIm[points + k];
        // Merged values go straight to their bit-reversed places, which saves a separate
        // reordering before the transform.
        plan.re[plan.bitReversed[k]] = evenRe - oddIm;
        plan.im[plan.bitReversed[k]] = evenIm + oddRe;
    }
    transformComplex(plan, plan.im.data(), plan.re.data());
    for (int i = 0; i < points; ++i) {
        destination[2 * i] = plan.re[i];
        destination[2 * i + 1] = plan.im[i];
    }
}

}  // namespace vexa::asp

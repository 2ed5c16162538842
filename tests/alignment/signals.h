#pragma once

#include <cmath>
#include <complex>
#include <numbers>
#include <random>
#include <span>
#include <vector>

#include "media/alignment/gain/agc.h"

using Signal = std::vector<float>;

inline constexpr int kRate = 48000;

inline Signal tone(double hertz, double amplitude, std::size_t length, int rate = kRate) {
    Signal samples(length);
    for (std::size_t i = 0; i < length; ++i)
        samples[i] = static_cast<float>(amplitude * std::sin(2 * std::numbers::pi * hertz * i / rate));
    return samples;
}

/// White, and the same for the same seed.
inline Signal noise(float amplitude, std::size_t length, unsigned seed = 1) {
    std::mt19937 random(seed);
    std::uniform_real_distribution<float> sample(-amplitude, amplitude);
    Signal samples(length);
    std::ranges::generate(samples, [&] { return sample(random); });
    return samples;
}

/// As long as before.
inline Signal delayed(Signal samples, std::size_t delay) {
    samples.insert(samples.begin(), delay, 0.0f);
    samples.resize(samples.size() - delay);
    return samples;
}

inline Signal plus(Signal a, const Signal& b, float factor = 1) {
    for (std::size_t i = 0; i < a.size(); ++i)
        a[i] += factor * b[i];
    return a;
}

inline Signal joined(Signal a, const Signal& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

/// Of the last quarter, by when filters and gains have settled.
inline float settledDb(const Signal& samples) {
    return vexa::asp::aspLevelDb(std::span(samples).last(samples.size() / 4));
}

/// How far the difference lies below the expected signal, in dB.
inline float likenessDb(const Signal& actual, const Signal& expected) {
    return settledDb(expected) - settledDb(plus(actual, expected, -1));
}

/// The amplitude of one frequency in the last quarter.
inline double amplitudeAt(double hertz, const Signal& samples, int rate = kRate) {
    const std::size_t count = samples.size() / 4;
    std::complex<double> sum;
    for (std::size_t i = samples.size() - count; i < samples.size(); ++i)
        sum += std::polar(1.0, 2 * std::numbers::pi * hertz * i / rate) * static_cast<double>(samples[i]);
    return 2 * std::abs(sum) / count;
}

#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <span>
#include <vector>

/// Inside this library a sample is a float on the scale of 32-bit integers, and 0 dB is one step of that
/// scale.
namespace vexa::asp {

using Samples = std::span<float>;
using ConstSamples = std::span<const float>;

inline constexpr float kFullScale = 2147483648.0f;
/// Where the processor clips what it gives out.
inline constexpr float kLoudestOutput = 2147483000.0f;
/// The level of digital silence. Minus infinity would stay in a smoothed level for ever.
inline constexpr float kSilenceDb = -100;

/// Some channels of one length, one after the other.
class Channels {
public:
    Channels() = default;
    Channels(int count, int length) : count_(count), length_(length), samples_(count * length_) {}

    [[nodiscard]] int count() const { return count_; }
    [[nodiscard]] Samples all() { return samples_; }
    [[nodiscard]] ConstSamples all() const { return samples_; }
    Samples operator[](int channel) { return all().subspan(channel * length_, length_); }
    ConstSamples operator[](int channel) const { return all().subspan(channel * length_, length_); }

private:
    int count_ = 0;
    std::size_t length_ = 0;
    std::vector<float> samples_;
};

/// Truncates toward zero. What doesn't fit becomes as large as fits, and what is no number becomes 0.
[[nodiscard]] inline std::int32_t toInteger(float sample) {
    constexpr float kLargest = 2147483520.0f;
    const float magnitude = std::abs(sample);
    const float bounded = std::copysign(magnitude < kLargest ? magnitude : kLargest, sample);
    return std::isnan(sample) ? 0 : static_cast<std::int32_t>(bounded);
}

inline void silence(Samples samples) {
    std::ranges::fill(samples, 0.0f);
}

inline void clip(Samples samples, float limit) {
    for (float& sample : samples)
        sample = std::min(std::max(sample, -limit), limit);
}

/// `from` at 0, `to` at 1. As a smoothing step, `share` is the weight of the new value.
template <class Value>
[[nodiscard]] Value blended(Value from, Value to, float share) {
    return (1 - share) * from + share * to;
}

[[nodiscard]] inline float powerDb(float power) {
    return std::max(10 * std::log10(power), kSilenceDb);
}

[[nodiscard]] inline float powerOfDb(float level) {
    return std::pow(10.0f, level / 10);
}

/// Folds the samples into one number, starting at 0. It keeps several partial results, which the compiler can
/// hold in vector registers, and joins them at the end.
template <class Term, class Join>
[[nodiscard]] float folded(ConstSamples samples, Term term, Join join) {
    constexpr std::size_t kLanes = 16;
    std::array<float, kLanes> lanes{};
    const float* next = samples.data();
    for (std::size_t rounds = samples.size() / kLanes; rounds > 0; --rounds, next += kLanes) {
#pragma GCC unroll 1
        for (std::size_t i = 0; i < kLanes; ++i)
            lanes[i] = join(lanes[i], term(next[i]));
    }
    for (std::size_t i = 0; i < samples.size() % kLanes; ++i)
        lanes[i] = join(lanes[i], term(next[i]));
    return std::accumulate(lanes.begin(), lanes.end(), 0.0f, join);
}

[[nodiscard]] inline float energyOf(ConstSamples samples) {
    const auto square = [](float sample) { return sample * sample; };
    return folded(samples, square, std::plus<float>());
}

[[nodiscard]] inline float peakOf(ConstSamples samples) {
    const auto magnitude = [](float sample) { return std::abs(sample); };
    return folded(samples, magnitude, [](float a, float b) { return a > b ? a : b; });
}

[[nodiscard]] inline float meanOf(ConstSamples values) {
    return std::accumulate(values.begin(), values.end(), 0.0f) / static_cast<float>(values.size());
}

/// The first of the smallest values.
[[nodiscard]] inline int indexOfSmallest(ConstSamples values) {
    return static_cast<int>(std::ranges::min_element(values) - values.begin());
}

}  // namespace vexa::asp

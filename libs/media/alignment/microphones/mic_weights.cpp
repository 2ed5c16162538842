/*
 * Builds a curve of gains from a few known points and multiplies spectra by it. The gains are
 * real, so phases stay as they are.
 */
#include "media/alignment/microphones/mic_weights.h"

#include "media/alignment/microphones/device_type.h"

namespace vexa::asp {
namespace {

struct Point {
    int bin;
    float gain;
};
/// Only these points of one microphone's curve are known. They serve for all, until each is measured.
constexpr Point kResponse[] = {{0, 1}, {10, 1}, {50, 0.775f}, {100, 0.514f}, {300, 0.082f}, {512, 0.423f}};

}  // namespace

int weightedChannels(int deviceType, BlockFormat format) {
    // The points are bin numbers up to 512, so they fit only the format they were measured in.
    if (format != kTableFormat) return 0;
    if (hasTwoMicrophones(deviceType)) return 2;
    if (hasThreeMicrophones(deviceType)) return 3;
    return deviceType == 2 || deviceType == 7 ? 4 : 0;
}

aspMicWeights aspMicWeightsCreate(int deviceType, BlockFormat format, int channel) {
    aspMicWeights weights{std::vector<float>(format.bins(), 1)};
    if (channel >= weightedChannels(deviceType, format)) return weights;
    for (std::size_t i = 1; i < std::size(kResponse); ++i) {
        const Point from = kResponse[i - 1];
        const Point to = kResponse[i];
        // Both ends are included, and a shared point gets the same gain from either side. Bin 30
        // lies halfway between bins 10 and 50, and gets (1 + 0.775) / 2 = 0.8875.
        for (int k = from.bin; k <= to.bin; ++k)
            weights.gains[k] =
                blended(from.gain, to.gain, static_cast<float>(k - from.bin) / (to.bin - from.bin));
    }
    return weights;
}

void aspMicWeightsApply(const aspMicWeights& weights, Spectrum& spectrum) {
    std::ranges::transform(spectrum, weights.gains, spectrum.begin(), std::multiplies());
}

}  // namespace vexa::asp

/*
 * Builds fixed weights for each channel and bin once, and then reduces each block's spectra to one
 * by a weighted sum. The sum is written over the first spectrum, bin by bin. aspBeamSelect
 * replaces the bins below a crossfade with those of a single channel, chosen anew in each block.
 * Both need as many spectra as the setup has channels.
 */
#include "media/alignment/microphones/combiner.h"

#include <numbers>

#include "media/alignment/microphones/device_type.h"

namespace vexa::asp {
namespace {

/// When sound from the front reaches each of four microphones, in seconds. Smaller arrays lie across that
/// direction, so that it reaches all of their microphones at once.
constexpr std::array kArrivalAtFour = {0.0, 48e-6, 96e-6, 48e-6};
constexpr double kCrossfadeHertz = 200;

/// Delay and sum.
Spectrum steeringWeights(const CombinerSetup& setup, int channel) {
    const double arrival = setup.channels == std::ssize(kArrivalAtFour) ? kArrivalAtFour[channel] : 0;
    // A positive phase makes up for a late arrival, so sound from the front adds up in step; the
    // opposite sign does this for sound from behind. At 1000 Hz, 48 microseconds are about 0.30
    // radians.
    const double lead = setup.weightSource == 0 ? arrival : -arrival;
    Spectrum weights(setup.format.bins());
    // Bin 0 keeps a weight of zero except on arrays of three microphones.
    for (int k = hasThreeMicrophones(setup.deviceType) ? 0 : 1; k < setup.format.bins(); ++k)
        weights[k] = std::polar(1.0 / setup.channels, 2 * std::numbers::pi * setup.format.hertzOf(k) * lead);
    return weights;
}

std::complex<float> beamAt(int bin, const aspCombiner& combiner, std::span<const Spectrum> spectra) {
    std::complex<float> sum;
    for (std::size_t channel = 0; channel < spectra.size(); ++channel)
        sum += combiner.weights[channel][bin] * spectra[channel][bin];
    return sum;
}

void sumFrom(int firstBin, const aspCombiner& combiner, std::span<Spectrum> spectra) {
    // Working in place is possible because a bin's sum reads only that bin, and is complete before
    // it is stored.
    for (int k = firstBin; k < std::ssize(spectra[0]); ++k)
        spectra[0][k] = beamAt(k, combiner, spectra);
}

}  // namespace

int steeredChannels(int deviceType, int weightSource) {
    if (deviceType == 0 || deviceType == 2) return weightSource == 0 || weightSource == 1 ? 4 : 0;
    if (weightSource != 0) return 0;
    if (hasTwoMicrophones(deviceType)) return 2;
    return hasThreeMicrophones(deviceType) ? 3 : 0;
}

aspCombiner aspCombinerCreate(const CombinerSetup& setup) {
    const int crossover = setup.format.binOf(setup.crossoverHertz);
    const int halfWidth = setup.format.binOf(kCrossfadeHertz);
    // The fade reaches kCrossfadeHertz to each side. With the crossover at bin 32 and a half width
    // of 6 it covers bins 26 to 37, and both sources weigh the same at bin 32.
    aspCombiner combiner{.crossoverBin = crossover,
                         .crossfade = {std::max(0, crossover - halfWidth),
                                       std::min(setup.format.block, crossover + halfWidth)},
                         .lowBandEnergies = std::vector<float>(setup.channels)};
    const bool steered = steeredChannels(setup.deviceType, setup.weightSource) > 0;
    for (int channel = 0; channel < setup.channels; ++channel) {
        // Without steering, the weights pass the first channel through unchanged.
        combiner.weights.push_back(steered ? steeringWeights(setup, channel)
                                           : Spectrum(setup.format.bins(), channel == 0 ? 1.0f : 0.0f));
    }
    return combiner;
}

void aspBeamSum(const aspCombiner& combiner, std::span<Spectrum> spectra) {
    sumFrom(0, combiner, spectra);
}

void aspBeamSelect(aspCombiner& combiner, std::span<Spectrum> spectra) {
    // All energies are taken before the first spectrum is overwritten. A channel left out would
    // keep an old energy, and might be chosen by it.
    for (std::size_t channel = 0; channel < spectra.size(); ++channel)
        combiner.lowBandEnergies[channel] = energyIn(spectra[channel], {0, combiner.crossoverBin});
    const Spectrum& quietest = spectra[indexOfSmallest(combiner.lowBandEnergies)];
    const Bins fade = combiner.crossfade;
    for (int k = 0; k < fade.first; ++k)
        spectra[0][k] = quietest[k];
    for (int k = fade.first; k < fade.end; ++k)
        spectra[0][k] = blended(quietest[k], beamAt(k, combiner, spectra),
                                static_cast<float>(k - fade.first) / fade.count());
    sumFrom(fade.end, combiner, spectra);
}

}  // namespace vexa::asp

/*
 * Measures how loud each microphone is and how alike the microphones sound, and keeps the results
 * in an aspSelector. Each frame first updates the energies of every channel, then the
 * cross-spectra of all pairs, from which one mean coherence follows. Variant A stores a frame's
 * energies as they are and sets up a history of frames; variant B smooths them and sets up votes.
 * Each frame must bring one spectrum for each channel of the setup.
 */
#include "media/alignment/microphones/selector.h"

#include "media/alignment/microphones/device_type.h"

namespace vexa::asp {
namespace {

/// The curve of IEC 61672, as a factor of amplitudes.
float aWeightingAt(double hertz) {
    const auto pole = [&](double corner) { return hertz * hertz + corner * corner; };
    const double response = 12194.0 * 12194.0 * std::pow(hertz, 4) /
                            (pole(20.6) * std::sqrt(pole(107.7) * pole(737.9)) * pole(12194));
    // The added 2 dB bring the curve to about 1 at 1000 Hz. At 0 Hz it is 0.
    return static_cast<float>(response * std::pow(10.0, 2.0 / 20));
}

aspSelector createSelector(const SelectorSetup& setup) {
    const std::vector<float> perChannel(setup.channels);
    // At a rate of 16000 with blocks of 160, 90 ms are 9 frames, and the smoothing is 0.1^(1/10),
    // about 0.79. Adding 1 keeps a time of 0 from dividing by zero.
    const double frames = setup.confidenceMs / 1000.0 * setup.format.rate / setup.format.block;
    const int type = setup.deviceType;
    aspSelector selector{
        .setup = setup,
        .confidenceSmoothing = static_cast<float>(std::pow(0.1, 1 / (frames + 1))),
        .energies = {perChannel, perChannel, perChannel, perChannel},
        .crossSpectra = std::vector(perChannel.size() * perChannel.size(), Spectrum(setup.format.bins())),
        .selection = hasThreeMicrophones(type) ? 2 : static_cast<int>(type == 2 || type == 3 || type == 7)};
    // The bins are those of kTableFormat, and the list ends at kLastWeightedBin, so the bands that
    // are weighted must not reach beyond it.
    for (int k = 0; k <= kLastWeightedBin; ++k)
        selector.aWeighting.push_back(aWeightingAt(kTableFormat.hertzOf(k)));
    return selector;
}

/// Without the first and the last bin of the spectrum.
Bins innerBins(Bins bins, BlockFormat format) {
    return {std::max(bins.first, 1), std::min(bins.end, format.block)};
}

float weightedEnergy(const aspSelector& selector, const Spectrum& spectrum, Bins bins) {
    float sum = 0;
    for (int k = bins.first; k < bins.end; ++k)
        sum += std::norm(spectrum[k]) * selector.aWeighting[k];
    return sum;
}

float logarithmicEnergy(const aspSelector& selector, const Spectrum& spectrum, Bins bins) {
    float sum = 0;
    for (int k = bins.first; k < bins.end; ++k)
        sum += powerDb(std::norm(spectrum[k]) * selector.aWeighting[k]);
    return sum;
}

/// How much of a frame's measures goes into the stored ones.
struct Shares {
    float energy = 1;
    float change = 1;
    float coherence = 1;
};

void measureEnergies(aspSelector& selector, const Spectrum& spectrum, int channel, Shares shares) {
    const SelectorSetup& setup = selector.setup;
    const Bins edges = setup.format.binsOf(setup.lowHertz, setup.highHertz);
    const Bins band = innerBins(edges, setup.format);
    ChannelEnergies& energies = selector.energies;

    float weighted = weightedEnergy(selector, spectrum, band);
    const float before = energies.weighted[channel];
    // The change is relative to the stored energy: from 999 to 1999 it is 1. Adding 1 allows a
    // start from silence, where the limit of 20 then holds the result down. It is taken before the
    // band is narrowed below.
    const float change = std::min(20.0f, std::abs(weighted - before) / (before + 1));
    if (selector.loud && hasThreeMicrophones(setup.deviceType))
        weighted =
            weightedEnergy(selector, spectrum, {std::max(band.first, setup.format.binOf(500)), band.end});
    // While this measure is off, zeros are blended in, so its stored value fades or drops to 0.
    const float logarithmic = setup.logSwitch && selector.loud
                                  ? logarithmicEnergy(selector, spectrum, {band.first, edges.end / 2})
                                  : 0;

    energies.change[channel] = blended(energies.change[channel], change, shares.change);
    energies.total[channel] = blended(energies.total[channel], energyIn(spectrum, band), shares.energy);
    energies.weighted[channel] = blended(before, weighted, shares.energy);
    energies.logarithmic[channel] = blended(energies.logarithmic[channel], logarithmic, shares.energy);
}

// Only entries with j not less than i are filled. Those with equal indices hold a channel's own
// power.
Spectrum& crossSpectrum(aspSelector& selector, int i, int j) {
    return selector.crossSpectra[i * selector.setup.channels + j];
}

void smoothCrossSpectra(aspSelector& selector, std::span<const Spectrum> spectra, Bins band) {
    for (int i = 0; i < std::ssize(spectra); ++i) {
        for (int j = i; j < std::ssize(spectra); ++j) {
            Spectrum& cross = crossSpectrum(selector, i, j);
            // Averaging over frames is what gives the coherence a meaning: within a single frame
            // any two channels would come out as fully coherent. This share is the same for both
            // variants, and the scale cancels out in summedCoherence.
            for (int k = band.first; k < band.end; ++k)
                cross[k] = blended(cross[k], spectra[i][k] * std::conj(spectra[j][k]) / kFullScale, 0.25f);
        }
    }
}

/// A bin in which a channel is silent counts as not coherent.
double summedCoherence(aspSelector& selector, int i, int j, Bins band) {
    double sum = 0;
    for (int k = band.first; k < band.end; ++k) {
        // Double precision, since the product of two powers can leave the range of a float.
        const double powers = static_cast<double>(crossSpectrum(selector, i, i)[k].real()) *
                              crossSpectrum(selector, j, j)[k].real();
        if (powers > 0) sum += std::norm(std::complex<double>(crossSpectrum(selector, i, j)[k])) / powers;
    }
    return sum;
}

float measureCoherence(aspSelector& selector, std::span<const Spectrum> spectra) {
    const Bins edges = selector.setup.format.binsOf(100, 1500);
    const Bins band = innerBins(edges, selector.setup.format);
    smoothCrossSpectra(selector, spectra, band);
    const int channels = selector.setup.channels;
    double sum = 0;
    for (int i = 0; i < channels; ++i) {
        for (int j = i + 1; j < channels; ++j)
            sum += summedCoherence(selector, i, j, band);
    }
    const int pairs = channels * (channels - 1) / 2;
    // Four channels make 6 pairs. A single channel would make none and divide by zero.
    return static_cast<float>(sum / (edges.count() + 1) / pairs);
}

void measure(aspSelector& selector, std::span<const Spectrum> spectra, Shares shares) {
    for (int channel = 0; channel < std::ssize(spectra); ++channel)
        measureEnergies(selector, spectra[channel], channel, shares);
    selector.meanCoherence =
        blended(selector.meanCoherence, measureCoherence(selector, spectra), shares.coherence);
}

}  // namespace

int fewestSelectorChannels(int deviceType) {
    // createSelector starts arrays of three microphones on channel 2, so that channel must exist;
    // the others start on 0 or 1.
    return hasThreeMicrophones(deviceType) ? 3 : 2;
}

aspSelector aspSelectorCreateA(const SelectorSetup& setup) {
    aspSelector selector = createSelector(setup);
    const std::vector<Spectrum> silent(setup.channels, Spectrum(setup.format.bins()));
    // The history is full from the start, with silent frames and zero energies, so it can be read
    // before `span` frames have come.
    selector.history.assign(setup.span, {.spectra = silent, .energies = selector.energies});
    selector.spanSums.resize(setup.channels);
    selector.lastCandidate = selector.selection;
    return selector;
}

aspSelector aspSelectorCreateB(const SelectorSetup& setup) {
    aspSelector selector = createSelector(setup);
    // This matters for type 10, which createSelector starts on channel 0.
    if (hasTwoMicrophones(setup.deviceType)) selector.selection = 1;
    selector.votes.resize(setup.channels);
    return selector;
}

// The selection survives, and becomes the last candidate again. For variant A the votes are empty,
// and clearing them does nothing.
void aspSelectorReset(aspSelector& selector) {
    ChannelEnergies& energies = selector.energies;
    for (auto* values :
         {&energies.total, &energies.weighted, &energies.logarithmic, &energies.change, &selector.votes})
        silence(*values);
    for (Spectrum& cross : selector.crossSpectra)
        std::ranges::fill(cross, 0.0f);
    selector.meanCoherence = selector.confidence = selector.levelConfidence = 0;
    selector.decisions = selector.holdCounter = selector.loudCounter = selector.pendingCount = 0;
    selector.selectedLevel.reset();
    selector.lastCandidate = selector.selection;
}

void aspSelectorMeasureA(aspSelector& selector, std::span<const Spectrum> spectra) {
    // The default shares of 1 replace the stored energies, changes and mean coherence with this
    // frame's.
    measure(selector, spectra, {});
}

void aspSelectorMeasureB(aspSelector& selector, std::span<const Spectrum> spectra) {
    // A steady energy of 1000 after a reset is stored as 100, 190 and 271 in the first three
    // frames.
    measure(selector, spectra, {.energy = 0.1f, .change = 0.01f, .coherence = 0.25f});
}

}  // namespace vexa::asp

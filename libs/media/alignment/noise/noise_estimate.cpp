/*
 * Estimates the noise power and the signal-to-noise ratios of each bin. The first frames only add
 * up a mean. Later frames find a minimum, use it to pick out the noise bins, find a second minimum
 * from these, and derive a speech probability that slows the averaging of the noise. Each stage
 * reads what the one before has written, so their order is fixed. The cap and the renewal of the
 * ratios are separate steps that work on the finished noise.
 */
#include <optional>

#include "media/alignment/noise/suppressor.h"

/// The noise is a recursive average of the power, taken while speech is unlikely. Speech is unlikely where
/// the power is near its recent minimum, which is searched twice: the second time without what seemed speech.
namespace vexa::asp {
namespace {

constexpr float kShareOfNewPower = 0.05f;
/// Smoothed noise stays below this multiple of the estimate.
constexpr float kSteadyNoise = 1.67f;

void measurePower(aspNs& ns) {
    std::ranges::transform(ns.spectrum, ns.statistics.power.begin(),
                           [](std::complex<float> bin) { return std::norm(bin); });
}

void estimateSnr(aspNs& ns) {
    NoiseStatistics& s = ns.statistics;
    for (std::size_t k = 0; k < s.power.size(); ++k) {
        const float posterior = s.power[k] / (s.noise[k] + kLeastNoise);
        // The old speech estimate makes up 92 % of the prior ratio, which keeps it from jumping. A
        // posterior of 5 and a previous value of 1 give 0.08 × 4 + 0.92 × 1 = 1.24, and a weighted
        // ratio of 1.24 / 2.24 × 5, about 2.77.
        const float decided = blended(std::max(posterior - 1, 0.0f), ns.gain.previousSpeech[k], 0.92f);
        const float prior = std::max(ns.tables.lowestPriorSnr[k], decided);
        s.posteriorSnr[k] = posterior;
        s.priorSnr[k] = prior;
        s.weightedSnr[k] = prior / (1 + prior) * posterior;
    }
}

/// The power under a triangle of five bins, of which only those count that `counts` gives 1. Nothing when
/// none does, and 0 at both ends of the spectrum.
template <class Counts>
std::optional<float> powerAround(int bin, ConstSamples power, Counts counts) {
    const int last = static_cast<int>(power.size()) - 1;
    if (bin == 0 || bin == last) return 0;
    float sum = 0;
    float weights = 0;
    for (int k = std::max(bin - 2, 0); k <= std::min(bin + 2, last); ++k) {
        const float weight = counts(k) * static_cast<float>(3 - std::abs(k - bin));
        sum += weight * power[k];
        weights += weight;
    }
    // Dividing by the weights in use keeps the mean right where bins are left out: at bin 1 the
    // triangle 1, 2, 3, 2, 1 loses its first bin, and the divisor is 8 instead of 9.
    return weights > 0 ? std::optional(sum / weights) : std::nullopt;
}

float powerAround(int bin, ConstSamples power) {
    return powerAround(bin, power, [](int) { return 1.0f; }).value_or(0);
}

/// The minimum of noise lies below its mean by a known factor.
float noiseAt(int bin, const PowerMinimum& pass) {
    return 1.66f * pass.minimum[bin] + kLeastNoise;
}

/// The mean of the first frames is taken for noise.
void startUp(aspNs& ns) {
    PowerMinimum& first = ns.tracker.ofAllBins;
    PowerMinimum& second = ns.tracker.ofNoiseBins;
    for (int k = 0; k < ns.setup.format.bins(); ++k) {
        // The shares add up to a mean over kStartUpFrames frames, provided that the arrays start
        // at 0. The smoothed power of all bins is not among them, since the caller has already
        // updated it.
        const float share = powerAround(k, ns.statistics.power) / kStartUpFrames;
        for (auto* values : {&first.minimum, &first.windowMinimum, &second.smoothed, &second.minimum,
                             &second.windowMinimum, &ns.statistics.noise, &ns.tracker.rawNoise}) {
            (*values)[k] += share;
        }
    }
}

void trackMinimum(PowerMinimum& pass, bool newWindow) {
    for (std::size_t k = 0; k < pass.smoothed.size(); ++k) {
        const float power = pass.smoothed[k];
        // Must come before the window's own minimum is overwritten, because a new window starts
        // from the minimum of the last one. The result thus reaches back one to two windows, and a
        // rise of the noise is followed only after that time.
        pass.minimum[k] = std::min(newWindow ? pass.windowMinimum[k] : pass.minimum[k], power);
        pass.windowMinimum[k] = newWindow ? power : std::min(pass.windowMinimum[k], power);
    }
}

void smoothNoiseBins(aspNs& ns) {
    NoiseTracker& tracker = ns.tracker;
    const std::vector<float>& power = ns.statistics.power;
    const int firstHighBin = ns.setup.format.binOf(2000);
    for (int k = 0; k < std::ssize(power); ++k) {
        const float noise = noiseAt(k, tracker.ofAllBins);
        const bool steady = tracker.ofAllBins.smoothed[k] / noise < kSteadyNoise;
        // Noise has to be steady over time and also low in this frame, with a tighter limit below
        // 2000 Hz.
        tracker.isNoise[k] = steady && power[k] / noise < (k < firstHighBin ? 1.5f : 3) ? 1 : 0;
    }
    // A loop of its own, because the average reads the marks of up to two bins ahead. Where no bin
    // around is noise, the smoothed value stays as it is.
    for (int k = 0; k < std::ssize(power); ++k) {
        float& smoothed = tracker.ofNoiseBins.smoothed[k];
        const auto now = powerAround(k, power, [&](int bin) { return tracker.isNoise[bin]; });
        smoothed = blended(smoothed, now.value_or(smoothed), kShareOfNewPower);
    }
}

float speechPresenceAt(int bin, const aspNs& ns) {
    const NoiseStatistics& s = ns.statistics;
    const float noise = noiseAt(bin, ns.tracker.ofNoiseBins);
    const bool steady = ns.tracker.ofAllBins.smoothed[bin] / noise <= kSteadyNoise;
    // Power at the noise level gives an absence of 1, twice the level 0.5, and three times the
    // level 0. With 0.5 and both ratios at 1, the presence is 1 / (1 + 2 × 0.37), about 0.58.
    const float absence = steady ? std::clamp((3 - s.power[bin] / noise) / 2, 0.0f, 1.0f) : 0;
    // Also keeps the division below away from 0.
    if (1 - absence < 0.1f) return 0;
    return 1 / (1 + (1 + s.priorSnr[bin]) * (absence / (1 - absence)) * std::exp(-s.weightedSnr[bin]));
}

void averageNoise(aspNs& ns) {
    NoiseTracker& tracker = ns.tracker;
    for (int k = 0; k < ns.setup.format.bins(); ++k) {
        tracker.speechPresence[k] = speechPresenceAt(k, ns);
        // Certain speech freezes the average, and certain noise lets in 15 % of the new power. The
        // scale goes into the output only; in rawNoise it would multiply up from frame to frame.
        tracker.rawNoise[k] =
            blended(tracker.rawNoise[k], ns.statistics.power[k], 0.15f * (1 - tracker.speechPresence[k]));
        ns.statistics.noise[k] = ns.tables.noiseScale[k] * tracker.rawNoise[k];
    }
}

}  // namespace

// Renews the power and the ratios from the spectrum as it now stands, and leaves the noise alone.
void aspNsPriorSnr(aspNs& ns) {
    measurePower(ns);
    estimateSnr(ns);
}

void aspNsNoiseTrack(aspNs& ns) {
    NoiseTracker& tracker = ns.tracker;
    ++tracker.framesInWindow;
    measurePower(ns);
    for (int k = 0; k < ns.setup.format.bins(); ++k) {
        float& smoothed = tracker.ofAllBins.smoothed[k];
        smoothed = blended(smoothed, powerAround(k, ns.statistics.power), kShareOfNewPower);
    }
    if (ns.frames <= kStartUpFrames) return startUp(ns);

    // The count restarts at 0, so a window lasts 101 frames, or 51 for device type 8.
    const bool newWindow = tracker.framesInWindow > (ns.setup.deviceType == 8 ? 50 : 100);
    if (newWindow) tracker.framesInWindow = 0;
    trackMinimum(tracker.ofAllBins, newWindow);
    smoothNoiseBins(ns);
    trackMinimum(tracker.ofNoiseBins, newWindow);
    // Speech presence is judged with ratios against the noise of the frame before, so this has to
    // precede the averaging.
    estimateSnr(ns);
    averageNoise(ns);
}

// The cap does not reach rawNoise, from which the noise is rebuilt after start-up, so it has to be
// applied again after each tracking step.
void aspNsNoiseCap(aspNs& ns) {
    std::vector<float>& noise = ns.statistics.noise;
    std::ranges::transform(noise, ns.tables.noiseCap, noise.begin(), std::ranges::min);
}

}  // namespace vexa::asp

/*
 * Builds a suppressor for one channel and puts it back to its start. The mode and the device type
 * choose stepped tables over frequency, which are spread to one value a bin here, so that the
 * steps can index them directly. Creation also sizes each vector and scales the device's known
 * noise once. A reset clears the running state in place and leaves the setup and the tables alone.
 */
#include "media/alignment/noise/suppressor.h"

#include <limits>

#include "media/alignment/microphones/device_type.h"

namespace vexa::asp {
namespace {

constexpr double kTop = std::numeric_limits<double>::infinity();

struct Step {
    double belowHertz;
    float value;
};

// Each step fills from where the last one ended up to its own frequency, so the steps must rise: a
// lower one would cut off what is there. With {700, 0.1} and {1400, 0.05}, the bins below 700 Hz
// get 0.1 and those from there to 1400 Hz get 0.05. The last step has to be `kTop`, to reach the
// end of the spectrum.
std::vector<float> stairs(BlockFormat format, std::initializer_list<Step> steps) {
    std::vector<float> values;
    for (const Step& step : steps)
        values.resize(format.binOf(step.belowHertz), step.value);
    return values;
}

BandTables withOneFloor(std::vector<float> noiseScale, const std::vector<float>& floor) {
    return {.noiseScale = std::move(noiseScale), .floorBase = floor, .lowestPriorSnr = floor};
}

BandTables tablesOfNormalMode(const SuppressorSetup& setup) {
    const auto& c = setup.bandFactors;
    std::vector<float> floor = stairs(setup.format, {{700, 0.1f}, {1400, 0.05f}, {kTop, 0.01f}});
    // The band ends at 16 kHz, so the table must reach that far, which `kLowestSuppressorRate`
    // stands for.
    if (setup.deviceType == 10) std::ranges::fill(setup.format.binsOf(5000, 16000).of(floor), 0.002f);
    return withOneFloor(
        stairs(setup.format,
               {{350, 2}, {700, c[0]}, {1400, c[1]}, {2800, c[2]}, {5600, c[3]}, {8000, c[4]}, {kTop, c[5]}}),
        floor);
}

BandTables tablesOfMode(const SuppressorSetup& setup) {
    const auto table = [&](std::initializer_list<Step> steps) { return stairs(setup.format, steps); };
    switch (setup.mode) {
        case ProcessingMode::Normal:
            return tablesOfNormalMode(setup);
        case ProcessingMode::Gentle:
            // Here alone the lowest prior ratio differs from the floor: below 1 kHz it is 1, which
            // is a Wiener gain of 0.5, while the floor's base is 0.7.
            return {
                .noiseScale = table({{1500, 4}, {2000, 3}, {kTop, 2}}),
                .floorBase = table({{3000, 0.7f}, {4000, 0.5f}, {6000, 0.4f}, {8000, 0.25f}, {kTop, 0.2f}}),
                .lowestPriorSnr = table({{1000, 1},
                                         {1500, 0.9f},
                                         {2000, 0.8f},
                                         {3000, 0.7f},
                                         {4000, 0.5f},
                                         {6000, 0.4f},
                                         {8000, 0.25f},
                                         {kTop, 0.2f}})};
        case ProcessingMode::FloatSamples:
            return withOneFloor(table({{200, 3}, {500, 1}, {1000, 2}, {2000, 4}, {8000, 8}, {kTop, 10}}),
                                table({{1000, 0.05f}, {kTop, 0.025f}}));
        case ProcessingMode::CappedNoise:
            return withOneFloor(table({{kTop, 4}}), table({{kTop, 0.01f}}));
        case ProcessingMode::SmoothedBands:
            return withOneFloor(table({{500, 1.4f}, {1500, 1.5f}, {3000, 1.6f}, {8000, 1.8f}, {kTop, 2}}),
                                table({{500, 0.1f}, {kTop, 0.05f}}));
    }
    // Reached only by a value outside the enumeration, which gets tables of zeros.
    return withOneFloor(table({{kTop, 0}}), table({{kTop, 0}}));
}

std::vector<float> tiltWeights(BlockFormat format) {
    std::vector<float> weights(format.bins(), 1);
    // The weight falls in two straight lines, from 1 at 1 kHz to 0.25 at 2 kHz and on to 0.1 at
    // half the rate. At 1500 Hz it is 1 - 0.75 * 0.5 = 0.625. At a rate of 48 kHz, 13 kHz gets
    // 0.25 - 0.15 * 0.5 = 0.175.
    for (int k = format.binOf(1000); k < format.bins(); ++k) {
        const double hertz = format.hertzOf(k);
        weights[k] = static_cast<float>(k < format.binOf(2000)
                                            ? 1 - 0.75 * (hertz - 1000) / 1000
                                            : 0.25 - 0.15 * (hertz - 2000) / (format.rate / 2.0 - 2000));
    }
    return weights;
}

/// The device's own noise; none where it isn't known. Only the lowest bins of two devices are measured. The
/// rest is an estimate: pink noise, halved by an array and by each step of the template variant.
std::vector<float> noiseTemplate(const SuppressorSetup& setup) {
    constexpr std::array kOfType2 = {100.0f, 5.01e14f, 3.584e14f, 2.997e14f};
    constexpr std::array kOfType8 = {0.0f, 5.519e14f, 9.52e13f, 4.788e13f};
    const int type = setup.deviceType;
    std::vector<float> noise(setup.format.bins());
    const bool known = type == 2 || type == 7 || hasTwoMicrophones(type) || hasThreeMicrophones(type);
    // The measured values belong to single bins, so they hold only for the table's block length.
    // Otherwise the zeros are returned.
    if (!known || setup.mode != ProcessingMode::Normal || setup.format.block != kTableFormat.block)
        return noise;

    int halvings = setup.arrayVariant && type <= 5 ? 1 : 0;
    if (type == 8 && setup.templateVariant >= 1 && setup.templateVariant <= 4)
        halvings = setup.templateVariant;
    const auto& measured = type == 2 ? kOfType2 : kOfType8;
    const std::size_t last = measured.size() - 1;
    // Past the last measured bin the power falls with 1 / k: bin 6 gets 3 / 6 of bin 3. For type 8
    // with template variant 2 that is 4.788e13 / 2 / 4, or about 5.99e12. Bin 0 is a measured one,
    // so nothing is divided by zero.
    for (std::size_t k = 0; k < noise.size(); ++k)
        noise[k] = std::ldexp(k <= last ? measured[k] : measured[last] * last / k, -halvings);
    return noise;
}

}  // namespace

aspNs aspNsCreate(const SuppressorSetup& setup) {
    const std::vector<float> zeros(setup.format.bins());
    const int cepstrumLength = setup.format.transformLength() / 8;
    aspNs ns{.setup = setup,
             .tables = tablesOfMode(setup),
             .spectrum = Spectrum(zeros.size()),
             .statistics = {zeros, noiseTemplate(setup), zeros, zeros, zeros},
             .tracker = {.ofAllBins = {zeros, zeros, zeros},
                         .ofNoiseBins = {zeros, zeros, zeros},
                         .isNoise = zeros,
                         .speechPresence = zeros,
                         .rawNoise = zeros},
             .gain = {zeros, zeros, zeros},
             .shaping = {.cepstrumPlan = aspFftCreate(cepstrumLength),
                         .cepstrum = std::vector<float>(cepstrumLength),
                         .levelDb = zeros,
                         .backgroundDb = zeros,
                         .isTonal = zeros,
                         .tonalWeights = zeros}};
    ns.tables.noiseCap = stairs(setup.format, {{200, 1e16f}, {kTop, 1e12f}});
    ns.tables.tiltWeights = tiltWeights(setup.format);
    std::vector<float>& noise = ns.statistics.noise;
    // The scale goes into the known noise once, here. The template is zero in the modes that
    // follow the noise, so this changes nothing for them.
    std::ranges::transform(noise, ns.tables.noiseScale, noise.begin(), std::multiplies());
    const std::size_t openBands = setup.deviceType == 8    ? ns.gain.bandStates.size()
                                  : setup.deviceType == 10 ? 14
                                                           : 12;
    // A state that starts at 1 leaves its band open at first. One that starts at 0 pulls the
    // band's low gains down until it has risen.
    std::fill_n(ns.gain.bandStates.begin(), openBands, 1.0f);
    return ns;
}

void aspNsReset(aspNs& ns) {
    NoiseTracker& tracker = ns.tracker;
    for (PowerMinimum* pass : {&tracker.ofAllBins, &tracker.ofNoiseBins}) {
        for (auto* values : {&pass->smoothed, &pass->minimum, &pass->windowMinimum})
            silence(*values);
    }
    for (auto* values : {&ns.statistics.power, &ns.statistics.posteriorSnr, &ns.statistics.weightedSnr,
                         &tracker.speechPresence, &tracker.rawNoise, &ns.gain.gains, &ns.gain.previousSpeech,
                         &ns.gain.smoothedPower, &ns.shaping.backgroundDb}) {
        silence(*values);
    }
    // In the normal mode this is the scaled template from creation, and clearing it would lose the
    // known noise.
    if (ns.setup.mode != ProcessingMode::Normal) silence(ns.statistics.noise);
    // By Wiener's rule a ratio of 40 gives 40 / 41, a gain of about 0.98.
    std::ranges::fill(ns.statistics.priorSnr, 40.0f);
    std::ranges::fill(ns.spectrum, 0.0f);
    // With the count back at 0, the start-up frames in which `findGains` uses the floor alone come
    // again.
    ns.frames = tracker.framesInWindow = 0;
    ns.shaping.tiltLevel = ns.shaping.limiterLevel = ns.shaping.harmonicityLevel =
        ns.shaping.harmonicIndicator = 0;
}

}  // namespace vexa::asp

/*
 * Follows a target's size with a correlation filter over a row of samples, each taken at another
 * scale. `Init` sets the size and its limits, `Train` learns the samples' spectra, and `Detect`
 * finds the sample that fits best and multiplies the scale by its factor. The spectra run across
 * the samples, separately for each feature. `Init` keeps what was learnt; only training with
 * `first` replaces it. `SampleSize` follows the current scale, so its results change after
 * `Detect`.
 */
#include "tracking/single/kernels/scale_filter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <opencv2/core.hpp>
#include <opencv2/imgproc.hpp>

#include "tracking/single/kernels/cyclic_peak.h"

namespace vexa {
namespace {

constexpr double kSmallestBackground = 5;

/// A raised cosine whose middle is the sample of the present size, also for an even number of samples.
std::vector<float> raisedCosine(int count) {
    // Of 33 samples, number 16 gets 16 / 32 of a turn, and of 8, number 3 gets (3 + 1) / 8: both
    // are the middle, with weight 1.
    const int even = count % 2 == 0 ? 1 : 0;
    std::vector<float> window(count);
    for (int i = 0; i < count; ++i)
        window[i] =
            static_cast<float>(0.5 * (1 - std::cos(2 * std::numbers::pi * (i + even) / (count - 1 + even))));
    return window;
}

// The cosines and negative sines of a Fourier transform, in pairs of rows. Real input needs only
// the frequencies up to the middle, as the others mirror them.
cv::Mat1f wavesOver(int count) {
    const int frequencies = count / 2 + 1;
    cv::Mat1f waves(2 * frequencies, count);
    for (int k = 0; k < frequencies; ++k) {
        for (int i = 0; i < count; ++i) {
            // The remainder keeps the angle within one turn, where it is most precise.
            const double angle = 2 * std::numbers::pi * (k * i % count) / count;
            waves(2 * k, i) = static_cast<float>(std::cos(angle));
            waves(2 * k + 1, i) = static_cast<float>(-std::sin(angle));
        }
    }
    return waves;
}

void addWeighted(const float* in, float weight, float* out, int count) {
    for (int i = 0; i < count; ++i)
        out[i] += weight * in[i];
}

float dot(const cv::Mat1f& a, int row, const cv::Mat1f& b, int otherRow) {
    return static_cast<float>(a.row(row).dot(b.row(otherRow)));
}

}  // namespace

ScaleFilter::ScaleFilter(const Settings& settings)
    : settings_(settings),
      present_((settings.sampleCount + 1) / 2 - 1),
      window_(raisedCosine(settings.sampleCount)),
      waves_(wavesOver(settings.sampleCount)) {
    const int count = settings.sampleCount;
    // With a step above 1 the samples go from the largest to the smallest, and the present one has
    // factor 1.
    for (int i = 0; i < count; ++i)
        factors_.push_back(static_cast<float>(std::pow(settings.step, present_ - i)));
    const cv::Mat1f peak = cyclicPeak(count, std::sqrt(count) * settings.sigmaFactor);
    // The peak is symmetric around element 0, so the cosine rows alone give its spectrum.
    for (int k = 0; k <= count / 2; ++k)
        labels_.push_back(dot(waves_, 2 * k, peak, 0));
}

void ScaleFilter::Init(cv::Size target, cv::Size normTarget, cv::Size background, cv::Size image) {
    target_ = target;
    scale_ = 1;
    const double area = normTarget.area();
    // With a `modelFactor` of 1 and a `modelMaxArea` of 512, a target of 64 x 32 is halved to 32 x
    // 16.
    const double factor = std::min(settings_.modelFactor, std::sqrt(settings_.modelMaxArea / area));
    modelSize_ = {static_cast<int>(normTarget.width * factor), static_cast<int>(normTarget.height * factor)};

    const auto stepsTo = [&](double scale) { return std::log(scale) / std::log(settings_.step); };
    const double smallest = kSmallestBackground / std::min(background.width, background.height);
    const double largest = std::min(static_cast<double>(image.height) / target.height,
                                    static_cast<double>(image.width) / target.width);
    // Rounding up here and down below makes both limits whole powers of the step that stay within
    // the bounds.
    minScale_ = static_cast<float>(std::pow(settings_.step, std::ceil(stepsTo(smallest))));
    maxScale_ = static_cast<float>(std::pow(settings_.step, std::floor(stepsTo(largest))));
}

cv::Size ScaleFilter::SampleSize(int sample) const {
    const auto scaled = [&](int side) { return static_cast<int>(side * scale_ * factors_[sample]); };
    return {scaled(target_.width), scaled(target_.height)};
}

// Expects a row of floats for each sample and a column for each feature. Overwrites `spectrum_`,
// which the callers read next.
void ScaleFilter::transform(const cv::Mat& samples) {
    spectrum_.create(waves_.rows, samples.cols);
    for (int row = 0; row < waves_.rows; ++row) {
        std::fill_n(spectrum_[row], samples.cols, 0.f);
        for (int i = 0; i < samples.rows; ++i)
            addWeighted(samples.ptr<float>(i), waves_(row, i) * window_[i], spectrum_[row], samples.cols);
    }
}

void ScaleFilter::Train(const cv::Mat& samples, bool first) {
    if (samples.empty()) return;
    transform(samples);
    // A rate of 1 lets the new energy take the place of any former one.
    const auto rate = static_cast<float>(first ? 1 : settings_.learningRate);
    meanEnergy_.resize(labels_.size());
    for (int k = 0; k < static_cast<int>(labels_.size()); ++k) {
        // The energy is summed over all features, which thus share one divisor for each frequency.
        const float energy =
            dot(spectrum_, 2 * k, spectrum_, 2 * k) + dot(spectrum_, 2 * k + 1, spectrum_, 2 * k + 1);
        meanEnergy_[k] += rate * (energy - meanEnergy_[k]);
    }
    // The running mean needs a matrix of the same size to start from, so the number of features
    // must stay the same until the next first training.
    if (first)
        spectrum_.copyTo(meanSpectrum_);
    else
        cv::accumulateWeighted(spectrum_, meanSpectrum_, rate);
}

int ScaleFilter::bestSample() {
    const int count = settings_.sampleCount;
    response_.assign(count, 0);
    for (int k = 0; k < static_cast<int>(labels_.size()); ++k) {
        const int re = 2 * k;
        const int im = re + 1;
        // All frequencies but the first and the middle one stand for two.
        const bool isSingle = k == 0 || 2 * k == count;
        // The labels are applied here rather than in training, so that the means hold only the
        // samples. `lambda` damps frequencies with little energy.
        const float weight =
            (isSingle ? 1 : 2) * labels_[k] / (meanEnergy_[k] + static_cast<float>(settings_.lambda));
        // These are the real and imaginary parts of the spectrum times the conjugate of the learnt
        // one.
        const float agreement = dot(meanSpectrum_, re, spectrum_, re) + dot(meanSpectrum_, im, spectrum_, im);
        const float shift = dot(meanSpectrum_, re, spectrum_, im) - dot(meanSpectrum_, im, spectrum_, re);
        for (int i = 0; i < count; ++i) {
            // The labels peak at element 0, so no change of size belongs to distance 0. With 33
            // samples, sample 0 has distance 17, which is -16 around the circle.
            const int distance = (i - present_ + count) % count;
            response_[i] += weight * (agreement * waves_(re, distance) + shift * waves_(im, distance));
        }
    }
    const auto best = std::ranges::max_element(response_);
    // On a tie the size stays; the search alone would take the first sample of a flat response.
    return *best > response_[present_] ? static_cast<int>(best - response_.begin()) : present_;
}

// Needs a training before it, unless the samples are empty; then the last size is returned again.
cv::Size ScaleFilter::Detect(const cv::Mat& samples) {
    if (!samples.empty()) {
        transform(samples);
        scale_ *= factors_[bestSample()];
        // Works even if the lower limit lies above the upper one, which `std::clamp` doesn't
        // allow.
        if (scale_ < minScale_)
            scale_ = minScale_;
        else if (scale_ > maxScale_)
            scale_ = maxScale_;
    }
    // Scaling the initial size each time keeps rounding errors from adding up.
    const auto scaled = [&](int side) { return static_cast<int>(std::round(side * scale_)); };
    return {scaled(target_.width), scaled(target_.height)};
}

}  // namespace vexa

#include "tracking/crowds/iou/threshold_estimator.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include <opencv2/core/utils/logger.hpp>

#include "foundation/stopwatch.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

constexpr std::size_t kFewestSamples = 10;
/// Old samples stay while there are few new ones, so they need a limit of their own.
constexpr std::size_t kMostSamples = 1000;
/// Distances are all the same in a picture that stands still, and a curve needs some width.
constexpr double kLeastVariance = 1e-6;

struct Gaussian {
    double weight, mean, variance;
};

Gaussian fit(const std::vector<double>& values) {
    const double count = static_cast<double>(values.size());
    const double mean = std::reduce(values.begin(), values.end()) / count;
    const double squares =
        std::transform_reduce(values.begin(), values.end(), 0., std::plus(),
                              [&](double value) { return (value - mean) * (value - mean); });
    return {count, mean, std::max(squares / count, kLeastVariance)};
}

/// Where the curves are equally high between their means, or else one of the places where they are.
double crossing(const Gaussian& a, const Gaussian& b) {
    const double square = 1 / (2 * b.variance) - 1 / (2 * a.variance);
    const double linear = a.mean / a.variance - b.mean / b.variance;
    const double constant = b.mean * b.mean / (2 * b.variance) - a.mean * a.mean / (2 * a.variance) -
                            std::log(a.variance / b.variance) / 2 + std::log(a.weight / b.weight);
    const double root = std::sqrt(std::max(0., linear * linear - 4 * square * constant));
    // This form of the two solutions has no difference of almost equal numbers, and also one for a square of
    // 0.
    const double sum = -(linear + std::copysign(root, linear)) / 2;
    double first = sum / square;
    double second = constant / sum;
    if (linear >= 0) std::swap(first, second);
    return a.mean < first && first < b.mean ? first : second;
}

}  // namespace

double GaussianThresholdEstimator::GetThreshold() {
    const Stopwatch stopwatch;
    update();
    VEXA_LOG_TRACE("gaussian_classifier: %fms", stopwatch.milliseconds());
    return threshold_;
}

void GaussianThresholdEstimator::add(Samples& samples, const Sample& sample) {
    samples.push_back(sample);
    if (samples.size() > kMostSamples) samples.pop_front();
    lastFrame_ = sample.frame;
}

/// Keeps them all where only a few are new enough.
void GaussianThresholdEstimator::dropOld(Samples& samples) const {
    const auto firstNew = std::ranges::find_if(
        samples, [&](const Sample& sample) { return sample.frame > lastFrame_ - settings_.window; });
    if (static_cast<std::size_t>(samples.end() - firstNew) > kFewestSamples)
        samples.erase(samples.begin(), firstNew);
}

void GaussianThresholdEstimator::update() {
    if (std::min(positives_.size(), negatives_.size()) < kFewestSamples) return;
    dropOld(positives_);
    dropOld(negatives_);
    const double boundary = estimateBoundary();
    if (std::isnan(boundary)) {
        CV_LOG_WARNING(nullptr, "IOU_MOT: You've got NaN in threshold estimation.");
        return;
    }
    threshold_ =
        std::clamp(std::lerp(threshold_, boundary, settings_.smoothing), settings_.min, settings_.max);
}

double GaussianThresholdEstimator::estimateBoundary() const {
    std::vector<double> below, above;
    for (const Sample& sample : positives_)
        if (sample.distance < threshold_) below.push_back(sample.distance);
    for (const Sample& sample : negatives_)
        if (sample.distance > threshold_) above.push_back(sample.distance);
    // A curve needs two samples, even from the wrong side.
    if (below.size() < 2) below.insert(below.end(), {positives_[0].distance, positives_[1].distance});
    if (above.size() < 2) above.insert(above.end(), {negatives_[0].distance, negatives_[1].distance});
    return crossing(fit(below), fit(above));
}

}  // namespace vexa

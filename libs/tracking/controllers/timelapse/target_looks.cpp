/*
 * Keeps the last samples of a target and judges the newest one by its colours, edges and shapes.
 * `Add` measures a patch, and once twenty samples are there it also compares the newest with the
 * first of all and with older ones. `HasChanged` and `IsRecognised` just read these results, so
 * they may be asked only when `CanJudge` is true; before that the trends are empty.
 */
#include "tracking/controllers/timelapse/target_looks.h"

#include <algorithm>

#include <opencv2/core.hpp>

#include "tracking/common/samples.h"
#include "tracking/single/kernels/colours.h"
#include "tracking/single/kernels/gradient_histograms.h"

namespace vexa {
namespace {

constexpr int kSamples = 20;
/// Pictures that are more alike than this don't count for more.
constexpr float kAlike = 0.6f;

}  // namespace

void Trend::Add(double value) {
    constexpr std::size_t kRemembered = 200;
    // The sum is never reduced, so the mean covers also the values that have been erased.
    sum_ += value;
    ++count_;
    if (values_.size() == kRemembered) {
        values_.erase(values_.begin());
        means_.erase(means_.begin());
    }
    values_.push_back(value);
    means_.push_back(sum_ / count_);
}

void TargetLooks::Add(const cv::Mat& patch, bool replacesNewest) {
    TargetSample& sample = placeForNext(replacesNewest);
    patch.copyTo(sample.patch);
    colours_.Add(patch);
    BgrToGreyFloat(patch, sample.shapes.grey);
    GradientMagnitudeMap(sample.shapes.grey, gradients_);
    // Measured before the grey values are standardised in place, so that the edges keep the
    // strength they have in the picture.
    sample.edges = cv::mean(gradients_)[0];
    StandardizeMat(sample.shapes.grey);
    matcher_.ComputeSpectra(sample.shapes);

    // Cloned because the matrices of a sample are overwritten when its place is used again.
    if (first_.grey.empty()) first_ = {sample.shapes.grey.clone(), sample.shapes.spectrum.clone()};
    if (CanJudge()) compareNewest();
}

/// Its matrices are used again.
TargetSample& TargetLooks::placeForNext(bool replacesNewest) {
    if (replacesNewest && !samples_.empty()) return samples_.back();
    if (!CanJudge()) return samples_.emplace_back();
    // The oldest moves to the end to be overwritten, and the others keep their order.
    std::rotate(samples_.begin(), samples_.begin() + 1, samples_.end());
    return samples_.back();
}

float TargetLooks::likenessOfNewest(const CorrelationSample& other) {
    const CorrelationSample& newest = samples_.back().shapes;
    // A shift can only make them more alike, and to try all shifts takes a hundred times as long.
    const double unshifted = newest.grey.dot(other.grey) / static_cast<double>(newest.grey.total());
    return unshifted >= kAlike ? kAlike : std::min(kAlike, matcher_.Score(newest, other));
}

void TargetLooks::compareNewest() {
    likenessToFirst_.Add(likenessOfNewest(first_));
    float toOlder = 0;
    // Samples 5, 0 and 10 of twenty, so none is from the newer half but its very first.
    for (const int age : {kSamples / 4, 0, kSamples / 2})
        toOlder += likenessOfNewest(samples_[age].shapes);
    likenessToOlder_.Add(toOlder / 3);
    double edges = 0;
    for (int age = 0; age < kSamples / 2; ++age)
        edges += samples_[age].edges;
    olderEdges_ = 2 * edges / kSamples;
}

bool TargetLooks::CanJudge() const {
    return samples_.size() == kSamples;
}

bool TargetLooks::HasChanged() const {
    // The limits for recognition are stricter than those for change. With older edges of 10, a
    // sample is blurred below 6, but a blurred target has to get above 8 again unless its colours
    // alone suffice.
    const bool isBlurred = samples_.back().edges < 0.6 * olderEdges_;
    const bool hasOtherShapes = likenessToOlder_.Latest() < 0.5 * likenessToOlder_.Mean();
    return colours_.Recent() < 0.7 && (isBlurred || hasOtherShapes);
}

bool TargetLooks::IsRecognised() const {
    if (colours_.Newest() > 0.85) return true;
    const Trend& toFirst = likenessToFirst_;
    const Trend& toOlder = likenessToOlder_;
    const bool hasItsShapes = toFirst.Latest() > 0.5 || toFirst.Latest() > 0.8 * toFirst.Mean() ||
                              toOlder.Latest() > 0.8 * toOlder.Mean();
    return colours_.Recent() > 0.5 && samples_.back().edges > 0.8 * olderEdges_ && toFirst.Latest() > 0.3 &&
           hasItsShapes;
}

}  // namespace vexa

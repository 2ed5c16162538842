/*
 * Judges detections by comparing their features with two sets of stored samples, one of the target
 * and one of others. `Learn` sorts a line-up by overlap with the target's box and adds features to
 * one set or the other, and `Score` reads both sets without changing them. Each set is a matrix
 * with a row for each sample. Once `KeepCrops` has set a size, a picture is kept for each new row,
 * and row and picture share an index.
 */
#include "tracking/controllers/galleries/sample_galleries.h"

#include <algorithm>

#include <opencv2/imgproc.hpp>

#include "tracking/common/samples.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/reid/sample_views.h"

namespace vexa {
namespace {

// `Gallery::Add` thins a gallery that has reached this size before it appends, so the limit holds
// after each call.
constexpr int kMostSamples = 71;
constexpr int kNearestCounted = 5;
/// Distances beyond these two say no more: above is anybody, below are rounding errors.
constexpr float kFarthest = 0.45f;
constexpr float kNearest = 1e-6f;

constexpr double kSameIoU = 0.45f;
/// How much others may cover a detection that is to show the target alone.
constexpr double kMostCrowding = 0.2;

// An empty gallery weighs 0, so before any others are learnt a score is the target's weight alone.
float weightOf(const NearestSamples& samples) {
    float sum = 0;
    for (const auto& [distance, row] : samples)
        sum += util::SimilarityWeight(distance);
    return sum;
}

// Relies on the samples being sorted with the nearest first. An empty gallery counts as farthest.
float leastDistance(const NearestSamples& samples) {
    return samples.empty() ? kFarthest : std::clamp(samples.front().first, kNearest, kFarthest);
}

using Detected = std::vector<const ReIDCandidate*>;

/// The sum of the IoUs with all others.
double crowdingOf(const ReIDCandidate& one, const Detected& others) {
    // The detection itself is recognised by its address, so both arguments must point into the
    // same candidates. A second detection with an equal box still counts in full.
    double sum = 0;
    for (const ReIDCandidate* other : others)
        if (other != &one) sum += util::BoxIoU(one.detection.box, other->detection.box);
    return sum;
}

}  // namespace

// The picture size stays, so samples learnt afterwards still get their pictures.
void SampleGalleries::Clear() {
    target_ = {};
    others_ = {};
}

void SampleGalleries::Score(std::span<ReIDCandidate> candidates) const {
    for (ReIDCandidate& one : candidates) {
        const NearestSamples ofTarget = target_.NearestTo(one.feature);
        const NearestSamples ofOthers = others_.NearestTo(one.feature);
        one.score = weightOf(ofTarget) - weightOf(ofOthers);
        // Both distances are clamped to at least 1e-6, so this never divides by zero. Above 1, the
        // target's samples are nearer: with 0.15 to the target and no others yet, it is 0.45 /
        // 0.15 = 3.
        one.distanceRatio = leastDistance(ofOthers) / leastDistance(ofTarget);
    }
}

bool SampleGalleries::Learn(std::span<const ReIDCandidate> candidates, const cv::Rect2d& target) {
    Detected all, onTarget, apart;
    // The first candidate is never learnt from here. There must be at least one, as `subspan(1)`
    // of an empty span is undefined.
    for (const ReIDCandidate& one : candidates.subspan(1)) {
        all.push_back(&one);
        const double iou = util::BoxIoU(one.detection.box, target);
        if (iou > kSameIoU) onTarget.push_back(&one);
        if (iou < apartIoU_) apart.push_back(&one);
    }
    // Somebody apart from the target's box may still touch a detection that fits it, and then
    // their sample could show part of the target.
    std::erase_if(apart, [&](const ReIDCandidate* one) { return crowdingOf(*one, onTarget) >= apartIoU_; });

    // Two detections that fit the box at 0.6 and 0.5 leave it open which is the target, so neither
    // is taken. A single one is refused too if its neighbours overlap it by 0.12 and 0.1, which
    // sums to 0.22.
    const bool isTargetClear = onTarget.size() == 1 && crowdingOf(*onTarget.front(), all) < kMostCrowding;
    if (isTargetClear) AddTarget(*onTarget.front());
    for (const ReIDCandidate* one : apart)
        others_.Add(*one, cropSize_);
    return isTargetClear || !apart.empty();
}

void SampleGalleries::KeepCrops(cv::Size size) {
    // Samples learnt earlier have no picture. They get empty ones, which keeps picture and row
    // numbers equal.
    cropSize_ = size;
    for (Gallery* gallery : {&target_, &others_})
        gallery->crops.resize(gallery->features.rows);
}

void SampleGalleries::Show(const cv::Mat& image, std::span<const ReIDCandidate> candidates,
                           const std::string& prefix) const {
    struct Matches {
        std::vector<NearestSamples> nearest;
        std::vector<float> weights;
    };
    const auto matchesIn = [&](const Gallery& gallery) {
        Matches matches;
        for (const ReIDCandidate& one : candidates) {
            matches.nearest.push_back(gallery.NearestTo(one.feature));
            matches.weights.push_back(weightOf(matches.nearest.back()));
        }
        return matches;
    };
    const Matches target = matchesIn(target_);
    const Matches others = matchesIn(others_);
    std::vector<cv::Rect2d> boxes;
    for (const ReIDCandidate& one : candidates)
        boxes.push_back(one.detection.box);

    const SampleViewParams params{
        .capacity = kMostSamples + 1, .cell = cropSize_, .nearestShown = kNearestCounted};
    const auto file = [&](const char* ending) { return prefix.empty() ? prefix : prefix + ending; };
    ShowQueries(params, image, boxes, {target_.crops, target.nearest, target.weights},
                {others_.crops, others.nearest, others.weights}, file("_query.png"));
    ShowSamples(params, target_.crops, others_.crops, file("_sample.png"));
}

void SampleGalleries::Gallery::Add(const ReIDCandidate& candidate, cv::Size cropSize) {
    if (!candidate.hasLooks()) return;
    if (features.rows >= kMostSamples) DecimateSamples(crops, features);
    // The first row fixes the width and type of the matrix, and later features must match them.
    features.push_back(candidate.feature);
    if (cropSize.empty()) return;
    cv::resize(candidate.picture, crops.emplace_back(), cropSize);
}

NearestSamples SampleGalleries::Gallery::NearestTo(const cv::Mat& feature) const {
    return util::SortedRowDistances(util::FeatureDistanceMatrix(feature, features), kNearestCounted);
}

}  // namespace vexa

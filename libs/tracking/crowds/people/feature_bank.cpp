/*
 * Remembers how one person looked and tells how near other features come to that. Offer compares a
 * new feature with the bank before it stores it, so a bank keeps to one person. Both Offer and
 * Absorb thin a bank that has reached its limit, which favours the early features. Rows and frame
 * numbers are parallel lists and have to change together.
 */
#include "tracking/crowds/people/feature_bank.h"

#include <algorithm>
#include <limits>

#include <opencv2/core.hpp>

#include "tracking/reid/feature_rows.h"

namespace vexa::mot_frame {
namespace {

constexpr int kNearest = 5;
constexpr double kAgreeingShare = 0.5;
constexpr double kMergingShare = 0.25;
/// How much farther the nearest features of two banks may be on average than the nearest of all.
constexpr double kMergingMean = 1.25;

/// Of a matrix with one row. Distances below `near` speak for the person.
ReidStat summaryOf(const cv::Mat& distances, float near) {
    const NearestSamples nearest = util::SortedRowDistances(distances, kNearest);
    if (nearest.empty()) return {};
    // Distances 0.1, 0.2, 0.3, 0.4 and 0.5 with `near` 0.325 give a minimum of 0.1, a mean of 0.3
    // and 3 / 5 = 0.6 of the votes.
    double sum = 0;
    int votes = 0;
    for (const auto& [distance, row] : nearest) {
        sum += distance;
        if (distance < near) ++votes;
    }
    const auto count = static_cast<double>(nearest.size());
    return {.min_dist = std::min(nearest.front().first, 1.f),
            .mean_dist = std::min(sum / count, 1.),
            .pos_vote_acc = votes / count};
}

}  // namespace

void FeatureBank::Offer(const cv::Mat& feature, int frame) {
    if (feature.empty()) return;
    // An empty bank takes the first feature unseen, and that one then decides who gets in.
    if (!IsEmpty() && Compare(feature).front().pos_vote_acc < kAgreeingShare) return;
    if (Size() >= rules_->limit) thin();
    append(feature, frame);
}

void FeatureBank::Absorb(const FeatureBank& other) {
    // Merges both lists by frame into a new bank. For equal frames both features stay, its own
    // first.
    FeatureBank both(*rules_);
    int theirs = 0;
    const auto appendTheirsBefore = [&](int frame) {
        for (; theirs < other.Size() && other.frames_[theirs] < frame; ++theirs)
            both.append(other.rows_.row(theirs), other.frames_[theirs]);
    };
    for (int mine = 0; mine < Size(); ++mine) {
        appendTheirsBefore(frames_[mine]);
        both.append(rows_.row(mine), frames_[mine]);
    }
    appendTheirsBefore(std::numeric_limits<int>::max());
    if (both.Size() >= rules_->limit) both.thin();
    *this = std::move(both);
}

std::vector<ReidStat> FeatureBank::Compare(const cv::Mat& features) const {
    std::vector<ReidStat> stats(features.rows);
    // The defaults, distance 1 and no votes, keep an empty bank from resembling anybody.
    if (IsEmpty()) return stats;
    const cv::Mat distances = util::FeatureDistanceMatrix(features, rows_);
    for (int row = 0; row < features.rows; ++row)
        stats[row] = summaryOf(distances.row(row), rules_->agreement);
    return stats;
}

bool FeatureBank::IsOfSamePerson(const FeatureBank& other) const {
    if (IsEmpty() || other.IsEmpty()) return false;
    // The smaller bank gives the rows, so each of its features looks for its nearest in the larger
    // one.
    const auto& [smaller, larger] =
        std::minmax(rows_, other.rows_, [](const cv::Mat& a, const cv::Mat& b) { return a.rows < b.rows; });
    cv::Mat nearest;
    cv::reduce(util::FeatureDistanceMatrix(smaller, larger), nearest, 1, cv::REDUCE_MIN);
    const ReidStat stat = summaryOf(nearest.reshape(1, 1), rules_->merging);
    // For the person rules the minimum must be below 0.35 and the mean below 0.4375. One vote of
    // five is too few, two are enough.
    return stat.min_dist < rules_->merging && stat.mean_dist < kMergingMean * rules_->merging &&
           stat.pos_vote_acc >= kMergingShare;
}

void FeatureBank::append(const cv::Mat& feature, int frame) {
    // Copies the row, so the bank does not depend on the caller's matrix.
    rows_.push_back(feature);
    frames_.push_back(frame);
}

void FeatureBank::thin() {
    // With 71 rows and `firstThinned` 1, rows 0, 2, 4 up to 70 remain, 36 in all. `kept` stays
    // behind `next`, so no row is overwritten before it is read.
    int kept = rules_->firstThinned;
    for (int next = kept + 1; next < Size(); next += 2, ++kept) {
        rows_.row(next).copyTo(rows_.row(kept));
        frames_[kept] = frames_[next];
    }
    rows_.resize(kept);
    frames_.resize(kept);
}

}  // namespace vexa::mot_frame

/*
 * Copies network outputs into rows of a feature matrix, and turns such rows into cosine distances
 * and weights. Distances come either from rows of any length, which are normalised on the fly, or
 * more cheaply from rows that `ScaleToUnitLength` has prepared. A row of distances can then be cut
 * to its nearest samples, whose distances `SimilarityWeight` maps to weights.
 */
#include "tracking/reid/feature_rows.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include <opencv2/core.hpp>

#include "tracking/engines/engine_status.h"

namespace vexa::util {
namespace {

float product(const float* a, const float* b, int length) {
    // Sums side by side let the compiler use vector instructions.
    constexpr int kLanes = 8;
    float sums[kLanes] = {};
    int i = 0;
    for (; i + kLanes <= length; i += kLanes)
        for (int lane = 0; lane < kLanes; ++lane)
            sums[lane] += a[i + lane] * b[i + lane];
    // Adds the up to seven elements that don't fill a block of eight, starting from the total of
    // the lanes.
    return std::inner_product(a + i, a + length, b + i, std::accumulate(sums, sums + kLanes, 0.f));
}

}  // namespace

int CopyFeatureRow(const FeatureMap<float>& map, int row, cv::Mat& features) {
    if (map.GetSize() != features.cols) return status::kFeatureLengthMismatch;
    std::copy_n(map.GetData(), features.cols, features.ptr<float>(row));
    return status::kOk;
}

bool ScaleToUnitLength(cv::Mat& row) {
    const double length = cv::norm(row);
    // Zero, infinite and NaN lengths all fail here; dividing by them would spread NaN or lose the
    // direction.
    const bool hasDirection = length > 0 && std::isfinite(length);
    if (hasDirection)
        row /= length;
    else
        row = 0;
    return hasDirection;
}

void CosineDistanceMatrix(const cv::Mat& a, const cv::Mat& b, cv::Mat& distances) {
    // Filled apart from `distances`, which may thus be the same matrix as `a` or `b`.
    cv::Mat result(a.rows, b.rows, CV_32F);
    for (int i = 0; i < a.rows; ++i) {
        const cv::Mat first = a.row(i);
        const double firstSquared = first.dot(first);
        for (int j = 0; j < b.rows; ++j) {
            const cv::Mat second = b.row(j);
            // For (3, 4) and (4, 3) this is sqrt(25 * 25) = 25 and the dot product is 24, so the
            // distance is 1 - 0.96 = 0.04.
            const double lengths = std::sqrt(firstSquared * second.dot(second));
            result.at<float>(i, j) = lengths > 0 ? static_cast<float>(1 - first.dot(second) / lengths) : 1;
        }
    }
    distances = result;
}

cv::Mat FeatureDistanceMatrix(const cv::Mat& a, const cv::Mat& b) {
    cv::Mat distances(a.rows, b.rows, CV_32F);
    for (int i = 0; i < a.rows; ++i) {
        auto* row = distances.ptr<float>(i);
        for (int j = 0; j < b.rows; ++j)
            row[j] = 1 - product(a.ptr<float>(i), b.ptr<float>(j), a.cols);
    }
    return distances;
}

NearestSamples SortedRowDistances(const cv::Mat& distances, int most) {
    NearestSamples sorted(distances.cols);
    // Pairs compare by distance first, then by column, so of equal distances the lower column
    // comes first.
    for (int column = 0; column < distances.cols; ++column)
        sorted[column] = {distances.at<float>(column), column};
    const int kept = std::min(most, distances.cols);
    std::ranges::partial_sort(sorted, sorted.begin() + kept);
    sorted.resize(kept);
    return sorted;
}

float SimilarityWeight(float distance) {
    // A distance of 0.1 has an excess of 0.05 and weighs exp(-0.1725), about 0.84; at 0.3 it is
    // about 0.013.
    const float excess = std::max(0.f, distance - 0.05f);
    return std::exp(-69 * excess * excess);
}

}  // namespace vexa::util

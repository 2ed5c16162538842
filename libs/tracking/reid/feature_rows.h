#pragma once

#include <utility>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "vision/tensors/feature_map.h"

/// Appearance features as the rows of a matrix of floats, and how alike they are.
namespace vexa {

inline constexpr int kReIDFeatureLength = 512;

/// Distances and the rows of a gallery that they lead to, the nearest first.
using NearestSamples = std::vector<std::pair<float, int>>;

namespace util {

/// Returns 0, or 16 without copying if the map isn't as long as a row.
[[nodiscard]] int CopyFeatureRow(const FeatureMap<float>& map, int row, cv::Mat& features);

/// Returns false for a row that has no direction, which becomes zeros.
bool ScaleToUnitLength(cv::Mat& row);

/// Element (i, j) is 1 less the cosine between row i of `a` and row j of `b`. A row of zeros is at distance 1
/// from every row.
void CosineDistanceMatrix(const cv::Mat& a, const cv::Mat& b, cv::Mat& distances);

/// The same for rows of unit length, which it doesn't scale any more. Without rows on either side the result
/// is empty.
[[nodiscard]] cv::Mat FeatureDistanceMatrix(const cv::Mat& a, const cv::Mat& b);

/// The `most` smallest distances of a matrix with one row.
[[nodiscard]] NearestSamples SortedRowDistances(const cv::Mat& distances, int most);

/// 1 up to a cosine distance of 0.05, and all but 0 from 0.3 on.
[[nodiscard]] float SimilarityWeight(float distance);

}  // namespace util
}  // namespace vexa

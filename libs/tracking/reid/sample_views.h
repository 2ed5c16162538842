#pragma once

#include <span>
#include <string>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "tracking/reid/feature_rows.h"

/// Pictures for whoever tunes a tracker: the crops that it knows as its target or as somebody else, and how
/// near new boxes are to them. All images are BGR.
namespace vexa {

struct SampleViewParams {
    int capacity = 0;      ///< The samples that a gallery holds.
    cv::Size cell;         ///< Of one sample. Samples that don't fit their tile are resized to this.
    int nearestShown = 0;  ///< For each query and gallery.
};

/// How the queries compare with one gallery. `nearest` and `scores` have an entry for each query.
struct GalleryMatches {
    std::span<const cv::Mat> gallery;
    std::span<const NearestSamples> nearest;
    std::span<const float> scores;
};

enum class SampleSign { Positive = 1, Negative = -1 };

/// Appends three rows of `capacity / 3` cells below `output`.
void DrawSampleGallery(const SampleViewParams& params, std::span<const cv::Mat> gallery, cv::Mat& output);
/// Appends the query's nearest samples and a panel with their weights to the right of `row`.
void DrawNearestSamplesRow(const SampleViewParams& params, cv::Size tile, cv::Mat& row, std::size_t query,
                           const GalleryMatches& matches, SampleSign sign);

/// Both show their view as a debug picture, and write it to the file unless its name is empty.
void ShowSamples(const SampleViewParams& params, std::span<const cv::Mat> positives,
                 std::span<const cv::Mat> negatives, const std::string& fileName);
/// Of a box that reaches out of the frame, the part inside is shown.
void ShowQueries(const SampleViewParams& params, const cv::Mat& frame, std::span<const cv::Rect2d> queries,
                 const GalleryMatches& positives, const GalleryMatches& negatives,
                 const std::string& fileName);

namespace util {

/// An empty target becomes a copy of the tile, and an empty tile changes nothing.
void AppendRight(cv::Mat& target, const cv::Mat& tile);
void AppendBelow(cv::Mat& target, const cv::Mat& tile);

}  // namespace util
}  // namespace vexa

#pragma once

#include <span>
#include <vector>

#include <opencv2/core/mat.hpp>

/// What a tracker with a Siamese network computes around it. Any thread may call.
namespace vot {

struct CentredBox {
    float x = 0;  ///< Of the centre, like `y`.
    float y = 0;
    float width = 0;
    float height = 0;

    bool operator==(const CentredBox&) const = default;
};

struct PenaltySettings {
    int exemplarSize = 0;  ///< The side of the network's template, in pixels.
    float k = 0;           ///< How hard a change of size or shape is punished.
};

/// A raised cosine of floats: 0 on the edges, 1 in the middle. Each side must be at least 2.
[[nodiscard]] cv::Mat CreateHannWindow(cv::Size size);

/// Five shapes of box on each cell of a square score map, around (0, 0): by shape, then row, then column.
[[nodiscard]] std::vector<CentredBox> GenerateAnchors(int scoreSize);

/// For each box 1 if it has the target's size and shape, and less the more it differs. The target and the
/// side of the context around it are in the image's pixels, the boxes in the exemplar's.
[[nodiscard]] std::vector<float> ComputePenalty(cv::Size2f target, std::span<const CentredBox> boxes,
                                                float contextSide, const PenaltySettings& settings);

/// The square of a positive `side` around a point, resized to `outputSide`. It is black outside the image.
[[nodiscard]] cv::Mat GetSubwindow(const cv::Mat& image, cv::Point2f centre, int side, int outputSide);

}  // namespace vot

#pragma once

#include <optional>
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

/// A raised cosine of floats: 0 on the edges, 1 in the middle. Each side must be at least 2.
[[nodiscard]] cv::Mat CreateHannWindow(cv::Size size);

/// Five shapes of box on each cell of a square score map, around (0, 0): by shape, then row, then column.
[[nodiscard]] std::vector<CentredBox> GenerateAnchors(int scoreSize);

/// The side of a square with the area of a box and its context, which widens both sides by `amount` times
/// their sum.
[[nodiscard]] float ContextSide(cv::Size2f box, float amount = 0.5f);

/// For each box 1 if it has the target's size and shape, and less the more it differs; `k` says how much
/// less.
[[nodiscard]] std::vector<float> ComputePenalty(cv::Size2f target, std::span<const CentredBox> boxes,
                                                float k);

/// What a network found at one place.
struct Candidate {
    CentredBox box;
    float likeness = 0;  ///< The probability that this is the target, less the penalty.
    float score = 0;     ///< The likeness mixed with the window.
};

struct Preferences {
    float penaltyK = 0;
    float windowInfluence = 0;  ///< The window's share of the score, from 0 to 1.
};

/// The box with the highest score, the first of equal ones. `logits` has a value for each box; the window may
/// be smaller and is then used again for the next boxes. Nothing if no box has a finite extent.
[[nodiscard]] std::optional<Candidate> ChooseBox(std::span<const CentredBox> boxes,
                                                 std::span<const float> logits, const cv::Mat1f& window,
                                                 cv::Size2f target, const Preferences& preferences);

/// The region resized to `size`. Outside the image it has the colour `outside`.
[[nodiscard]] cv::Mat CropRegion(const cv::Mat& image, const cv::Rect& region, cv::Size size,
                                 const cv::Scalar& outside);
/// The square of a positive `side` around a point, resized to `outputSide`. It is black outside the image.
[[nodiscard]] cv::Mat GetSubwindow(const cv::Mat& image, cv::Point2f centre, int side, int outputSide);

}  // namespace vot

/*
 * Holds the arithmetic around a Siamese network: cutting and scaling the input picture, laying out
 * the anchors, and choosing among the boxes that the network returns. `GetSubwindow` turns a point
 * and a side into a region for `CropRegion`. `ChooseBox` mixes the network's values with
 * `ComputePenalty` and a window, whose cells must be in the same row and column order as the
 * boxes. The functions keep no state between calls.
 */
#include "tracking/single/siamese_utilities.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include <opencv2/imgproc.hpp>

namespace vot {
namespace {

constexpr int kStride = 8;
constexpr float kAnchorScale = 8;
constexpr std::array kAnchorRatios{0.33f, 0.5f, 1.f, 2.f, 3.f};

// A length of 5 gives 0, 0.5, 1, 0.5, 0. A length of 1 would divide zero by zero.
cv::Mat1f hannRow(int length) {
    cv::Mat1f row(1, length);
    for (int i = 0; i < length; ++i)
        row(i) = static_cast<float>(0.5 * (1 - std::cos(2 * std::numbers::pi * i / (length - 1))));
    return row;
}

// Makes growing and shrinking count alike: 2 and 0.5 both give 2, and no change gives 1.
float change(float ratio) {
    return std::max(ratio, 1 / ratio);
}

bool hasExtent(const CentredBox& box) {
    // One sum is enough, as an infinity or a NaN in any term makes the whole sum non-finite.
    return box.width > 0 && box.height > 0 && std::isfinite(box.x + box.y + box.width * box.height);
}

/// Halves go away from zero, unlike in OpenCV's own rounding.
cv::Point rounded(cv::Point2f point) {
    return {static_cast<int>(std::lround(point.x)), static_cast<int>(std::lround(point.y))};
}

}  // namespace

cv::Mat CreateHannWindow(cv::Size size) {
    return hannRow(size.height).t() * hannRow(size.width);
}

std::vector<CentredBox> GenerateAnchors(int scoreSize) {
    const int middle = scoreSize / 2;
    const auto place = [&](int cell) { return static_cast<float>(kStride * (cell - middle)); };
    std::vector<CentredBox> anchors;
    for (const float ratio : kAnchorRatios) {
        // Both sides are cut to whole numbers before they are scaled. For the ratio 0.33, sqrt(64
        // / 0.33) = 13.9 becomes 13 and 13 * 0.33 becomes 4, so the anchor is 104 by 32.
        const float width = std::trunc(std::sqrt(kStride * kStride / ratio));
        const float height = std::trunc(width * ratio);
        for (int row = 0; row < scoreSize; ++row) {
            for (int column = 0; column < scoreSize; ++column)
                anchors.push_back({place(column), place(row), width * kAnchorScale, height * kAnchorScale});
        }
    }
    return anchors;
}

float ContextSide(cv::Size2f box, float amount) {
    // A box of 100 by 50 with the amount 0.5 has a context of 75, so the side is sqrt(175 * 125),
    // about 148.
    const float context = (box.width + box.height) * amount;
    return std::sqrt((box.width + context) * (box.height + context));
}

std::vector<float> ComputePenalty(cv::Size2f target, std::span<const CentredBox> boxes, float k) {
    const float targetSide = ContextSide(target);
    std::vector<float> penalties(boxes.size());
    std::ranges::transform(boxes, penalties.begin(), [&](const CentredBox& box) {
        const float ofSize = change(ContextSide({box.width, box.height}) / targetSide);
        const float ofShape = change((box.width / box.height) / (target.width / target.height));
        // Equal size and shape make the product 1 and the exponent 0. If only the size differs, by
        // 1.2, a `k` of 0.14 gives exp(-0.028), about 0.97.
        return std::exp(-(ofSize * ofShape - 1) * k);
    });
    return penalties;
}

std::optional<Candidate> ChooseBox(std::span<const CentredBox> boxes, std::span<const float> logits,
                                   const cv::Mat1f& window, cv::Size2f target,
                                   const Preferences& preferences) {
    const std::vector<float> penalties = ComputePenalty(target, boxes, preferences.penaltyK);
    const std::span weights(window.ptr<float>(), window.total());
    std::optional<Candidate> best;
    for (std::size_t i = 0; i < boxes.size(); ++i) {
        const float likeness = penalties[i] / (1 + std::exp(-logits[i]));
        const float score = (1 - preferences.windowInfluence) * likeness +
                            preferences.windowInfluence * weights[i % weights.size()];
        // The start of -1 lets the first usable box win even with a score of 0. A NaN score never
        // compares as greater, so it can't be chosen.
        if (hasExtent(boxes[i]) && score > (best ? best->score : -1)) best = {boxes[i], likeness, score};
    }
    return best;
}

cv::Mat CropRegion(const cv::Mat& image, const cv::Rect& region, cv::Size size, const cv::Scalar& outside) {
    const cv::Rect inside = region & cv::Rect({}, image.size());
    // The edges are mapped, not the lengths, so picture and borders add up to exactly `size`. If a
    // region starts 50 pixels left of the image and its 200 pixels become 100, the picture starts
    // at column 25.
    const auto column = [&](int x) { return cvRound(1.0 * (x - region.x) * size.width / region.width); };
    const auto row = [&](int y) { return cvRound(1.0 * (y - region.y) * size.height / region.height); };
    const cv::Rect shown(cv::Point(column(inside.x), row(inside.y)),
                         cv::Point(column(inside.br().x), row(inside.br().y)));
    // A thin strip of image can round to no pixels at all, which `resize` would refuse.
    if (inside.empty() || shown.empty()) return {size, image.type(), outside};
    cv::Mat crop;
    cv::resize(image(inside), crop, shown.size());
    cv::copyMakeBorder(crop, crop, shown.y, size.height - shown.br().y, shown.x, size.width - shown.br().x,
                       cv::BORDER_CONSTANT, outside);
    return crop;
}

cv::Mat GetSubwindow(const cv::Mat& image, cv::Point2f centre, int side, int outputSide) {
    const cv::Point2f corner = centre - cv::Point2f(cv::Point(1, 1) * ((side - 2) / 2));
    const cv::Rect region(rounded(corner), cv::Size(side, side));
    return CropRegion(image, region, {outputSide, outputSide}, {});
}

}  // namespace vot

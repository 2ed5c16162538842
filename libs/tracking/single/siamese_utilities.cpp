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

cv::Mat1f hannRow(int length) {
    cv::Mat1f row(1, length);
    for (int i = 0; i < length; ++i)
        row(i) = static_cast<float>(0.5 * (1 - std::cos(2 * std::numbers::pi * i / (length - 1))));
    return row;
}

/// The side of a square as large as the box with its context.
float paddedSide(float width, float height) {
    const float padding = (width + height) * 0.5f;
    return std::sqrt((width + padding) * (height + padding));
}

float change(float ratio) {
    return std::max(ratio, 1 / ratio);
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
    const auto place = [&](int cell) { return static_cast<float>(kStride * (cell - scoreSize / 2)); };
    std::vector<CentredBox> anchors;
    for (const float ratio : kAnchorRatios) {
        const float width = std::trunc(std::sqrt(kStride * kStride / ratio));
        const float height = std::trunc(width * ratio);
        for (int row = 0; row < scoreSize; ++row) {
            for (int column = 0; column < scoreSize; ++column)
                anchors.push_back({place(column), place(row), width * kAnchorScale, height * kAnchorScale});
        }
    }
    return anchors;
}

std::vector<float> ComputePenalty(cv::Size2f target, std::span<const CentredBox> boxes, float contextSide,
                                  const PenaltySettings& settings) {
    const cv::Size2f inExemplar = target * static_cast<float>(settings.exemplarSize) / contextSide;
    const float targetSide = paddedSide(inExemplar.width, inExemplar.height);
    std::vector<float> penalties(boxes.size());
    std::ranges::transform(boxes, penalties.begin(), [&](const CentredBox& box) {
        const float ofSize = change(paddedSide(box.width, box.height) / targetSide);
        const float ofShape = change((box.width / box.height) / (target.width / target.height));
        return std::exp(-(ofSize * ofShape - 1) * settings.k);
    });
    return penalties;
}

cv::Mat GetSubwindow(const cv::Mat& image, cv::Point2f centre, int side, int outputSide) {
    const cv::Point2f corner = centre - cv::Point2f(cv::Point(1, 1) * ((side - 2) / 2));
    const cv::Rect region(rounded(corner), rounded(corner + cv::Point2f(cv::Point(side, side))));
    const cv::Rect inside = region & cv::Rect({}, image.size());
    cv::Mat patch = cv::Mat::zeros(region.size(), image.type());
    if (!inside.empty()) image(inside).copyTo(patch(inside - region.tl()));
    cv::resize(patch, patch, {outputSide, outputSide});
    return patch;
}

}  // namespace vot

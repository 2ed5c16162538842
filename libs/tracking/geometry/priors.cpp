#include "tracking/geometry/priors.h"

#include <algorithm>
#include <cmath>

namespace vexa::mmdet {
namespace {

Anchor anchorAround(float center, float baseSize, float ratio, float scale) {
    const float heightRatio = std::sqrt(ratio);
    const auto widthRatio = static_cast<float>(1.0 / heightRatio);
    const float halfWidth = (baseSize * widthRatio * scale - 1) * 0.5f;
    const float halfHeight = (baseSize * heightRatio * scale - 1) * 0.5f;
    return {std::round(center - halfWidth), std::round(center - halfHeight), std::round(center + halfWidth),
            std::round(center + halfHeight)};
}

void appendToEachCell(std::span<const Anchor> baseAnchors, cv::Size grid, int stride,
                      std::vector<Anchor>& anchors) {
    for (int row = 0; row < grid.height; ++row) {
        for (int column = 0; column < grid.width; ++column) {
            const auto x = static_cast<float>(column * stride);
            const auto y = static_cast<float>(row * stride);
            for (const Anchor& base : baseAnchors)
                anchors.push_back({base.x1 + x, base.y1 + y, base.x2 + x, base.y2 + y});
        }
    }
}

/// A box's first and last pixel along one axis.
struct Extent {
    float first;
    float last;

    float size() const { return last - first + 1; }
};

Extent moved(Extent anchor, float shift, float growth) {
    const float middle = shift * anchor.size() + (anchor.first + anchor.last) * 0.5f;
    const float half = std::exp(growth) * anchor.size() * 0.5f;
    return {middle - half + 0.5f, half + middle - 0.5f};
}

Extent cutTo(int pixels, Extent extent) {
    if (pixels <= 0) return extent;
    const auto lastPixel = static_cast<float>(pixels - 1);
    return {std::clamp(extent.first, 0.0f, lastPixel), std::clamp(extent.last, 0.0f, lastPixel)};
}

}  // namespace

std::vector<Anchor> AnchorGenerator::GenBaseAnchors(const Settings& settings) {
    const auto baseSize = static_cast<float>(settings.baseSize);
    const float center = settings.center != 0 ? settings.center : (baseSize - 1) * settings.centerOffset;
    const std::size_t ratios = settings.ratios.size();
    const std::size_t scales = settings.scales.size();
    std::vector<Anchor> anchors(ratios * scales);
    for (std::size_t r = 0; r < ratios; ++r) {
        for (std::size_t s = 0; s < scales; ++s) {
            anchors[settings.scaleMajor ? r * scales + s : s * ratios + r] =
                anchorAround(center, baseSize, settings.ratios[r], settings.scales[s]);
        }
    }
    return anchors;
}

void AnchorGenerator::GridAnchors(cv::Size grid, std::vector<Anchor>& anchors, int stride) const {
    if (grid.empty()) return;
    anchors.clear();
    anchors.reserve(baseAnchors_.size() * grid.area());
    appendToEachCell(baseAnchors_, grid, stride, anchors);
}

YOLOAnchorGenerator::YOLOAnchorGenerator(std::vector<float> strides, std::span<const float> sizes)
    : strides_(std::move(strides)),
      anchorsPerCell_(strides_.empty() ? 0 : static_cast<int>(sizes.size() / (2 * strides_.size()))) {
    for (std::size_t i = 0; i < strides_.size() * anchorsPerCell_; ++i) {
        const float center = strides_[i / anchorsPerCell_] * 0.5f;
        const float halfWidth = sizes[2 * i] * 0.5f;
        const float halfHeight = sizes[2 * i + 1] * 0.5f;
        baseAnchors_.push_back(
            {center - halfWidth, center - halfHeight, center + halfWidth, center + halfHeight});
    }
}

void YOLOAnchorGenerator::GridAnchors(std::span<const cv::Size> grids, std::vector<Anchor>& anchors) const {
    for (std::size_t level = 0; level < std::min(grids.size(), strides_.size()); ++level) {
        appendToEachCell(std::span(baseAnchors_).subspan(level * anchorsPerCell_, anchorsPerCell_),
                         grids[level], static_cast<int>(strides_[level]), anchors);
    }
}

void PointGenerator::GridPoints(std::span<const cv::Size> grids, std::vector<PriorPoint>& points) const {
    for (std::size_t level = 0; level < std::min(grids.size(), strides_.size()); ++level) {
        const float stride = std::trunc(strides_[level]);
        const auto place = [&](int cell) { return (static_cast<float>(cell) + offset_) * stride; };
        for (int row = 0; row < grids[level].height; ++row) {
            for (int column = 0; column < grids[level].width; ++column)
                points.push_back({place(column), place(row), stride, stride});
        }
    }
}

cv::Rect2d DecodeDeltaBox(const Anchor& anchor, std::array<float, 4> deltas, const DeltaCoding& coding,
                          cv::Size image) {
    const auto delta = [&](std::size_t i) { return deltas[i] * coding.stds[i] + coding.means[i]; };
    const auto growth = [&](std::size_t i) {
        return std::clamp(delta(i), -coding.maxRatio, coding.maxRatio);
    };
    const Extent x = cutTo(image.width, moved({anchor.x1, anchor.x2}, delta(0), growth(2)));
    const Extent y = cutTo(image.height, moved({anchor.y1, anchor.y2}, delta(1), growth(3)));
    return {x.first, y.first, x.size(), y.size()};
}

}  // namespace vexa::mmdet

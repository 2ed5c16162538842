#pragma once

#include <array>
#include <span>
#include <utility>
#include <vector>

#include <opencv2/core/types.hpp>

/// The places from which a detection head measures its boxes, in the pixels of the model's input. A head
/// makes them once.
namespace vexa::mmdet {

/// Both corners belong to it: its width is x2 - x1 + 1.
struct Anchor {
    float x1, y1, x2, y2;
    bool operator==(const Anchor&) const = default;
};

/// The point of a grid's cell, and the cell's size.
struct PriorPoint {
    float x, y, strideWidth, strideHeight;
    bool operator==(const PriorPoint&) const = default;
};

/// The anchors of one feature level: in each cell one for each pair of a scale and a ratio.
class AnchorGenerator {
public:
    struct Settings {
        int baseSize;
        std::span<const float> scales;
        std::span<const float> ratios;  ///< Height over width.
        bool scaleMajor = true;  ///< All scales of one ratio follow each other; else all ratios of one scale.
        float center = 0;        ///< Of the first cell's anchors; 0 is (baseSize - 1) * centerOffset.
        float centerOffset = 0;
    };

    explicit AnchorGenerator(const Settings& settings) : baseAnchors_(GenBaseAnchors(settings)) {}

    /// Replaces `anchors` by those of the grid: row by row, cell by cell. A grid without cells leaves them.
    void GridAnchors(cv::Size grid, std::vector<Anchor>& anchors, int stride) const;

private:
    static std::vector<Anchor> GenBaseAnchors(const Settings& settings);

    std::vector<Anchor> baseAnchors_;
};

/// The anchors of all levels of a YOLOv5 model, whose sizes are given in pixels.
class YOLOAnchorGenerator {
public:
    /// `sizes` holds the width and height of each anchor, level after level; all levels have equally many.
    YOLOAnchorGenerator(std::vector<float> strides, std::span<const float> sizes);

    [[nodiscard]] int anchorsPerCell() const { return anchorsPerCell_; }
    /// Appends the anchors of each level that has both a stride and a grid: row by row, cell by cell. Their
    /// width is x2 - x1.
    void GridAnchors(std::span<const cv::Size> grids, std::vector<Anchor>& anchors) const;

private:
    std::vector<float> strides_;
    int anchorsPerCell_;
    std::vector<Anchor> baseAnchors_;
};

/// One point for each cell, for heads without anchors.
class PointGenerator {
public:
    /// `offset` is where a point lies in its cell, from 0 to 1. Strides lose their fractions.
    PointGenerator(std::vector<float> strides, float offset)
        : strides_(std::move(strides)), offset_(offset) {}

    /// Appends the points of each level that has both a stride and a grid, row by row.
    void GridPoints(std::span<const cv::Size> grids, std::vector<PriorPoint>& points) const;

private:
    std::vector<float> strides_;
    float offset_;
};

/// How a model's four outputs for a box become deltas.
struct DeltaCoding {
    std::span<const float, 4> means;
    std::span<const float, 4> stds;
    /// The logarithm of how many times larger or smaller than its anchor a box's side can be: |ln 0.016|.
    float maxRatio = 4.1351666f;
};

/// The box that lies (dx, dy) anchor sizes beside the anchor and is (e^dw, e^dh) times as large. It is cut to
/// the image along each side of that which is positive.
[[nodiscard]] cv::Rect2d DecodeDeltaBox(const Anchor& anchor, std::array<float, 4> deltas,
                                        const DeltaCoding& coding, cv::Size image);

}  // namespace vexa::mmdet

#pragma once

#include <vector>

#include <opencv2/core/types.hpp>

#include "panorama/geometry/capture_layout.h"

/// Which tiles of a capture layout overlap, and where.
namespace qorm::elasticflow {

template <class Rectangle>
struct TilePair {
    int a;
    int b;
    Rectangle inA;  ///< The part of tile a in which tile b is expected.
    Rectangle inB;
};

/// Its rectangles are shares of a tile's width and height.
using PairLayout = std::vector<TilePair<cv::Rect2f>>;
using PixelPair = TilePair<cv::Rect>;

/// Empty for a layout without a table. `overlapRatio` counts for nine tiles, if it lies from 0.01 to 0.49: it
/// is the share of the outer rows' height that is not searched.
[[nodiscard]] PairLayout pairLayoutOf(const CaptureLayout& capture, float overlapRatio = 0);

/// The pairs for tiles of this size. Fractions of a pixel are cut off.
[[nodiscard]] std::vector<PixelPair> MakeFlowPointSet(cv::Size tile, const PairLayout& layout);

/// The tiles that go round the horizon in a full-sphere layout. Those before them look down, those after
/// them up. Empty for other layouts.
[[nodiscard]] cv::Range middleRing(int tileCount);

}  // namespace qorm::elasticflow

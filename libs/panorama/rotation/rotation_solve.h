#pragma once

#include <span>

#include "panorama/rotation/features.h"

/// Turns the tiles until their correspondences meet, and levels the horizon.
namespace qorm::elasticflow {

/// Each takes a tile's rays into the world.
using Rotations = std::vector<cv::Matx33f>;

struct PairMatches {
    int a;
    int b;
    Correspondences points;
};

/// A pinhole camera, in pixels.
struct Intrinsics {
    [[nodiscard]] cv::Matx33d matrix(int focalGroup = 0) const;

    std::vector<float> focals;  ///< One for each focal group.
    float cx = 0;
    float cy = 0;
    float aspect = 1;  ///< The vertical focal length over the horizontal one.
};

/// The rings of a full sphere may have focal lengths of their own: with two groups the lower ring and the
/// rest, with three each ring. 26 tiles are never split in three.
[[nodiscard]] int focalGroupOf(int tile, int tileCount, int groupCount);

/// What the solve may move.
struct FreeParameters {
    bool rotations = true;
    std::optional<int> heldTile;  ///< It keeps its rotation.
    bool focals = false;
    bool cx = false;
    bool cy = false;
    bool aspect = false;
};

/// One bundle adjustment. Residuals of more than `robustThreshold` pixels count by their logarithm. When it
/// ends in something that is no number, nothing is changed and the answer is false.
[[nodiscard]] bool RefineCameras(std::span<const PairMatches> pairs, const FreeParameters& free,
                                 double robustThreshold, Rotations& rotations, Intrinsics& intrinsics);

enum class SweepDirection { Horizontal, Vertical };

/// The rotation that levels a panorama when all of its rotations are multiplied by it from the left, and
/// brings their mean direction to the front. The identity when they have no mean direction.
[[nodiscard]] cv::Matx33f StraightenRotations(std::span<const cv::Matx33f> rotations,
                                              SweepDirection direction = SweepDirection::Horizontal);

}  // namespace qorm::elasticflow

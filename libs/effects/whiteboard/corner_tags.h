#pragma once

#include <array>
#include <optional>
#include <span>

#include "effects/whiteboard/tag_detector.h"

/// Which tags mark the corners of one whiteboard. Corners go round anticlockwise here: top left, bottom left,
/// bottom right, top right.
namespace vexa {

/// Whether its outline can be that of a square on a board that faces the camera more or less.
[[nodiscard]] bool IsValidTag(const TagDetection& tag);

using FourTags = std::array<TagDetection, 4>;

/// By how many degrees the outer edges of four tags miss the edges of the board that they span.
struct AngleErrors {
    float largest = 0;
    float sum = 0;
};
[[nodiscard]] AngleErrors CornerAngles(const FourTags& tags);

struct CornerTags {
    std::array<std::optional<TagDetection>, 4> tags;
    float angleError = 0;  ///< The largest one; 0 unless all four were found.

    [[nodiscard]] std::optional<FourTags> allFour() const;
};

/// The four valid tags that line up best. Where a corner has none, each other corner gets the tag that is
/// nearest to that corner of the image.
[[nodiscard]] CornerTags FindFourCorners(std::span<const TagDetection> detections, cv::Size image);

/// The board's width over its height, from how its square tags look once it is itself made a square; -1 when
/// they span no board.
[[nodiscard]] float EstimateAspectRatio(const FourTags& tags);

}  // namespace vexa

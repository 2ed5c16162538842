#pragma once

#include <array>
#include <optional>
#include <span>

#include <opencv2/core/types.hpp>

/// From the straight lines in a picture that a whiteboard nearly fills to the board's corners.
namespace vexa::aimeeting {

struct Segment {
    cv::Point2f from;
    cv::Point2f to;
};

/// Top left, top right, bottom right, bottom left.
using FoundCorners = std::array<std::optional<cv::Point2f>, 4>;

/// Where the segments meet that run along the picture's borders; nothing when one border has none.
[[nodiscard]] std::optional<FoundCorners> cornersOfEdges(std::span<const Segment> segments, cv::Size picture);

}  // namespace vexa::aimeeting

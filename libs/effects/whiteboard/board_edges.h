#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include <opencv2/core/types.hpp>

/// From the straight lines in a picture that a whiteboard nearly fills to the board's corners.
namespace vexa::aimeeting {

struct Segment {
    cv::Point2f from;
    cv::Point2f to;
};

/// Top left, top right, bottom right, bottom left.
using FoundCorners = std::array<std::optional<cv::Point2f>, 4>;

/// Collects the segments that run along the four borders of a picture.
class BoardEdges {
public:
    BoardEdges(std::span<const Segment> segments, cv::Size picture);

    /// For short segments, of which many are chance: an edge that has none yet gets the one that is most
    /// nearly parallel to its border.
    void fillMissing(std::span<const Segment> segments);
    [[nodiscard]] bool complete() const;
    /// Where the edges meet. They must be complete.
    [[nodiscard]] FoundCorners corners() const;

private:
    cv::Size picture_;
    std::array<std::vector<Segment>, 4> edges_;  ///< Top, bottom, left, right.
};

}  // namespace vexa::aimeeting

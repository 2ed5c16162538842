#pragma once

#include "tracking/geometry/priors.h"
#include "tracking/single/siamese_utilities.h"

namespace vot {

/// How the networks of two families say where the target is. For each cell of a map of 16 x 16 they give a
/// score, and the distances from the cell's point to the left, top, right and bottom edge of the target.
class DistanceHead {
public:
    /// `offset` is where a cell's point lies in it, from 0 to 1.
    explicit DistanceHead(float offset);

    struct Outputs {
        std::span<const float> scores;
        std::span<const float> distances;  ///< In pixels of the network's input, a plane for each edge.
    };
    /// The best box relative to the corner of the search region, in the image's pixels like `target`. `pixel`
    /// is the size in the image of a pixel of the network's input.
    [[nodiscard]] std::optional<Candidate> choose(const Outputs& outputs, cv::Size2f pixel, cv::Size2f target,
                                                  const Preferences& preferences) const;

private:
    std::vector<vexa::mmdet::PriorPoint> points_;
    cv::Mat1f window_;
};

}  // namespace vot

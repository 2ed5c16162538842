#pragma once

#include <memory>

#include "panorama/feed/thin_plate_spline.h"
#include "panorama/stitch_settings.h"
#include "panorama/stop_check.h"

namespace cv {
class DISOpticalFlow;
}

namespace qorm::flow {
class FDSFlow;
}

namespace qorm::elasticflow {

/// A new tile over what was stitched before it. All pictures have one size, and are black where they show
/// nothing.
struct Overlap {
    /// The pictures show a ring's tile in its row view, not a rectangle of the panorama.
    [[nodiscard]] bool isRowView() const { return !frameMask.empty() && !referenceMask.empty(); }

    cv::Mat frame;      ///< Bytes: gray, or three or four channels in the order of the pixel format.
    cv::Mat reference;  ///< The same.
    cv::Mat code;       ///< How many of the two show something: 0, 1 or 2.
    cv::Mat frameMask;  ///< Only in a row view: 255 where the picture shows something.
    cv::Mat referenceMask;
    int step = 0;            ///< Of the tile in the feed order.
    int panoWidth = 0;       ///< At map resolution.
    bool isRefined = false;  ///< The tile's place was corrected by what it shows already.
};

struct FlowPoints {
    PointPairs pairs;
    /// The overlap runs over the panorama's two ends. The pairs then lie in pictures whose halves are
    /// swapped.
    bool wraparound_ = false;
};

/// Finds points that a tile and the panorama have in common, by dense optical flow in both directions.
class FlowMatcher {
public:
    /// The settings must outlive the matcher.
    explicit FlowMatcher(const StitchSettings& settings, StopCheck mustStop = neverStop);

    /// An overlap that is too small or shows nothing gives no pairs.
    [[nodiscard]] FlowPoints GetFlowPoints2(const Overlap& overlap);

private:
    struct Strips;
    struct Flows;

    [[nodiscard]] Flows flowsBetween(Strips& strips, const Overlap& overlap);
    [[nodiscard]] PointPairs reliablePairs(const std::vector<cv::Point>& grid, const Strips& strips,
                                           const Flows& flows) const;

    const StitchSettings& settings_;
    StopCheck mustStop_;
    std::shared_ptr<cv::DISOpticalFlow> dis_flow_;
    std::shared_ptr<flow::FDSFlow> fds_flow_;  ///< Where parts of the strips must be left out.
};

}  // namespace qorm::elasticflow

#pragma once

#include "panorama/feed/working_panorama.h"
#include "panorama/sphere/row_view.h"

namespace qorm::elasticflow {

/// A tile near a pole, at map resolution in its rectangle of the panorama.
struct RingTile {
    MaskedImage picture;
    RemapMaps maps;
    cv::Rect rect;
    int step;  ///< In the feed order.
};

/// The same tile after it was bent and cut, again in its rectangle.
struct RingFit {
    RemapMaps maps;
    TileCut cut;
};

/// Matches a tile against the panorama, bends it and finds its seam, all in its row view. It pastes nothing.
[[nodiscard]] RingFit fitInRowView(const RowView& view, const RingTile& tile, const MaskedImage& panorama,
                                   FlowMatcher& matcher, const StitchSettings& settings);

}  // namespace qorm::elasticflow

#include "panorama/blend/graph_cut.h"

#include <opencv2/stitching/detail/seam_finders.hpp>

#include "panorama/geometry/used_columns.h"

namespace qorm::elasticflow {
namespace {

/// A part of a picture and of its mask, whose pixels it shares.
struct Piece {
    [[nodiscard]] Piece within(cv::Rect bounds) const {
        const cv::Rect part = rect & bounds;
        return {.image = image(part - rect.tl()), .mask = mask(part - rect.tl()), .rect = part};
    }

    cv::UMat image;
    cv::UMat mask;
    cv::Rect rect;  ///< In the panorama.
};

void cutPair(const Piece& first, const Piece& second) {
    constexpr float kTerminalCost = 10000;
    constexpr float kBadRegionPenalty = 1000;
    // OpenCV's search looks this far beyond an overlap, but prepares all that it is given.
    constexpr int kReach = 10;

    const cv::Rect overlap = first.rect & second.rect;
    if (overlap.empty()) return;
    const cv::Rect seen = overlap - cv::Point(kReach, kReach) + cv::Size(2 * kReach, 2 * kReach);
    const Piece a = first.within(seen), b = second.within(seen);
    std::vector<cv::UMat> masks{a.mask, b.mask};
    cv::detail::GraphCutSeamFinder(cv::detail::GraphCutSeamFinder::COST_COLOR, kTerminalCost,
                                   kBadRegionPenalty)
        .find({a.image, b.image}, {a.rect.tl(), b.rect.tl()}, masks);
}

}  // namespace

void cutAlongSeams(const std::vector<cv::UMat>& images, const std::vector<cv::Point>& corners,
                   std::vector<cv::UMat>& masks, const StopCheck& mustStop) {
    // The search would spend most of its time in the gap of a tile that runs over the panorama's ends.
    std::vector<Piece> pieces;
    for (std::size_t i = 0; i < images.size(); ++i) {
        const Piece whole{.image = images[i], .mask = masks[i], .rect = {corners[i], images[i].size()}};
        const std::vector<cv::Range> used = usedColumns(masks[i].getMat(cv::ACCESS_READ));
        for (const cv::Range& columns : used)
            pieces.push_back(whole.within(
                {corners[i].x + columns.start, corners[i].y, columns.size(), whole.rect.height}));
    }
    for (std::size_t first = 0; first < pieces.size(); ++first) {
        for (std::size_t second = first + 1; second < pieces.size(); ++second) {
            if (mustStop()) return;
            cutPair(pieces[first], pieces[second]);
        }
    }
}

}  // namespace qorm::elasticflow

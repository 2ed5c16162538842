/*
 * Runs the feeds and the blend on the processor. Feed checks the frame, renders the due tile at
 * working size and sends it down one of three ways: the first tile is pasted as it is, a tile near
 * a pole goes through feedRingTile, and the others are matched, warped and cut along a seam. All
 * three store a tile at output scale and then raise count_.
 */
#include "panorama/engine/elastic_blender_cpu.h"

#include <atomic>

#include <opencv2/imgproc.hpp>

#include "foundation/stopwatch.h"
#include "panorama/engine/failure_log.h"
#include "panorama/feed/frame_remap.h"

namespace qorm::elasticflow {
namespace {

void logFeed(int count, double milliseconds) {
    static std::atomic<double> ofAllFeeds = 0;
    LOG_I() << "*******" << count << "Feed cur: " << milliseconds
            << ", seg : " << (ofAllFeeds += milliseconds) / count;
}

}  // namespace

Status ElasticBlenderCPU::Feed(const cv::Mat& src_frame) {
    const Stopwatch watch;
    // This has to come before placeTile, which looks up the due tile by count_ and would read past
    // the feed order.
    if (count_ >= settings_.layout.num_images_) {
        return loggedWithPlace(Status(Status::kException, "inputted images number for feed error"));
    }
    if (src_frame.empty() || src_frame.type() != settings_.format.frameType()) {
        return invalidParam("src_frame.empty() || src_frame.type() != frameType()");
    }
    if (const Status placed = placeTile(); !placed.ok()) return placed;

    const TileMaps& due = tileMaps_[dueTile()];
    // Cloned because feedFlatTile may change the tile, while storeTile still needs the mask of the
    // maps.
    MaskedImage tile{.mask = due.mask.clone()};
    QORM_TRY(renderTile(src_frame, due.maps, settings_.format, cv::BORDER_REFLECT, tile.image));
    QORM_STOP_IF_CANCELED(progress_);

    const Status status = feedTile(src_frame, tile);
    // kNeedsMoreInput is the normal answer before the last tile, so it is logged as a success.
    // count_ already includes this tile.
    if (status.ok() || status.code == Status::kNeedsMoreInput) logFeed(count_, watch.milliseconds());
    return status;
}

Status ElasticBlenderCPU::feedTile(const cv::Mat& frame, MaskedImage& tile) {
    if (count_ == 0) return feedFirstTile(frame, tile);
    const std::optional<RowView> view = RowView::ofStep(settings_.layout, count_);
    if (!view) return feedFlatTile(frame, tile);
    QORM_TRY(feedRingTile(*view, frame, settings_.format, tile, tileMaps_[dueTile()].maps));
    return finishTile();
}

Status ElasticBlenderCPU::feedFirstTile(const cv::Mat& frame, const MaskedImage& tile) {
    // The warp is empty, as there is nothing yet to match with.
    storeTile(frame, {});
    pasteFirstTile(tile);
    ++count_;
    return Status(Status::kNeedsMoreInput);
}

Status ElasticBlenderCPU::feedFlatTile(const cv::Mat& frame, MaskedImage& tile) {
    FlowPoints points;
    // With max_fill_count_ 3, steps 1 and 2 are blanked where they overlap and get no points;
    // matching begins at step 3.
    if (count_ < settings_.layout.max_fill_count_) {
        working_.BlankEarlyOverlap(tile, dueRect());
    } else {
        points = matchTile(tile);
    }
    QORM_STOP_IF_CANCELED(progress_);
    const TileWarp warp = fitWarp(std::move(points), tile);
    QORM_STOP_IF_CANCELED(progress_);
    // The output tile is drawn from the frame itself through the bent maps, not enlarged from the
    // working tile.
    storeTile(frame, warp);
    QORM_STOP_IF_CANCELED(progress_);
    // Pasting comes after matching, which needs the panorama without this tile, and yields the cut
    // that storeMask keeps.
    storeMask(working_.pasteAlongSeam(tile, dueRect(), warp, settings_));
    QORM_STOP_IF_CANCELED(progress_);
    return finishTile();
}

void ElasticBlenderCPU::storeTile(const cv::Mat& frame, const TileWarp& warp) {
    const TileMaps& due = tileMaps_[dueTile()];
    tiles_.warped_imgs_[count_] = WarpTileFullRes(frame, {warp.bend(due.maps), due.mask}, settings_.format,
                                                  settings_.map_scale_, dueSize());
}

Status ElasticBlenderCPU::Blend(cv::Mat& out, bool /*is_preview*/) {
    return blendAndCrop(out, {.total = "qorm::elasticflow::ElasticBlenderCPU::Blend total:",
                              .search = ", GetInnerRectRefine:"});
}

}  // namespace qorm::elasticflow

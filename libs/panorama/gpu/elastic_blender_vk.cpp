/*
 * Runs the stitching steps with the warps on the GPU. Init creates the warper, ComputeGlobalMap
 * fills its maps, Feed then takes one frame at a time and Blend makes the result. Within Feed the
 * frame is uploaded and warped at map resolution, and that small tile is read back and fitted to
 * the panorama on the processor. For tiles outside a row view, the full-size warp is started
 * during the fitting and collected at the end.
 */
#include "panorama/gpu/elastic_blender_vk.h"

#include "foundation/stopwatch.h"
#include "image/cv/cvt_color.h"
#include "image/failure.h"

namespace qorm::elasticflow {

Status ElasticBlenderVk::Init() {
    const FrameFormat& format = settings_.format;
    if (format.pixel_format_ != ePixelFormat::RGBA32 && !format.isNv12()) {
        return failedCheck(Status::kUnsupported,
                           "ePixelFormat::RGBA32 != pixel_format_ && ePixelFormat::NV12 != pixel_format_");
    }
    QORM_TRY(ElasticBlenderBase::Init());
    warper_.reset();
    const gpu::Device device = VulkanDevice::DefaultDevice();
    if (!device) return failedCheck(Status::kVulkanError, "!device_");
    // An object whose create failed is dropped again, because the other methods take a filled
    // warper_ as a usable one.
    const Status status = warper_.emplace(device, format, cameras_.frameSize()).create();
    if (!status.ok()) warper_.reset();
    return status;
}

Status ElasticBlenderVk::ComputeGlobalMap() {
    if (!warper_) return failedCheck(Status::kUninitialized, "!device_");
    Stopwatch total, step;
    // Cleared first, so a failure in any later step leaves the maps marked as not ready.
    global_map_ready_ = false;
    QORM_TRY(CalcPanoRange(cameras_, settings_, range_));
    const double range = step.lap();
    QORM_TRY(warper_->computeMaps(range_, cameras_, settings_));
    working_ = WorkingPanorama(range_.size(), 4);
    global_map_ready_ = true;
    LOG_I() << "qorm::elasticflow::ElasticBlenderVk::ComputeGlobalMap total:" << total.milliseconds()
            << ", compute_range:" << range << ", calc_mask&map:" << step.lap();
    return success();
}

Status ElasticBlenderVk::Feed(const cv::Mat& src_frame) {
    Stopwatch total, step;
    if (count_ >= settings_.layout.num_images_) {
        LOG_E() << "images number error: the max images number is " << settings_.layout.num_images_;
        return Status(Status::kException);
    }
    if (const Status placed = placeTile(); !placed.ok()) return placed;
    QORM_TRY(warper_->upload(src_frame));
    const double uploading = step.lap();

    MaskedImage tile;
    if (const Status read = readTile(tile); !read.ok()) return read;
    const double reading = step.lap();

    // No view means a flat tile, and only those have a full-size warp on the GPU. A tile in a row
    // view is worked out from the frame itself.
    const std::optional<RowView> view = RowView::ofStep(settings_.layout, count_);
    QORM_TRY(view          ? feedInRowView(*view, src_frame, tile)
             : count_ == 0 ? feedFirstTile(tile)
                           : feedFlatTile(tile));
    const double fitting = step.lap();

    // Must match the start in feedFirstTile or feedFlatTile, and run while count_ still names this
    // tile.
    if (!view) QORM_TRY(warper_->finishFullWarp(dueTile(), tiles_.warped_imgs_[count_]));
    QORM_STOP_IF_CANCELED(progress_);
    LOG_I() << "qorm::elasticflow::ElasticBlenderVk::Feed total:" << total.milliseconds()
            << ", upload_src:" << uploading << ", get_pano_src:" << reading << ", calcu_blend_src:" << fitting
            << ", download_blend_src:" << step.lap();
    return finishTile();
}

// The image is warped anew for each frame, while the mask was already made by computeMaps.
// Cancellation is checked between the GPU steps, not within them.
Status ElasticBlenderVk::readTile(MaskedImage& tile) {
    QORM_TRY(warper_->warp(dueTile(), tile.image));
    QORM_STOP_IF_CANCELED(progress_);
    QORM_TRY(warper_->downloadMask(dueTile(), tile.mask));
    return progress_.checkCanceled();
}

Status ElasticBlenderVk::feedFirstTile(const MaskedImage& tile) {
    // Empty maps select the tile's own map. Starting before the paste lets the GPU work while the
    // processor pastes.
    QORM_TRY(warper_->startFullWarp(dueTile(), {}));
    pasteFirstTile(tile);
    return success();
}

Status ElasticBlenderVk::feedFlatTile(const MaskedImage& tile) {
    const TileWarp warp = fitWarp(matchTile(tile), tile);
    RemapMaps bentMaps;
    // Without a bend the download is skipped, and the empty maps tell startFullWarp to use the map
    // that is already on the GPU.
    if (!warp.maps.empty()) {
        QORM_TRY(warper_->downloadMaps(dueTile(), bentMaps));
        bentMaps = warp.bend(bentMaps);
    }
    // The bend is settled at this point, so the GPU can warp while the seam is still being worked
    // out.
    QORM_TRY(warper_->startFullWarp(dueTile(), bentMaps));
    storeMask(working_.pasteAlongSeam(tile, dueRect(), warp, settings_));
    return success();
}

Status ElasticBlenderVk::feedInRowView(const RowView& view, const cv::Mat& frame, const MaskedImage& tile) {
    const FrameFormat& fed = settings_.format;
    cv::Mat rgba;
    QORM_TRY(ConvertImageFormat(frame, fed.pixel_format_, ePixelFormat::RGBA32, rgba, false,
                                fed.nv12_cvt_opt_a_, fed.nv12_cvt_opt_b_));
    RemapMaps maps;
    QORM_TRY(warper_->downloadMaps(dueTile(), maps));
    // The format passed on describes the converted picture, not the fed one: an NV12 frame is RGBA
    // with four channels by now.
    return feedRingTile(view, rgba, {.pixel_format_ = ePixelFormat::RGBA32, .channels_ = 4}, tile, maps);
}

Status ElasticBlenderVk::Blend(cv::Mat& out, bool is_preview) {
    if (is_preview) return failedCheck(Status::kUnsupported, "is_preview");
    // The full-size tiles have been downloaded by Feed, so the textures can go before the blend
    // needs memory.
    if (warper_) warper_->releaseOutputs();
    return blendAndCrop(
        out, {.total = "qorm::elasticflow::ElasticBlenderVk::Blendtotal:", .search = ", GetInnerRect:"});
}

}  // namespace qorm::elasticflow

/*
 * Carries a stitching run from setup to the finished panorama for the stitchers derived from it.
 * Init checks the settings and clears the run, an optional refinement corrects the cameras, and
 * the first feed computes the maps if they are missing. Tiles are pasted into a working panorama
 * that later ones are matched against, while their pictures and masks at output scale are kept for
 * the blend. count_ ties the steps together: it picks the due tile through blend_ids_ and the slot
 * in tiles_, so it has to go up last in a feed.
 */
#include "panorama/engine/elastic_blender_base.h"

#include <algorithm>

#include <opencv2/imgproc.hpp>

#include "foundation/stopwatch.h"
#include "image/failure.h"
#include "panorama/blend/blend_tools.h"
#include "panorama/blend/result_shape.h"
#include "panorama/feed/frame_remap.h"
#include "panorama/feed/stored_masks.h"
#include "panorama/sphere/ring_fit.h"

namespace qorm::elasticflow {
namespace {

// The progress of a run.
constexpr float kInitProgress = 0.05f;
constexpr float kSphereInitProgress = 0.1f;
// finishTile splits this evenly: with 5 tiles a call adds 0.087.
constexpr float kProgressOfAllFeeds = 0.435f;
// A lower bound at the start of a blend, so that the reported progress doesn't fall back.
constexpr float kBlendProgress = 0.85f;

constexpr int kBlendBands = 5;

/// Gives a tile three channels; NV12 stays as it is where memory is to be saved.
Status makeBlendable(cv::Mat& tile, const FrameFormat& format) {
    // One channel means NV12 here. With reduce_memory_ set it passes through unchanged, so the
    // later steps must cope with single-channel tiles.
    if (tile.channels() == 1 && !format.reduce_memory_) return format.nv12ToBgr(tile, tile);
    // This drops the fourth channel and keeps the order of the others, so RGBA rightly becomes
    // RGB.
    if (tile.channels() == 4) cv::cvtColor(tile, tile, cv::COLOR_BGRA2BGR);
    return success();
}

}  // namespace

// Keeps the scale between 0.1 and 50: 0.05 becomes 0.1 and 80 becomes 50. A NaN fails the
// comparison and becomes 0.1 as well.
ElasticBlenderBase::ElasticBlenderBase(int layout_code, int input_w, int input_h, float map_scale)
    : settings_{.layout = CaptureLayout(layout_code),
                .map_scale_ = map_scale > 0.1f ? std::min(map_scale, 50.f) : 0.1f},
      cameras_({input_w, input_h}) {}

Status ElasticBlenderBase::SetORQFov(float fov, bool mode) {
    settings_.fov_mode_ = mode;
    const Status status = cameras_.SetORQFov(fov, settings_);
    // With auto_scale_ a full sphere gives up the scale from the constructor. It is read after the
    // cameras have received the field of view.
    if (settings_.auto_scale_ && settings_.layout.isFullSphere())
        settings_.map_scale_ = cameras_.naturalMapScale();
    return status;
}

// The settings are checked before anything changes, so a refused Init leaves the previous run as
// it was.
Status ElasticBlenderBase::Init() {
    if (settings_.compensator_ != Compensator::MLP) {
        return failedCheck(Status::kUnsupported, "compensator_ != Compensator::MLP");
    }
    if (settings_.stitch_blender_ != StitchBlender::Template) {
        return failedCheck(Status::kUnsupported, "stitch_blender_ != StitchBlender::Template");
    }
    // NV12 stores one pair of chroma values for 2 by 2 pixels, so both sides of a frame must be
    // even.
    if (settings_.format.isNv12() && (cameras_.input_w_ % 2 != 0 || cameras_.input_h_ % 2 != 0)) {
        return invalidParam("ePixelFormat::NV12 == pixel_format_ && ((input_w_ & 1) || (input_h_ & 1))");
    }
    const CaptureLayout& layout = settings_.layout;
    QORM_TRY(cameras_.SetupCameraModel(layout));
    blend_ids_ = layout.feedOrder();
    // The matcher keeps a stop check that points into progress_. Both belong to this object, and
    // matcher_ is declared later, so it is destroyed first.
    matcher_.emplace(settings_, progress_.stopCheck());
    ResetRunState();
    // Starting also clears the cancel flag, so a Cancel that came before this point has no effect
    // on the run.
    progress_.start(layout.isFullSphere() ? kSphereInitProgress : kInitProgress);
    return success();
}

void ElasticBlenderBase::ResetRunState() {
    // This flag makes the next placeTile compute the maps again; until then range_ and tileMaps_
    // still hold the old geometry.
    global_map_ready_ = false;
    angleMaps_ = {};
    count_ = 0;
    working_ = {};
    gridPoints_.clear();
    refiner_.reset();
    tiles_ = WarpedTiles(settings_.layout.num_images_);
}

Status ElasticBlenderBase::Feed4RefineRotation(const cv::Mat& src_image, float scale, bool keep_color) {
    if (const Status status = checkRefinable(); !status.ok()) return status;
    const Status status = refiner_.collect(src_image, {.scale = scale, .keepColor = keep_color});
    // Any status but ok goes back to the caller as it is, and the maps aren't computed anew.
    return status.ok() ? finishRefinement() : status;
}

Status ElasticBlenderBase::Feed4RefineRotationPro(const cv::Mat& src_image, float scale, bool keep_color) {
    if (const Status status = checkRefinable(); !status.ok()) return status;
    const Status status = refiner_.feed(src_image, {.scale = scale, .keepColor = keep_color});
    return status.ok() ? finishRefinement() : status;
}

Status ElasticBlenderBase::checkRefinable() const {
    if (blend_ids_.empty()) return failedCheck(Status::kUninitialized, "blend_ids_.empty()");
    // Once a tile is fed, its place and its warp rest on the present maps, so the cameras may no
    // longer change.
    if (count_ == 0) return success();
    const std::string message = "inputted images number for refine rotation error";
    LOG_E() << message << ": " << count_ + 1 << ", need: " << settings_.layout.num_images_;
    return Status(Status::kException, message);
}

Status ElasticBlenderBase::finishRefinement() {
    QORM_TRY(ComputeGlobalMap());
    // Set after the maps have succeeded. matchTile hands it on, and the matcher then skips its
    // rough alignment.
    isRefined_ = true;
    return success();
}

// The range comes first, because the tile maps, the working panorama and the angle maps all take
// their extent from it.
Status ElasticBlenderBase::ComputeGlobalMap() {
    if (const Status status = CalcPanoRange(cameras_, settings_, range_); !status.ok()) return status;
    tileMaps_ = computeTileMaps(range_, cameras_, settings_);
    // At least three channels, so a one-channel format gets a colour panorama too, while four
    // channels stay four.
    working_ = WorkingPanorama(range_.size(), std::max(settings_.format.channels_, 3));
    // Scale 1 is that of the working panorama; blendAndCrop replaces these maps by ones that fit a
    // cropped result.
    if (settings_.hasAngleMaps()) angleMaps_ = AngleMaps(range_, 1, {{}, range_.size()});
    global_map_ready_ = true;
    return success();
}

std::vector<cv::Point> ElasticBlenderBase::ImgPoints2PanoPoints(const std::vector<cv::Point>& points,
                                                                float yaw, float pitch, float roll, float fov,
                                                                const cv::Mat& yaw_map,
                                                                const cv::Mat& pitch_map) {
    // The caller's maps count just when there are none yet. They are then kept, so later calls use
    // them too until the maps are replaced or reset.
    if (angleMaps_.empty()) angleMaps_ = AngleMaps(yaw_map, pitch_map);
    if (angleMaps_.empty()) {
        LOG_E() << "angle map not created ...";
        return {};
    }
    const bool hasOwnView = fov > 0;
    if (!hasOwnView && cameras_.cam_ks_.empty()) {
        LOG_E() << "camera parameter not created ...";
        return {};
    }
    // A positive fov describes a view of its own with the size of the input frames; otherwise the
    // first camera stands for the view. Note that the rotation takes pitch before yaw, unlike this
    // method.
    const cv::Matx33f K = hasOwnView ? intrinsicMatrixOfView(cameras_.frameSize(), fov) : cameras_.cam_ks_[0];
    return angleMaps_.locate(points, RotationFromAngles(pitch, yaw, roll), K);
}

Status ElasticBlenderBase::placeTile() {
    if (!global_map_ready_) QORM_TRY(ComputeGlobalMap());
    // The rectangle is in working pixels, the corner in output pixels. At scale 2.5 a tile at
    // (101, 40) gets (252.5, 100), stored as (252, 100).
    const cv::Point2f corner = cv::Point2f(dueRect().tl()) * settings_.map_scale_;
    tiles_.corners_[count_] = {cvFloor(corner.x), cvFloor(corner.y)};
    tiles_.stitch_rect_list_[count_] = dueRect();
    return success();
}

void ElasticBlenderBase::pasteFirstTile(const MaskedImage& tile) {
    // A reference to the stored mask, so the resizing below changes that one. The clone keeps the
    // tile's own mask at working size for the paste.
    cv::Mat& mask = tiles_.warped_masks_[0] = tile.mask.clone();
    if (settings_.cutsSeams()) {
        cv::resize(mask, mask, dueSize());
        // Resizing leaves values between 0 and 255 along the edges; this makes the mask binary
        // again.
        mask = mask > 0;
    }
    working_.paste(tile, dueRect());
}

Status ElasticBlenderBase::feedRingTile(const RowView& view, const cv::Mat& frame, const FrameFormat& format,
                                        const MaskedImage& tile, const RemapMaps& maps) {
    // The fit has to see the working panorama before this tile is pasted, or the tile would be
    // compared with itself.
    const RingFit fit = fitInRowView(view, {.picture = tile, .maps = maps, .rect = dueRect(), .step = count_},
                                     working_.whole(), *matcher_, settings_);
    MaskedImage kept{.mask = fit.cut.seamMask};
    // The picture passed in served the fit. What is kept is drawn anew from the frame through the
    // fitted maps, so it is interpolated once instead of twice.
    QORM_TRY(renderTile(frame, fit.maps, format, format.isNv12() ? cv::BORDER_REFLECT : cv::BORDER_CONSTANT,
                        kept.image));
    tiles_.warped_imgs_[count_] =
        WarpTileFullRes(frame, {fit.maps, fit.cut.tileMask}, format, settings_.map_scale_, dueSize());
    storeMask(fit.cut);
    working_.paste(kept, dueRect());
    return success();
}

FlowPoints ElasticBlenderBase::matchTile(const MaskedImage& tile) {
    Overlap overlap = working_.overlapWith(tile, dueRect(), count_);
    overlap.isRefined = isRefined_;
    return matcher_->GetFlowPoints2(overlap);
}

// The points may be empty, as for early tiles or too small an overlap. The work may break off on a
// cancel, so callers check for that before they use the warp.
TileWarp ElasticBlenderBase::fitWarp(FlowPoints points, const MaskedImage& tile) {
    return CalcFlowWarpMap(std::move(points), dueRect(), tile.mask, gridPoints_, settings_,
                           progress_.stopCheck());
}

void ElasticBlenderBase::storeMask(const TileCut& cut) {
    if (settings_.cutsSeams()) {
        StoreSeamMask(tiles_, count_, cut, dueSize(), settings_);
    } else {
        StoreNewestMask(tiles_, count_, cut.seamMask);
    }
}

Status ElasticBlenderBase::finishTile() {
    const int tileCount = settings_.layout.num_images_;
    ++count_;
    progress_.advance(kProgressOfAllFeeds / static_cast<float>(tileCount));
    // count_ has already gone up: of 5 tiles the fourth gives 4 < 5 and asks for more, the fifth
    // gives kOk.
    return Status(count_ < tileCount ? Status::kNeedsMoreInput : Status::kOk);
}

Status ElasticBlenderBase::blendAndCrop(cv::Mat& out, const BlendLogWords& words) {
    Stopwatch total, step;
    cv::Mat pano, mask;
    QORM_TRY(blendTiles(pano, mask));
    const double blend = step.lap();
    // An ok status alone isn't enough, since the steps below read both pictures.
    if (pano.empty() || mask.empty()) return Status(Status::kException);

    const CaptureLayout& layout = settings_.layout;
    if (layout.isFullSphere()) QORM_TRY(ClearBottomBand(pano, mask, bottom_band_ratio_, settings_));
    if (layout.isFullSphere() || layout.layout_code_ == CaptureLayout::kGridUncropped) {
        out = pano;
        return success();
    }

    const cv::Rect rect = GetInnerRectRefine(mask, 5, layout.num_images_ == 5 && settings_.fov_mode_);
    const double search = step.lap();
    // The crop is relative to the blended picture, so the corner of the blend region is added to
    // place it in the whole panorama. The angle maps then match the pixels of the result.
    if (settings_.hasAngleMaps() && !angleMaps_.empty())
        angleMaps_ = AngleMaps(range_, settings_.map_scale_, rect + tiles_.blendRegion().tl());
    // This shares the pixels of pano instead of copying them, so the rows of the result may not be
    // continuous in memory.
    out = pano(rect);
    LOG_I() << words.total << total.milliseconds() << ", Blend:" << blend << words.search << search
            << ", result_clone:" << step.lap();
    return success();
}

Status ElasticBlenderBase::blendTiles(cv::Mat& pano, cv::Mat& mask) {
    const int required = settings_.layout.num_images_;
    if (count_ != required || required == 0) {
        LOG_E() << "wrong images number: current number is " << count_ << " , required number is "
                << required;
        return Status(Status::kException, "wrong images number for blend");
    }
    const FrameFormat& format = settings_.format;
    if (format.raw_input_ && !settings_.isp_params_)
        return failedCheck(Status::kUninitialized, "!isp_params_");
    progress_.ReportProgress(std::max(progress_.value(), kBlendProgress));
    if (const Status status = prepareTiles(); !status.ok()) return status;

    const double shrink = settings_.map_scale_;
    const StopCheck mustStop = progress_.stopCheck();
    // Dividing by the map scale makes the factor relative to the stored tiles: at map scale 4, a
    // seam scale of 1 would shrink them to a quarter.
    QORM_TRY(settings_.cutsSeams() ? BlendTools::GraphCutSeamFinder(
                                         tiles_, format, StitchSettings::seamScale() / shrink, mustStop)
                                   : BlendTools::PrepareBlendMasks(tiles_));
    // The step before may have broken off early, so the flag is asked again before its result is
    // used.
    QORM_STOP_IF_CANCELED(progress_);
    BlendTools::EvenExposures(tiles_);
    QORM_TRY(BlendTools::MLPCompensator(tiles_, format, settings_.compensateScale() / shrink, mustStop));
    QORM_STOP_IF_CANCELED(progress_);
    if (const Status status = runBlender(pano, mask); !status.ok()) return status;
    // The parameters can be read here because raw input without them was turned away above.
    if (format.raw_input_) applyRawGain(pano, *settings_.isp_params_);
    progress_.ReportProgress(1);
    return success();
}

Status ElasticBlenderBase::prepareTiles() {
    for (int i = 0; i < tiles_.count(); ++i) {
        cv::Mat& tile = tiles_.warped_imgs_[i];
        QORM_TRY(makeBlendable(tile, settings_.format));
        // An NV12 tile holds its chroma rows below the luma, so a matrix 1000 wide and 1500 high
        // is a picture of 1000 by 1000.
        tiles_.warped_sizes_[i] = tile.channels() == 1 ? Nv12Planes(tile).luma.size() : tile.size();
        if (tiles_.isFullSphere()) tiles_.full_pano_w_ = std::max(tiles_.full_pano_w_, tile.cols);
    }
    // The height is half the width, so a width of 4001 would need 2000.5 rows.
    if (tiles_.full_pano_w_ % 2 == 0) return success();
    const std::string message = "wrong output size: 2:1 pano width should be even";
    LOG_E() << message;
    return Status(Status::kException, message);
}

Status ElasticBlenderBase::runBlender(cv::Mat& pano, cv::Mat& mask) {
    switch (settings_.stitch_blender_) {
        case StitchBlender::Template:
            QORM_TRY(BlendTools::TemplateBlender(tiles_, settings_.format, pano, mask));
            return success();
        case StitchBlender::MultiBand:
            QORM_TRY(BlendTools::MultiBlender(tiles_, pano, mask, kBlendBands));
            return success();
        case StitchBlender::OpenCV:
            QORM_TRY(BlendTools::BlenderCV(tiles_, pano, mask, BlendTools::BlenderMethod::MultiBand));
            return success();
    }
    return Status(Status::kUnsupported, "unsupport StitchBlender");
}

}  // namespace qorm::elasticflow

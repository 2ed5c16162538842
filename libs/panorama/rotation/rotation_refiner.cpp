/*
 * Shrinks each tile to a small 8-bit picture and lets an RsEstimator refine the cameras' rotations
 * from them. There are two ways in: one stores the tiles and solves when the last has come, the
 * other hands each tile to an estimator that lives on between calls. Both answer that more input
 * is needed until the result is there, and both finish in adopt, which writes rotations and focal
 * lengths back to the cameras. An empty frame drops the stored tiles and reports the end of input.
 */
#include "panorama/rotation/rotation_refiner.h"

#include <opencv2/imgproc.hpp>

#include "image/cv/cvt_color.h"
#include "panorama/engine/failure_log.h"

namespace qorm::elasticflow {
namespace {

// Shares of a whole run.
constexpr float kProgressOfTiles = 0.29f;
constexpr float kProgressOfSolve = 0.1f;

// Asked both when the estimator is set up and when its result is taken over, so focal lengths are
// read back just when they were to be refined.
bool refinesFocal(const StitchSettings& settings) {
    return settings.layout.isFullSphere() || settings.refine_focal_;
}

// Writes one matrix for each tile, though tiles of a group share a focal length. The tile count
// comes from the rotations, which must be in place before. The list is moved only at the end,
// because the loop reads it.
void setFocals(TileCameras& cameras, std::vector<float> focals) {
    const int tileCount = static_cast<int>(cameras.cam_rs_.size());
    cameras.cam_ks_.clear();
    for (int tile = 0; tile < tileCount; ++tile) {
        const int group = focalGroupOf(tile, tileCount, static_cast<int>(focals.size()));
        cameras.cam_ks_.push_back(intrinsicMatrix(focals[group], {cameras.pin_cx_, cameras.pin_cy_}));
    }
    cameras.focals_ = std::move(focals);
}

}  // namespace

Status RotationRefiner::collect(const cv::Mat& frame, Reduction reduction) {
    if (frame.empty()) {
        LOG_E() << "src_image is empty and the scaled_gray_srcs_ will be clear.";
        scaled_gray_srcs_.clear();
        return Status(Status::kEndOfInput, "src_image is empty when refine rotation");
    }
    const auto isComplete = [&] { return std::ssize(scaled_gray_srcs_) >= settings_.layout.num_images_; };
    // Tiles stay stored when a count check fails. A further call then adds nothing and goes
    // straight on to the solving part.
    if (!isComplete()) {
        cv::Mat reduced;
        QORM_TRY(reduce(frame, reduction, reduced));
        scaled_gray_srcs_.push_back(reduced);
    }
    reportTile();
    if (!isComplete()) return Status(Status::kNeedsMoreInput);

    if (Status status = checkCount(cameras_.cam_rs_); !status.ok()) return status;
    RsEstimator estimator = makeEstimator(scaled_gray_srcs_.front());
    // The estimator works on a copy, so the cameras keep their old rotations until adopt has
    // checked the new ones.
    Rotations rotations = cameras_.cam_rs_;
    estimator.CalcRotation(scaled_gray_srcs_, rotations);
    return adopt(estimator, rotations);
}

Status RotationRefiner::feed(const cv::Mat& frame, Reduction reduction) {
    if (frame.empty()) {
        scaled_gray_srcs_.clear();
        return loggedWithPlace(
            Status(Status::kEndOfInput,
                   "src_image is empty when refine rotation, the scaled_gray_srcs_ will be clear"));
    }
    const cv::Size size = cameras_.frameSize();
    // NV12 keeps half a height of chroma below the luma, so a frame of 1920 x 1080 arrives as a
    // matrix of 1920 x 1620.
    const bool fitsAsNv12 =
        settings_.format.isNv12() && frame.size() == cv::Size(size.width, size.height * 3 / 2);
    if (frame.size() != size && !fitsAsNv12)
        return loggedWithPlace(Status(Status::kException, "Image size error!"));

    cv::Mat reduced;
    if (Status status = reduce(frame, reduction, reduced); !status.ok()) return loggedWithPlace(status);
    // A new run starts with the first tile, after a finished run, or when the rotations have come
    // back empty. It takes the cameras' current rotations as its starting point, and rots_ then
    // carries them from call to call.
    if (!rs_estimator_ || rs_estimator_->hasAllTiles() || rots_.empty()) {
        if (Status status = checkCount(cameras_.cam_rs_); !status.ok()) return status;
        rs_estimator_ = makeEstimator(reduced);
        rots_ = cameras_.cam_rs_;
    }
    rs_estimator_->Feed4CalcRotation(reduced, rots_);
    // Raw tiles are not counted: each of them ends a refinement, and the last one brings its result.
    if (rs_estimator_->hasAllTiles() || rots_.empty() || settings_.format.raw_input_)
        return adopt(*rs_estimator_, rots_);
    reportTile();
    return Status(Status::kNeedsMoreInput);
}

// rots_ can stay as it is: without an estimator the next feed starts a new run and fills it again.
void RotationRefiner::reset() {
    scaled_gray_srcs_.clear();
    rs_estimator_.reset();
}

Status RotationRefiner::reduce(const cv::Mat& frame, Reduction reduction, cv::Mat& reduced) const {
    const FrameFormat& format = settings_.format;
    // The requested scale has a lower bound: 0.05 becomes 0.25 for the sphere of 25 and 0.1 for
    // the others. From 1 upwards the picture is copied, not enlarged.
    const float scale =
        std::max(reduction.scale, settings_.layout.layout_code_ == CaptureLayout::kSphereOf25 ? 0.25f : 0.1f);
    // The luma plane of NV12 is already gray, so only other formats are converted, and that after
    // shrinking. With keepColor neither flag is set and the whole frame is used.
    const bool takesLuma = format.isNv12() && !reduction.keepColor;
    const bool converts = !format.isNv12() && !reduction.keepColor;
    const cv::Mat source = takesLuma ? Nv12Planes(frame).luma : frame;
    if (scale < 1) {
        // INTER_AREA averages the source samples that an output pixel covers, where linear
        // sampling would take just a few neighbours of each raw sample.
        cv::resize(source, reduced, {}, scale, scale,
                   converts && format.raw_input_ ? cv::INTER_AREA : cv::INTER_LINEAR);
    } else {
        // The clone gives the result its own pixels, so a stored tile does not depend on the
        // caller's frame.
        reduced = source.clone();
    }
    // The detector takes only bytes, and a sensor's samples may fill any number of the 16 bits.
    if (reduced.depth() != CV_8U) cv::normalize(reduced, reduced, 255, 0, cv::NORM_INF, CV_8U);
    if (!converts) return success();
    return ConvertImageFormat(reduced, format.pixel_format_, ePixelFormat::GRAY, reduced, false, 0, 0);
}

// Guards both ends of a solve: the rotations it starts from and those it returns. An empty list is
// an error even if the layout asks for no images.
Status RotationRefiner::checkCount(const Rotations& rotations) const {
    if (!rotations.empty() && std::ssize(rotations) == settings_.layout.num_images_) return success();
    LOG_E() << "rotation number error: " << rotations.size() << ", need: " << settings_.layout.num_images_;
    return Status(Status::kException, "rotation number error when refine rotation");
}

RsEstimator RotationRefiner::makeEstimator(const cv::Mat& reduced) const {
    const CaptureLayout& layout = settings_.layout;
    RsEstimator estimator(
        layout, cameras_.focals_.front(), {cameras_.pin_cx_, cameras_.pin_cy_},
        {.refineFocal = refinesFocal(settings_),
         .useHomography = layout.isFullSphere() || layout.layout_code_ == CaptureLayout::kGridByHomography,
         .straighten = settings_.straighten_});
    estimator.SetFocalGroups(layout.focal_groups_);
    // The scale is measured on the reduced tile, so it includes the lower bound and any rounding:
    // 400 columns from an input width of 4000 give 0.1.
    estimator.SetImageScale(static_cast<float>(reduced.cols) / static_cast<float>(cameras_.input_w_));
    if (cameras_.v_overlap_margin_ > 0.01f) estimator.SetOverlapRatio(cameras_.v_overlap_margin_);
    return estimator;
}

// With 18 tiles each one adds 0.29 / 18, about 0.016 of the run.
void RotationRefiner::reportTile() {
    progress_.advance(kProgressOfTiles / static_cast<float>(settings_.layout.num_images_));
}

// The check comes first, so a bad result leaves the cameras untouched. The rotations are stored
// before the focal lengths because setFocals counts the tiles by them.
Status RotationRefiner::adopt(const RsEstimator& estimator, const Rotations& rotations) {
    if (Status status = checkCount(rotations); !status.ok()) return status;
    cameras_.cam_rs_ = rotations;
    if (refinesFocal(settings_)) setFocals(cameras_, estimator.GetFocals());
    scaled_gray_srcs_.clear();
    progress_.advance(kProgressOfSolve);
    return success();
}

}  // namespace qorm::elasticflow

/*
 * Follows a target with a translation filter, an optional colour model and an optional scale
 * filter. Each frame, `track` cuts a patch around the given box, moves the centre to the
 * response's peak and then adapts the size; `learn` trains the models at the place and size that
 * result. The patches keep the size that `Init` gave them, while `zoom_` links them to the image
 * and must be measured again whenever `target_` changes. `ReInit` moves the tracker to another box
 * but keeps what the models have learned.
 */
#include "tracking/single/staple_base.h"

#include <algorithm>
#include <cmath>

#include <opencv2/core.hpp>

#include "tracking/common/debug_pictures.h"
#include "tracking/common/drawing.h"
#include "tracking/engines/pictures.h"
#include "tracking/geometry/boxes.h"
#include "tracking/single/kernels/resampling.h"

namespace vexa {
namespace {

/// `isTrackable` refuses smaller ones, and the track would end.
constexpr int kSmallestSide = 6;
// Keeps some pixels for the foreground colours when the target has become thin since `Init`.
constexpr int kSmallestForeground = 4;
/// A place that is better by less counts as equally good.
constexpr float kRounding = 1e-5f;

cv::Size scaled(cv::Size size, double factor) {
    return {static_cast<int>(std::lround(size.width * factor)),
            static_cast<int>(std::lround(size.height * factor))};
}

cv::Size roundedSize(const cv::Rect2d& box) {
    return {std::max(static_cast<int>(std::lround(box.width)), kSmallestSide),
            std::max(static_cast<int>(std::lround(box.height)), kSmallestSide)};
}

/// From the middle of the response. A flat one, like that of a covered lens, moves nothing.
cv::Point displacementIn(const cv::Mat& response, const ResponsePeak& peak) {
    const cv::Point middle(response.cols / 2, response.rows / 2);
    const bool isFlat = peak.height - response.at<float>(middle) < kRounding;
    return isFlat ? cv::Point() : peak.place - middle;
}

/// Half the target's mean side on each side of it, in whole pixels.
cv::Size surroundingsOf(cv::Size target) {
    // Always even, so the target can sit exactly in the middle. A target of 60 by 40 gets 2 * (101
    // / 4) = 50 and surroundings of 110 by 90.
    const int margin = 2 * ((target.width + target.height + 1) / 4);
    return target + cv::Size(margin, margin);
}

}  // namespace

StapleBase::StapleBase(const Settings& settings, std::unique_ptr<StapleFeatures> features)
    : settings_(settings),
      features_(std::move(features)),
      translation_(settings.translation),
      colours_(settings.colourBits, settings.colourLearningRate) {
    if (settings.scale) scale_.emplace(*settings.scale);
}

int StapleBase::Init(const cv::Mat& image, const cv::Rect2d& box) {
    // Both checks come before any change, so a refused box leaves the target before as it was.
    if (CheckInput(image, box) != status::kOk) return status::kRefused;
    if (const int refusal = checkShape(box)) return refusal;
    target_ = roundedSize(box);
    // `seat` measures again, but the patch size below already needs `zoom_`.
    measureSurroundings();
    const cv::Size patch = scaled(surroundings_, zoom_);
    areas_ = ComputeNormalizedAreas(patch);
    const cv::Size displacements = areas_.displacements;
    patch_.create(patch, CV_8UC3);
    learnedPatch_.create(patch, CV_8UC3);
    // An area of the target's size fits into this patch at exactly `displacements` places in each
    // direction, as (target + displacements - 1) - target + 1 = displacements.
    colourPatch_.create(areas_.target + displacements - cv::Size(1, 1), CV_8UC3);
    seat(image, box);
    // Has to be set before `learn`, which does nothing until the tracker is ready.
    isReady_ = true;
    learn(image, /*first=*/true);
    return status::kOk;
}

int StapleBase::ReInit(const cv::Mat& image, const cv::Rect2d& box) {
    if (!isReady_ || !isTrackable(image, box)) return status::kRefused;
    if (const int refusal = checkShape(box)) return refusal;
    seat(image, box);
    return status::kOk;
}

// Needs `patch_` and `areas_` from an earlier or the current `Init`, and trains nothing.
void StapleBase::seat(const cv::Mat& image, const cv::Rect2d& box) {
    centre_ = centreOf(box);
    target_ = roundedSize(box);
    measureSurroundings();
    translation_.Init(patch_.size());
    if (scale_) scale_->Init(target_, areas_.target, surroundings_, image.size());
}

int StapleBase::track(const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d& result, ResponsePeak& peak) {
    if (!isReady_ || CheckInput(image, box) != status::kOk) return status::kRefused;
    // The search starts from the caller's box, but uses the size in `target_` and not the box's
    // own.
    const cv::Point2f before = centreOf(box);
    const cv::Mat& response = respond(image, before);
    peak = findPeak(response);
    const cv::Point2f half = cv::Point2f(target_) * 0.5f;
    // The peak is in patch pixels: with a zoom of 0.5, a displacement of 8 is 16 pixels in the
    // image.
    centre_ = before + cv::Point2f(cv::Point2d(displacementIn(response, peak)) / zoom_);
    // The upper bound is applied last. `std::clamp` would be undefined if the target were larger
    // than the image, as the bounds would then cross.
    centre_.x = std::min(std::max(centre_.x, half.x), static_cast<float>(image.cols) - half.x);
    centre_.y = std::min(std::max(centre_.y, half.y), static_cast<float>(image.rows) - half.y);
    // After a change to smaller images the target can be larger than they are.
    result = clippedTo(cv::Rect2d(centre_ - half, cv::Size2d(target_)), image.size());
    // Comes after the result, which therefore still has the size from before; the new one shows in
    // the next frame.
    if (scale_) adaptSize(image);
    return status::kOk;
}

const cv::Mat& StapleBase::respond(const cv::Mat& image, cv::Point2f centre) {
    GetSubwindow(image, centre, surroundings_, patch_);
    const cv::Mat& byFeatures = translation_.Detect(features_->ofPatch(patch_));
    // Without a share for the colours the filter's own response is returned, and `response_` isn't
    // touched.
    if (settings_.mergeFactor <= 0) return byFeatures;
    // Cut at the same zoom as the other patch, so that a step in either response means the same
    // distance. `addWeighted` needs both responses to be equally large.
    GetSubwindow(image, centre, scaled(colourPatch_.size(), 1 / zoom_), colourPatch_);
    const cv::Mat& byColours = colours_.GetResponse(colourPatch_, areas_.target);
    cv::addWeighted(byFeatures, 1 - settings_.mergeFactor, byColours, settings_.mergeFactor, 0, response_);
    if (settings_.showsResponses) showResponses(byFeatures, byColours);
    return response_;
}

void StapleBase::showResponses(const cv::Mat& byFeatures, const cv::Mat& byColours) const {
    cv::Mat picture;
    cv::hconcat(std::vector{ToJetHeatmap(byFeatures), ToJetHeatmap(byColours), ToJetHeatmap(response_)},
                picture);
    debug::show("staple responses", picture);
}

void StapleBase::adaptSize(const cv::Mat& image) {
    const cv::Size size = scale_->Detect(samplesOf(image));
    // The lower bound is applied last, so it also holds in an image smaller than that.
    target_.width = std::max(std::min(size.width, image.cols - 1), kSmallestSide);
    target_.height = std::max(std::min(size.height, image.rows - 1), kSmallestSide);
    measureSurroundings();
}

void StapleBase::measureSurroundings() {
    surroundings_ = surroundingsOf(target_);
    // Brings the surroundings to about `patchArea` pixels whatever the target's size. For an area
    // of 22500 and surroundings of 300 by 300, the zoom is sqrt(0.25) = 0.5.
    zoom_ = std::sqrt(static_cast<double>(settings_.patchArea) / surroundings_.area());
}

void StapleBase::learn(const cv::Mat& image, bool first) {
    if (!isReady_ || util::checkColourImage(image) != status::kOk) return;
    // Has a buffer of its own because tracking overwrites `patch_`, while the learned one is read
    // again later, by `colourAreas` among others.
    GetSubwindow(image, centre_, surroundings_, learnedPatch_);
    translation_.Train(features_->ofPatch(learnedPatch_), first);
    if (settings_.mergeFactor > 0) colours_.Train(learnedPatch_, colourAreas(), first);
    if (scale_) scale_->Train(samplesOf(image), first);
}

// One row of features for each scale, all around `centre_`. The pieces of the image differ in
// size, but all are brought to the same sample size, so the rows are equally long.
const cv::Mat& StapleBase::samplesOf(const cv::Mat& image) {
    sample_.create(features_->sampleSize(scale_->ModelPatchSize()), CV_8UC3);
    // A model smaller than one cell can give an empty sample. The rows from before are dropped
    // then, and the result is empty.
    if (sample_.empty()) samples_.release();
    const int count = settings_.scale->sampleCount;
    for (int i = 0; i < count && !sample_.empty(); ++i) {
        GetSubwindow(image, centre_, scale_->SampleSize(i), sample_);
        const std::span<const float> features = features_->ofSample(sample_);
        // Allocates for the first row only; with the same size and type `create` keeps the rows
        // already written.
        samples_.create(count, static_cast<int>(features.size()), CV_32F);
        std::ranges::copy(features, samples_.ptr<float>(i));
    }
    return samples_;
}

cv::Size StapleBase::foregroundOf(cv::Size target) const {
    // With an `innerPadding` of 0.2, a target of 60 by 40 loses 10 on both sides and leaves 50 by
    // 30. The result can be zero or negative for a thin target.
    const double padding = 0.5 * (target.width + target.height) * settings_.innerPadding;
    return {static_cast<int>(std::lround(target.width - padding)),
            static_cast<int>(std::lround(target.height - padding))};
}

ColourModel::Areas StapleBase::colourAreas() const {
    const cv::Size foreground = foregroundOf(target_);
    const cv::Rect inner = inLearnedPatch(
        {std::max(foreground.width, kSmallestForeground), std::max(foreground.height, kSmallestForeground)});
    // What is between the inner area and the target counts for neither side: the last number is
    // that of the pixels outside the target.
    const cv::Rect target = inLearnedPatch(target_);
    return {inner, target, static_cast<double>(inner.area()),
            static_cast<double>(learnedPatch_.total()) - target.area()};
}

// Takes a size in image pixels and gives its place, centred, in patch pixels.
cv::Rect StapleBase::inLearnedPatch(cv::Size area) const {
    const cv::Size size = scaled(area, zoom_);
    return {cv::Point((learnedPatch_.size() - size) / 2), size};
}

}  // namespace vexa

/*
 * Computes dense flow for an image pair, coarse to fine. Each call picks its levels, fills the
 * pyramid, starts the coarsest level from zero motion, and hands each level's result, doubled, to
 * the next finer one as its start. The finest result is enlarged into the caller's flow. The
 * pyramid, row marks, previous flow and median filter live on between calls as the memory of a
 * video, and are dropped together when sizes, levels or patches change. Hence levels are chosen
 * first, then that memory is checked, and only then is anything built.
 */
#include "panorama/flow/fds_flow.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include <opencv2/imgproc.hpp>
#include <opencv2/video/tracking.hpp>

#include "panorama/flow/densification.h"
#include "panorama/flow/flow_pyramid.h"
#include "panorama/flow/patch_kernels.h"
#include "panorama/flow/patch_search.h"

namespace qorm::flow {
namespace {

constexpr int kDeepestLevel = 9;
constexpr float kLowWeight = 2000;
constexpr float kAnisotropy = 4;
constexpr float kMedianBinsPerPixel = 10;
constexpr int kFramesBeforeLowMotion = 3;

void require(bool holds, const char* message, int code = cv::Error::StsAssert) {
    if (!holds) cv::error(code, message, "qorm::flow::FDSFlow::calc", __FILE_NAME__, __LINE__);
}

void checkImages(const cv::Mat& I0, const cv::Mat& I1, const cv::Mat& confidence) {
    require(!I0.empty() && I0.type() == CV_8UC1, "!I0.empty() && I0.depth() == CV_8U && I0.channels() == 1");
    require(!I1.empty() && I1.type() == CV_8UC1, "!I1.empty() && I1.depth() == CV_8U && I1.channels() == 1");
    require(I0.size() == I1.size(), "I0.sameSize(I1)");
    require(I0.isContinuous(), "I0.isContinuous()");
    require(I1.isContinuous(), "I1.isContinuous()");
    require(confidence.empty() || (confidence.size() == I0.size() && confidence.type() == CV_8UC1),
            "confidence.sameSize(I0) && confidence.type() == CV_8UC1");
}

void requireLevel(int level) {
    require(level >= 0, "The input image must have either width or height >= 12", cv::Error::StsBadSize);
}

/// The coarsest level that holds a whole patch; negative if none does.
int lastLevelWithPatch(cv::Size input, int patchSize) {
    // With 640x480 and patches of 8, 480 / 8 = 60 has a bit width of 6, so level 5 is the last:
    // 480 >> 5 is 15, while 480 >> 6 is 7 and too short. No whole patch gives 0 - 1 = -1, which
    // requireLevel turns into an exception.
    const auto patches = static_cast<unsigned>(std::min(input.width, input.height) / patchSize);
    return std::min(static_cast<int>(std::bit_width(patches)) - 1, kDeepestLevel);
}

/// The level whose longer side is about four patches long.
int levelOfFourPatches(cv::Size input, int patchSize) {
    // A longer side of 640 with patches of 8 gives log2(20) + 0.5 = 4.82, so level 4, where 40
    // pixels are five patches.
    return static_cast<int>(std::log2(std::max(input.width, input.height) / (4. * patchSize)) + 0.5);
}

bool isPlausible(const cv::Mat1f& plane) {
    const auto width = static_cast<float>(plane.cols);
    // Any comparison with NaN is false, so this one test rejects NaN as well as values above the
    // width.
    return std::all_of(plane[0], plane[0] + plane.total(), [&](float value) { return value <= width; });
}

/// A refinement that runs away, or gives what is not a number, is dropped.
void refine(FlowLevel& level, const FlowSettings& settings) {
    const auto refinement = cv::VariationalRefinement::create();
    refinement->setAlpha(settings.variational_refinement_alpha);
    refinement->setDelta(settings.variational_refinement_delta);
    refinement->setGamma(settings.variational_refinement_gamma);
    refinement->setSorIterations(5);
    refinement->setFixedPointIterations(settings.variational_refinement_iter);
    // calcUV starts from the motion it is given and overwrites it, so it works on copies and
    // `level.dense` stays available if the result is dropped.
    Motion refined{.x = level.dense.x.clone(), .y = level.dense.y.clone()};
    refinement->calcUV(level.first, level.second, refined.x, refined.y);
    if (isPlausible(refined.x) && isPlausible(refined.y)) level.dense = refined;
}

}  // namespace

std::shared_ptr<FDSFlow> FDSFlow::create(int preset) {
    auto flow = std::make_shared<FDSFlow>();
    if (preset == kFastest) {
        flow->grad_descent_iter = 12;
        flow->variational_refinement_iter = 0;
    } else if (preset == kMedium) {
        flow->finest_scale = 1;
        flow->patch_stride = 3;
        flow->grad_descent_iter = 25;
    }
    // kFast needs no branch, because its settings are the defaults.
    return flow;
}

void FDSFlow::calc(const cv::Mat& I0, const cv::Mat& I1, cv::Mat& flow, const std::vector<cv::Mat>& masks,
                   const cv::Mat& confidence) {
    checkImages(I0, I1, confidence);
    const cv::Size size = I0.size();
    // This may change the levels and `patch_size`, which are part of the shape compared next, so
    // it has to come first.
    chooseLevels(size);
    forgetOtherShape(size);

    // This shares the caller's buffer. buildLevels copies the values out before enlargeToFlow
    // overwrites them at the end.
    const cv::Mat guess = flow.size() == size && flow.type() == CV_32FC2 ? flow : cv::Mat();
    // The first frame with a guess has no history, so its candidates are zero motion. Allocating
    // here also matters later: the flow is remembered only where this is no longer empty, and
    // enlargeToFlow takes its target size from it.
    if (use_previous_flow && !guess.empty() && previousFlow_.empty())
        previousFlow_ = cv::Mat::zeros(size, CV_32FC2);
    buildLevels({.first = I0, .second = I1, .masks = masks, .flow = guess, .previousFlow = previousFlow_},
                *this, pyramid_);
    // The points depend only on the shape, so they are made once and vanish when forgetOtherShape
    // clears the pyramid.
    if (use_point_propagation && pyramid_.front().samplePoints.empty()) buildSamplePoints(pyramid_);
    scaleRegionLists(region_lists, size, pyramid_);
    const std::vector<cv::Mat> confidences = buildConfidencePyramid(confidence, coarsest_scale);
    for (FlowLevel& level : pyramid_)
        computePatchTensors(level, weight_mode);
    if (use_weights) prepareWeightedRows();

    pyramid_.back().dense.setToZero(pyramid_.back().grid.image);
    for (std::size_t i = pyramid_.size(); i-- > 0;) {
        computeLevel(pyramid_[i], confidences);
        // One pixel here is two on the finer level, so a motion of 1.5 becomes 3.
        if (i > 0) resizeMotion(pyramid_[i].dense, pyramid_[i - 1].dense, pyramid_[i - 1].grid.image, 2);
    }
    if (use_temporal_median && !median_on_sparse_grid) smoothPixelsOverTime(pyramid_.front());
    // enlargeToFlow reads the target size from `flow`, so it must be allocated before.
    flow.create(size, CV_32FC2);
    enlargeToFlow(pyramid_.front(), flow);

    // The count still excludes the current call, so 3 means the fourth call. It is raised last, so
    // a call that throws isn't counted.
    if ((use_weights || use_temporal_median) && frame_count >= kFramesBeforeLowMotion)
        markLowMotion(size.width);
    ++frame_count;
}

int FDSFlow::getSparseGridSize(int level, int& ws, int& hs) const {
    ws = hs = 0;
    const auto found = std::find_if(pyramid_.begin(), pyramid_.end(),
                                    [&](const FlowLevel& each) { return each.index == level; });
    if (found != pyramid_.end()) {
        const PatchGrid grid{.image = found->grid.image, .size = patch_size, .stride = patch_stride};
        ws = grid.columns();
        hs = grid.rows();
    }
    return hs;
}

void FDSFlow::getRowMotion(std::vector<float>& list) const {
    list = rows_.rowMotion();
}

void FDSFlow::chooseLevels(cv::Size input) {
    coarsest_scale = std::min(lastLevelWithPatch(input, patch_size), levelOfFourPatches(input, patch_size));
    if (coarsest_scale_limit >= 0) coarsest_scale = std::min(coarsest_scale, coarsest_scale_limit);
    requireLevel(coarsest_scale);
    if (coarsest_scale >= finest_scale) return;

    // The wanted level doesn't exist: begin where the width is two and a half to five patches.
    const bool wantsCoarseResult = finest_scale == 3 || finest_scale == 4;
    const int patchSize = wantsCoarseResult ? 12 : 8;
    const int furtherLevels = wantsCoarseResult ? finest_scale + 1 : 2;
    // The number under the logarithm is the width in units of two and a half patches. A 60x60
    // input with default settings allows only level 1, below the wanted 2. Here 120 / 40 = 3 gives
    // floor(1.58) = 1, where the width is 30 pixels or 3.75 patches, and levels 1 and 0 are
    // searched.
    const int byWidth = std::max(0, cvFloor(std::log2(2.f * input.width / (5.f * patchSize))));
    coarsest_scale = std::min(byWidth, lastLevelWithPatch(input, patchSize));
    // Checked before the two assignments below, so that a refused input leaves `patch_size` and
    // `finest_scale` as they were.
    requireLevel(coarsest_scale);
    patch_size = patchSize;
    finest_scale = std::max(coarsest_scale - furtherLevels, 0);
}

void FDSFlow::forgetOtherShape(cv::Size input) {
    // `median_on_sparse_grid` belongs to the shape because the median filter is sized either by
    // patches or by pixels.
    const Shape shape{input, finest_scale, coarsest_scale, patch_size, patch_stride, median_on_sparse_grid};
    if (shape == shape_) return;
    shape_ = shape;
    pyramid_.clear();
    rows_ = {};
    previousFlow_.release();
    median_.reset();
}

/// The rows are chosen by the frame before; only the first frame goes by its own weights.
void FDSFlow::prepareWeightedRows() {
    if (frame_count == 0) rows_.markLowWeightRows(pyramid_.front(), kLowWeight);
    rows_.buildLevelRowMasks(pyramid_);
    rows_.markLowWeightRows(pyramid_.front(), kLowWeight);
}

void FDSFlow::computeLevel(FlowLevel& level, const std::vector<cv::Mat>& confidences) {
    // The order matters: the patches' motion is smoothed before it is spread to pixels, and the
    // pull to the guess comes last, so that refinement can't move doubted pixels away again.
    searchPatches(level, *this);
    if (level.index == finest_scale) {
        if (use_temporal_median && median_on_sparse_grid) smoothPatchesOverTime(level);
    } else if (sparse_median_ksize > 0) {
        // OpenCV takes only odd apertures, and none above 5 for float planes.
        cv::medianBlur(level.sparse.x, level.sparse.x, sparse_median_ksize);
        cv::medianBlur(level.sparse.y, level.sparse.y, sparse_median_ksize);
    }
    densify(level, level.dense);
    if (variational_refinement_iter > 0 && level.index <= finest_scale + 1) refine(level, *this);
    if (!confidences.empty()) pullTowardInitialFlow(confidences[level.index], level);
}

/// The next frame's candidates are taken before the median, so that they don't lag behind.
void FDSFlow::smoothPatchesOverTime(FlowLevel& finest) {
    if (!use_previous_flow) {
        rows_.markAnisotropicRows(finest, kAnisotropy);
        return applyTemporalMedian(finest.sparse.x, rows_.combineMedianRows(finest));
    }
    if (!finest.initial.empty() && use_point_propagation) {
        // This writes the candidates straight into each level's `initial`, which
        // buildInitialMotion then leaves alone, so `previousFlow_` isn't needed.
        propagateInitialFlow(pyramid_);
    } else if (!previousFlow_.empty()) {
        // A passing use of `dense`: computeLevel fills it again from the smoothed patches.
        densify(finest, finest.dense);
        enlargeToFlow(finest, previousFlow_);
    }
    applyTemporalMedian(finest.sparse.x, RowFlags(finest.grid.rows(), true));
}

void FDSFlow::smoothPixelsOverTime(FlowLevel& finest) {
    if (!previousFlow_.empty()) enlargeToFlow(finest, previousFlow_);
    applyTemporalMedian(finest.dense.x, RowFlags(finest.grid.image.height, true));
}

void FDSFlow::applyTemporalMedian(cv::Mat1f& plane, const RowFlags& rows) {
    // The filter is made from the first plane and kept until the shape changes, so later changes
    // of the bounds or of `temporal_window` have no effect before that.
    if (!median_) {
        const float a = pyramid_.front().rangeA.x, b = pyramid_.front().rangeB.x;
        // The sign makes the bin count positive whichever bound is greater: a = 20, b = 0 gives 20
        // * 10 = 200, and a = 0, b = 20 gives -20 * -10 = 200.
        const float binScale = b > a ? -kMedianBinsPerPixel : kMedianBinsPerPixel;
        median_.emplace(plane.cols, plane.rows, b, binScale, static_cast<int>((a - b) * binScale),
                        temporal_window);
    }
    median_->update(plane[0], plane.cols, plane.rows, plane.cols, rows);
}

void FDSFlow::markLowMotion(int inputWidth) {
    // Whole-number division: a width of 1000 gives 83 here, and 50 without weights.
    const int withWeights = inputWidth / 12;
    rows_.markLowMotionRows(pyramid_.front(), use_weights ? withWeights : inputWidth / 20.f, *this);
}

}  // namespace qorm::flow

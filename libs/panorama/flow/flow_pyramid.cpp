/*
 * Prepares what the search reads on each level and converts motion between level sizes.
 * buildLevels walks from the finest level to the coarsest, making each level's images and masks
 * from those of the level before. Within a level the grid and border come first, then images,
 * masks, gradients and weights, as each step reads the earlier ones. Levels are refilled in place,
 * so reused masks and propagated candidates survive from one call to the next.
 */
#include "panorama/flow/flow_pyramid.h"

#include <opencv2/imgproc.hpp>
#include <tbb/parallel_invoke.h>

#include "panorama/flow/patch_kernels.h"

namespace qorm::flow {
namespace {

cv::Size halved(cv::Size size, int times) {
    // The shift rounds down, so 45 becomes 22, 11 and 5. The confidence pyramid uses the same
    // function, which keeps its sizes equal to the levels'.
    return {size.width >> times, size.height >> times};
}

void addBorder(const cv::Mat& plane, cv::Mat& bordered, int border) {
    cv::copyMakeBorder(plane, bordered, border, border, border, border, cv::BORDER_REPLICATE);
}

void describe(FlowLevel& level, int index, cv::Size input, const FlowSettings& settings) {
    level.index = index;
    level.grid = {
        .image = halved(input, index), .size = settings.patch_size, .stride = settings.patch_stride};
    // With at least a patch's width of border, a patch that has just left the image still reads
    // defined pixels.
    level.border = std::max(settings.border_size, settings.patch_size);
    // Level 2 divides by 1 << 4 = 16, so a bound of 32 becomes 2. Without `use_flow_range` the
    // bounds stay undivided on each level.
    const float shrink = settings.use_flow_range ? static_cast<float>(1 << 2 * index) : 1.f;
    level.rangeA = settings.flow_range_a / shrink;
    level.rangeB = settings.flow_range_b / shrink;
}

void buildImages(FlowLevel& level, const cv::Mat& first, const cv::Mat& second) {
    cv::resize(first, level.first, level.grid.image, 0, 0, cv::INTER_AREA);
    cv::resize(second, level.second, level.grid.image, 0, 0, cv::INTER_AREA);
    level.first.convertTo(level.firstValues, CV_32F);
    cv::Mat bordered;
    addBorder(level.second, bordered, level.border);
    bordered.convertTo(level.borderedSecond, CV_32F);
}

void buildMasks(FlowLevel& level, const std::vector<cv::Mat>& masks, bool reuse) {
    if (masks.size() != 2) {
        level.firstMask = level.secondMask = level.borderedSecondMask = cv::Mat1b();
    } else if (!reuse || level.borderedSecondMask.size() != level.borderedSecond.size()) {
        // The size test compares with the bordered image that buildImages has just made, so that
        // must run first. While the sizes agree, the contents of newly passed masks are ignored.
        // INTER_NEAREST keeps the masks' values unblended, so 255 stays 255.
        cv::resize(masks[0], level.firstMask, level.grid.image, 0, 0, cv::INTER_NEAREST);
        cv::resize(masks[1], level.secondMask, level.grid.image, 0, 0, cv::INTER_NEAREST);
        addBorder(level.secondMask, level.borderedSecondMask, level.border);
    }
}

void buildWeights(FlowLevel& level, WeightMode mode) {
    // The conversion to float is needed for squaring: a gradient can reach 1020, whose square is
    // far beyond a short.
    const cv::Mat1f x = level.gradientX;
    if (mode == WeightMode::SquaredX) {
        level.weights = x.mul(x);
    } else {
        level.weights = cv::abs(x);
        if (mode == WeightMode::AbsoluteXPlusY) level.weights += cv::abs(cv::Mat1f(level.gradientY));
    }
    cv::GaussianBlur(level.weights, level.weights, {3, 3}, 1);
}

void buildGradientsAndWeights(FlowLevel& level, const FlowSettings& settings) {
    cv::Mat1b notFullyValid;
    // Stricter than the pixel sums, which skip only 0: a pixel with mask value 128 counts in a
    // distance but has no gradient.
    if (!level.firstMask.empty()) notFullyValid = level.firstMask != 255;
    const auto clearInvalid = [&](cv::Mat& plane) {
        if (!notFullyValid.empty()) plane.setTo(0, notFullyValid);
    };
    cv::spatialGradient(level.first, level.gradientX, level.gradientY);
    clearInvalid(level.gradientX);
    clearInvalid(level.gradientY);
    if (settings.use_weights) {
        buildWeights(level, settings.weight_mode);
        // The blur has spread weight into invalid pixels, so it is cleared after buildWeights.
        clearInvalid(level.weights);
    } else {
        // sumColumns goes by whether this is empty, so weights of an earlier call must not remain.
        level.weights.release();
    }
}

Motion planesOf(const cv::Mat& flow) {
    if (flow.empty()) return {};
    cv::Mat planes[2];
    // The split copies, so the planes don't change when the flow is written later.
    cv::split(flow, planes);
    return {.x = planes[0], .y = planes[1]};
}

void buildInitialMotion(FlowLevel& level, const Motion& guess, const Motion& previous,
                        const FlowSettings& settings) {
    if (guess.empty() || !settings.use_previous_flow) level.secondInitial = {};
    if (guess.empty()) {
        level.initial = {};
        return;
    }
    const cv::Size size = level.grid.image;
    // Motion shrinks with the image: 8 pixels at level 0 are 2 at level 2.
    const double factor = 1. / (1 << level.index);
    if (settings.use_previous_flow) resizeMotion(guess, level.secondInitial, size, factor);
    if (!settings.use_point_propagation) {
        resizeMotion(settings.use_previous_flow ? previous : guess, level.initial, size, factor);
    } else if (level.initial.empty()) {
        level.initial.setToZero(size);
    }
}

void resetDistances(FlowLevel& level, bool wanted) {
    if (wanted) {
        level.distances.create(level.grid.patches());
        level.distances = kNoMatch;
    } else {
        level.distances = level.previousDistances = cv::Mat1f();
    }
}

}  // namespace

void buildLevels(const FlowInput& input, const FlowSettings& settings, FlowPyramid& pyramid) {
    // Both ends count: levels 2 to 5 make 4. Levels that exist keep their contents.
    pyramid.resize(settings.coarsest_scale - settings.finest_scale + 1);
    const Motion guess = planesOf(input.flow);
    const Motion previous = planesOf(input.previousFlow);
    FlowInput finer = input;
    int index = settings.finest_scale;
    for (FlowLevel& level : pyramid) {
        describe(level, index++, input.first.size(), settings);
        buildImages(level, finer.first, finer.second);
        buildMasks(level, finer.masks, settings.reuse_masks);
        buildGradientsAndWeights(level, settings);
        buildInitialMotion(level, guess, previous, settings);
        resetDistances(level, settings.use_ssd_map || settings.keep_ssd_map);
        // This also empties the masks, so the next line must pass them on, or the coarser levels
        // would drop theirs.
        finer = {.first = level.first, .second = level.second};
        if (!level.firstMask.empty()) finer.masks = {level.firstMask, level.secondMask};
    }
}

void scaleRegionLists(std::vector<std::vector<DescentRegion>>& lists, cv::Size input,
                      const FlowPyramid& pyramid) {
    const std::size_t count = pyramid.back().index + 1;
    if (lists.empty() || lists.size() == count) return;
    lists.resize(count);
    for (const FlowLevel& level : pyramid) {
        const float x = static_cast<float>(level.grid.image.width) / input.width;
        const float y = static_cast<float>(level.grid.image.height) / input.height;
        // List 0 stays the unscaled source, since level 0, if searched, has a scale of 1. On level
        // 2 of an image 640 wide, an x of 100 becomes 25. Unsearched levels other than 0 get an
        // empty list.
        lists[level.index] = lists[0];
        for (auto& [area, period] : lists[level.index])
            area = {area.x * x, area.y * y, area.width * x, area.height * y};
    }
}

std::vector<cv::Mat> buildConfidencePyramid(const cv::Mat& confidence, int coarsestLevel) {
    if (confidence.empty()) return {};
    std::vector<cv::Mat> pyramid(coarsestLevel + 1);
    pyramid[0] = confidence;
    // Averaging means that one pixel of 255 among four zeros' places gives about 64, not 0, so a
    // coarse pixel isn't doubted when part of its area is confident.
    for (int level = 1; level <= coarsestLevel; ++level)
        cv::resize(pyramid[level - 1], pyramid[level], halved(confidence.size(), level), 0, 0,
                   cv::INTER_AREA);
    return pyramid;
}

void pullTowardInitialFlow(const cv::Mat1b& confidence, FlowLevel& level) {
    constexpr double kOwnShare = 0.02;
    // With `use_previous_flow`, `initial` comes from the frame before, and the caller's guess is
    // in `secondInitial`.
    const Motion& guess = level.secondInitial.empty() ? level.initial : level.secondInitial;
    if (guess.empty()) return;
    const cv::Mat doubted = confidence == 0;
    const auto pull = [&](cv::Mat& own, const cv::Mat& target) {
        // An own motion of 60 with a guess of 10 becomes 0.98 * 10 + 0.02 * 60 = 11.
        cv::Mat((1 - kOwnShare) * target + kOwnShare * own).copyTo(own, doubted);
    };
    pull(level.dense.x, guess.x);
    pull(level.dense.y, guess.y);
}

void resizeMotion(const Motion& motion, Motion& resized, cv::Size size, double factor) {
    const auto resizePlane = [&](const cv::Mat& plane, cv::Mat& out) {
        cv::resize(plane, out, size);
        if (factor != 1) out *= factor;
    };
    tbb::parallel_invoke([&] { resizePlane(motion.x, resized.x); },
                         [&] { resizePlane(motion.y, resized.y); });
}

void enlargeToFlow(const FlowLevel& level, cv::Mat& flow) {
    Motion enlarged;
    // `flow` must already have its final size. From level 2 a motion of 1.5 becomes 6.
    if (level.index > 0) resizeMotion(level.dense, enlarged, flow.size(), 1 << level.index);
    const Motion& motion = level.index > 0 ? enlarged : level.dense;
    cv::merge(std::vector<cv::Mat>{motion.x, motion.y}, flow);
}

}  // namespace qorm::flow

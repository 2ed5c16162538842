/*
 * Judges each row of patches on the finest level by a mean over its patches, and keeps the
 * verdicts as row flags between calls. The mark methods each replace one set of flags and can be
 * called independently; a set that was never made counts as unflagged. combineMedianRows merges
 * all three sets, while buildLevelRowMasks uses only low motion and low weight, and carries those
 * rows to the coarser levels by way of pixel heights. The motion mark reads `sparse`, so the
 * finest level must have been searched before it.
 */
#include "panorama/flow/row_selection.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include <opencv2/core.hpp>

namespace qorm::flow {
namespace {

constexpr double kLeastValidShare = 0.1;

/// The mean of the values that `valueOf(patch)` gives in a row; nothing if it gives none.
template <class ValueOf>
std::optional<float> meanOfRow(const PatchGrid& grid, int row, ValueOf valueOf) {
    float sum = 0;
    int count = 0;
    for (int column = 0; column < grid.columns(); ++column) {
        if (const std::optional<float> value = valueOf(cv::Point(column, row))) {
            sum += *value;
            ++count;
        }
    }
    return count > 0 ? std::optional(sum / static_cast<float>(count)) : std::nullopt;
}

template <class Test>
RowFlags rowsWhere(const PatchGrid& grid, Test test) {
    RowFlags flags(grid.rows());
    for (int row = 0; row < grid.rows(); ++row)
        flags[row] = test(row);
    return flags;
}

/// A mark that was never made has no flags at all.
bool isSet(const RowFlags& flags, int row) {
    return !flags.empty() && flags[row];
}

cv::Mat1b coverageOf(const FlowLevel& level) {
    const PatchGrid& grid = level.grid;
    cv::Mat1b coverage(grid.patches(), 255);
    if (level.firstMask.empty()) return coverage;
    const cv::Size size(grid.size, grid.size);
    for (cv::Point patch; patch.y < coverage.rows; ++patch.y) {
        for (patch.x = 0; patch.x < coverage.cols; ++patch.x) {
            const double valid = cv::countNonZero(level.firstMask(cv::Rect(grid.corner(patch), size)));
            // Of the 64 pixels of an 8 by 8 patch, 6 valid ones are too few (0.094) and 7 are
            // enough (0.109).
            if (valid / size.area() < kLeastValidShare) coverage(patch) = 0;
        }
    }
    return coverage;
}

/// The rows of pixels under each run of weighted rows of patches.
std::vector<cv::Range> weightedPixelRows(const FlowLevel& level) {
    std::vector<cv::Range> runs;
    for (int row = 0; row < level.grid.rows(); ++row) {
        if (!level.weightedRows[row]) continue;
        const int top = row * level.grid.stride;
        if (row == 0 || !level.weightedRows[row - 1]) runs.emplace_back(top, top);
        // Stretches the run to the bottom of this row's patches. With a stride of 4 and a size of
        // 8, flagged rows 2 and 3 give the pixels from 8 up to, but not including, 20.
        runs.back().end = top + level.grid.size;
    }
    return runs;
}

/// Flags the rows of patches whose centres lie between these heights.
void flagRowsBetween(FlowLevel& level, float top, float bottom) {
    const PatchGrid& grid = level.grid;
    const int halfPatch = grid.size / 2;
    // These are limits for the top edges of the patches. With a size of 8, a stride of 4 and an
    // image height of 60, heights 20 to 30 give 16 and 26, so rows 4 to 6 are flagged, whose
    // centres are at 20, 24 and 28. The clamps, and the caps at the last row, let a band at the
    // very bottom still flag the last row.
    const float low = std::clamp<float>(top - grid.size + halfPatch, 0, grid.image.height - grid.size);
    const float high = std::clamp<float>(bottom - halfPatch, 0, grid.image.height - 1);
    const int last = std::min(cvFloor(high / grid.stride), grid.rows() - 1);
    for (int row = std::min(cvCeil(low / grid.stride), grid.rows() - 1); row <= last; ++row)
        level.weightedRows[row] = true;
}

}  // namespace

void RowSelection::markLowWeightRows(const FlowLevel& finest, float threshold) {
    if (finest.weights.empty()) return;
    const auto weightOf = [&](cv::Point patch) {
        const float weight = finest.tensor(patch).weight;
        // Patches at or below 1 don't count towards the mean. A row without any other patch gets
        // 0, and so is marked under a positive threshold.
        return weight > 1 ? std::optional(weight) : std::nullopt;
    };
    lowWeightRows_ = rowsWhere(
        finest.grid, [&](int row) { return meanOfRow(finest.grid, row, weightOf).value_or(0) < threshold; });
}

void RowSelection::markAnisotropicRows(const FlowLevel& finest, float threshold) {
    const auto ratioOf = [&](cv::Point patch) {
        const PatchTensor& tensor = finest.tensor(patch);
        // Leaves out patches without a gradient along either axis, which also avoids a division by
        // zero. A row with no patch left gets 0, which doesn't exceed a threshold of 0 or more.
        return tensor.xx > 0 && tensor.yy > 0 ? std::optional(tensor.xx / tensor.yy) : std::nullopt;
    };
    anisotropicRows_ = rowsWhere(
        finest.grid, [&](int row) { return meanOfRow(finest.grid, row, ratioOf).value_or(0) > threshold; });
}

void RowSelection::markLowMotionRows(const FlowLevel& finest, float threshold, const FlowSettings& settings) {
    // With `reuse_masks` the coverage of the first call is kept, so it holds only while the mask
    // and the grid stay the same.
    if (!settings.reuse_masks || coverage_.empty()) coverage_ = coverageOf(finest);
    if (settings.keep_row_motion) rowMotion_.resize(finest.grid.rows());
    const auto motionOf = [&](cv::Point patch) {
        return coverage_(patch) ? std::optional(std::abs(finest.sparse.x(patch))) : std::nullopt;
    };
    lowMotionRows_ = rowsWhere(finest.grid, [&](int row) {
        const std::optional<float> mean = meanOfRow(finest.grid, row, motionOf);
        // A row with no patch to count keeps the motion stored for it earlier, though its mark is
        // worked out from 0.
        if (mean && settings.keep_row_motion) rowMotion_[row] = *mean;
        return mean.value_or(0) < threshold;
    });
}

RowFlags RowSelection::combineMedianRows(const FlowLevel& finest) const {
    return rowsWhere(finest.grid, [this](int row) {
        return isSet(lowMotionRows_, row) || isSet(lowWeightRows_, row) || isSet(anisotropicRows_, row);
    });
}

void RowSelection::buildLevelRowMasks(FlowPyramid& pyramid) const {
    FlowLevel& finest = pyramid.front();
    // Must come before weightedPixelRows, which reads these flags to form its runs.
    finest.weightedRows = rowsWhere(
        finest.grid, [this](int row) { return isSet(lowMotionRows_, row) || isSet(lowWeightRows_, row); });
    const std::vector<cv::Range> runs = weightedPixelRows(finest);
    for (std::size_t i = 1; i < pyramid.size(); ++i) {
        // Each level is taken to be half the size of the one before: pixels 40 to 80 become 10 to
        // 20 on level 2.
        const auto scale = static_cast<float>(1 << i);
        pyramid[i].weightedRows.assign(pyramid[i].grid.rows(), false);
        for (const cv::Range& run : runs)
            flagRowsBetween(pyramid[i], run.start / scale, run.end / scale);
    }
}

}  // namespace qorm::flow

/*
 * Measures how well a patch of the first image fits a place in the second, and which way the fit
 * changes. The four public measures share one summation, which takes a vector loop for plain 8x8
 * patches and a pixel loop for the rest, and differ in whether the mean difference is removed. The
 * tensors must be computed after a level's gradients and weights and before weighted or
 * mean-normalised measures, which read their sums.
 */
#include "panorama/flow/patch_kernels.h"

#include <numeric>

#include <tbb/parallel_for.h>

#include "panorama/flow/bilinear.h"

namespace qorm::flow {
namespace {

// Chosen at compile time, so the vector loop doesn't read gradients for a mere distance. The pixel
// loop sums the slope either way.
enum class Slope { Skipped, Wanted };

/// Of the differences between the two patches.
struct Sums {
    float plain = 0;
    float squares = 0;
    cv::Point2f slope;
    int count = 0;

    // Not a number when `count` is 0, so callers test the count first.
    [[nodiscard]] float mean() const { return plain / static_cast<float>(count); }
    // Equals the sum of squared deviations without a second pass: differences 1, 2, 3 give 14 - 6
    // * 2 = 2, which is 1 + 0 + 1.
    [[nodiscard]] float squaresAroundMean() const { return squares - plain * mean(); }
};

cv::v_float32x4 loadAsFloats(const short* values) {
    return cv::v_cvt_f32(cv::v_load_expand(values));
}

template <Slope slope>
Sums sumEightByEight(const PatchPair& pair) {
    const FlowLevel& level = pair.level;
    const int width = level.grid.image.width;
    const float* first = &level.firstValues(pair.corner);
    const short* gradientX = &level.gradientX(pair.corner);
    const short* gradientY = &level.gradientY(pair.corner);
    cv::v_float32x4 plain = cv::v_setzero_f32(), squares = plain, x = plain, y = plain;
    pair.second.forEightColumns(8, [&](int row, cv::v_float32x4 left, cv::v_float32x4 right) {
        // Rows are reached by the image's width alone, so the level's planes must have no padding
        // between rows.
        const int at = row * width;
        left -= cv::v_load(first + at);
        right -= cv::v_load(first + at + 4);
        plain += left + right;
        squares += left * left + right * right;
        if constexpr (slope == Slope::Wanted) {
            x += left * loadAsFloats(gradientX + at) + right * loadAsFloats(gradientX + at + 4);
            y += left * loadAsFloats(gradientY + at) + right * loadAsFloats(gradientY + at + 4);
        }
    });
    float totals[4];
    // Adds up each of the four vectors into one element. Without a wanted slope, the last two are
    // still zero.
    cv::v_store(totals, cv::v_reduce_sum4(plain, squares, x, y));
    return {.plain = totals[0], .squares = totals[1], .slope = {totals[2], totals[3]}, .count = 64};
}

Sums sumPixelByPixel(const PatchPair& pair, bool weighted) {
    const FlowLevel& level = pair.level;
    // A patch without weight gets the factor 0 instead of a division by zero, and all its sums
    // become 0.
    const float inverseWeightSum = pair.tensor.weight > 0 ? 1 / pair.tensor.weight : 0;
    Sums sums;
    for (cv::Point offset; offset.y < level.grid.size; ++offset.y) {
        for (offset.x = 0; offset.x < level.grid.size; ++offset.x) {
            const cv::Point pixel = pair.corner + offset;
            // A pixel counts only if it is valid in both images, so `count` may end below the
            // patch's area, even at 0.
            if (pair.masked &&
                !(level.firstMask(pixel) && level.borderedSecondMask(pair.second.pixel() + offset)))
                continue;
            float difference = pair.second.at(offset.x, offset.y) - level.firstValues(pixel);
            // Weights are relative to the patch's sum: weight 2 out of 50 scales the difference by
            // 0.04.
            if (weighted) difference *= inverseWeightSum * level.weights(pixel);
            sums.plain += difference;
            sums.squares += difference * difference;
            sums.slope += cv::Point2f(level.gradientX(pixel), level.gradientY(pixel)) * difference;
            ++sums.count;
        }
    }
    return sums;
}

template <Slope slope>
Sums sumDifferences(const PatchPair& pair, bool weighted) {
    if (pair.level.grid.size == 8 && !pair.masked && !weighted) return sumEightByEight<slope>(pair);
    return sumPixelByPixel(pair, weighted);
}

PatchTensor plus(const PatchTensor& a, const PatchTensor& b) {
    return {a.xx + b.xx, a.yy + b.yy, a.xy + b.xy, a.x + b.x, a.y + b.y, a.weight + b.weight};
}

/// For each column of pixels, the sums over the height of a row of patches.
std::vector<PatchTensor> sumColumns(const FlowLevel& level, int patchRow) {
    // Overlapping patches share these columns. For a width of 640, size 8 and stride 4, a row of
    // 159 patches takes 640 * 8 + 159 * 8 = 6392 additions instead of 159 * 64 = 10176.
    std::vector<PatchTensor> columns(level.grid.image.width);
    const int top = patchRow * level.grid.stride;
    for (int row = top; row < top + level.grid.size; ++row) {
        const short* gradientX = level.gradientX[row];
        const short* gradientY = level.gradientY[row];
        const float* weights = level.weights.empty() ? nullptr : level.weights[row];
        for (PatchTensor& sums : columns) {
            const float x = *gradientX++, y = *gradientY++;
            sums = plus(sums, {x * x, y * y, x * y, x, y, weights ? *weights++ : 0});
        }
    }
    return columns;
}

}  // namespace

float patchDistance(const PatchPair& pair) {
    const Sums sums = sumDifferences<Slope::Skipped>(pair, false);
    // Without this, a patch with no valid pixel would have distance 0 and look like a perfect
    // match.
    return sums.count > 0 ? sums.squares : kNoMatch;
}

PatchStep patchStep(const PatchPair& pair) {
    const Sums sums = sumDifferences<Slope::Wanted>(pair, false);
    if (sums.count == 0) return {};
    return {.slope = sums.slope, .distance = sums.squares};
}

float patchDistanceMeanNorm(const PatchPair& pair) {
    const Sums sums = sumDifferences<Slope::Skipped>(pair, pair.weighted);
    // Few pixels deviate little from their own mean, and a single one not at all, so a patch of
    // size 8 needs at least 9 valid pixels.
    return sums.count > pair.level.grid.size ? sums.squaresAroundMean() : kNoMatch;
}

PatchStep patchStepMeanNorm(const PatchPair& pair) {
    const Sums sums = sumDifferences<Slope::Wanted>(pair, pair.weighted);
    if (sums.count == 0) return {};
    // Removes the mean from the differences after the fact: gradients 1, 3 and differences 2, 4
    // give 14 - 4 * 3 = 2, the same as 1 * -1 + 3 * 1.
    return {.slope = sums.slope - cv::Point2f(pair.tensor.x, pair.tensor.y) * sums.mean(),
            .distance = sums.squaresAroundMean()};
}

void computePatchTensors(FlowLevel& level, WeightMode weightMode) {
    const PatchGrid& grid = level.grid;
    const int patchesInRow = grid.columns();
    level.tensors.resize(grid.patches().area());
    // Each task writes only its own row of `tensors`, which has its full size already, so no
    // locking is needed.
    tbb::parallel_for(0, grid.rows(), [&](int row) {
        const std::vector<PatchTensor> columns = sumColumns(level, row);
        for (int column = 0; column < patchesInRow; ++column) {
            const PatchTensor* left = &columns[column * grid.stride];
            PatchTensor& tensor = level.tensors[row * patchesInRow + column];
            tensor = std::accumulate(left, left + grid.size, PatchTensor(), plus);
            // Replaces the sum of the blurred weights by that of the unblurred squares, and sets
            // it even when no weights were built.
            if (weightMode == WeightMode::SquaredX) tensor.weight = tensor.xx;
        }
    });
}

}  // namespace qorm::flow

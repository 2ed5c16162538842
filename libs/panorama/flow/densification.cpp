/*
 * Turns one motion per patch into a motion per pixel: the mean of the motions of the patches that
 * reach the pixel, weighted by how well each makes the two images agree there. The image is split
 * into stripes of rows that run in parallel, each with its own sums. On a pyramid, sample points
 * are marked from the coarsest level to the finest, and the initial flow then goes the other way,
 * from a dense finest level to ever coarser ones. The points must be built first, because they
 * decide where that flow is computed.
 */
#include "panorama/flow/densification.h"

#include <cmath>

#include <tbb/parallel_for.h>

#include "panorama/flow/bilinear.h"

namespace qorm::flow {
namespace {

/// So few rows that their sums stay in the processor's cache.
constexpr int kStripeHeight = 16;
/// How far a place in the second image stays from its last row and column.
constexpr float kEdgeMargin = 0.001f;

/// Along one axis, the pixels that a patch has a say in. The last patch reaches to the image's end, and
/// patches with gaps between them reach over the next one.
cv::Range reachOf(int patch, int patchCount, int length, const PatchGrid& grid) {
    // With stride 4 and size 8, patch 2 covers pixels 8 to 15. With stride 12 and size 8, patch 0
    // covers 0 to 19, so the gap from 8 to 11 gets votes too.
    const int start = patch * grid.stride;
    if (patch == patchCount - 1) return {start, length};
    return {start, start + grid.size + (grid.stride > grid.size ? grid.stride : 0)};
}

/// Sums up the patches' votes for one stripe of pixel rows.
class Densification_ParBody {
public:
    // In an image 100 wide, the last place is 98.999: the pixel read is 98, and its right
    // neighbour 99 still exists. Row 0 of the sums is row `rows_.start` of the image.
    Densification_ParBody(const FlowLevel& level, cv::Range rows)
        : level_(level),
          rows_(rows),
          last_(level.grid.image.width - 1 - kEdgeMargin, level.grid.image.height - 1 - kEdgeMargin),
          coefficients_(rows.size(), level.grid.image.width, 0.f) {
        sums_.setToZero(coefficients_.size());
    }

    void run(Motion& dense, const cv::Mat1b& mask) {
        const PatchGrid& grid = level_.grid;
        const cv::Size patches = grid.patches();
        for (int row = 0; row < patches.height; ++row) {
            // A patch that crosses stripes votes in each of them, but just for the rows of that
            // stripe, so stripes share no sums and need no locks.
            const cv::Range rows = reachOf(row, patches.height, grid.image.height, grid) & rows_;
            if (rows.empty()) continue;
            for (int column = 0; column < patches.width; ++column) {
                const cv::Range columns = reachOf(column, patches.width, grid.image.width, grid);
                vote({columns.start, rows.start, columns.size(), rows.size()},
                     level_.sparse.at({column, row}));
            }
        }
        writeMean(sums_.x, dense.x, mask);
        writeMean(sums_.y, dense.y, mask);
    }

private:
    void vote(cv::Rect area, cv::Point2f motion) {
        const cv::Point2f from = cv::Point2f(area.tl()) + motion;
        // The fast way doesn't clamp, so the whole moved area must lie inside. A motion that is
        // not a number fails these comparisons and takes the slow way.
        const bool landsInside = from.x >= 0 && from.x + (area.width - 1) <= last_.x && from.y >= 0 &&
                                 from.y + (area.height - 1) <= last_.y;
        if (area.width == 8 && landsInside) {
            voteEightColumns(area, motion);
        } else {
            votePixelByPixel(area, motion);
        }
    }

    void voteEightColumns(cv::Rect area, cv::Point2f motion) {
        const cv::v_float32x4 one = cv::v_setall_f32(1), x = cv::v_setall_f32(motion.x),
                              y = cv::v_setall_f32(motion.y);
        const cv::Point inStripe(area.x, area.y - rows_.start);
        const float* first = &level_.firstValues(area.tl());
        float *sumX = &sums_.x(inStripe), *sumY = &sums_.y(inStripe), *total = &coefficients_(inStripe);
        const auto voteFour = [&](int at, cv::v_float32x4 second) {
            // A difference of up to 1 has the full weight 1, and one of 5 has 0.2. The lower bound
            // of 1 also prevents a division by 0.
            const cv::v_float32x4 coefficient =
                one / cv::v_max(one, cv::v_abs(second - cv::v_load(first + at)));
            cv::v_store(sumX + at, cv::v_load(sumX + at) + coefficient * x);
            cv::v_store(sumY + at, cv::v_load(sumY + at) + coefficient * y);
            cv::v_store(total + at, cv::v_load(total + at) + coefficient);
        };
        // One offset serves the first image, the sums and the coefficients. This needs all of them
        // to be as wide as the image, with no padding between rows.
        const int width = coefficients_.cols;
        readerAt(cv::Point2f(area.tl()) + motion)
            .forEightColumns(area.height, [&](int row, cv::v_float32x4 left, cv::v_float32x4 right) {
                voteFour(row * width, left);
                voteFour(row * width + 4, right);
            });
    }

    void votePixelByPixel(cv::Rect area, cv::Point2f motion) {
        for (int y = area.y; y < area.br().y; ++y) {
            for (int x = area.x; x < area.br().x; ++x) {
                // Only the place that is read is clamped. The vote below still counts with the
                // unchanged motion.
                const cv::Point2f place(within(x + motion.x, 0, last_.x), within(y + motion.y, 0, last_.y));
                const float difference = readerAt(place).at(0, 0) - level_.firstValues(y, x);
                const float coefficient = 1 / std::max(1.f, std::abs(difference));
                const cv::Point inStripe(x, y - rows_.start);
                sums_.set(inStripe, sums_.at(inStripe) + motion * coefficient);
                coefficients_(inStripe) += coefficient;
            }
        }
    }

    // The second image is stored with a border, so its pixel (0, 0) lies at (border, border) of
    // the plane.
    [[nodiscard]] BilinearReader readerAt(cv::Point2f place) const {
        return {level_.borderedSecond, place + cv::Point2f(level_.border, level_.border)};
    }

    // Motions 2 and 4 with coefficients 1 and 1/3 give (2 + 4/3) / (4/3) = 2.5. With a mask,
    // pixels outside it keep what `plane` held before.
    void writeMean(const cv::Mat1f& sums, cv::Mat1f& plane, const cv::Mat1b& mask) const {
        if (mask.empty()) {
            cv::divide(sums, coefficients_, plane.rowRange(rows_));
        } else {
            cv::Mat(sums / coefficients_).copyTo(plane.rowRange(rows_), mask.rowRange(rows_));
        }
    }

    const FlowLevel& level_;
    cv::Range rows_;
    cv::Point2f last_;  ///< The farthest place at which the second image is read.
    cv::Mat1f coefficients_;
    Motion sums_;
};

/// The four pixels of the next finer level that make up this one.
cv::Rect childrenOf(cv::Point point) {
    return {point * 2, cv::Size(2, 2)};
}

// Rows run in parallel, so `use` may write only to what belongs to its own point.
template <class Use>
void forEachSamplePoint(const FlowLevel& level, Use use) {
    tbb::parallel_for(0, level.samplePoints.rows, [&](int y) {
        for (int x = 0; x < level.samplePoints.cols; ++x) {
            if (level.samplePoints(y, x)) use(cv::Point(x, y));
        }
    });
}

}  // namespace

void densify(const FlowLevel& level, Motion& dense, const cv::Mat1b& mask) {
    dense.create(level.grid.image);
    const int height = level.grid.image.height;
    // The last stripe may be shorter: at a height of 100 it starts at row 96 and has 4 rows.
    tbb::parallel_for(0, height, kStripeHeight, [&](int top) {
        Densification_ParBody(level, {top, std::min(top + kStripeHeight, height)}).run(dense, mask);
    });
}

void buildSamplePoints(FlowPyramid& pyramid) {
    const FlowLevel* coarser = nullptr;
    for (auto level = pyramid.rbegin(); level != pyramid.rend(); ++level) {
        const PatchGrid& grid = level->grid;
        cv::Mat1b& points = level->samplePoints = cv::Mat1b::zeros(grid.image);
        for (int row = 0; row < grid.rows(); ++row) {
            for (int column = 0; column < grid.columns(); ++column)
                points(grid.centre({column, row})) = 255;
        }
        // Point (3, 5) marks (6, 10), (7, 10), (6, 11) and (7, 11). The coarser level must be
        // complete by then, as its points include those handed down to it.
        if (coarser) forEachSamplePoint(*coarser, [&](cv::Point point) { points(childrenOf(point)) = 255; });
        coarser = &*level;
    }
}

void propagateInitialFlow(FlowPyramid& pyramid) {
    // Pixels that are no sample points keep this 0, since the steps below write only to marked
    // ones.
    for (FlowLevel& level : pyramid)
        level.initial.setToZero(level.grid.image);
    densify(pyramid.front(), pyramid.front().initial, pyramid.front().samplePoints);
    for (std::size_t i = 1; i < pyramid.size(); ++i) {
        const Motion& finer = pyramid[i - 1].initial;
        // All four children of a sample point are sample points themselves, so their flow is
        // already there. This needs the levels in order, from fine to coarse.
        forEachSamplePoint(pyramid[i], [&](cv::Point point) {
            const cv::Point child = childrenOf(point).tl();
            const cv::Point2f sum = finer.at(child) + finer.at(child + cv::Point(1, 0)) +
                                    finer.at(child + cv::Point(0, 1)) + finer.at(child + cv::Point(1, 1));
            // A motion spans half as many pixels on a level of half the size: children with 4, 4,
            // 6 and 6 average to 5 and give 2.5.
            pyramid[i].initial.set(point, sum / 4 * 0.5f);
        });
    }
}

}  // namespace qorm::flow

/*
 * Fits a smooth shift to point pairs and turns it into maps for reading a tile. The pairs form one
 * linear system; those with outlying weights are dropped and the rest is fitted again, up to a
 * limit. The last spline is evaluated on a coarse grid, which gives both the interpolated maps and
 * the node pairs for other tiles. A stop request ends the refits and leaves the result empty.
 */
#include "panorama/feed/thin_plate_spline.h"

#include <cmath>
#include <numbers>

#include <opencv2/imgproc.hpp>
#include <tbb/parallel_for.h>

namespace qorm::elasticflow {
namespace {

/// The share of a normal distribution within three standard deviations. With more inliers, none are dropped.
constexpr double kEnoughInliers = 0.9973;

// This is r² ln r, written with the squared distance: distance 2 gives 0.5 * 4 * ln 4, about 2.77.
// At distance 0 the logarithm isn't finite, so the limit 0 is given instead.
double kernel(cv::Point2d from, cv::Point2d to) {
    const double distance2 = (to - from).ddot(to - from);
    return distance2 > 0 ? 0.5 * distance2 * std::log(distance2) : 0;
}

/// The smooth shift that takes each pair's source to its target. The targets are its control points.
class Spline {
public:
    // Each of the first `count` rows asks that the weighted kernels plus a linear part give one
    // pair's shift. The last three rows, whose right side is 0, make the weights sum to 0, also
    // when multiplied by the targets' x or y.
    Spline(PointPairs pairs, double lambda) : pairs_(std::move(pairs)) {
        const int count = static_cast<int>(pairs_.size());
        cv::Mat1d system = cv::Mat1d::zeros(count + 3, count + 3);
        cv::Mat1d shifts = cv::Mat1d::zeros(count + 3, 2);
        for (int i = 0; i < count; ++i) {
            const cv::Point2d target = pairs_[i].dst;
            for (int j = 0; j < i; ++j)
                system(i, j) = system(j, i) = kernel(target, pairs_[j].dst);
            // Lets the spline miss pair i by this factor times the pair's weight. A large weight
            // thus marks a pair far from the smooth fit, which `inliers` relies on.
            system(i, i) = lambda * 8 * std::numbers::pi;
            system(i, count) = system(count, i) = target.x;
            system(i, count + 1) = system(count + 1, i) = target.y;
            system(i, count + 2) = system(count + 2, i) = 1;
            shifts(i, 0) = target.x - pairs_[i].src.x;
            shifts(i, 1) = target.y - pairs_[i].src.y;
        }
        cv::Mat solution;
        cv::solve(system, shifts, solution, cv::DECOMP_LU);  // All 0 for a singular system.
        solution.reshape(2).copyTo(weights_);
    }

    [[nodiscard]] const PointPairs& pairs() const { return pairs_; }

    /// The pairs whose weights lie within so many standard deviations of 0.
    [[nodiscard]] PointPairs inliers(double deviations) const {
        if (pairs_.empty()) return {};
        cv::Scalar mean, sigma;
        // The last three entries belong to the linear part and would distort the deviation.
        cv::meanStdDev(cv::Mat(weights_).rowRange(0, static_cast<int>(pairs_.size())), mean, sigma);
        PointPairs kept;
        for (std::size_t i = 0; i < pairs_.size(); ++i) {
            if (std::abs(weights_[i].x) > deviations * sigma[0]) continue;
            if (std::abs(weights_[i].y) > deviations * sigma[1]) continue;
            kept.push_back(pairs_[i]);
        }
        return kept;
    }

    [[nodiscard]] cv::Point2d shiftAt(cv::Point2d point) const {
        const std::size_t count = pairs_.size();
        cv::Point2d shift;
        for (std::size_t i = 0; i < count; ++i)
            shift += weights_[i] * kernel(point, pairs_[i].dst);
        return shift + weights_[count] * point.x + weights_[count + 1] * point.y + weights_[count + 2];
    }

private:
    PointPairs pairs_;
    std::vector<cv::Point2d> weights_;  ///< One for each pair, then the factors of x, y and 1.
};

Spline fitWithoutOutliers(PointPairs pairs, const SplineOptions& options, const StopCheck& mustStop) {
    Spline spline(std::move(pairs), options.lambda);
    for (int pass = 0; pass < options.max_iterations && !mustStop(); ++pass) {
        PointPairs inliers = spline.inliers((pass == 0 ? 3 : 2) * options.sigma_scale);
        // Of 1000 pairs, 998 inliers end the loop and the spline keeps all 1000, while 997 lead to
        // a new fit without the other three.
        if (static_cast<double>(inliers.size()) > kEnoughInliers * static_cast<double>(spline.pairs().size()))
            break;
        spline = Spline(std::move(inliers), options.lambda);
    }
    return spline;
}

cv::Mat2f shiftsAtNodes(const Spline& spline, cv::Size size, int step) {
    // Rounded up: a width of 100 at step 16 gives 7 nodes, the last at 96.
    cv::Mat2f shifts((size.height + step - 1) / step, (size.width + step - 1) / step);
    tbb::parallel_for(0, shifts.rows, [&](int row) {
        for (int column = 0; column < shifts.cols; ++column)
            shifts(row, column) = cv::Point2f(spline.shiftAt(cv::Point(column, row) * step));
    });
    return shifts;
}

PointPairs pairsAtNodes(const cv::Mat2f& shifts, int step) {
    PointPairs nodes;
    for (int row = 0; row < shifts.rows; ++row) {
        for (int column = 0; column < shifts.cols; ++column) {
            const cv::Point2f node = cv::Point(column, row) * step;
            nodes.push_back({.src = node - cv::Point2f(shifts(row, column)), .dst = node});
        }
    }
    return nodes;
}

}  // namespace

SplineWarp CalcTpsWarpMap(PointPairs pairs, cv::Size size, const SplineOptions& options,
                          const StopCheck& mustStop) {
    if (mustStop()) return {};
    const Spline spline = fitWithoutOutliers(std::move(pairs), options, mustStop);
    if (mustStop()) return {};
    const cv::Mat2f shifts = shiftsAtNodes(spline, size, options.grid_step);
    cv::Mat backwards;
    // The maps look back from target to source: a pair from x = 10 to x = 13 has the shift 3, so
    // -3 leads from 13 to 10.
    cv::resize(-shifts, backwards, size);
    const bool trusted = spline.pairs().size() >= kFewestTrustedPairs;
    return {.maps = mapsOfFlow(backwards),
            .kept = spline.pairs(),
            .nodes = trusted ? pairsAtNodes(shifts, options.grid_step) : PointPairs()};
}

}  // namespace qorm::elasticflow

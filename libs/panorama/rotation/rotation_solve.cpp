/*
 * Refines tile rotations and camera intrinsics by bundle adjustment, and computes the turn that
 * levels a set of rotations. RefineCameras packs rotations and intrinsics into one parameter
 * column, lets minimize drive OpenCV's Levenberg-Marquardt solver over it, and unpacks the result
 * if it is finite. Bundle fixes the layout of that column and supplies the solver with the error
 * and the normal equations, both built on CalcResiduals. A parameter that is held fixed gets no
 * entries in those equations. StraightenRotations stands apart from the solve and needs nothing
 * but rotations.
 */
#include "panorama/rotation/rotation_solve.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include <opencv2/calib3d.hpp>
#include <opencv2/calib3d/calib3d_c.h>
#include <opencv2/core/core_c.h>

#include "panorama/rotation/pair_layout.h"

namespace qorm::elasticflow {
namespace {

constexpr int kIterations = 30;
// Half the width of the central difference, in the parameter's own unit: radians for a rotation
// vector, pixels for a focal length or the principal point.
constexpr double kDerivativeStep = 0.0001;

using Column = cv::Mat_<double>;

cv::Matx33d cameraMatrix(double focal, double aspect, double cx, double cy) {
    return {focal, 0, cx, 0, focal * aspect, cy, 0, 0, 1};
}

/// Of the nearest true rotation.
cv::Vec3f rotationVectorOf(const cv::Matx33f& rotation) {
    // Leaving out the singular values gives the nearest orthogonal matrix. That can still be a
    // reflection, with determinant -1; negating a 3x3 matrix flips the sign of its determinant.
    const cv::SVD parts(rotation, cv::SVD::FULL_UV);
    cv::Mat nearest = parts.u * parts.vt;
    if (cv::determinant(nearest) < 0) nearest *= -1;
    cv::Vec3f vector;
    cv::Rodrigues(nearest, vector);
    return vector;
}

// Keeps residuals up to the threshold and lets larger ones grow by their logarithm, with the sign
// preserved. Value and slope agree at the threshold, so the solver meets no jump there. With a
// threshold of 10, a residual of 100 becomes 10 * (1 + ln 10), about 33.
double damped(double residual, double threshold) {
    const double size = std::abs(residual);
    return size <= threshold ? residual
                             : std::copysign(threshold * (1 + std::log(size / threshold)), residual);
}

/// The least-squares problem. Its parameters are a rotation vector for each tile, then the principal point,
/// the aspect and the focal lengths.
class Bundle {
public:
    // The pairs are held as a span, so the caller's matches must outlive the bundle.
    Bundle(std::span<const PairMatches> pairs, const FreeParameters& free, double robustThreshold,
           int tileCount, int groupCount)
        : pairs_(pairs),
          free_(free),
          robustThreshold_(robustThreshold),
          tileCount_(tileCount),
          groupCount_(groupCount) {}

    // The order must agree with the index methods below. With 5 tiles and one focal group, rows 0
    // to 14 hold rotations, 15 and 16 the principal point, 17 the aspect and 18 the focal length.
    [[nodiscard]] Column InitialCameraParams(const Rotations& rotations, const Intrinsics& intrinsics) const {
        Column params;
        for (const cv::Matx33f& rotation : rotations) {
            const cv::Vec3f vector = rotationVectorOf(rotation);
            for (const double value : vector.val)
                params.push_back(value);
        }
        for (const double value : {intrinsics.cx, intrinsics.cy, intrinsics.aspect})
            params.push_back(value);
        for (const double focal : intrinsics.focals)
            params.push_back(focal);
        return params;
    }

    void StoreRefinedParams(const Column& params, Rotations& rotations, Intrinsics& intrinsics) const {
        for (int tile = 0; tile < tileCount_; ++tile)
            rotations[tile] = rotationOf(params, tile);
        intrinsics.cx = static_cast<float>(params(cxIndex()));
        intrinsics.cy = static_cast<float>(params(cyIndex()));
        intrinsics.aspect = static_cast<float>(params(aspectIndex()));
        params.rowRange(firstFocalIndex(), params.rows).convertTo(intrinsics.focals, CV_32F);
    }

    // Sums the damped residuals, the same ones that the derivatives are taken of, so the solver
    // judges a step by the function it descends.
    [[nodiscard]] double error(const Column& params) const {
        double squares = 0;
        for (const PairMatches& pair : pairs_)
            squares += cv::norm(CalcResiduals(params, pair), cv::NORM_L2SQR);
        return std::sqrt(squares);
    }

    /// Adds J'J and J'e, of the Jacobian J and the residuals e. A pair depends on a handful of parameters, so
    /// J is never built whole.
    void addNormalEquations(const Column& params, Column jtj, Column jte) const {
        // Both outputs are passed by value, but a cv::Mat_ is a header over shared data, so the
        // sums land in the solver's own matrices. The solver zeroes them before it asks for new
        // ones.
        for (const PairMatches& pair : pairs_) {
            const Column residuals = CalcResiduals(params, pair);
            const std::vector<int> indices = freeIndicesOf(pair);
            std::vector<Column> derivatives;
            for (const int index : indices)
                derivatives.push_back(CalcParamDerivative(params, pair, index));
            // Scatters the pair's small block into the full matrix by way of indices, filling both
            // halves of the symmetric matrix.
            for (std::size_t row = 0; row < indices.size(); ++row) {
                jte(indices[row]) += derivatives[row].dot(residuals);
                for (std::size_t column = 0; column < indices.size(); ++column)
                    jtj(indices[row], indices[column]) += derivatives[row].dot(derivatives[column]);
            }
        }
    }

private:
    [[nodiscard]] int cxIndex() const { return 3 * tileCount_; }
    [[nodiscard]] int cyIndex() const { return cxIndex() + 1; }
    [[nodiscard]] int aspectIndex() const { return cxIndex() + 2; }
    [[nodiscard]] int firstFocalIndex() const { return cxIndex() + 3; }
    [[nodiscard]] int focalIndex(int tile) const {
        return firstFocalIndex() + focalGroupOf(tile, tileCount_, groupCount_);
    }

    [[nodiscard]] std::vector<int> freeIndicesOf(const PairMatches& pair) const {
        std::vector<int> indices;
        for (const int tile : {pair.a, pair.b}) {
            // An empty heldTile equals no tile number, so both tiles of the pair may turn then.
            if (free_.rotations && tile != free_.heldTile)
                indices.insert(indices.end(), {3 * tile, 3 * tile + 1, 3 * tile + 2});
            // Two tiles of one focal group share an index. Listing it twice would add its products
            // more than once.
            if (free_.focals && std::ranges::count(indices, focalIndex(tile)) == 0)
                indices.push_back(focalIndex(tile));
        }
        if (free_.cx) indices.push_back(cxIndex());
        if (free_.cy) indices.push_back(cyIndex());
        if (free_.aspect) indices.push_back(aspectIndex());
        return indices;
    }

    [[nodiscard]] static cv::Matx33d rotationOf(const Column& params, int tile) {
        cv::Matx33d rotation;
        cv::Rodrigues(params.rowRange(3 * tile, 3 * tile + 3), rotation);
        return rotation;
    }

    [[nodiscard]] cv::Matx33d cameraOf(const Column& params, int tile) const {
        return cameraMatrix(params(focalIndex(tile)), params(aspectIndex()), params(cxIndex()),
                            params(cyIndex()));
    }

    /// For each correspondence, by how much its point in tile a misses that in tile b: x, then y.
    [[nodiscard]] Column CalcResiduals(const Column& params, const PairMatches& pair) const {
        // Read from the right: a pixel of tile a becomes a ray, goes into the world, then into the
        // frame of tile b and onto its pixels. The transpose can stand for the inverse because
        // rotationOf yields a true rotation.
        const cv::Matx33d aToB = cameraOf(params, pair.b) * rotationOf(params, pair.b).t() *
                                 rotationOf(params, pair.a) * cameraOf(params, pair.a).inv();
        const auto& [inA, inB] = pair.points;
        Column residuals(2 * pair.points.count(), 1);
        double* out = residuals.ptr<double>();
        for (std::size_t k = 0; k < inA.size(); ++k) {
            const cv::Vec3d moved = aToB * cv::Vec3d(inA[k].x, inA[k].y, 1);
            *out++ = damped(inB[k].x - moved[0] / moved[2], robustThreshold_);
            *out++ = damped(inB[k].y - moved[1] / moved[2], robustThreshold_);
        }
        return residuals;
    }

    // Differentiates numerically on copies of the column, so the solver's parameters stay
    // untouched. Each call computes the pair's residuals twice.
    [[nodiscard]] Column CalcParamDerivative(const Column& params, const PairMatches& pair, int index) const {
        const auto residualsAfter = [&](double step) {
            Column moved = params.clone();
            moved(index) += step;
            return CalcResiduals(moved, pair);
        };
        return (residualsAfter(kDerivativeStep) - residualsAfter(-kDerivativeStep)) / (2 * kDerivativeStep);
    }

    std::span<const PairMatches> pairs_;
    FreeParameters free_;
    double robustThreshold_;
    int tileCount_;
    int groupCount_;
};

/// Levenberg-Marquardt. It steps by a singular value decomposition, so a parameter without a derivative
/// stays.
Column minimize(const Bundle& bundle, const Column& start) {
    // Zero residuals are announced because J itself is never handed over; updateAlt takes J'J and
    // J'e instead.
    CvLevMarq solver(start.rows, 0,
                     cvTermCriteria(CV_TERMCRIT_ITER | CV_TERMCRIT_EPS, kIterations,
                                    std::numeric_limits<double>::epsilon()));
    // Shares the solver's memory: copying the start into it sets the starting point, and later
    // steps show up in it. The result is cloned because that memory goes away with the solver.
    const Column params = cv::cvarrToMat(solver.param);
    start.copyTo(params);
    while (true) {
        const CvMat* current = nullptr;
        CvMat* jtj = nullptr;
        CvMat* jte = nullptr;
        double* error = nullptr;
        if (!solver.updateAlt(current, jtj, jte, error)) return params.clone();
        // A pointer left null means that the solver does not want that quantity in this round, as
        // when it only tests a step by its error.
        if (jtj) bundle.addNormalEquations(params, cv::cvarrToMat(jtj), cv::cvarrToMat(jte));
        if (error) *error = bundle.error(params);
    }
}

cv::Vec3f columnOf(const cv::Matx33f& matrix, int column) {
    return {matrix(0, column), matrix(1, column), matrix(2, column)};
}

}  // namespace

cv::Matx33d Intrinsics::matrix(int focalGroup) const {
    return cameraMatrix(focals[focalGroup], aspect, cx, cy);
}

// Tiles before the middle ring are group 0, those in it group 1, and those after it the last
// group. With two groups the last is also 1, so the middle and upper tiles share it. Without a
// split, the answer is 0.
int focalGroupOf(int tile, int tileCount, int groupCount) {
    const cv::Range ring = middleRing(tileCount);
    const bool isSplit = !ring.empty() && (groupCount == 2 || (groupCount == 3 && tileCount != 26));
    if (!isSplit || tile < ring.start) return 0;
    return tile < ring.end ? 1 : groupCount - 1;
}

bool RefineCameras(std::span<const PairMatches> pairs, const FreeParameters& free, double robustThreshold,
                   Rotations& rotations, Intrinsics& intrinsics) {
    const Bundle bundle(pairs, free, robustThreshold, static_cast<int>(rotations.size()),
                        static_cast<int>(intrinsics.focals.size()));
    const Column params = minimize(bundle, bundle.InitialCameraParams(rotations, intrinsics));
    // NaN or infinity fails here, before anything is written back.
    if (!cv::checkRange(params)) return false;
    bundle.StoreRefinedParams(params, rotations, intrinsics);
    return true;
}

// The tiles' x axes lie in one plane when the camera only pans, and its normal is the vertical (Brown and
// Lowe).
cv::Matx33f StraightenRotations(std::span<const cv::Matx33f> rotations, SweepDirection direction) {
    cv::Matx33f moments;
    cv::Vec3f sumOfRights;
    cv::Vec3f sumOfForwards;
    for (const cv::Matx33f& rotation : rotations) {
        const cv::Vec3f right = columnOf(rotation, 0);
        moments += right * right.t();
        sumOfRights += right;
        sumOfForwards += columnOf(rotation, 2);
    }
    cv::Mat values;
    cv::Mat vectors;
    // Eigenvalues come in descending order with their vectors as rows. Row 2 is thus the direction
    // in which the x axes spread least, their plane's normal; row 0 is the one they have most in
    // common, which a vertical sweep needs.
    cv::eigen(moments, values, vectors);

    const bool horizontal = direction == SweepDirection::Horizontal;
    cv::Vec3f y(vectors.ptr<float>(horizontal ? 2 : 0));
    cv::Vec3f x = y.cross(sumOfForwards);
    constexpr double kRoundingNoise = 1e-5;
    // Written as a negation so that a NaN length also ends in the identity.
    if (!(cv::norm(x) > kRoundingNoise)) return cv::Matx33f::eye();
    x = cv::normalize(x);
    const cv::Vec3f z = x.cross(y);
    // An eigenvector's sign is arbitrary. Turning x and y together settles it and leaves z, their
    // cross product, as it was, so the result stays a rotation.
    if ((horizontal ? x : -y).dot(sumOfRights) < 0) {
        x = -x;
        y = -y;
    }
    return {x[0], x[1], x[2], y[0], y[1], y[2], z[0], z[1], z[2]};
}

}  // namespace qorm::elasticflow

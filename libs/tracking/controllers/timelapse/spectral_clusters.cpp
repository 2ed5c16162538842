#include "tracking/controllers/timelapse/spectral_clusters.h"

#include <Eigen/Eigenvalues>

#include <opencv2/core.hpp>

namespace vexa {

std::optional<SpectralClusters> ClusterSpectrally(const cv::Mat1f& affinities) {
    const int count = affinities.rows;
    Eigen::MatrixXf matrix = Eigen::Map<const Eigen::MatrixXf>(affinities.ptr<float>(), count, count);
    const Eigen::VectorXf scale = matrix.rowwise().sum().cwiseSqrt().cwiseInverse();
    matrix = scale.asDiagonal() * matrix * scale.asDiagonal();
    if (!matrix.allFinite()) return std::nullopt;

    // The solver for symmetric matrices would sort the vectors by their values; this one has them in the
    // order in which it finds them.
    const Eigen::EigenSolver<Eigen::MatrixXf> solver(matrix);
    if (solver.info() != Eigen::Success) return std::nullopt;
    SpectralClusters clusters{.places = cv::Mat1f(count, 2)};
    using Points = Eigen::Matrix<float, Eigen::Dynamic, 2, Eigen::RowMajor>;
    Eigen::Map<Points>(clusters.places.ptr<float>(), count, 2) =
        solver.eigenvectors().leftCols(2).real().rowwise().normalized();
    constexpr int kAttempts = 3;
    clusters.compactness = cv::kmeans(clusters.places, 2, clusters.groups, {cv::TermCriteria::COUNT, 100, 1},
                                      kAttempts, cv::KMEANS_PP_CENTERS);
    return clusters;
}

}  // namespace vexa

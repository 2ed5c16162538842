/*
 * Warps a face into a fixed square by matching five of its landmarks to reference positions.
 * `Align` picks the five by the length of the list, gets the transform from `SimilarTransform` and
 * applies it to the image. The transform comes from the singular value decomposition of the
 * covariance between the two centred point sets. There is no state between calls.
 */
#include "tracking/faces/face_alignment.h"

#include <algorithm>
#include <array>

#include <opencv2/imgproc.hpp>

#include "tracking/engines/engine_status.h"

namespace vexa::face_attr {
namespace {

constexpr int kSide = 112;
constexpr int kPoints = 5;

/// The left and the right eye as the picture has them, the tip of the nose, and the corners of the mouth.
constexpr std::array<float, 2 * kPoints> kReference{38.2946f, 51.6963f, 73.5318f, 51.5014f, 56.0252f,
                                                    71.7366f, 41.5493f, 92.3655f, 70.7299f, 92.2041f};

/// Where a list of landmarks has the reference's points.
struct Selection {
    std::size_t landmarkCount;
    // The order must be that of `kReference`, since points are paired by position. In a list of
    // 98, entries 96 and 97 pair with the eyes and 54 with the nose.
    std::array<int, kPoints> indices;
};
constexpr std::array kSelections{Selection{5, {0, 1, 2, 3, 4}}, Selection{98, {96, 97, 54, 76, 82}},
                                 Selection{106, {104, 105, 46, 84, 90}}};

}  // namespace

int FaceAlignment::Align(const cv::Mat& image, std::span<const cv::Point2f> landmarks, cv::Mat& aligned) {
    if (image.empty()) return status::kNothingToAlign;
    const auto selection = std::ranges::find(kSelections, landmarks.size(), &Selection::landmarkCount);
    if (selection == kSelections.end()) return status::kNoUsableLandmarks;

    cv::Mat2f source;
    for (const int index : selection->indices)
        source.push_back(cv::Vec2f(landmarks[index]));
    // Both sides become five rows of x and y: the source from five two-channel entries, the
    // reference from ten single values.
    const auto transform = SimilarTransform(source.reshape(1), cv::Mat(kReference).reshape(1, kPoints));
    if (!transform) return status::kNoUsableLandmarks;
    // The warp takes two rows, so the constant last row 0, 0, 1 is dropped.
    cv::warpAffine(image, aligned, transform->get_minor<2, 3>(0, 0), {kSide, kSide});
    return status::kOk;
}

std::optional<cv::Matx33f> FaceAlignment::SimilarTransform(const cv::Mat1f& source,
                                                           const cv::Mat1f& destination) {
    const cv::Mat1f sourceMean = MeanAxis0(source);
    const cv::Mat1f destinationMean = MeanAxis0(destination);
    const cv::Mat1f from = source - cv::repeat(sourceMean, source.rows, 1);
    // The source's row count serves both sets, so they must have equally many points.
    const cv::Mat1f to = destination - cv::repeat(destinationMean, source.rows, 1);
    const cv::Mat1f covariance = to.t() * from / source.rows;
    // Rank 0 includes the case where all source points coincide. Their variance would be 0, and
    // the scale below divides by it.
    if (MatrixRank(covariance) == 0) return std::nullopt;

    cv::Matx21f singular;
    cv::Matx22f u, vt;
    cv::SVD::compute(cv::Matx22f(covariance), singular, u, vt);
    // Unlike the covariance's own determinant, these also tell a mirror image when the points lie on a line.
    const cv::Matx21f signs(1, cv::determinant(u) * cv::determinant(vt) < 0 ? -1 : 1);
    // This is the mean squared distance of the source points from their mean. If the source is the
    // destination at twice the size, the singular values sum to half of this, which gives a scale
    // of 0.5.
    const double variance = from.dot(from) / source.rows;
    // Singular values come largest first, so a sign of -1 turns the weaker direction round, which
    // costs the least fit.
    const cv::Matx22f linear = u * cv::Matx22f::diag(signs) * vt * (signs.dot(singular) / variance);
    // Chosen so that the source's mean lands exactly on the destination's.
    const cv::Vec2f shift = cv::Vec2f(destinationMean[0]) - linear * cv::Vec2f(sourceMean[0]);
    return cv::Matx33f(linear(0, 0), linear(0, 1), shift[0], linear(1, 0), linear(1, 1), shift[1], 0, 0, 1);
}

cv::Mat1f FaceAlignment::MeanAxis0(const cv::Mat1f& matrix) {
    cv::Mat1f means;
    cv::reduce(matrix, means, 0, cv::REDUCE_AVG);
    return means;
}

int FaceAlignment::MatrixRank(const cv::Mat1f& matrix) {
    cv::Mat1f singular;
    cv::SVD::compute(matrix, singular);
    // The comparison gives a mask with 255 for true, so the nonzero entries are counted, not
    // summed.
    return cv::countNonZero(singular > 1e-4);
}

}  // namespace vexa::face_attr

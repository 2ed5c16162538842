#pragma once

#include <optional>
#include <span>

#include <opencv2/core/mat.hpp>

namespace vexa::face_attr {

/// Turns, scales and moves a face so that eyes, nose and mouth lie where the model for its feature expects
/// them. Any thread may call.
class FaceAlignment {
public:
    /// Makes `aligned` 112 x 112 pixels of the image's type, black where the image ends. Returns 0, 41 for an
    /// empty image, or 112 unless there are 5, 98 or 106 landmarks whose five chosen ones don't all coincide.
    /// A failure leaves `aligned` as it was.
    [[nodiscard]] static int Align(const cv::Mat& image, std::span<const cv::Point2f> landmarks,
                                   cv::Mat& aligned);

    /// The turn, scale and shift that bring the source points nearest to the destination's, by least squares.
    /// It never mirrors. Each matrix has x and y of one point a row. Nothing if the points determine no turn.
    [[nodiscard]] static std::optional<cv::Matx33f> SimilarTransform(const cv::Mat1f& source,
                                                                     const cv::Mat1f& destination);
    /// One row with the means of the columns.
    [[nodiscard]] static cv::Mat1f MeanAxis0(const cv::Mat1f& matrix);
    /// The number of singular values above 0.0001.
    [[nodiscard]] static int MatrixRank(const cv::Mat1f& matrix);
};

}  // namespace vexa::face_attr

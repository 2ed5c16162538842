#include "tracking/reid/feature_rows.h"

#include <cmath>

#include "tracking/engines/engine_status.h"

namespace vexa::util {

int CopyFeatureRow(const FeatureMap<float>& map, int row, cv::Mat& features) {
    if (map.GetSize() != features.cols) return status::kFeatureLengthMismatch;
    std::copy_n(map.GetData(), features.cols, features.ptr<float>(row));
    return status::kOk;
}

void CosineDistanceMatrix(const cv::Mat& a, const cv::Mat& b, cv::Mat& distances) {
    cv::Mat result(a.rows, b.rows, CV_32F);
    for (int i = 0; i < a.rows; ++i) {
        const cv::Mat first = a.row(i);
        const double firstSquared = first.dot(first);
        for (int j = 0; j < b.rows; ++j) {
            const cv::Mat second = b.row(j);
            const double lengths = std::sqrt(firstSquared * second.dot(second));
            result.at<float>(i, j) = lengths > 0 ? static_cast<float>(1 - first.dot(second) / lengths) : 1;
        }
    }
    distances = result;
}

float SimilarityWeight(float distance) {
    const float excess = std::max(0.f, distance - 0.05f);
    return std::exp(-69 * excess * excess);
}

}  // namespace vexa::util

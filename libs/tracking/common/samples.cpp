#include "tracking/common/samples.h"

#include <opencv2/core.hpp>

namespace vexa {

void DecimateSamples(std::vector<cv::Mat>& samples, cv::Mat& rows) {
    std::vector<cv::Mat> kept;
    for (std::size_t i = 0; i < samples.size(); i += 2)
        kept.push_back(samples[i]);
    samples = std::move(kept);

    cv::Mat keptRows((rows.rows + 1) / 2, rows.cols, rows.type());
    for (int i = 0; i < keptRows.rows; ++i)
        rows.row(2 * i).copyTo(keptRows.row(i));
    rows = keptRows;
}

void StandardizeMat(cv::Mat& values) {
    cv::Scalar mean;
    cv::Scalar deviation;
    cv::meanStdDev(values, mean, deviation);
    const double factor = deviation[0] > 0 ? 1 / deviation[0] : 0;
    values.convertTo(values, CV_32F, factor, -mean[0] * factor);
}

}  // namespace vexa

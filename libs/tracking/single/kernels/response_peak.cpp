/*
 * Finds the highest value of a response and measures how clearly it stands out from the rest, in
 * one search and one pass over the values.
 */
#include "tracking/single/kernels/response_peak.h"

#include <opencv2/core.hpp>

namespace vexa {

ResponsePeak findPeak(const cv::Mat& response) {
    ResponsePeak peak;
    double lowest = 0;
    double highest = 0;
    cv::minMaxLoc(response, &lowest, &highest, nullptr, &peak.place);
    double squares = 1e-8;  // A flat response has none of its own.
    for (int row = 0; row < response.rows; ++row) {
        const auto* values = response.ptr<float>(row);
        for (int column = 0; column < response.cols; ++column)
            squares += (values[column] - lowest) * (values[column] - lowest);
    }
    const double range = highest - lowest;
    peak.height = static_cast<float>(highest);
    // A single 1 among 99 zeros gives 1 * 100 / 1 = 100; a second 1 halves that.
    peak.apce = static_cast<float>(range * range * static_cast<double>(response.total()) / squares);
    return peak;
}

}  // namespace vexa

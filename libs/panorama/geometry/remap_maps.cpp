/*
 * Applies position maps with cv::remap, and prepares such maps and pictures for it. The maps hold
 * absolute positions, so mapsOfFlow adds each pixel's own column and row to its shift.
 */
#include "panorama/geometry/remap_maps.h"

#include <opencv2/imgproc.hpp>

namespace qorm::elasticflow {

cv::Mat RemapMaps::read(const cv::Mat& source, int interpolation, int borderMode) const {
    cv::Mat result;
    cv::remap(source, result, map_x, map_y, interpolation, borderMode);
    return result;
}

RemapMaps mapsOfFlow(const cv::Mat& flow) {
    RemapMaps maps{cv::Mat(flow.size(), CV_32FC1), cv::Mat(flow.size(), CV_32FC1)};
    for (int row = 0; row < flow.rows; ++row) {
        const auto* shifts = flow.ptr<cv::Point2f>(row);
        auto* xs = maps.map_x.ptr<float>(row);
        auto* ys = maps.map_y.ptr<float>(row);
        for (int column = 0; column < flow.cols; ++column) {
            xs[column] = static_cast<float>(column) + shifts[column].x;
            ys[column] = static_cast<float>(row) + shifts[column].y;
        }
    }
    return maps;
}

cv::Mat swapHalves(const cv::Mat& image) {
    // With an odd width the right part is the wider one: columns 0 to 4 become 2, 3, 4, 0, 1. A
    // second swap then doesn't restore the picture.
    const int half = image.cols / 2;
    cv::Mat swapped;
    cv::hconcat(image.colRange(half, image.cols), image.colRange(0, half), swapped);
    return swapped;
}

}  // namespace qorm::elasticflow

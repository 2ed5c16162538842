/*
 * Halves an image step by step and keeps what each halving loses, so that adding the enlarged
 * levels back, coarsest first, restores it.
 */
#include "panorama/blend/laplace_pyramid.h"

#include <opencv2/imgproc.hpp>

namespace qorm::elasticflow::BlenderUtils {

cv::Mat PyrDownFast(const cv::Mat& level) {
    cv::Mat blurred, half;
    cv::blur(level, blurred, {5, 5}, {-1, -1}, cv::BORDER_REFLECT_101 | cv::BORDER_ISOLATED);
    cv::resize(blurred, half, {(level.cols + 1) / 2, (level.rows + 1) / 2});
    return half;
}

void BuildLaplacePyramid(const cv::Mat& image, int bands, std::vector<cv::Mat>& pyramid) {
    cv::Mat level = image;
    pyramid.assign(bands + 1, cv::Mat());
    for (int band = 0; band < bands; ++band) {
        const cv::Mat coarser = PyrDownFast(level);
        cv::Mat enlarged;
        cv::resize(coarser, enlarged, level.size());
        // The bands are floats because differences can be negative, which an 8-bit image could not
        // hold.
        cv::subtract(level, enlarged, pyramid[band], cv::noArray(), CV_32F);
        level = coarser;
    }
    level.convertTo(pyramid[bands], CV_32F);
}

}  // namespace qorm::elasticflow::BlenderUtils

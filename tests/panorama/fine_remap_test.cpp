/*
 * Holds remapFinely to within one level of OpenCV where OpenCV is exact, and then tests it on
 * positions finer than OpenCV's own.
 */
#include "panorama/geometry/fine_remap.h"

#include <gtest/gtest.h>
#include <opencv2/imgproc.hpp>

namespace qorm::elasticflow {
namespace {

TEST(FineRemap, AgreesWithOpenCvOnItsGridInsideAndBeyondTheEdges) {
    cv::RNG random(1);
    const auto positions = [&] {
        cv::Mat steps(90, 90, CV_32SC1);
        // Whole multiples of 1/32 pixel, the step to which OpenCV rounds bilinear positions, from
        // -4 to just under 20, so some fall outside the source on each side.
        random.fill(steps, cv::RNG::UNIFORM, -4 * 32, 20 * 32);
        steps.convertTo(steps, CV_32F, 1.0 / 32);
        return steps;
    };
    const RemapMaps maps{positions(), positions()};
    for (const int type : {CV_8UC1, CV_8UC2, CV_8UC3, CV_8UC4, CV_32FC2, CV_16UC3}) {
        cv::Mat source(13, 16, type), result;
        random.fill(source, cv::RNG::UNIFORM, 0, 256);
        for (const int border : {cv::BORDER_REFLECT, cv::BORDER_CONSTANT}) {
            remapFinely(source, maps, border, result);
            EXPECT_LE(cv::norm(result, maps.read(source, cv::INTER_LINEAR, border), cv::NORM_INF), 1)
                << "type " << type << ", border " << border;
        }
    }
}

TEST(FineRemap, GivesEveryLevelAcrossAHardEdge) {
    cv::Mat1b edge(2, 16, uchar{255});
    edge.col(0) = 0;
    cv::Mat1f xs(1, 256);
    // Position level / 255 between a 0 and a 255 should give just that level. Steps of 1/32 would
    // yield no more than 33 different values.
    for (int level = 0; level < xs.cols; ++level)
        xs(level) = static_cast<float>(level) / 255;
    cv::Mat result;
    remapFinely(edge, {xs, cv::Mat1f::zeros(xs.size())}, cv::BORDER_REFLECT, result);
    EXPECT_LE(cv::norm(result, cv::Mat1b(xs * 255), cv::NORM_INF), 1);
}

}  // namespace
}  // namespace qorm::elasticflow

#include <opencv2/imgproc.hpp>

#include "panorama/engine/elastic_blender_cpu.h"
#include "panorama/gpu/elastic_blender_vk.h"
#include "panorama_sphere/capture.h"

namespace qorm::elasticflow {
namespace {

/// Leaves the tiles around the horizon where the engine expects them, so that the others have to follow
/// those.
template <class Engine>
void steadyTheHorizon(Capture<Engine>& capture) {
    const cv::Range ring = middleRing(capture.tileCount());
    for (int tile = ring.start; tile < ring.end; ++tile)
        capture.trueRotations[tile] = capture.cameras().cam_rs_[tile];
}

/// From the zenith to 55 degrees below the horizon, which every layout sees.
void expectTheBox(const cv::Mat& panorama) {
    ASSERT_EQ(panorama.size(), cv::Size(1884, 942));
    const cv::Range seen(0, 942 * 145 / 180);
    cv::Mat unpainted;
    cv::inRange(panorama.rowRange(seen), cv::Scalar::all(255), cv::Scalar::all(255), unpainted);
    EXPECT_EQ(cv::countNonZero(unpainted), 0) << cv::boundingRect(unpainted);

    cv::Mat error;
    cv::absdiff(panorama, painted_box::panorama(panorama.cols), error);
    // A tile follows its neighbours only where it overlaps them. Left unbent, the upper ring is off by 19
    // levels.
    EXPECT_LT(cv::mean(error.rowRange(0, 250).reshape(1))[0], 12);
    EXPECT_LT(cv::mean(error.rowRange(250, seen.end).reshape(1))[0], 6);
}

class Sphere : public testing::TestWithParam<CaptureOptions> {};

TEST_P(Sphere, IsWholeAndItsOuterRingsAreBentIntoPlace) {
    Capture<ElasticBlenderCPU> capture(GetParam());
    steadyTheHorizon(capture);
    expectTheBox(capture.stitch());
}

INSTANTIATE_TEST_SUITE_P(
    Layouts, Sphere,
    testing::Values(CaptureOptions{.layout = 18, .fov = 98, .jitter = 1},
                    CaptureOptions{.layout = 1018, .fov = 98, .jitter = 1, .format = ePixelFormat::NV12},
                    CaptureOptions{.layout = 1025, .jitter = 1}, CaptureOptions{.layout = 1026, .jitter = 1}),
    layoutName);

class SphereOnTheGpu : public testing::TestWithParam<ePixelFormat> {
    ValidatedVulkan vulkan_;
};

TEST_P(SphereOnTheGpu, HasOneChannelOrderInAllRings) {
    Capture<ElasticBlenderVk> capture({.layout = 18, .fov = 98, .jitter = 1, .format = GetParam()});
    steadyTheHorizon(capture);
    cv::Mat panorama = capture.stitch();
    cv::cvtColor(panorama, panorama, cv::COLOR_RGB2BGR);
    expectTheBox(panorama);
}

INSTANTIATE_TEST_SUITE_P(Formats, SphereOnTheGpu, testing::Values(ePixelFormat::RGBA32, ePixelFormat::NV12),
                         testing::PrintToStringParamName());

}  // namespace
}  // namespace qorm::elasticflow

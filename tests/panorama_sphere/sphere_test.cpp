/*
 * Stitches full spheres from pictures of the painted box and compares them with a panorama of the
 * box drawn directly. Before stitching, some true cameras are turned behind the engine's back, so
 * the result is right only if the flow bends those tiles. The processor runs through the layouts
 * and the GPU through two pixel formats; a black scene checks that missing detail does no harm.
 */
#include <opencv2/imgproc.hpp>

#include "panorama/engine/elastic_blender_cpu.h"
#include "panorama/gpu/elastic_blender_vk.h"
#include "panorama_sphere/capture.h"

namespace qorm::elasticflow {
namespace {

/// Turns the tiles that close the two outer rings by a degree. Their neighbours hold them from three sides,
/// so they can be bent back to where they belong.
template <class Engine>
void missTheLastPlaces(Capture<Engine>& capture) {
    const int count = capture.tileCount();
    // The engine's own rotations stay as they are; just the camera that takes the pictures is
    // turned.
    const Rotations missed = painted_box::jittered(capture.trueRotations, 1);
    for (int step = 0; step < count; ++step) {
        const int tile = capture.blendIds()[step];
        // A ring closes at the last step of all, or at an upper-ring step whose successor is
        // outside that ring. The first test also keeps step + 1 below count.
        if (step == count - 1 || (isInUpperRing(count, step) && !isInUpperRing(count, step + 1)))
            capture.trueRotations[tile] = missed[tile];
    }
}

/// From the zenith to 55 degrees below the horizon, which every layout sees.
void expectTheBox(const cv::Mat& panorama) {
    ASSERT_EQ(panorama.size(), cv::Size(1884, 942));
    // 90 + 55 = 145 degrees from the zenith, which is 758 of the 942 rows.
    const cv::Range seen(0, 942 * 145 / 180);
    cv::Mat unpainted;
    // Pure white marks pixels that no tile has painted; the failure message tells where they are.
    cv::inRange(panorama.rowRange(seen), cv::Scalar::all(255), cv::Scalar::all(255), unpainted);
    EXPECT_EQ(cv::countNonZero(unpainted), 0) << cv::boundingRect(unpainted);

    cv::Mat error;
    cv::absdiff(panorama, painted_box::panorama(panorama.cols), error);
    // Averaging over 61 pixels lets thin errors along edges fade, while a misplaced area stays
    // visible. The 30 rows left out at both ends are half that window, so rows beyond the seen
    // part don't mix in.
    cv::blur(error, error, {61, 61});
    // A tile that is left unbent is off by some 40 levels.
    EXPECT_LT(cv::norm(error.rowRange(30, seen.end - 30), cv::NORM_INF), 25);
}

class Sphere : public testing::TestWithParam<CaptureOptions> {};

TEST_P(Sphere, IsWholeAndItsOuterRingsAreBentIntoPlace) {
    Capture<ElasticBlenderCPU> capture(GetParam());
    missTheLastPlaces(capture);
    expectTheBox(capture.stitch());
}

INSTANTIATE_TEST_SUITE_P(Layouts, Sphere,
                         testing::Values(CaptureOptions{.layout = 18, .fov = 98},
                                         CaptureOptions{
                                             .layout = 1018, .fov = 98, .format = ePixelFormat::NV12},
                                         CaptureOptions{.layout = 1025}, CaptureOptions{.layout = 1125},
                                         CaptureOptions{.layout = 1026}),
                         layoutName);

TEST(SphereInTheDark, IsRefinedAndStitchedWithoutAnException) {
    Capture<ElasticBlenderCPU> capture({.layout = 1125});
    const Rotations before = capture.cameras().cam_rs_;
    const cv::Mat black = cv::Mat::zeros(capture.cameras().frameSize(), CV_8UC3);
    capture.forEachStep([&](int) { return capture.Feed4RefineRotationPro(black, 0, false); });
    // With nothing to match, the rotations must stay exactly the same, not just nearly.
    EXPECT_EQ(capture.cameras().cam_rs_, before);
    capture.forEachStep([&](int) { return capture.Feed(black); });
    cv::Mat panorama;
    ASSERT_OK(capture.Blend(panorama, false));
    // Stops short of the ground, which the tiles need not cover.
    EXPECT_EQ(cv::norm(panorama.rowRange(0, 700)), 0);
}

class SphereOnTheGpu : public testing::TestWithParam<ePixelFormat> {
    ValidatedVulkan vulkan_;
};

TEST_P(SphereOnTheGpu, HasOneChannelOrderInAllRings) {
    Capture<ElasticBlenderVk> capture({.layout = 18, .fov = 98, .format = GetParam()});
    missTheLastPlaces(capture);
    cv::Mat panorama = capture.stitch();
    // The GPU engine returns red first, the box is painted blue first. A ring in the other order
    // would come out of this with its colours swapped and miss the limit.
    cv::cvtColor(panorama, panorama, cv::COLOR_RGB2BGR);
    expectTheBox(panorama);
}

INSTANTIATE_TEST_SUITE_P(Formats, SphereOnTheGpu, testing::Values(ePixelFormat::RGBA32, ePixelFormat::NV12),
                         testing::PrintToStringParamName());

}  // namespace
}  // namespace qorm::elasticflow

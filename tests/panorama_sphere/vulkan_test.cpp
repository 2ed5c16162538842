/*
 * Holds the Vulkan stitcher to what the processor computes, first for single tiles with their
 * masks and warps, then for a whole panorama. The remaining tests check refusals and recovery;
 * they replace entries of the global function table vk, so that a driver call fails at a chosen
 * moment. A failed call must leave the stitcher in a state from which the same work can be
 * repeated.
 */
#include <gmock/gmock.h>
#include <opencv2/imgproc.hpp>

#include "image/printed.h"
#include "panorama/elastic_blender.h"
#include "panorama/engine/elastic_blender_cpu.h"
#include "panorama/feed/frame_remap.h"
#include "panorama/gpu/elastic_blender_vk.h"
#include "panorama_sphere/capture.h"

namespace qorm::elasticflow {
namespace {

const CaptureOptions kSweep{
    .layout = 1207, .size = {640, 360}, .jitter = 0.5f, .format = ePixelFormat::RGBA32, .mapScale = 1.5f};

class VulkanStitcher : public testing::Test {
    ValidatedVulkan vulkan_;
};

/// Within the mask, short of its rim.
double largestDifference(const cv::Mat& one, const cv::Mat& other, const cv::Mat& mask) {
    cv::Mat inner;
    // Takes two pixels off the rim, where the two sides may disagree about the mask. The
    // nearest-neighbour resize then keeps the mask at 0 or 255 for the full-size pictures.
    cv::erode(mask, inner, cv::Mat::ones(5, 5, CV_8UC1));
    cv::resize(inner, inner, one.size(), 0, 0, cv::INTER_NEAREST);
    return cv::norm(one, other, cv::NORM_INF, inner);
}

/// Warps one frame into each tile's rectangle at both resolutions, on the GPU and on the processor.
void expectTheProcessorsTiles(const cv::Mat& frame, const TileCameras& cameras,
                              const StitchSettings& settings) {
    PanoRange range;
    ASSERT_OK(CalcPanoRange(cameras, settings, range));
    const FrameFormat& format = settings.format;
    // The order matters: create, then the maps, then the frame, and after that the tiles by
    // number. A full warp is started and finished in two calls for the same tile.
    TileWarperVk warper(VulkanDevice::DefaultDevice(), format, cameras.frameSize());
    ASSERT_OK(warper.create());
    ASSERT_OK(warper.computeMaps(range, cameras, settings));
    ASSERT_OK(warper.upload(frame));

    cv::Mat rgba;
    // Converted with the options that the GPU gets, so that the comparison is about the same
    // colours.
    ASSERT_OK(ConvertImageFormat(frame, format.pixel_format_, ePixelFormat::RGBA32, rgba, false,
                                 format.nv12_cvt_opt_a_, format.nv12_cvt_opt_b_));
    StitchSettings plain = settings;
    // The processor's frame is RGBA by now, so its maps are computed with the default format.
    plain.format = {};
    for (int tile = 0; const auto& [maps, mask] : computeTileMaps(range, cameras, plain)) {
        SCOPED_TRACE(tile);
        cv::Mat gpuMask, reduced, full, expected;
        ASSERT_OK(warper.downloadMask(tile, gpuMask));
        ASSERT_OK(warper.warp(tile, reduced));
        ASSERT_OK(warper.startFullWarp(tile, {}));
        ASSERT_OK(warper.finishFullWarp(tile, full));
        // The masks may differ in fewer pixels than half the tile's outline, which leaves room for
        // rounding along the rim but not for a shift of the whole.
        EXPECT_LT(cv::countNonZero(gpuMask != mask), mask.rows + mask.cols);
        ASSERT_OK(renderTile(rgba, maps, {}, cv::BORDER_REFLECT, expected));
        EXPECT_LE(largestDifference(reduced, expected, mask), 2);
        EXPECT_LE(
            largestDifference(
                full, WarpTileFullRes(rgba, {maps, mask}, {}, settings.map_scale_, range.tile_sizes_[tile]),
                mask),
            2);
        ++tile;
    }
}

TEST_F(VulkanStitcher, ItsTilesLieWithinTwoLevelsOfTheProcessors) {
    Capture<ElasticBlenderCPU> fullTurn(kSweep);
    fullTurn.settings().pitch_offset_ = 35;
    ASSERT_OK(fullTurn.SetORQFov(kSweep.fov, false));
    // Gives one tile a focal length of its own; a warper that used one camera matrix for all tiles
    // would fail here.
    fullTurn.cameras().cam_ks_[5](0, 0) *= 1.05f;
    const cv::Mat hardEdges = fullTurn.frame(0) > 110;  // They show the least difference in place.
    expectTheProcessorsTiles(hardEdges, fullTurn.cameras(), fullTurn.settings());

    Capture<ElasticBlenderCPU> plane(
        {.layout = 9, .size = {400, 300}, .fov = 40, .format = ePixelFormat::RGBA32, .mapScale = 2});
    plane.settings().projection.transform_type_ = TransformType::Plane;
    // Adds lens distortion and the plane projection, neither of which the sweep above sets.
    plane.cameras().pin_dist_ = {-0.1, 0, 0, 0, 0};
    expectTheProcessorsTiles(plane.frame(0), plane.cameras(), plane.settings());
}

TEST_F(VulkanStitcher, ConvertsNv12ByEachRangeAndMatrix) {
    Capture<ElasticBlenderCPU> capture(
        {.layout = 5, .size = {640, 360}, .fov = 30, .format = ePixelFormat::NV12});
    // One colour that is never clipped: the processor converts before it interpolates, the GPU after.
    const cv::Mat frame = capture.frame(0) / 2 + 64;
    // Halving and adding 64 keeps the brightness between 64 and 192; the chroma is the same
    // everywhere.
    Nv12Planes(frame).chroma = cv::Scalar(100, 165);
    FrameFormat& format = capture.settings().format;
    for (const int kind : {0, 1, 2, 3}) {
        SCOPED_TRACE(kind);
        // The two bits of kind set the two options. format refers to the capture's settings, so
        // each round passes the new values on.
        format.nv12_cvt_opt_a_ = kind % 2;
        format.nv12_cvt_opt_b_ = kind / 2;
        expectTheProcessorsTiles(frame, capture.cameras(), capture.settings());
    }
}

TEST_F(VulkanStitcher, GivesTheProcessorsPanoramaAndTheSameAgainInASecondRun) {
    const cv::Mat expected = Capture<ElasticBlenderCPU>(kSweep).stitch();
    Capture<ElasticBlenderVk> capture(kSweep);
    const cv::Mat first = capture.stitch();
    ASSERT_EQ(first.size(), expected.size());
    // The mean difference per channel must stay below one level.
    EXPECT_LT(cv::norm(first, expected, cv::NORM_L1) / (3.0 * static_cast<double>(first.total())), 1);
    EXPECT_TRUE(capture.angleMaps().empty());
    // The layout has seven tiles and all were fed by stitch, so this is the eighth.
    EXPECT_THAT(printedBy([&] { EXPECT_EQ(capture.Feed(capture.frame(0)).code, Status::kException); }),
                testing::HasSubstr("images number error: the max images number is 7"));

    ASSERT_OK(capture.Init());
    // After a new Init the second panorama must equal the first in every pixel, so nothing may
    // linger from the first run.
    EXPECT_EQ(cv::norm(capture.stitch(), first), 0);
}

TEST_F(VulkanStitcher, RefusesWhatItCannotDo) {
    ElasticBlender blender;
    ASSERT_OK(blender.Open(320, 180, ElasticBlender::kRoomSweep, 1, ElasticBlender::kVulkan));
    ASSERT_OK(blender.SetORQFov(67.3f, false));
    const cv::Mat frame = cv::Mat::zeros(180, 320, CV_8UC4);
    // The pixel format has not been set yet, and the GPU doesn't take the default one. Without a
    // successful Init, Feed is refused too.
    EXPECT_EQ(blender.Init().code, Status::kUnsupported);
    EXPECT_EQ(blender.Feed(frame).code, Status::kUninitialized);

    ASSERT_OK(blender.SetPixelFormat(ePixelFormat::RGBA32));
    // Swaps in a driver call that fails and keeps the real one, which has to be back before the
    // next Init.
    const auto createInstance =
        std::exchange(vk.vkCreateInstance, [](auto, auto, auto) { return VK_ERROR_INCOMPATIBLE_DRIVER; });
    EXPECT_EQ(blender.Init().ToString(), Status(Status::kVulkanError, "!device_").ToString());
    vk.vkCreateInstance = createInstance;

    ASSERT_OK(blender.Init());
    // Init has already succeeded by now, so the unsupported mode is noticed in Feed.
    blender.SetWarpMode(2);
    EXPECT_EQ(blender.Feed(frame).message, "unsupport TransformType");
    blender.SetWarpMode(0);
    // No picture, three channels instead of four, and 100 rows instead of 180. None of them spoils
    // the run, as the good frame below is accepted.
    for (const cv::Mat& wrong : {cv::Mat(), cv::Mat(180, 320, CV_8UC3), frame.rowRange(0, 100)})
        EXPECT_EQ(blender.Feed(wrong).code, Status::kInvalidParam);
    cv::Mat panorama;
    EXPECT_EQ(blender.Blend(panorama, true).message, "is_preview");
    EXPECT_EQ(blender.Feed(frame).code, Status::kNeedsMoreInput);
    blender.Cancel();
    EXPECT_EQ(blender.Feed(frame).code, Status::kCanceled);
}

TEST_F(VulkanStitcher, AFeedCanBeRepeatedAfterAnyOfItsSubmissionsFailed) {
    Capture<ElasticBlenderVk> capture(kSweep);
    // Static, because the replacement must convert to a plain function pointer and so can't
    // capture anything.
    static int submissions = 0;
    static int failing = 0;
    vk.vkQueueSubmit = [](auto... arguments) {
        return ++submissions == failing ? VK_ERROR_OUT_OF_DEVICE_MEMORY
                                        : ValidatedVulkan::real.vkQueueSubmit(arguments...);
    };
    const auto feed = [&](int failingSubmission) {
        // Counting restarts with each feed. Submission 1 is the mask, 2 to 8 are the seven maps
        // and 9 is the first warp; once the maps exist, 2 is the second warp.
        submissions = 0;
        failing = failingSubmission;
        return capture.Feed(capture.frame(0)).code;
    };
    // The mask, the first and the last map; then, with the maps done, each of the two warps.
    for (const int submission : {1, 2, 8, 9, 2})
        ASSERT_EQ(feed(submission), Status::kVulkanError) << submission;
    // The count starts at 1, so 0 lets every submission through.
    failing = 0;
    submissions = 0;
    EXPECT_FALSE(capture.stitch().empty());
    // Two warps for each of the seven tiles: the mask and the maps from the failed feeds are kept
    // and not made again.
    EXPECT_EQ(submissions, 2 * 7);
}

}  // namespace
}  // namespace qorm::elasticflow

/*
 * Runs the Vulkan blur under validation and compares it with plain versions of its kernels on the
 * processor. The engine needs Init for a frame size and mode, and UpdateBackGround before the
 * first BackGroundCap; it then changes frames in place, so the tests copy what they want to
 * compare. Failures are brought about by swapping entries of the vk function table. The last test
 * mixes sizes, modes and calls at random and counts the memory left in use.
 */
#include "effects/blur/gpu/image_blur_vk.h"

#include <random>

#include <malloc.h>
#include <opencv2/imgproc.hpp>

#include "effects/blur/i420.h"
#include "plain_kernels.h"
#include "support/validated_vulkan.h"

using namespace qorm;
using plain::largestDifference;
using vexa::bokeh::BlurMode;
using enum BlurMode;

namespace {

cv::Mat noiseFrame(cv::Size size) {
    return plain::noise({size.width, size.height * 3 / 2}, 1);
}

/// Luma, and the pairs of U and V.
std::array<cv::Mat, 2> planesOf(const cv::Mat& frame) {
    // The clone keeps the luma as it is now, since the engine will write into the frame.
    const I420Planes planes(frame);
    return {planes.y.clone(), MergeImages(planes.u, planes.v)};
}

struct BlurCase {
    cv::Size size;
    BlurMode mode;
    bool highlight;
    plain::Weights weights;
};

/// One plane of a frame after all the steps of the blur.
cv::Mat plainlyBlurred(const cv::Mat& plane, const cv::Mat& map, int radius, const BlurCase& with) {
    const cv::Size work = ImageBlurVK::processingSize(with.size, with.mode);
    // A depth map already says how much to blur and is only stretched, whereas a matte is first
    // turned into such weights. Both are then smoothed across and down.
    cv::Mat coc = with.mode == Depth ? plain::stretched(map, work) : plain::cocOfMatte(map, work);
    coc = plain::gaussian(plain::gaussian(coc, {1, 0}), {0, 1});
    // At the frame's own size nothing has been shrunk, so there is no sharp picture to merge back
    // in.
    if (work == with.size) return plain::blur(plane, coc, radius, with.weights);

    const bool small = with.mode != PersonLarge;
    // The number of channels serves as divisor: luma has one and takes the working size, the U and
    // V pairs have two and take half of it. 480 by 272 gives 240 by 136.
    const cv::Mat scaled =
        (small ? plain::downscaleBox : plain::downscaleBilinear)(plane, work / plane.channels());
    return plain::merge(plain::blur(scaled, coc, radius, with.weights), plane,
                        plain::stretched(coc, with.size),
                        with.mode == PersonSmall ? plain::Curve::Logistic : plain::Curve::Exponential);
}

class ImageBlurVkTest : public testing::Test {
protected:
    Status init(cv::Size size, BlurMode mode, bool highlight = false) {
        return engine_.Init(size.width, size.height, highlight, mode);
    }

    // Declared before the engine, so that it is destroyed after it.
    ValidatedVulkan vulkan_;
    ImageBlurVK engine_;
    cv::Mat matte_ = plain::matte({64, 36});
};

TEST(ProcessingSizeTest, DependsOnModeAndShape) {
    // A square frame counts as upright in PersonSmall. In PersonLarge 1280 by 960 becomes 1280 by
    // 720 and loses its shape, while 720 by 1600 stays as it is.
    const std::tuple<cv::Size, BlurMode, cv::Size> cases[] = {
        {{1920, 1080}, PersonSmall, {480, 272}}, {{480, 480}, PersonSmall, {272, 480}},
        {{1920, 1080}, Depth, {480, 272}},       {{1080, 1920}, PersonLarge, {720, 1280}},
        {{1280, 960}, PersonLarge, {1280, 720}}, {{720, 1600}, PersonLarge, {720, 1600}},
        {{640, 480}, PersonLarge, {640, 480}},
    };
    for (const auto& [frame, mode, expected] : cases)
        EXPECT_EQ(ImageBlurVK::processingSize(frame, mode), expected) << frame;
}

// One engine goes through all cases, so each also shows that Init leaves nothing of the one before.
TEST_F(ImageBlurVkTest, EachModeRunsItsKernels) {
    using enum plain::Weights;
    // Two sizes show the ends of the scaling in PersonSmall: 480 by 272 is the working size itself
    // and needs no merging, and 180 by 320 is enlarged to 272 by 480.
    const BlurCase cases[] = {
        {{160, 90}, PersonLarge, false, Plain},          {{160, 120}, PersonLarge, true, HighlightLarge},
        {{480, 272}, PersonSmall, true, HighlightLarge}, {{960, 544}, PersonSmall, true, HighlightSmall},
        {{180, 320}, PersonSmall, false, Plain},         {{724, 722}, Depth, true, HighlightSmall},
    };
    constexpr int kRadius = 2;
    for (const BlurCase& with : cases) {
        SCOPED_TRACE(with.size);
        cv::Mat frame = noiseFrame(with.size);
        const auto before = planesOf(frame);
        ASSERT_OK(init(with.size, with.mode, with.highlight));
        ASSERT_OK(engine_.BlurYUV(frame, matte_, kRadius));
        for (std::size_t i = 0; const cv::Mat& result : planesOf(frame)) {
            // The steps' roundings add up, and decide now and then whether a disc reaches a pixel.
            cv::Mat difference;
            cv::absdiff(result, plainlyBlurred(before.at(i++), matte_, kRadius, with), difference);
            // U and V count separately through reshape. The division is in whole numbers: 160 by
            // 90 allows one deviating sample in the luma, and none in its 80 by 45 chroma pairs.
            EXPECT_LE(cv::countNonZero(difference.reshape(1) > 2), result.total() / 10000);
        }
    }
}

TEST_F(ImageBlurVkTest, ReplacesAllButThePersonAsTheProcessorDoes) {
    const cv::Size size(322, 182);  // Its chroma planes end in the middle of a row of the frame.
    ASSERT_OK(init(size, PersonSmall));
    // The second background has another size and shape than the frame and must be scaled to it.
    for (const cv::Size backgroundSize : {size, cv::Size(100, 200)}) {
        const cv::Mat background = noiseFrame(backgroundSize);
        cv::Mat frame = noiseFrame(size);
        // Worked out before BackGroundCap, which overwrites the frame that guides the matte.
        const cv::Mat matte = vexa::bokeh::guidedBy(frame, vexa::ImageFormat::I420, matte_);
        const auto before = planesOf(frame);
        ASSERT_OK(engine_.UpdateBackGround(background));
        ASSERT_OK(engine_.BackGroundCap(frame, matte_));

        const cv::Mat shares = plain::shares(before[0], matte, vexa::bokeh::kEdgeOfPerson);
        for (const std::size_t i : {0, 1}) {
            const cv::Mat expected = plain::composite(before.at(i), planesOf(background).at(i), shares);
            EXPECT_LE(largestDifference(planesOf(frame).at(i), expected), 1);
        }
    }
}

TEST_F(ImageBlurVkTest, WhatCannotBeDoneLeavesTheFrameAndTheEngineAsTheyAre) {
    const cv::Mat original = noiseFrame({64, 48});
    cv::Mat frame = original.clone(), otherFrame = noiseFrame({64, 64});
    EXPECT_EQ(engine_.BlurYUV(frame, matte_, 2).code, Status::kUninitialized);
    EXPECT_EQ(engine_.UpdateBackGround(frame).code, Status::kUninitialized);
    EXPECT_EQ(init({63, 48}, Depth).code, Status::kInvalidParam);

    ASSERT_OK(init({64, 48}, Depth));
    // Init alone isn't enough here: no background has been given yet.
    EXPECT_EQ(engine_.BackGroundCap(frame, matte_).code, Status::kUninitialized);
    EXPECT_EQ(engine_.UpdateBackGround({}).code, Status::kInvalidParam);
    EXPECT_EQ(engine_.BlurYUV(frame, {}, 2).code, Status::kInvalidParam);
    EXPECT_EQ(engine_.BlurYUV(frame, matte_, 0).code, Status::kInvalidParam);
    EXPECT_EQ(engine_.BlurYUV(otherFrame, matte_, 2).message, "src_image.rows != height_");
    EXPECT_EQ(engine_.BlurYUV(frame, plain::matte({8, 8}), 2).message, "src_image.rows != height_");

    // Lets all work handed to the device fail, whatever the engine has prepared until then.
    vk.vkQueueSubmit = [](auto...) { return VK_ERROR_OUT_OF_DEVICE_MEMORY; };
    EXPECT_EQ(engine_.BlurYUV(frame, matte_, 2).code, Status::kVulkanError);
    EXPECT_EQ(init({32, 32}, Depth).code, Status::kVulkanError);
    vk.vkQueueSubmit = ValidatedVulkan::real.vkQueueSubmit;
    // The failed Init has left the engine without a setup, so it refuses the frame even though the
    // device works again.
    EXPECT_EQ(engine_.BlurYUV(frame, matte_, 2).code, Status::kUninitialized);
    // Through all the refusals and failures above not one sample of the frame was written.
    EXPECT_EQ(largestDifference(frame, original), 0);

    // Gives up the device that failed, so that the next Init begins with a new one.
    VulkanDevice::ReleaseDefaultDevice();
    ASSERT_OK(init({64, 48}, Depth));
    EXPECT_OK(engine_.BlurYUV(frame, matte_, 2));
    EXPECT_GT(largestDifference(frame, original), 0);
}

TEST_F(ImageBlurVkTest, IsUnsupportedWithoutADevice) {
    vk.vkCreateInstance = [](auto...) { return VK_ERROR_INCOMPATIBLE_DRIVER; };
    // The text is compared letter by letter, the blank at its end included.
    EXPECT_EQ(init({64, 48}, Depth).ToString(), "-3:unspport ");
}

TEST_F(ImageBlurVkTest, RandomChangesKeepThePersonAndTheMemory) {
    // Static, because the lambdas take the place of plain function pointers and so can't capture
    // anything.
    static int allocations = 0;
    vk.vkAllocateMemory = [](auto... arguments) {
        ++allocations;
        return ValidatedVulkan::real.vkAllocateMemory(arguments...);
    };
    vk.vkFreeMemory = [](auto... arguments) {
        --allocations;
        ValidatedVulkan::real.vkFreeMemory(arguments...);
    };
    // After this the engine holds all that it can, and always the same.
    const auto settle = [&] {
        cv::Mat frame = noiseFrame({64, 48}), mask = matte_.clone();
        EXPECT_OK(init({64, 48}, PersonSmall));
        EXPECT_OK(engine_.UpdateBackGround(frame));
        EXPECT_OK(engine_.BackGroundCap(frame, mask));
        EXPECT_OK(engine_.BlurYUV(frame, mask, 1));
        // Allocations of device memory, and the bytes in use on the heap and in mapped blocks. The
        // frame and mask alive here have the same sizes in each call, so they cancel out.
        return std::pair(allocations, mallinfo2().uordblks + mallinfo2().hblkhd);
    };
    // The fixed seed gives the same sequence of changes in each run.
    std::mt19937 random(1);
    // From 32 to 150, doubled so that both sides are even, as Init demands.
    const auto anySize = [&] { return cv::Size(16 + random() % 60, 16 + random() % 60) * 2; };
    const auto change = [&] {
        const cv::Size size = anySize();
        ASSERT_OK(init(size, std::array{PersonSmall, PersonLarge, Depth}.at(random() % 3), random() % 2));
        // In the other half of the cases a background from before must still serve, though Init
        // has changed the size and mode since. The first settle sees to it that there is one.
        if (random() % 2) {
            ASSERT_OK(engine_.UpdateBackGround(noiseFrame(anySize())));
        }
        cv::Mat frame = noiseFrame(size), allPerson(anySize(), CV_32F, cv::Scalar(1));
        const cv::Mat original = frame.clone();
        if (random() % 2) {
            ASSERT_OK(engine_.BackGroundCap(frame, allPerson));
            // With a matte that is all person, nothing of the background may show, not even by
            // rounding.
            EXPECT_EQ(largestDifference(frame, original), 0);
        } else {
            ASSERT_OK(engine_.BlurYUV(frame, plain::matte(anySize()), 2));
            EXPECT_GT(largestDifference(frame, original), 0);
        }
    };

    settle();
    // A first round lets caches and pools grow before the state is measured that the second must
    // come back to.
    for (int i = 0; i < 50; ++i)
        change();
    const auto [allocationsBefore, bytesBefore] = settle();
    for (int i = 0; i < 150; ++i)
        change();
    const auto [allocationsAfter, bytesAfter] = settle();
    EXPECT_EQ(allocationsAfter, allocationsBefore);
    // 150 changes of about 15 kB make some 2.3 MB, so the bound leaves about twice that.
    constexpr std::size_t kKeptByTheValidationLayer = 5'000'000;  // About 15 kB for each change.
    EXPECT_LE(bytesAfter, bytesBefore + kKeptByTheValidationLayer);
}

}  // namespace

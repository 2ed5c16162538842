/*
 * Tests the chroma keyers on small generated pictures: the simple keyer, which gives premultiplied
 * BGRA, and the wrapper, which keys on Vulkan or on the processor. Both ways through the wrapper
 * are held to known colours and to the slow reference plainlyKeyed. A frame passes through a slot
 * by upload, ProcessAsync and download, in that order. Later tests try other orders, several slots
 * at once and Vulkan functions that fail, which they arrange by replacing entries of the shared
 * table qorm::vk.
 */
#include <gmock/gmock.h>

#include "chroma_key/plain_keyer.h"
#include "chroma_key/studio.h"
#include "effects/chroma_key/chroma_key_filter.h"
#include "effects/chroma_key/chroma_key_filter_wrapper.h"
#include "foundation/log.h"
#include "support/validated_vulkan.h"

using namespace studio;
using qorm::ePixelFormat;
using qorm::Status;
using zurn::bokeh_blur::ChromaKeyFilterWrapper;

namespace {

const cv::Size kSize(100, 60);  // No multiple of a work group.

cv::Mat alphaOf(const cv::Mat& bgra) {
    cv::Mat alpha;
    cv::extractChannel(bgra, alpha, 3);
    return alpha;
}

/// The means of four pixels.
cv::Mat inBlocks(const cv::Mat& picture) {
    cv::Mat means;
    cv::resize(picture, means, picture.size() / 2, 0, 0, cv::INTER_AREA);
    return means;
}

/// A few always are: a pixel that lies just on a threshold may fall to either side.
int valuesOff(const cv::Mat& picture, const cv::Mat& expected, int tolerance) {
    cv::Mat difference;
    cv::absdiff(picture, expected, difference);
    // reshape(1) lays the channels side by side, so values are counted and not pixels: a BGRA
    // pixel that is off in three channels counts three times.
    return cv::countNonZero(difference.reshape(1) > tolerance);
}

TEST(SimpleKeyer, GivesPremultipliedColoursThatFadeToGreyNearTheKey) {
    qorm::bokeh_blur::ChromaKeyFilter keyer;
    cv::Mat keyed, bgr;
    // The skin is 0.558 from pure green.
    const struct {
        float similarity, smoothness, spill;
        cv::Scalar skin;
    } cases[] = {{40, 0, 0, {120, 150, 200, 255}},
                 {60, 0, 0, {0, 0, 0, 0}},
                 {30.8F, 100, 0, {15, 18, 25, 31}},
                 {30.8F, 0, 100, {153, 157, 163, 255}}};
    // Similarity 40 leaves the skin, as 0.558 is beyond 0.40, and 60 removes it. In the last two
    // cases (0.558 - 0.308) ^ 1.5 is about 0.125. As alpha it turns red 200 into 25 and 255 into
    // 31. As spill it keeps an eighth of the colour's way from its grey of 158, so blue 120
    // becomes 153.
    for (const auto& [similarity, smoothness, spill, skin] : cases) {
        ASSERT_OK(keyer.ApplyFilter(halves(kSize), {similarity, smoothness, spill, 50}, keyed));
        EXPECT_EQ(cv::norm(left(keyed)), 0);
        EXPECT_LE(cv::norm(cv::mean(right(keyed)) - skin, cv::NORM_INF), 1) << cv::mean(right(keyed));
    }
    // Three channels carry no alpha and have to count as opaque.
    cv::cvtColor(halves(kSize), bgr, cv::COLOR_BGRA2BGR);
    ASSERT_OK(keyer.ApplyFilter(bgr, {40, 8, 10, 0}, keyed));
    EXPECT_EQ(cv::mean(right(keyed))[3], 255);
    ASSERT_OK(keyer.ApplyFilter(cv::Mat(kSize, CV_8UC4, {120, 150, 200, 0}), {40, 8, 10, 0}, keyed));
    EXPECT_EQ(cv::norm(keyed), 0) << "what was transparent stays so";
    // Nothing at all, a single channel of bytes, and floating point values.
    for (const cv::Mat& unfit : {cv::Mat(), i420Of(halves(kSize)), cv::Mat(kSize, CV_32FC3, 0.0)})
        EXPECT_EQ(keyer.ApplyFilter(unfit, {40, 8, 10, 0}, keyed).code, Status::kInvalidParam);
}

class OnVulkan : public testing::Test {
protected:
    void SetUp() override {
        qelog::SetLowestLevel(qelog::Level::Error);
        ASSERT_OK(keyer.InitV3());
    }
    // A failed ASSERT here leaves only this helper, and the test goes on. The frame goes in as
    // I420, so the keyer must not have been switched to BGRA32.
    void start(const cv::Mat& bgra, int slot) {
        ASSERT_OK(keyer.UploadFrame(i420Of(bgra), {77, 9, 10, 50}, slot));
        ASSERT_OK(keyer.ProcessAsync(slot));
    }
    cv::Mat resultOf(int slot) {
        cv::Mat keyed;
        EXPECT_OK(keyer.DownloadResult(keyed, slot));
        return bgraOf(keyed);
    }

    // Declared before the keyer, so it is built first and destroyed last, and the keyer's
    // destructor still finds it alive.
    ValidatedVulkan vulkan;
    ChromaKeyFilterWrapper keyer;
};

TEST_F(OnVulkan, BothKeyersReplaceTheScreenAndLeaveTheRest) {
    ChromaKeyFilterWrapper onProcessor;
    ASSERT_OK(onProcessor.initOnProcessor());
    for (ChromaKeyFilterWrapper* const each : {&keyer, &onProcessor}) {
        // Input and output are the same image, so this checks keying in place too. No key colour
        // has been set yet, so the keyer's initial one has to remove kScreen.
        cv::Mat keyed = i420Of(halves(kSize));
        ASSERT_OK(each->ApplyFilter(keyed, {77, 9, 10, 50}, keyed));
        EXPECT_LE(farthestFrom({0, 0, 0}, left(bgraOf(keyed))), 2) << "without a background";

        ASSERT_OK(each->SetBackGroundImg(plain(kBlue)));
        ASSERT_OK(each->ApplyFilter(i420Of(halves(kSize)), {77, 9, 10, 50}, keyed));
        EXPECT_LE(farthestFrom(kBlue, left(bgraOf(keyed))), 2);
        EXPECT_LE(farthestFrom(kSkin, right(bgraOf(keyed))), 2);

        // The blue background from above stays in force, so a screen that were still removed would
        // show as kBlue.
        ASSERT_OK(each->SetKeyColor(kBlue));
        ASSERT_OK(each->ApplyFilter(i420Of(halves(kSize)), {33, 8, 10, 50}, keyed));
        EXPECT_LE(farthestFrom(kScreen, left(bgraOf(keyed))), 2) << "a blue key spares green";
    }
}

TEST_F(OnVulkan, BothKeyersFollowThePlainFormulas) {
    ChromaKeyFilterWrapper onProcessor;
    ASSERT_OK(onProcessor.initOnProcessor());
    ASSERT_OK(keyer.SetPixelFormat(ePixelFormat::BGRA32));
    const cv::Scalar blueScreen(30, 60, 200), behind(250, 40, 90);
    // `isGreen` picks the formula in the reference only; the keyers are given the colour and the
    // settings. The last key has no smoothness, so its outline is a hard step.
    const PlainKey keys[] = {{kScreen, true, {20, 30, 40, 50}},
                             {kGreen, true, {77, 9, 10, 100}},
                             {blueScreen, false, {10, 25, 30, 20}},
                             {blueScreen, false, {15, 0, 0, 0}}};
    for (const PlainKey& key : keys) {
        SCOPED_TRACE(key.settings.similarity);
        // As the service has it: four pixels share their chroma.
        const cv::Mat frame = bgraOf(i420Of(figureBefore(key.isGreen ? kScreen : blueScreen, kSize)));
        for (ChromaKeyFilterWrapper* const each : {&keyer, &onProcessor}) {
            cv::Mat keyed;
            ASSERT_OK(each->SetKeyColor(key.color));
            ASSERT_OK(each->SetBackGroundImg(plain(behind)));
            ASSERT_OK(each->ApplyFilter(frame, key.settings, keyed));
            // The processor mixes distances where the kernels mix colours, and has chroma only for four
            // pixels.
            const bool exact = each == &keyer;
            const cv::Mat expected =
                plainlyKeyed(frame, key, behind, exact ? SpillBy::Blurred : SpillBy::OwnWhereLess);
            // The alphas are 100 * 60 = 6000 values, and the block means 50 * 30 * 4 = 6000 again.
            // The kernels may miss 10 of them by more than 1; the processor has wider limits.
            EXPECT_LE(valuesOff(alphaOf(keyed), alphaOf(expected), exact ? 1 : 8), exact ? 10 : 40) << exact;
            EXPECT_LE(valuesOff(inBlocks(keyed), inBlocks(expected), exact ? 1 : 5), exact ? 10 : 40)
                << exact;
        }
    }
}

TEST_F(OnVulkan, BothKeyersRemoveAScreenThatTheCameraMakesMoreVividThanRgb) {
    ChromaKeyFilterWrapper onProcessor;
    ASSERT_OK(onProcessor.initOnProcessor());
    cv::Mat frame = i420Of(halves(kSize, {0, 150, 110})), keyed;
    cv::Mat chroma = frame.rowRange(kSize.height, frame.rows);
    // Doubles each chroma value's distance from 128, so 100 becomes 72. `chroma` is a view of the
    // rows below the luma, and converting it onto itself with the same type changes `frame`.
    chroma.convertTo(chroma, -1, 2, -128);
    // The conversion ends in bytes and so clips what RGB cannot hold. The key is therefore the
    // colour as seen on a screen, not the stronger one in the frame.
    const cv::Vec4b shown = bgraOf(frame).at<cv::Vec4b>(0, 0);
    for (ChromaKeyFilterWrapper* const each : {&keyer, &onProcessor}) {
        ASSERT_OK(each->SetKeyColor({double(shown[2]), double(shown[1]), double(shown[0])}));
        ASSERT_OK(each->SetBackGroundImg(plain(kBlue)));
        ASSERT_OK(each->ApplyFilter(frame, {13, 35, 30, 20}, keyed));
        EXPECT_LE(farthestFrom(kBlue, left(bgraOf(keyed))), 2);
    }
}

TEST_F(OnVulkan, EachSlotKeepsItsOwnFrameSizeAndBackground) {
    const cv::Scalar colors[] = {{255, 0, 0}, {0, 0, 255}, {255, 255, 255}, {90, 20, 90}};
    for (int round = 0; round < 2; ++round) {
        // Slot 1 gets 40x20 in the first round and 40x50 in the second, so each slot has to cope
        // with a new size.
        const auto sizeOf = [round](int slot) { return cv::Size(32 + 8 * slot, 20 + 30 * round); };
        for (int slot = 0; slot < 4; ++slot) {
            // The background is replaced before each start, yet a slot must show the one that was
            // set when its own work began. The widths 3, 3, 4, 4 replace it both by an equal size
            // and by another.
            ASSERT_OK(keyer.SetBackGroundImg(plain(colors[slot], {3 + slot / 2, 3})));
            start(halves(sizeOf(slot)), slot);
        }
        // Fetched in another order than started, so that no slot can lean on its neighbour being
        // done.
        for (const int slot : {3, 0, 2, 1}) {
            const cv::Mat keyed = resultOf(slot);
            ASSERT_EQ(keyed.size(), sizeOf(slot));
            EXPECT_LE(farthestFrom(colors[slot], left(keyed)), 2);
        }
    }
    // Work that nobody fetches is overtaken by another size, and then by the keyer's end.
    start(halves({200, 200}), 0);
    start(halves({100, 100}), 0);
    start(halves({200, 200}), 1);
    ASSERT_OK(keyer.InitV3());
}

TEST_F(OnVulkan, RefusesCallsOutOfTurn) {
    cv::Mat keyed;
    EXPECT_EQ(ChromaKeyFilterWrapper().SetKeyColor(kBlue).code, Status::kInvalidParam);
    EXPECT_EQ(keyer.SetPixelFormat(ePixelFormat::NV12).message, "Only BGRA32 and YUV420 are supported");
    EXPECT_EQ(keyer.SetBackGroundImg({}).message, "Background image is empty");
    // Has to come before the uploads: further down the same call succeeds, with only refused calls
    // in between.
    EXPECT_EQ(keyer.WaitForSlot(0).message, "Frame slots not initialized");
    // The pixel format is still YUV420 here, as the switch to NV12 was refused, so a BGRA frame
    // does not fit.
    EXPECT_EQ(keyer.UploadFrame(halves(kSize), {1, 1, 1, 1}, 0).message, "Unsupported image format");
    for (const int slot : {-1, 4}) {
        EXPECT_EQ(keyer.UploadFrame(i420Of(halves(kSize)), {1, 1, 1, 1}, slot).message, "Invalid slot_id");
        EXPECT_EQ(keyer.DownloadResult(keyed, slot).message, "Invalid slot_id");
    }
    EXPECT_EQ(keyer.ProcessAsync(0).message, "Input slot not ready");
    EXPECT_OK(keyer.WaitForSlot(0));
    start(halves(kSize), 0);
    EXPECT_OK(keyer.DownloadResult(keyed, 0));
    // A result can be fetched once; a second download needs new work in the slot.
    EXPECT_EQ(keyer.DownloadResult(keyed, 0).code, Status::kException);
}

TEST_F(OnVulkan, WorkThatFailsOrHangsGivesNoPictureAndNoEndlessWait) {
    cv::Mat keyed;
    start(halves(kSize), 0);
    // VK_TIMEOUT is a positive code, so a check for negative results alone would take it for
    // success. The limit must be finite, or a hung device would block the caller for good.
    qorm::vk.vkWaitForFences = [](VkDevice, std::uint32_t, const VkFence*, VkBool32, std::uint64_t limit) {
        EXPECT_LT(limit, UINT64_MAX);
        return VK_TIMEOUT;
    };
    EXPECT_FALSE(keyer.DownloadResult(keyed, 0).ok());
    EXPECT_FALSE(keyer.SetBackGroundImg(plain(kBlue)).ok());
    qorm::vk.vkWaitForFences = ValidatedVulkan::real.vkWaitForFences;
    // The timeout must not use up the slot: once the real function is back, the same work can
    // still be fetched.
    EXPECT_LE(farthestFrom(kSkin, right(resultOf(0))), 2);

    qorm::vk.vkQueueSubmit = [](VkQueue, std::uint32_t, const VkSubmitInfo*, VkFence) {
        return VK_ERROR_DEVICE_LOST;
    };
    ASSERT_OK(keyer.UploadFrame(i420Of(halves(kSize)), {77, 9, 10, 50}, 0));
    EXPECT_EQ(keyer.ProcessAsync(0).code, Status::kVulkanError);
    // Nothing was submitted, so there is nothing to wait for, and the slot must not count as busy.
    EXPECT_OK(keyer.WaitForSlot(0));
    EXPECT_EQ(keyer.DownloadResult(keyed, 0).message, "Slot not ready for download");
}

TEST_F(OnVulkan, FallsBackToTheSimpleKeyerWhereVulkanIsUnusable) {
    qorm::vk.vkCreateSampler = [](VkDevice, const VkSamplerCreateInfo*, const VkAllocationCallbacks*,
                                  VkSampler*) { return VK_ERROR_OUT_OF_HOST_MEMORY; };
    // The fixture has already set this keyer up with a working sampler; the second call has to
    // succeed without one.
    ASSERT_OK(keyer.InitV3());
    cv::Mat keyed;
    ASSERT_OK(keyer.ApplyFilter(halves(kSize), {40, 8, 10, 0}, keyed));
    // The norm takes in alpha, so the screen is transparent black, as the simple keyer leaves it.
    // The calls for slots have no such substitute and report errors.
    EXPECT_EQ(cv::norm(left(keyed)), 0);
    EXPECT_EQ(keyer.UploadFrame(i420Of(halves(kSize)), {1, 1, 1, 1}, 0).code, Status::kUninitialized);
    EXPECT_EQ(keyer.ProcessAsync(0).code, Status::kVulkanError);
}

}  // namespace

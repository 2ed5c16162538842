/*
 * Takes the background blur from model to finished picture, with fake models whose person, depths
 * and failures are known beforehand. Most frames are noise: where it stays bit for bit the picture
 * is sharp, and where it turns into an even grey it is blurred. With BokehContext the order is
 * Open, BokehContextProcess, GetResult, BlurImage, the picture and its map going from one to the
 * next. BokehWrapper joins these steps in Process, gives a frame back one call later, and is tried
 * with and without Vulkan.
 */
#include <atomic>
#include <vector>

#include <gtest/gtest.h>
#include <opencv2/imgproc.hpp>

#include "blur/pictures.h"
#include "effects/blur/bokeh_context.h"
#include "effects/blur/bokeh_wrapper.h"
#include "effects/blur/depth/depth_estimator.h"
#include "effects/blur/gpu/image_blur_vk.h"
#include "effects/blur/i420.h"
#include "vision/matting/segmentor.h"

using namespace vexa::bokeh;
using zurn::bokeh_blur::BokehWrapper;

namespace {

// A failing fake gives this number, and the caller must get the same one back.
constexpr int kBroken = 25;
const cv::Size kSize(640, 360);

/// Sees a person in the left third of each frame, or in the right one.
struct SideSegmentor final : vexa::Segmentor {
    int GetStatus() const override { return status; }
    cv::Size GetInputSize() const override { return {90, 50}; }
    int Segment(const cv::Mat&, vexa::SegmentationResult* result) override {
        if (code != 0) return code;
        result->mask = cv::Mat::zeros(GetInputSize(), CV_32F);
        // 30 of 90 columns are 213 of 640 in the frame. side() looks at the outer 160 only, which
        // leaves 53 columns for the soft edge of the matte.
        result->mask.colRange(left ? cv::Range(0, 30) : cv::Range(60, 90)) = 1;
        return 0;
    }
    int status = 0;
    int code = 0;
    bool left = true;
};

struct Wall final : vexa::DepthEstimator {
    int GetStatus() const override { return 0; }
    int Estimate(const cv::Mat&, cv::Mat& depth) override {
        ++estimates;
        if (code != 0) return code;
        depth = cv::Mat(50, 90, CV_32F, distance);
        depth.colRange(0, 30) = 0.5;
        return 0;
    }
    double distance = 5;
    // Atomic, so that a test may set or read them while an estimate runs on another thread.
    std::atomic<int> code = 0;
    std::atomic<int> estimates = 0;
};

// A frame of one channel is taken for I420, and only its luma is looked at. The result is a view
// of the pixels, so it must be cloned to outlive a change of them.
cv::Mat side(const cv::Mat& frame, bool left) {
    const cv::Mat picture = frame.channels() == 1 ? qorm::I420Planes(frame).y : frame;
    return picture.colRange(left ? cv::Range(0, picture.cols / 4)
                                 : cv::Range(picture.cols * 3 / 4, picture.cols));
}

/// The person is untouched, and of the room's noise little is left.
void expectBlurred(const cv::Mat& result, const cv::Mat& original, bool personLeft = true) {
    ASSERT_EQ(result.size(), original.size());
    EXPECT_EQ(difference(side(result, personLeft), side(original, personLeft)), 0);
    cv::Scalar mean, deviation;
    cv::meanStdDev(side(result, !personLeft), mean, deviation);
    // Even noise from 0 to 255 has a deviation of about 74 and a mean of 127.5. Averaging many
    // pixels lowers the first and leaves the second. Of a BGR picture only the first channel is
    // looked at.
    EXPECT_LT(deviation[0], 10);
    EXPECT_NEAR(mean[0], 128, 10);
}

class Blur : public testing::Test {
protected:
    std::shared_ptr<SideSegmentor> segmentor = std::make_shared<SideSegmentor>();
    std::shared_ptr<Wall> wall = std::make_shared<Wall>();
    cv::Mat frame = noiseI420(kSize), out, map;
};

TEST_F(Blur, BlursAndReplacesAllButThePersonInEachModeAndFormat) {
    for (const auto format : {vexa::ImageFormat::I420, vexa::ImageFormat::Bgr}) {
        if (format == vexa::ImageFormat::Bgr) cv::randu(frame = cv::Mat(cv::Size(360, 640), CV_8UC3), 0, 256);
        for (const auto mode : {BlurMode::Depth, BlurMode::PersonLarge, BlurMode::PersonSmall}) {
            SCOPED_TRACE(static_cast<int>(mode));
            BokehContext context({.blur_mode = mode, .image_format = format});
            ASSERT_EQ(context.Open(segmentor, wall), 0);
            ASSERT_EQ(context.BokehContextProcess(frame, 8, out), 0);
            context.GetResult(out, map);
            ASSERT_EQ(context.BlurImage(out, map, 8), 0);
            expectBlurred(out, frame);
            if (mode == BlurMode::Depth) continue;

            const cv::Mat background(frame.size(), frame.type(), cv::Scalar::all(128));
            // BackGroundCap writes into its first argument, so it gets a copy, and the frame stays
            // for the comparison.
            ASSERT_EQ(context.BackGroundCap(out = frame.clone(), background, map), 0);
            EXPECT_EQ(difference(side(out, true), side(frame, true)), 0);
            EXPECT_EQ(difference(side(out, false), side(background, false)), 0);
            // 90 rows don't match the 540 of the I420 frame or the 640 of the BGR one, so the
            // background is refused.
            EXPECT_EQ(context.BackGroundCap(out, background.rowRange(0, 90), map), 3);
        }
    }
}

TEST_F(Blur, BeforeAPictureThePersonKeepsTheOutlineThatTheCameraSaw) {
    constexpr int kRadius = 100, kPerson = 50, kWall = 200, kBackground = 120;
    const auto circleBefore = [](int value) {
        cv::Mat picture(kSize.height * 3 / 2, kSize.width, CV_8U, cv::Scalar(value));
        cv::circle(picture, kSize / 2, kRadius, kPerson, cv::FILLED);
        return picture;
    };
    cv::Mat matte;
    // The comparison gives 0 or 255, hence the scaling to 0 or 1. Shrinking by area then gives a
    // matte pixel the person's share of its block of 8 by 8.
    cv::Mat mask = qorm::I420Planes(frame = circleBefore(kWall)).y == kPerson;
    mask.convertTo(mask, CV_32F, 1.0 / 255);
    cv::resize(mask, matte, {80, 45}, 0, 0, cv::INTER_AREA);
    ASSERT_EQ(
        BokehContext({}).BackGroundCap(frame, cv::Mat(frame.size(), CV_8U, cv::Scalar(kBackground)), matte),
        0);
    // A person's pixel taken for background is off by 120 - 50 = 70, so the sum divided by 70
    // counts wrong pixels. Divided by the circle's length, about 628, it is the mean width of the
    // error along the outline.
    const double wrong =
        cv::norm(qorm::I420Planes(frame).y, qorm::I420Planes(circleBefore(kBackground)).y, cv::NORM_L1) /
        (kBackground - kPerson);
    EXPECT_LT(wrong / (2 * CV_PI * kRadius), 1);  // Pixels; the matte has one for each eight.
}

TEST_F(Blur, TheDepthModeHidesDetailsOfTheSameShareOfThePictureAtEverySize) {
    for (const cv::Size size : {kSize, cv::Size(1920, 1080), cv::Size(1088, 1920)}) {
        SCOPED_TRACE(size);
        // One noise sample covers 2 by 2 pixels at 640 by 360, but 6 by 6 at 1920 by 1080. A
        // radius of 12 taken as plain pixels would blur the larger picture less.
        cv::resize(noiseI420({320, 180}), frame, {size.width, size.height * 3 / 2}, 0, 0, cv::INTER_NEAREST);
        BokehContext context({.blur_mode = BlurMode::Depth});
        ASSERT_EQ(context.Open(segmentor, wall), 0);
        ASSERT_EQ(context.BokehContextProcess(frame, 12, out), 0);
        context.GetResult(out, map);
        ASSERT_EQ(context.BlurImage(out, map, 12), 0);
        expectBlurred(out, frame);
    }
}

TEST_F(Blur, TheStrongestBlurHidesWhatIsNearAsWellAsWhatIsFar) {
    // Only the wall's distance and the radius differ between the calls, so a difference in the
    // results comes from them alone.
    const auto blurred = [&](double distance, int radius) {
        wall->distance = distance;
        BokehContext context({.blur_mode = BlurMode::Depth});
        EXPECT_EQ(context.Open(segmentor, wall), 0);
        EXPECT_EQ(context.BokehContextProcess(frame, radius, out), 0);
        context.GetResult(out, map);
        EXPECT_EQ(context.BlurImage(out, map, radius), 0);
        return side(out, false).clone();
    };
    constexpr double kNear = 1, kFar = 5;
    EXPECT_EQ(difference(blurred(kNear, kLargestRadius), blurred(kFar, kLargestRadius)), 0);
    EXPECT_GT(difference(blurred(kNear, kLargestRadius / 2), blurred(kFar, kLargestRadius / 2)), 0);
}

TEST_F(Blur, TellsWhenAModelFails) {
    BokehContext context({.blur_mode = BlurMode::Depth});
    EXPECT_EQ(context.Open(segmentor), kModelNotReady);
    segmentor->status = kBroken;
    EXPECT_EQ(context.Open(segmentor, wall), kModelNotReady);
    EXPECT_EQ(context.BokehContextProcess(frame, 8, out), kModelNotReady);
    segmentor->status = 0;
    ASSERT_EQ(context.Open(segmentor, wall), 0);

    EXPECT_EQ(context.BokehContextProcess({}, 8, out), 3);
    segmentor->code = kBroken;
    // With radius 0 the result is 0 although the segmentor would fail if it were asked.
    EXPECT_EQ(context.BokehContextProcess(frame, 0, out), 0);  // Switched off.
    // No matte has been made so far that could serve instead, so the segmentor's code comes back.
    EXPECT_EQ(context.BokehContextProcess(frame, 8, out), kBroken);
    segmentor->code = 0;
    wall->code = kBroken + 1;
    EXPECT_EQ(context.BokehContextProcess(frame, 8, out), kBroken + 1);
    wall->code = 0;
    EXPECT_EQ(context.BokehContextProcess(frame, 8, out), 0);
    segmentor->code = kBroken;  // The matte before serves.
    EXPECT_EQ(context.BokehContextProcess(frame, 8, out), 0);
}

TEST_F(Blur, EstimatesTheDepthOfEachThirdFrame) {
    BokehContext context({.blur_mode = BlurMode::Depth});
    ASSERT_EQ(context.Open(segmentor, wall), 0);
    for (int count = 0; count < 30; ++count)
        ASSERT_EQ(context.BokehContextProcess(frame, 8, out), 0);
    // 30 frames with an estimate at each third make 10, and one more is allowed.
    EXPECT_GE(wall->estimates, 10);
    EXPECT_LE(wall->estimates, 11);
}

enum class Road { Processor, Vulkan, FailingVulkan };
// Looked up by the place in testing::Values, not by the value of Road, so the lists must keep the
// same order.
constexpr const char* kRoadNames[] = {"Processor", "Vulkan", "FailingVulkan"};

/// Set up for another size than the frames have, it refuses each of them.
struct FailingVulkan final : qorm::ImageBlurVK {
    // Frames of 640 by 360 meet an engine for 320 by 180. The refusal thus comes with the frame,
    // after InitBlur has succeeded.
    qorm::Status Init(int width, int height, bool highlight, BlurMode mode) override {
        return ImageBlurVK::Init(width / 2, height / 2, highlight, mode);
    }
};

class Wrapper : public Blur, public testing::WithParamInterface<Road> {
protected:
    void SetUp() override {
        ASSERT_EQ(wrapper.CreateBokehContext({}, segmentor, nullptr), 0);
        ASSERT_TRUE(wrapper.InitBlur(kSize.width, kSize.height, false, BlurMode::PersonSmall).ok());
    }

    BokehWrapper wrapper{GetParam() == Road::Processor ? nullptr
                         : GetParam() == Road::Vulkan  ? std::make_shared<qorm::ImageBlurVK>()
                                                       : std::make_shared<FailingVulkan>()};
};

TEST_P(Wrapper, GivesEachFrameOneCallLaterBlurredByItsOwnMap) {
    const std::vector frames{noiseI420(kSize), noiseI420(kSize), noiseI420(kSize)};
    ASSERT_EQ(wrapper.Process(frames[0].clone(), out, 8), 0);
    EXPECT_EQ(difference(out, frames[0]), 0);
    for (std::size_t next = 1; next <= frames.size(); ++next) {
        // Meant for the frame that goes in now, while the one that comes out was seen a call
        // before. Frames 0, 1 and 2 have their person left, right and left, so the map of a
        // neighbouring frame would blur the wrong side.
        segmentor->left = next % 2 == 0;
        ASSERT_EQ(wrapper.Process(next < frames.size() ? frames[next].clone() : cv::Mat(), out, 8), 0);
        expectBlurred(out, frames[next - 1], next % 2 == 1);
    }
    EXPECT_FALSE(wrapper.frameWaits());
    EXPECT_EQ(wrapper.usesGpu(), GetParam() == Road::Vulkan);
}

TEST_P(Wrapper, GivesNoFrameWhenItFails) {
    segmentor->code = kBroken;
    for (int call = 0; call < 2; ++call) {
        EXPECT_EQ(wrapper.Process(frame, out, 8), kBroken);
        EXPECT_TRUE(out.empty());
    }
    segmentor->code = 0;
    ASSERT_EQ(wrapper.Process(frame, out, 8), 0);
    // Unlike BokehContextProcess, the wrapper takes radius 0 for a failure, and the frame that
    // waits isn't given out either.
    EXPECT_NE(wrapper.Process(frame, out, 0), 0);
    EXPECT_TRUE(out.empty());
    EXPECT_FALSE(wrapper.InitBlur(641, 360, false, BlurMode::PersonSmall).ok());
    EXPECT_FALSE(wrapper.frameWaits());
}

INSTANTIATE_TEST_SUITE_P(Roads, Wrapper, testing::Values(Road::Processor, Road::Vulkan, Road::FailingVulkan),
                         [](const auto& info) { return kRoadNames[info.index]; });

}  // namespace

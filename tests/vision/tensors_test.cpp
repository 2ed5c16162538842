/*
 * Pins down the step between pictures and network tensors: feature maps become images, images
 * become input tensors, interleaved pixels become planes, and I420 pictures are resized. Expected
 * values are written out by hand or worked out by a plain formula beside the call. Random pictures
 * come from noise, and floatsOf flattens a result into one list for comparison. Return codes are
 * compared as exact numbers, so a changed code breaks a test just as a changed pixel does.
 */
#include <gmock/gmock.h>
#include <opencv2/imgproc.hpp>

#include "vision/tensors/util_functions.h"

using namespace vexa;
using namespace vexa::util;
using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

namespace {

constexpr float kMean[] = {0.1F, 0.5F, 0.7F};
constexpr float kNormal[] = {2, 3, 0.25F};

cv::Mat noise(cv::Size size, int type) {
    cv::Mat image(size, type);
    cv::randu(image, 0, 256);
    return image;
}

// A new shape with another number of rows needs gapless data, which clone provides even when the
// image is a view into a larger one.
std::vector<float> floatsOf(const cv::Mat& image) {
    return image.clone().reshape(1, 1);
}

TEST(FeatureMap, GivesTheSameImageFromEitherLayout) {
    std::vector<float> planar = {1, 2, 3, 4, 5, 6, 11, 12, 13, 14, 15, 16};
    // Pairs planar[i] with planar[i + 6]: 1 with 11, 2 with 12, and so on.
    std::vector<float> interleaved = {1, 11, 2, 12, 3, 13, 4, 14, 5, 15, 6, 16};
    // The same 2 channels of 2 rows by 3 columns are written {1, 2, 2, 3} here and {1, 2, 3, 2}
    // for the NHWC map.
    const MNNFeatureMap planes({.shape = {1, 2, 2, 3}, .memory = std::as_writable_bytes(std::span(planar))},
                               true);
    const DenseFeatureMap pixels(interleaved.data(), {1, 2, 3, 2}, DimensionType::NHWC);
    std::ranges::fill(planar, 0);  // The map has its own copy.

    cv::Mat images[4];
    ASSERT_EQ(FeatureMap2Mat(planes, images[0], 2), 0);
    ASSERT_EQ(FeatureMap2Mat(pixels, images[1], 2), 0);
    ASSERT_EQ(ConvertFeatureMap2Mat(planes, TensorLayout::Planar, images[2]), 0);
    ASSERT_EQ(ConvertFeatureMap2Mat(pixels, TensorLayout::Interleaved, images[3]), 0);
    for (const cv::Mat& image : images) {
        EXPECT_EQ(image.size(), cv::Size(3, 2));
        EXPECT_EQ(floatsOf(image), interleaved);
    }
    // Asking for one of the two channels gives the first plane, while asking for three is refused
    // with 109.
    ASSERT_EQ(FeatureMap2Mat(pixels, images[0], 1), 0);
    EXPECT_THAT(floatsOf(images[0]), ElementsAre(1, 2, 3, 4, 5, 6));
    EXPECT_EQ(FeatureMap2Mat(pixels, images[0], 3), 109);
    EXPECT_EQ(ConvertFeatureMap2Mat(pixels, TensorLayout{2}, images[0]), 3);
}

TEST(FeatureMap, WidensHalvesExactlyAndFillsAShortShapeWithOnes) {
    using half_float::half;
    // Above 2048 a half can hold even numbers only. 2049 and 2051 lie midway between two of them
    // and go to 2048 and 2052, the neighbours with an even last bit. 0x1p-24 is the smallest
    // positive half and 65504 the largest finite one.
    const half values[] = {half(1.0F),    half(-0.333251953125F), half(2049.0F),
                           half(2051.0F), half(0x1p-24F),         half(65504.0F)};
    cv::Mat image;
    ASSERT_EQ(FeatureMap2Mat(trt::TensorRTFeatureMap(values, {2, 3}), image, 1), 0);
    EXPECT_EQ(image.size(), cv::Size(3, 2));
    EXPECT_THAT(floatsOf(image), ElementsAre(1, -0.333251953125F, 2048, 2052, 0x1p-24F, 65504));
}

TEST(PrepareInputTensor, EqualsItsFormulaInEveryForm) {
    const cv::Mat image =
        noise({50, 4}, CV_8UC3)(cv::Rect(1, 0, 37, 3));  // Rows with gaps, and no whole blocks.
    cv::Mat withAlpha;
    cv::cvtColor(image, withAlpha, cv::COLOR_BGR2BGRA);
    for (const TensorLayout layout : {TensorLayout::Planar, TensorLayout::Interleaved}) {
        for (const bool swap : {false, true}) {
            const InputForm form{layout, 1.0F / 255, kMean, kNormal, swap};
            std::vector<float> expected(3 * image.total());
            // Walks through the values in interleaved order. With 37 * 3 = 111 pixels, i = 4 is
            // channel 1 of pixel 1: it belongs at 4 when interleaved and at 111 + 1 = 112 when
            // planar.
            for (std::size_t i = 0; i < expected.size(); ++i) {
                const int pixel = static_cast<int>(i / 3), c = static_cast<int>(i % 3);
                // Swapping changes which channel is read; mean and normal stay with the output
                // position c. Unswapped, a 255 in channel 0 gives (1 - 0.1) * 2 = 1.8.
                const float x = image.at<cv::Vec3b>(pixel / 37, pixel % 37)[swap ? 2 - c : c];
                expected[layout == TensorLayout::Planar ? c * image.total() + pixel : i] =
                    x * (form.scale * kNormal[c]) - kNormal[c] * kMean[c];
            }
            for (const cv::Mat& source : {image, withAlpha}) {
                // Starts with the wrong size and type, so the call has to replace both.
                cv::Mat input(1, 1, CV_8U);
                ASSERT_EQ(PrepareInputTensor(source, image.size(), input, form), 0);
                EXPECT_THAT(floatsOf(input), Pointwise(FloatNear(1e-5F), expected));
            }
        }
    }
}

TEST(PrepareInputTensor, ResizesColourImagesAndRefusesOthers) {
    const InputForm form{.mean = kMean, .normal = kNormal};
    cv::Mat input;
    // An empty picture is 2; grey pictures, 16-bit samples and a form without mean and normal are
    // 3. After these calls the output must still be empty.
    EXPECT_EQ(PrepareInputTensor({}, {4, 2}, input, form), 2);
    EXPECT_EQ(PrepareInputTensor(noise({4, 2}, CV_8UC1), {4, 2}, input, form), 3);
    EXPECT_EQ(PrepareInputTensor(noise({4, 2}, CV_16UC3), {4, 2}, input, form), 3);
    EXPECT_EQ(PrepareInputTensor(noise({4, 2}, CV_8UC3), {4, 2}, input, {}), 3);
    EXPECT_TRUE(input.empty());

    const cv::Mat large = noise({8, 4}, CV_8UC3);
    const cv::Mat before = large.clone();
    ASSERT_EQ(PrepareInputTensor(large, {4, 2}, input, form), 0);
    // Halving both sides makes the first output pixel the mean of a 2 by 2 block. The tolerance
    // leaves room for rounding that mean by 0.5, doubled by kNormal[0].
    EXPECT_NEAR(input.ptr<float>()[0], (cv::mean(large(cv::Rect(0, 0, 2, 2)))[0] - kMean[0]) * kNormal[0],
                1.01);
    EXPECT_EQ(cv::norm(large, before), 0);
}

TEST(HWC2CHW, CopiesPlanesOnlyWhereTheyFit) {
    const cv::Mat pixels = (cv::Mat_<cv::Vec2f>(1, 2) << cv::Vec2f(1, 11), cv::Vec2f(2, 12));
    cv::Mat planes;
    // An empty output has no position 5, so it stays empty; position 0 lets the call allocate it.
    HWC2CHW(pixels, planes, 5);
    EXPECT_TRUE(planes.empty());
    HWC2CHW(pixels, planes, 0);
    EXPECT_THAT(floatsOf(planes), ElementsAre(1, 2, 11, 12));

    // Four floats from position 1 fill places 1 to 4 of the six. From position 3 they would end at
    // 7, so the second call must change nothing.
    cv::Mat batch = cv::Mat::zeros(1, 6, CV_32F);
    HWC2CHW(pixels, batch, 1);
    HWC2CHW(pixels, batch, 3);
    EXPECT_THAT(floatsOf(batch), ElementsAre(0, 1, 2, 11, 12, 0));
}

TEST(ResizeI420, KeepsThePlanesApart) {
    // A single colour makes Y, U and V constant, so a sample taken from the neighbouring plane
    // shows up as a wrong value.
    const auto flat = [](cv::Size size) {
        cv::Mat image;
        cv::cvtColor(cv::Mat(size, CV_8UC3, {200, 30, 90}), image, cv::COLOR_BGR2YUV_I420);
        return image;
    };
    cv::Mat resized;
    // The height counts the rows of all planes: 416 for the picture plus 208 for U and V make 624.
    // The source's U plane has 361 rows of 640 bytes, which is 180.5 rows of 1280.
    ResizeI420(flat({1280, 722}), resized, 224, 624);  // Its U plane ends in the middle of a row.
    ASSERT_EQ(resized.size(), cv::Size(224, 624));
    EXPECT_EQ(cv::norm(resized, flat({224, 416})), 0);
    // Source and result are the same image here. The odd 11 by 10 comes down to 10 columns and 9
    // rows, a picture of 10 by 6.
    ResizeI420(resized, resized, 11, 10);
    EXPECT_LE(cv::norm(resized, flat({10, 6}), cv::NORM_INF), 2);  // Means are rounded down.
}

}  // namespace

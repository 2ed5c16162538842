/*
 * Checks the resizer and the steps before and after a network: bilinear resizing to packed and
 * planar pixels, colour order, normalisation, borders, and the way boxes and key points return to
 * frame coordinates. Expected values come from OpenCV or from arithmetic on frames of one flat
 * colour and on feature maps with a few planted cells. A `DataProcess` carries the scale from one
 * step to the next, so the post-processing tests first call `SetScale` or `PreProcess` on the same
 * object. Refused input is checked by its status and its logged line.
 */
#include "tracking/detection/data_process.h"

#include "planted.h"
#include "support/networks.h"
#include "tracking/detection/resize/resize_u8c3.h"

using namespace vexa;
using namespace vexa::mmdet;
using namespace testing;
using enum PixelFormat;

namespace {

const HeadParam kPoseHead{.num_classes = 1, .center_offset = 0.5f, .head_type = HeadType::KYOLOv8KptHead};

cv::Mat resized(const cv::Mat& image, cv::Size size, const ResizeU8C3Param& param) {
    cv::Mat result(size, CV_8UC3);
    EXPECT_EQ(util::ResizeU8C3(image.data, result.data, image.size(), size, param), 0);
    return result;
}

TEST(Resize, AgreesWithOpenCvHoweverTheRowsAreShared) {
    const cv::Mat image = portrait();
    for (const cv::Size size : {cv::Size(97, 41), cv::Size(700, 501), cv::Size(1, 1), image.size()}) {
        cv::Mat expected;
        cv::resize(image, expected, size);
        // The task count must not change the picture, and 60 tasks are more than the 41 rows or
        // the single row of two of the targets. A new size may round one level away from OpenCV,
        // while an unchanged size has to come out exactly.
        for (const int tasks : {0, 4, 60})
            EXPECT_LE(cv::norm(resized(image, size, {.taskCount = tasks}), expected, cv::NORM_INF),
                      size == image.size() ? 0 : 1)
                << size;
    }
    EXPECT_EQ(resized(image, {1, 1}, {.alignCorners = true}).at<cv::Vec3b>(0), image.at<cv::Vec3b>(0));
    EXPECT_EQ(resized(image, {5, 5}, {.alignCorners = true}).at<cv::Vec3b>(4, 4),
              image.at<cv::Vec3b>(287, 511));
}

TEST(Resize, PadsSwapsAndFillsSeparatePlanes) {
    // The smaller scale wins and odd borders round down. 192 x 108 shrinks to 64 x 36, which
    // leaves 29 rows, 14 of them above. 10 x 20 grows by 3.25 to 32.5 x 65, rounded to 33 columns
    // with 15 to the left. 900 x 1 would shrink to 0.07 rows but keeps one.
    for (const auto& [from, content] : {std::pair{cv::Size(192, 108), cv::Rect(0, 14, 64, 36)},
                                        {{10, 20}, {15, 0, 33, 65}},
                                        {{900, 1}, {0, 32, 64, 1}}}) {
        cv::Mat expected(65, 64, CV_8UC3, cv::Scalar::all(7));
        expected(content) = cv::Scalar(30, 20, 10);
        const cv::Mat image(from, CV_8UC3, cv::Scalar(10, 20, 30));
        EXPECT_EQ(cv::norm(resized(image, {64, 65}, {.keepRatio = true, .swap = true, .fill = 7}), expected),
                  0)
            << from;
    }
    const std::uint8_t pixel[]{10, 20, 30};
    std::uint8_t a = 0, b = 0, c = 0;
    ASSERT_EQ(BilinearResizeU8C3({pixel, {1, 1}, 3}, {nullptr, {&a, &b, &c}, {1, 1}, 1}, {.planar = true}),
              0);
    EXPECT_THAT((std::array{a, b, c}), ElementsAre(10, 20, 30));
}

TEST(Resize, RefusesWhatDoesNotFit) {
    std::uint8_t pixel[3]{};
    // A row of 640 pixels takes 1920 bytes and one of 100 takes 300, so 1919 and 299 are one byte
    // short. A step of 1200 would suit 100 float pixels, which leaves the target's byte type as
    // the reason to refuse. The buffer holds 3 bytes, so a refusal has to come before pixels are
    // touched.
    const auto logOf = [&](int sourceStep, int targetStep, bool normalize) {
        return outputOf([&] {
            EXPECT_EQ(BilinearResizeU8C3({pixel, {640, 1}, sourceStep}, {pixel, {}, {100, 1}, targetStep},
                                         {.normalize = normalize}),
                      -1);
        });
    };
    EXPECT_THAT(logOf(1920, 1200, true), HasSubstr("must be float32 when doing normalize"));
    EXPECT_THAT(logOf(1920, 299, false), HasSubstr("tar_step must >= 300"));
    EXPECT_THAT(logOf(1919, 300, false), HasSubstr("src_step must >= 1920"));
}

TEST(PreProcess, NormalisesEachColourWithItsOwnValuesOnEveryPath) {
    struct Case {
        PixelFormat source, model;
        bool centred;
        float firstRowsRed;
    };
    for (const Case& each :
         {Case{Bgr, RgbPlanes, true, 113}, Case{Rgb, RgbPlanes, true, 113}, Case{Rgb, BgrPlanes, true, 113},
          Case{Bgr, BgrPlanes, true, 113}, Case{Bgra, RgbPlanes, true, 126}, Case{Bgra, BgrPlanes, true, 126},
          Case{Bgr, RgbPlanes, false, 100}, Case{Bgr, BgrPlanes, false, 100}}) {
        MMDetectionConfig config = smallConfig(kPoseHead, each.centred);
        config.pre_process = {
            .detect_format = false, .input_format = each.source, .model_format = each.model};
        // Red is 101, green 52 and blue 23 in whichever order the frame stores them. They become
        // (101 - 1) x 1 = 100, (52 - 2) x 0.5 = 25 and (23 - 3) x 0.25 = 5, so a mean or factor
        // used for the wrong colour shows up.
        const cv::Mat wider(18, 80, each.source == Bgra ? CV_8UC4 : CV_8UC3,
                            each.source == Rgb ? cv::Scalar(101, 52, 23) : cv::Scalar(23, 52, 101));
        cv::Mat input;
        ASSERT_EQ(DataProcess(config, true, EngineType::MNN).PreProcess(wider.colRange(0, 64), input), 0);
        const int red = each.model == RgbPlanes ? 0 : 2;
        // The planes follow one another, each with 16 rows of 32 floats. The 18 frame rows shrink
        // to 9, so row 8 shows the picture in both layouts. Row 0 is border when centred, 114 - 1
        // = 113 for frames of three channels, and picture otherwise.
        const auto at = [&](int plane, int row) { return input.ptr<float>()[(plane * 16 + row) * 32 + 5]; };
        EXPECT_THAT((std::array{at(red, 8), at(1, 8), at(2 - red, 8), at(red, 0)}),
                    ElementsAre(100, 25, 5, each.firstRowsRed));
    }
}

TEST(PreProcess, RefusesFramesThatItCannotConvert) {
    const auto refusal = [](const PreProcessParam& settings, const cv::Mat& frame, int status) {
        MMDetectionConfig config = smallConfig(kPoseHead);
        config.pre_process = settings;
        DataProcess process(config, true, EngineType::MNN);
        cv::Mat input;
        return outputOf([&] {
            EXPECT_EQ(process.PreProcess(frame, input), status);
            EXPECT_EQ(process.PreProcessCornerPadding(frame, input), status);
            EXPECT_TRUE(input.empty());
        });
    };
    const cv::Mat frame = cv::Mat::zeros(9, 9, CV_8UC3);
    EXPECT_THAT(refusal({}, {}, 2), HasSubstr("input image is empty!"));
    EXPECT_THAT(refusal({}, cv::Mat::zeros(9, 9, CV_32FC3), 3), HasSubstr("unsupported input image format"));
    EXPECT_THAT(refusal({.detect_format = false}, cv::Mat::zeros(9, 9, CV_8UC1), 3),
                HasSubstr("unsupported input image format"));
    EXPECT_THAT(refusal({.detect_format = false, .input_format = PixelFormat{3}}, frame, 3),
                HasSubstr("unsupport input"));
    EXPECT_THAT(refusal({.model_format = Bgra}, frame, 3), HasSubstr("unsupported output image format: 9"));
}

TEST(PostProcess, DropsAFindWhoseKeyPointIsNoNumber) {
    DataProcess process(smallConfig(kPoseHead), true, EngineType::MNN);
    process.SetScale({32, 16});
    // Cell 0 has the better score, 0.95 against 0.88, and a finite box, so its key point is the
    // reason to drop it. Cell 3 is centred on (28, 4) and reaches 0.5 x 8 = 4 pixels to each side,
    // which gives 24 0 8 8.
    const HeadOutputs outputs{smallMaps(1, -20, {{0, 0, 0, {3}}, {0, 3, 0, {2}}}), smallMaps(4, 0.5),
                              smallMaps(3, 0, {{0, 0, 0, {NAN}}})};
    Detections found;
    ASSERT_EQ(process.PostProcess({32, 16}, outputs, {}, found), 0);
    EXPECT_THAT(linesOf(found), ElementsAre("a 0.88 24 0 8 8 (24 0)"));
}

TEST(PostProcess, TakesTheBorderThatTheFrameReallyHas) {
    DataProcess process(smallConfig(kPoseHead), true, EngineType::MNN);
    process.SetScale({64, 25});  // Its 12.5 rows become 13, below one row of border.
    const HeadOutputs outputs{smallMaps(1, -20, {{0, 0, 0, {2}}}), smallMaps(4, 0.5), smallMaps(3, 0)};
    Detections found;
    ASSERT_EQ(process.PostProcess({64, 25}, outputs, {}, found), 0);
    // In the network the box covers pixels 0 to 7 both ways. Its right edge becomes 7 x 2 + 1 =
    // 15. The rows lose the border first: the top, (0 - 1) x 2 = -2, is cut to 0 and the bottom is
    // (7 - 1) x 2 + 1 = 13.
    EXPECT_THAT(linesOf(found), ElementsAre("a 0.88 0 0 15 13 (0 0)"));
}

TEST(PostProcess, MapsByTheRuleOfTheTaskAndDropsWhatLiesInTheBorder) {
    using enum MMDetectionTask;
    // A box from (20, 4) to (43, 11) with a point at (48, 8), and one in the upper border.
    const HeadOutputs outputs{smallMaps(1, -20, {{0, 7, 0, {2}}, {0, 0, 0, {0}}}),
                              smallMaps(4, 0, {{0, 7, 0, {1, 1, 2, 0}}, {0, 0, 0, {0.5, 0.5, 0.5, -0.25}}}),
                              smallMaps(3, 0, {{0, 7, 0, {1.5}}})};
    const auto mapped = [&](MMDetectionTask task, DecodeOptions options, Detections found = {}) {
        MMDetectionConfig config = smallConfig(kPoseHead);
        config.task = task;
        DataProcess process(config, true, EngineType::MNN);
        cv::Mat input;
        EXPECT_EQ(process.PreProcess(cv::Mat::zeros(18, 64, CV_8UC3), input),
                  0);  // Half the size, 3.5 from the top.
        EXPECT_EQ(process.PostProcess({64, 18}, outputs, options, found), 0);
        return linesOf(found);
    };
    // Column 43 maps to 43 x 2 + 1 = 87 and is cut at 64, so 24 columns remain, whereas wrapping
    // keeps 47. The point's 48 x 2 = 96 is cut too, except for kPersonKeypoint. The top is (4 - 3)
    // x 2 = 2, but (4 - 3.5) x 2 = 1 for kPersonSport, whose point still gets (8 - 3) x 2 = 10.
    EXPECT_THAT(mapped(kPerson, {}), ElementsAre("a 0.88 40 2 24 15 (64 10)"));
    EXPECT_THAT(mapped(kPerson, {.horizontal_wrap = true}), ElementsAre("a 0.88 40 2 47 15 (64 10)"));
    EXPECT_THAT(mapped(kPersonKeypoint, {}), ElementsAre("a 0.88 40 2 24 15 (96 10)"));
    EXPECT_THAT(mapped(kPersonSport, {}), ElementsAre("a 0.88 40 1 24 15 (64 10)"));
    // Without suppression the new finds join the list passed in, whose old entry is not mapped
    // again, and they carry no key points. With suppression the old entry is gone.
    const Detections earlier{{.label = "earlier", .box = {1, 2, 3, 4}}};
    EXPECT_THAT(mapped(kPerson, {.do_nms = false}, earlier),
                ElementsAre("earlier 0.00 1 2 3 4", "a 0.88 40 2 24 15"));
    EXPECT_THAT(mapped(kPerson, {}, earlier), SizeIs(1));
}

}  // namespace

#include <gmock/gmock.h>

#include "tiny_models.h"
#include "vision/detection/detect_util.h"
#include "vision/detection/yolov8/yolov8_detector_context.h"

using namespace vexa;
using namespace vexa::camera;
using namespace testing;

namespace {

// The second case halves 1280x718 to 640x359, which leaves 281 spare rows. The reported pad is the
// exact 140.5, while the picture itself starts at row 140, so the odd row goes below it. In the
// last case 0.16 of a row still has to become one whole row.
TEST(DetectUtil, LetterboxCentresTheImageAndTellsTheExactHalfBorder) {
    const struct {
        cv::Size image;
        float ratio;
        cv::Point2f pad;
        cv::Rect content;
    } cases[] = {{{640, 640}, 1, {0, 0}, {0, 0, 640, 640}},
                 {{1280, 718}, 0.5, {0, 140.5}, {0, 140, 640, 359}},
                 {{240, 320}, 2, {80, 0}, {80, 0, 480, 640}},
                 {{4000, 1}, 0.16f, {0, 319.5}, {0, 319, 640, 1}}};
    for (const auto& each : cases) {
        cv::Mat image(each.image, CV_8U, cv::Scalar(255));
        const Placement placement = letterbox(image, {640, 640}, 114);
        EXPECT_EQ(placement.ratio, cv::Point2f(each.ratio, each.ratio));
        EXPECT_EQ(placement.pad, each.pad);
        EXPECT_EQ(image.size(), cv::Size(640, 640));
        EXPECT_EQ(cv::boundingRect(image != 114), each.content);
    }
}

TEST(DetectUtil, ABoxOfAPaddedImageComesBackCutToTheOriginal) {
    // 200x98 shrinks by 0.5 to 100x49, and of the 51 spare rows 25 go above. Row 35 therefore maps
    // back to (35 - 25) / 0.5 = 20. The width 21 comes back as 41 and not 42, which fits mapping
    // the last column: 30 goes to 60, and 20 to 60 is 41 columns.
    const PaddedImage padded = resize_with_pad(cv::Mat::zeros(98, 200, CV_8U), {100, 100});
    EXPECT_EQ(cv::boundingRect(padded.image != 127), cv::Rect(0, 25, 100, 49));
    EXPECT_EQ(restore_box({10, 35, 21, 11}, {200, 98}, padded.scale, padded.pad), cv::Rect2d(20, 20, 41, 21));
    EXPECT_EQ(restore_box({-5, 0, 200, 200}, {200, 98}, padded.scale, padded.pad), cv::Rect2d(0, 0, 200, 98));
}

TEST(DetectUtil, SuppressionCountsBothCornersAndLosesEqualScores) {
    // With both corners counted each box covers 10x10 = 100 pixels and they share 5x10 = 50, so
    // the overlap is 50 / 150 = 0.333, between the two limits below. Counted as plain differences
    // it would be 36 / 126 = 0.286, and the limit 0.32 would keep both.
    const CandidateRows third{{0, 0, 9, 9, 0.5}, {5, 0, 14, 9, 0.6}};
    EXPECT_THAT(nms(third, 0.32f), ElementsAre(1));
    EXPECT_THAT(nms(third, 0.34f), ElementsAre(1, 0));
    EXPECT_THAT(nms({{0, 0, 9, 9, 0.5}, {50, 50, 59, 59, 0.5}}, 0.5), ElementsAre(1));

    // Rows come in as centre, size and score. The expected corners fit cutting to whole numbers
    // first: 100 - 21 / 2 = 90 and 90 + 21 = 111. A score equal to the limit isn't enough, and a
    // row without any score is dropped too.
    CandidateRows rows{{100.7, 50.2, 21.9, 11.5, 0.9}, {300, 300, 9, 9, 0.5}, {300, 300, 9, 9}};
    decode_boxes(rows, {.nms = 0.45f, .score = 0.5});
    EXPECT_THAT(rows, ElementsAre(ElementsAre(90, 45, 111, 56, 0.9f, 0)));
}

TEST(Yolov8Config, OnlyItsOwnVersionsDescribeATasksModel) {
    const Yolov8DetectionConfig board(Yolov8Task::Whiteboard, "ba4086f5");
    EXPECT_THAT(board.model_description->record.input_shapes, ElementsAre(ElementsAre(1, 3, 640, 640)));
    EXPECT_THAT(board.labels, ElementsAre("whiteboard"));
    EXPECT_EQ(board.model_version, "ba4086f5");

    // Versions are matched by case and belong to one task. After a refusal the config still
    // exists, but with no input shapes and an empty version, which is how later code can tell.
    const std::tuple<Yolov8Task, std::string, std::string> refused[] = {
        {Yolov8Task::Whiteboard, "BA4086F5", "invalid version number: BA4086F5"},
        {Yolov8Task::HorseKeypoints, "abcd1234", "invalid version number: abcd1234"},
        {Yolov8Task{10}, "ba4086f5", "invalid task: 10"}};
    for (const auto& [task, version, complaint] : refused) {
        EXPECT_THAT(outputOf([&] {
                        const Yolov8DetectionConfig config(task, version);
                        EXPECT_THAT(config.model_description->record.input_shapes, IsEmpty());
                        EXPECT_EQ(config.model_version, "");
                    }),
                    HasSubstr(complaint));
    }
}

class Yolov8 : public TinyModels, public WithParamInterface<EngineType> {
protected:
    // The context lives for this one call, so nothing but the found vector carries over between
    // detections.
    int detect(const std::string& name, const Yolov8DetectionConfig& config, const cv::Mat& image) {
        return Yolov8DetectorContext(model(name), config, GetParam()).Detect(image, found, false);
    }

    const cv::Mat frame{720, 1280, CV_8UC3, cv::Scalar(51, 102, 204)};
    std::vector<ObjectDetection> found;
};
INSTANTIATE_TEST_SUITE_P(, Yolov8, Values(EngineType::MNN, EngineType::OnnxRuntime));

TEST_P(Yolov8, AppendsTheBestBoxesUnclippedInTheImagesPixels) {
    // The vector already holds one element before the call, so a size of 3 proves that results are
    // appended, not replaced.
    Yolov8DetectionConfig config(Yolov8Task::Coco, "1234abcd");
    config.score_threshold = 0.5;
    found.emplace_back();
    ASSERT_EQ(detect("boxes", config, frame), 0);
    ASSERT_EQ(found.size(), 3);
    EXPECT_EQ(found[1].box, cv::Rect2d(-40, 80, 80, 80));
    EXPECT_EQ(found[1].label, "person") << "the first of two equal classes";
    EXPECT_EQ(found[2].box, cv::Rect2d(200, 200, 400, 200));
    EXPECT_EQ(found[2].label, "bicycle");
    EXPECT_EQ(found[2].score, 0.8f);
}

TEST_P(Yolov8, KeypointsAreCutToWholePixels) {
    ASSERT_EQ(detect("face", {Yolov8Task::FaceKeypoints, "abcd1234"}, frame), 0);
    ASSERT_EQ(found.size(), 1);
    EXPECT_EQ(found[0].box, cv::Rect2d(320, 80, 160, 80));
    EXPECT_THAT(found[0].keypoints, AllOf(SizeIs(5), Each(cv::Point2f(13, -3))));
    EXPECT_THAT(found[0].keypoint_scores, Each(0.25f));
}

TEST_P(Yolov8, AutoEditSeesTheMiddleAsRgbAndNormsOnlyThreeChannels) {
    Yolov8DetectionConfig config(Yolov8Task::AutoEdit, "934f8fcd");
    ASSERT_EQ(detect("means", config, frame), 0);
    // The numbers fit a crop of the middle two thirds, 853x480 at (213, 120). Scaled to 640
    // columns it has 360 rows, and 360 * 853 / 640 = 479.8125.
    EXPECT_EQ(found.at(0).box.tl(), cv::Point2d(213, 120));
    EXPECT_NEAR(found[0].box.height, 479.8125, 1e-3);

    config.center_crop = false;
    config.zero_boxes = true;
    // The pixel is 0.8, 0.4, 0.2 in red, green, blue. Taking 0.5 from the first channel gives 0.3
    // for three channels, while the four-channel image keeps its 0.8.
    config.model_description->record.mean = {0.5, 0, 0};
    const cv::Scalar colour(51, 102, 204, 9);
    ASSERT_EQ(detect("means", config, cv::Mat(9, 9, CV_8UC3, colour)), 0);
    ASSERT_EQ(detect("means", config, cv::Mat(9, 9, CV_8UC4, colour)), 0);
    EXPECT_THAT(found.at(1).class_scores, Pointwise(FloatNear(1e-3), {0.3, 0.4, 0.2}));
    EXPECT_THAT(found.at(2).class_scores, Pointwise(FloatNear(1e-3), {0.8, 0.4, 0.2}));
    EXPECT_EQ(found[2].box, cv::Rect2d());
}

TEST_P(Yolov8, ACellOfAGridBecomesABoxAroundItsAnchor) {
    Yolov8DetectionConfig config(Yolov8Task::AutoEditMergeGrids, "58f76a62");
    config.center_crop = false;
    ASSERT_EQ(detect("grids", config, cv::Mat::zeros(640, 640, CV_8UC3)), 0);
    ASSERT_EQ(found.size(), 1);
    // An image of the network's own size needs no scaling back. The centre (112, 80) is where the
    // middle of column 3, row 2 falls in a grid of 32-pixel cells. Classes 1 and 2 tie at 0.5 and
    // the first wins.
    EXPECT_EQ(found[0].box, cv::Rect2d(48, 16, 128, 128));
    EXPECT_EQ(found[0].class_id, 1);
    EXPECT_THAT(found[0].class_scores, Pointwise(FloatNear(1e-3), {0.0, 0.5, 0.5, 0.0, 0.0}));
}

TEST_P(Yolov8, RefusesImagesAndModelsThatDontFit) {
    const Yolov8DetectionConfig face(Yolov8Task::FaceKeypoints, "abcd1234");
    EXPECT_EQ(detect("face", face, {}), 2);
    EXPECT_EQ(detect("face", face, cv::Mat::zeros(9, 9, CV_8U)), 3);
    EXPECT_EQ(detect("narrow", face, frame), 14) << "it has no keypoints";
    EXPECT_EQ(detect("face", {Yolov8Task::FaceKeypoints, "unknown"}, frame), 14);
    EXPECT_EQ(detect("grids", face, frame), 28);
    EXPECT_EQ(detect("missing", face, frame), 20);
    EXPECT_EQ(detect("grids", {Yolov8Task::AutoEditSceneryGrids, "cea9d5e6"}, frame), 14) << "69 for 78";

    // A count before a shape, as in {3, {...}}, makes three equal shapes. The cells of all three
    // grids are summed, so 3 * 60 * 60 = 10800 is over the limit. Channels beyond the 64 for the
    // box are classes, so 69 means five and 64 would leave none.
    const std::pair<std::vector<std::vector<int>>, std::string> misdescribed[] = {
        {{{1, 69, 40, 40}}, "output_shapes size 1 < 3"},
        {{{1, 69, 40, 40}, {1, 69, 20}, {}}, "output_shapes[1] size 3 < 4"},
        {{3, {1, 257, 1, 1}}, "invalid shape1=257 (expected 1~256)"},
        {{3, {1, 69, 60, 60}}, "invalid shape2=10800 (expected 1~10000)"},
        {{3, {1, 64, 1, 1}}, "shape1=64 <= box_meta_param_num=64"},
        {{3, {1, 69, 40, 40}}, "output_shapes[1] is not 1x69x20x20"}};
    for (const auto& [shapes, complaint] : misdescribed) {
        // Built anew for each case, because the next line overwrites its description.
        const Yolov8DetectionConfig config(Yolov8Task::AutoEditMergeGrids, "58f76a62");
        config.model_description->record.output_shapes = shapes;
        EXPECT_THAT(outputOf([&] { EXPECT_EQ(detect("grids", config, frame), 14); }), HasSubstr(complaint));
    }
    EXPECT_THAT(found, IsEmpty());
}

TEST(Yolov8Context, WithoutAnEngineItAnswersButDetectsNothing) {
    Yolov8DetectorContext context("", {Yolov8Task::Whiteboard, "ba4086f5"}, EngineType::TensorRT);
    std::vector<ObjectDetection> found;
    EXPECT_EQ(context.GetStatus(), 140);
    EXPECT_EQ(context.Detect(cv::Mat::zeros(9, 9, CV_8UC3), found, false), 140);
    EXPECT_EQ(context.GetInputSize(), cv::Size());
}

}  // namespace

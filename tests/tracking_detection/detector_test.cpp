/*
 * Runs small ONNX networks through complete detectors, and a photograph through the `tracklab`
 * program, and compares the finds with known values. `EngineFactory` builds a detector from a
 * model path, a configuration and an engine. `Detect` then prepares the frame, runs the network
 * and appends boxes in frame coordinates, while `MultiDetect` fills one list per head. A
 * construction that fails still yields a detector, whose `Detect` answers with the status of that
 * failure. The fixture's `found` is shared by the calls of a test, so finds pile up there unless
 * it is cleared.
 */
#include <sstream>

#include "planted.h"
#include "support/command_output.h"
#include "tracking/configurations/models/families.h"
#include "tracking/configurations/task_table.h"
#include "tracking/detection/mmdetection_context.h"
#include "tracking/detection/mmdetector.h"
#include "tracking/detection/yolov3/yolov3_detection_config.h"
#include "tracking/engine_factory.h"
#include "vision/tiny_models.h"

using namespace vexa;
using namespace vexa::mmdet;
using namespace testing;
using enum MMDetectionTask;

namespace {

// GoogleTest builds a new fixture for each test, so a change to `pets` or `found` lasts until the
// end of that test and no longer.
class Detection : public TinyModels {
protected:
    static std::string planted(const std::string& name) {
        return WinPathUtil::GetExecDirectory() / "test_tracking_detection_files" / (name + ".onnx");
    }
    static auto detector(const std::string& name, const MMDetectionConfig& config,
                         EngineType engine = EngineType::MNN) {
        return EngineFactory().makeDetector(planted(name), config, engine);
    }

    /// The log of a detection that must fail with this status.
    std::string failure(int status, const std::string& name, const MMDetectionConfig& config,
                        EngineType engine = EngineType::MNN) {
        // The check for emptiness looks at the shared list, so a test may call this only while
        // `found` holds nothing from an earlier success.
        return outputOf([&] {
            EXPECT_EQ(detector(name, config, engine)->Detect(frame, found, true), status) << name;
            EXPECT_THAT(found, IsEmpty());
        });
    }

    MMDetectionConfig pets{kPet2Cls, 0, "6069f6b1"};
    const cv::Mat frame = cv::Mat::zeros(720, 1280, CV_8UC3);
    Detections found;
};

TEST_F(Detection, FindsThePlantedThingThroughEachKindOfOutput) {
    struct Case {
        std::string model;
        MMDetectionConfig config;
        std::string line;
    };
    // The 1280 x 720 frame shrinks to 416 x 234 in a 416 x 416 input, with 91 border rows on top.
    // The cat's box starts at (148, 196) there, so its corner in the frame is 148 x 1280 / 416 =
    // 455.385 and (196 - 91) x 1280 / 416 = 323.077.
    for (const Case& each :
         {Case{"pets", pets, "cat 0.88 455.385 323.077 121 71.7692"},
          Case{"objectness", {kPerson, 0, "e0547af4"}, "person 0.25 480 323.077 22.5385 22.5385"},
          Case{"attributes", {kPerson, 0, "bea26913"}, "person(baby) 0.50 296 96 65 65"},
          Case{"pose",
               {kPersonPose, 0, "a58a7366"},
               "person 0.50 455.385 323.077 121 71.7692 (492.308 335.385)"}}) {
        const std::size_t before = found.size();
        ASSERT_EQ(detector(each.model, each.config)->Detect(frame, found, true), 0) << each.model;
        ASSERT_THAT(found, SizeIs(before + 1));
        EXPECT_THAT(linesOf(found).back(), StartsWith(each.line));
    }
}

TEST_F(Detection, MapsAnAnchorHeadsBoxesBackFromTheCorner) {
    MMDetectionConfig centred(kPerson, 0, "008109ee");
    MMDetectionConfig corner(kPersonSport, 0, "008109ee");
    // The raised threshold leaves one find per call, so found[0] belongs to the centred task and
    // found[1] to the corner task.
    centred.post_process.score_threshold = corner.post_process.score_threshold = 0.9f;
    const cv::Mat wide = cv::Mat::zeros(600, 640, CV_8UC3);
    ASSERT_EQ(detector("anchors", centred)->Detect(wide, found, true), 0);
    ASSERT_EQ(detector("anchors", corner)->Detect(wide, found, true), 0);
    ASSERT_THAT(found, SizeIs(2));
    EXPECT_TRUE(found[1].box.contains({2 * 20 * 8, 2 * 25 * 8}));
    // The frame is halved to 320 x 300. Centring it in 320 rows puts 10 above it, which are 20
    // rows of the frame; the corner task has no such border to take off, so its box lies 20 lower.
    EXPECT_EQ(found[1].box, found[0].box + cv::Point2d(0, 20));
}

TEST_F(Detection, GivesAListForEachOfSeveralHeads) {
    const MMDetectionConfig config(kMultiDetPersonHeadFace, 0, "");
    std::vector<Detections> lists;
    // The two entry points refuse each other's configurations: `MultiDetect` one with a single
    // head, `Detect` one with several.
    EXPECT_EQ(detector("pets", pets)->MultiDetect(frame, lists, true), status::kWrongDetectorConfig);
    EXPECT_THAT(failure(status::kWrongDetectorConfig, "two_heads", config),
                HasSubstr("no such head_type: 10"));

    ASSERT_EQ(detector("two_heads", config)->MultiDetect(cv::Mat::zeros(416, 416, CV_8UC3), lists, true), 0);
    ASSERT_THAT(lists, SizeIs(2));
    EXPECT_THAT(linesOf(lists[0]), ElementsAre(config.multi_labels[0][0] + " 0.25 156 196 8 8"));
    EXPECT_THAT(linesOf(lists[1]), ElementsAre(config.multi_labels[1][0] + " 0.25 164 196 8 8"));
    // The count falls from two lists to one, so a call starts its lists anew, and one list remains
    // in spite of the error.
    EXPECT_EQ(detector("one_of_two_heads", config)->MultiDetect(frame, lists, true), 28);
    EXPECT_THAT(lists, SizeIs(1));
}

TEST_F(Detection, AnswersANetworkThatDoesNotFitWithACodeAndALine) {
    // Two classes and 416 / 8 = 52 cells a side make up the shape that the head needs.
    EXPECT_THAT(failure(14, "pets_with_three_classes", pets),
                HasSubstr("is 3 x 52 x 52, but the head needs 2 x 52 x 52"));
    EXPECT_THAT(failure(14, "pets_with_other_grids", pets), HasSubstr("is 2 x 80 x 80"));
    EXPECT_THAT(failure(28, "pets_without_boxes", pets), HasSubstr("no output reg_0"));
    EXPECT_THAT(failure(109, "pets_with_small_input", pets),
                HasSubstr("SetInputTensorData failed, error_code is 109"));
    // The settings add up: normalising is still off when `preprocessed_input` is switched on
    // below.
    pets.pre_process.normalize = false;
    EXPECT_THAT(failure(5, "pets", pets), HasSubstr("mmdetector pipeline infer failed"));
    pets.post_process.preprocessed_input = true;
    EXPECT_THAT(failure(2, "pets", pets), HasSubstr("error_code is 2"));
}

TEST_F(Detection, AnswersWithTheStatusOfAFailedConstruction) {
    EXPECT_THAT(failure(720912, "pets", {kPet2Cls, 0, "unknown"}), HasSubstr("get wrong config"));
    EXPECT_THAT(failure(720902, "pets", pets, EngineType::OnnxRuntime), HasSubstr("construct failed"));
    pets.pre_process.input_format = PixelFormat::RgbPlanes;
    EXPECT_THAT(failure(720902, "pets", pets), HasSubstr("unsupported pixel format"));
    // The unsupported pixel format is still set, so the 500 also shows that the model id is
    // checked before the format.
    pets.model_id = 1;
    EXPECT_THAT(failure(500, "pets", pets), HasSubstr("model check failed"));
}

TEST_F(Detection, EveryVersionLacksNothingButItsFile) {
    outputOf([] {
        // Task numbers without a row are passed over, and a task numbered above kPersonPose would
        // need a higher bound here. Status 20 means that the version's configuration was accepted
        // and the model file was what failed; an unknown version answers 720912 instead, as the
        // test above shows.
        for (int number = 0; number <= static_cast<int>(kPersonPose); ++number) {
            const TaskRow* task = findTask(MMDetectionTask{number});
            for (const models::Row& row : task ? task->family.rows : std::span<const models::Row>()) {
                for (const char* id : row.ids)
                    EXPECT_EQ(detector("missing", {task->task, 0, id})->GetStatus(), 20) << id;
            }
        }
    });
}

TEST_F(Detection, BackendHandsOutBothGroupsOfARun) {
    const auto backend = CreateMMDetector(planted("pets"), pets, EngineType::MNN);
    FeatureMaps cls, reg;
    ASSERT_EQ(backend->InferAndGetOutputs(cv::Mat::zeros(416, 416, CV_32FC3), cls, reg), 0);
    // The refused empty input must leave the maps of the run before it readable, since they are
    // read next.
    EXPECT_EQ(backend->InferAndGetOutputs({}, cls, reg), 2);
    // These are raw values behind the cat, at row 25 and column 20. Logit 2 of class 1 is a score
    // of 0.88, and the distance 3 at stride 8 puts the right edge at 20.5 x 8 + 24 = 188.
    EXPECT_EQ(cls.at(0)->At(0, 1, 25, 20), 2);
    EXPECT_EQ(reg.at(0)->At(0, 2, 25, 20), 3);
}

TEST_F(Detection, Yolov3) {
    const auto detect = [&](Yolov3Task task, const cv::Mat& image, bool do_nms = true,
                            EngineType engine = EngineType::MNN) {
        // The detector is new in each call but the list is the fixture's, so without this the
        // finds of the previous image would be counted again.
        found.clear();
        return EngineFactory()
            .makeYolov3Detector(planted("yolov3"), Yolov3DetectionConfig(task), engine)
            ->Detect(image, found, do_nms);
    };
    using enum Yolov3Task;
    ASSERT_EQ(detect(PersonCarDog, cv::Mat::zeros(416, 832, CV_8UC4)), 0);
    EXPECT_THAT(linesOf(found), ElementsAre("dog 1.00 396 126 71 195"));
    ASSERT_EQ(detect(PersonCarDog, frame, false), 0);
    EXPECT_THAT(found, SizeIs(2));
    // Scaled by 416 / 2000 the single row would be 0.2 rows high, yet such a frame has to be
    // accepted.
    EXPECT_EQ(detect(PersonCarDog, cv::Mat::zeros(1, 2000, CV_8UC3)), 0);
    EXPECT_EQ(detect(PersonCarDog, {}), 2);
    EXPECT_EQ(detect(PersonCarDog, cv::Mat::zeros(9, 9, CV_8UC1)), 3);
    EXPECT_EQ(detect(PersonCarDog, frame, true, EngineType::OnnxRuntime), 140);
    EXPECT_EQ(detect(Coco, frame), 14) << "the network has three classes";
    EXPECT_EQ(detect(Yolov3Task{2}, frame), 14);
}

TEST_F(Detection, TracklabBoxesThePersonInAPhotograph) {
    const std::filesystem::path programs = WinPathUtil::GetExecDirectory();
    const std::string command = (programs / "tracklab detect ").string();
    std::istringstream lines(commandOutput(command + (programs / "Resources/test/bokeh_test.jpg").string()));
    ObjectDetection best;
    // Takes the first find as label, score, x, y, width and height. If the program prints
    // something else, the label does not match and the assertion below shows the whole output.
    lines >> best.label >> best.score >> best.box.x >> best.box.y >> best.box.width >> best.box.height;
    ASSERT_EQ(best.label, "person") << lines.str();
    EXPECT_GT(best.score, 0.5);
    // An intersection equal to the face means that the box contains all of it.
    EXPECT_EQ(cv::Rect(best.box) & kPortraitFace, kPortraitFace);
    EXPECT_TRUE((cv::Rect(best.box) & kPortraitShuttle).empty()) << best.box;
    EXPECT_THAT(commandOutput(command + "missing.png"), HasSubstr("can't be read"));
}

}  // namespace

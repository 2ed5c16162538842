/*
 * Tests the engine that turns a boxed face into landmarks and a feature, and looks features up by
 * name. The fixture's factory puts in a detector that finds nothing, since the tests give the
 * boxes themselves, while landmarks and features come from small networks that really run. Extract
 * fills the face it is given, and Register, Search and Delete then work with its feature.
 */
#include "tracking/faces/face_engine.h"

#include "tiny_engines.h"
#include "tracking/configurations/config.h"
#include "tracking/reid/roireid_context.h"

namespace vexa::face_recognition {
namespace {

struct ReadyDetector : Detector {
    int GetStatus() const override { return 0; }
    int Detect(const cv::Mat&, std::vector<ObjectDetection>&, bool) override { return 0; }
};

/// Its other engines are the real ones.
struct FactoryWithReadyDetector : EngineFactory {
    // Keeps a copy of the settings that the engine asks for, so that a test can check them once
    // the engine is built. The field is mutable because this method is const.
    std::shared_ptr<Detector> makeDetector(const std::string&, const mmdet::MMDetectionConfig& config,
                                           EngineType) const override {
        settings = config.post_process;
        return std::make_shared<ReadyDetector>();
    }

    mutable DetectorConfig settings;
};

class Faces : public TinyEngines {
protected:
    FaceEngine engineWith(const char* landmarks, const char* feature) const {
        return {{.feature_model_path = model(feature), .landmark_model_path = model(landmarks)},
                kMnn,
                kMnn,
                factory};
    }

    FactoryWithReadyDetector factory;
    // The placeholder keypoint and feature show whether Extract replaces or empties old values
    // instead of adding to them.
    ObjectDetection face{.box = {20, 30, 100, 100}, .keypoints = {{1, 2}}, .feature = {3}};
};

TEST_F(Faces, KnowsAFaceAgainElsewhereAndNotAnother) {
    FaceEngine engine = engineWith("landmarks", "face");
    ASSERT_EQ(engine.GetStatus(), 0);
    EXPECT_EQ(factory.settings.score_threshold, 0.85f);
    EXPECT_EQ(factory.settings.max_per_class, 30);

    cv::Mat image = orange();
    image.colRange(160, 320) = cv::Scalar(250, 90, 20);
    ASSERT_EQ(engine.Extract(image, face), 0);
    EXPECT_EQ(face.keypoints.size(), 98u);
    ASSERT_EQ(face.feature.size(), 256u);
    // The network's first values are the means of the colour planes, red first, scaled as (v -
    // 127.5) / 127.5: red 200 gives 0.5686.
    EXPECT_THAT(floatsAt(face.feature.data(), 3), closeTo({0.5686f, -0.2157f, -0.6078f}));
    engine.Register("goal", face.feature);

    // The box of again lies in the orange left half, so it yields the registered feature from
    // another place and size. The box of other lies wholly in the recoloured right half.
    ObjectDetection again{.box = {60, 150, 50, 60}}, other{.box = {200, 30, 100, 100}};
    ASSERT_EQ(engine.Extract(image, again), 0);
    ASSERT_EQ(engine.Extract(image, other), 0);
    EXPECT_EQ(engine.Search(again.feature).name, "goal");
    EXPECT_EQ(engine.Search(other.feature).name, "unkown");
    engine.Delete("goal");
    EXPECT_EQ(engine.Search(again.feature).name, "unkown");
}

TEST_F(Faces, IsReadyWithTheLibrarysOwnDetector) {
    const FaceEngineConfig config{.detect_model_path = model("face_detector"),
                                  .feature_model_path = model("face"),
                                  .landmark_model_path = model("landmarks")};
    EXPECT_EQ(FaceEngine(config, kMnn, kMnn).Extract(orange(), face), 0);
    EXPECT_EQ(FaceEngine(config, kMnn, EngineType::OnnxRuntime).GetStatus(), -1);
    EXPECT_EQ(FaceEngine(config, EngineType::OnnxRuntime, kMnn).GetStatus(), -1);
}

TEST_F(Faces, AFailingStepEmptiesTheFaceAndGivesItsCode) {
    const struct {
        const char* landmarks;
        const char* feature;
        cv::Rect2d box;
        int code;
        const char* line;
    } cases[] = {{"landmarks", "face", {}, 150, "not inside"},
                 {"landmarks_short", "face", face.box, 109, "number of landmarks"},
                 {"landmarks", "face_misnamed", face.box, 28, "no output feat"},
                 {"missing", "face", face.box, -1, "land marker init failed"},
                 {"landmarks", "missing", face.box, -1, "feat mmodel init failed"}};
    for (const auto& each : cases) {
        ObjectDetection failing = face;
        failing.box = each.box;
        expectRefusal(each.code, each.line,
                      [&] { return engineWith(each.landmarks, each.feature).Extract(orange(), failing); });
        // The copy started with a keypoint and a feature, so this proves that a failure clears
        // both, even when a model is missing.
        EXPECT_TRUE(failing.keypoints.empty() && failing.feature.empty()) << each.line;
    }
}

TEST_F(Faces, TheDatabaseWorksWithoutModelsAndAScoreAtTheThresholdCounts) {
    const Feature known{1, 0}, query{3, 4};
    // The score is computed, not written as 0.6, because the test needs the exact float: a
    // threshold equal to it still gives goal, the next float above it gives unkown. The score
    // itself is returned in both cases.
    const float score = SimpleDatabase(2).Similarity(known, query);
    for (const auto& [threshold, name] : {std::pair{score, "goal"}, {std::nextafter(score, 1.f), "unkown"}}) {
        FaceEngine engine({.feature_dim = 2, .recognition_threshold = threshold}, kMnn, kMnn);
        // Missing models make the status -1, yet Insert and Search work, as they compare features
        // only.
        EXPECT_EQ(engine.GetStatus(), -1);
        engine.Insert("goal", known);
        EXPECT_THAT(engine.Search(query), testing::FieldsAre(score, name));
    }
}

TEST_F(Faces, TheFactoryMakesTheEngineForLooksToo) {
    EXPECT_EQ(factory.makeReID(model("reid"), {RoiReIDTask::Tiny, ""}, kMnn)->GetStatus(), 0);
}

}  // namespace
}  // namespace vexa::face_recognition

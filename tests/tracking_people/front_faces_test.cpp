#include "tracking/crowds/people/front_faces.h"

#include "shown_people.h"
#include "tracking/faces/face_engine.h"
#include "tracking/faces/landmarks_context.h"

namespace vexa {
namespace {

/// Faces that look at the camera or past it, and all have the same feature.
struct OneFace : EngineFactory {
    struct Landmarks : face_attr::PFLDLandmarks {
        int GetStatus() const override { return 0; }
        int DetectCrop(const cv::Mat&, face_attr::Landmarks&, bool) override { return 1; }
        int DetectInBox(const cv::Mat&, const cv::Rect2d& box, face_attr::Landmarks& points) override {
            const auto at = [&](double x, double y) {
                return cv::Point2f(cv::Point2d(box.x + x * box.width, box.y + y * box.height));
            };
            points.assign(98, at(0.5, 0.8));
            points[54] = at(nose, 0.6);
            points[96] = at(0.25, 0.4);
            points[97] = at(0.75, 0.4);
            return 0;
        }
        double nose = 0.5;
    };
    struct Extractor : FeatureExtractor {
        int GetStatus() const override { return 0; }
        int Extract(const cv::Mat&, Features& features) override {
            features.push_back({3, 4});
            return 0;
        }
    };

    std::shared_ptr<Detector> makeDetector(const std::string&, const mmdet::MMDetectionConfig&,
                                           EngineType) const override {
        return std::make_shared<scripted::Detector>();
    }
    std::shared_ptr<FeatureExtractor> makeFeatureExtractor(const std::string&, const FeatureExtractorConfig&,
                                                           EngineType) const override {
        return std::make_shared<Extractor>();
    }
    std::shared_ptr<face_attr::PFLDLandmarks> makeLandmarks(const std::string&,
                                                            const face_attr::LandmarksConfig&,
                                                            EngineType) const override {
        return landmarks;
    }

    std::shared_ptr<Landmarks> landmarks = std::make_shared<Landmarks>();
};

struct PeopleWithFaces : ShownPeople {
    OneFace engines;
    std::shared_ptr<face_recognition::FaceEngine> engine = std::make_shared<face_recognition::FaceEngine>(
        face_recognition::FaceEngineConfig{}, EngineType::MNN, EngineType::MNN, engines);
};

TEST_F(PeopleWithFaces, KnowAFaceAboveAnotherCoat) {
    start({}, engine);
    const ObjectDetection face = scripted::found("face", {210, 105, 40, 40});
    show({person(0, kRed), person(200, kGreen)}, 10, {face});
    show({person(0, kRed)}, 89);
    EXPECT_THAT(show({person(0, kRed), person(200, kYellow)}, 10, {face}), testing::ElementsAre(0, 2));
    EXPECT_THAT(mot.MergeSameTrack(), testing::SizeIs(1));
    EXPECT_THAT(show({person(0, kRed), person(200, kYellow)}), testing::ElementsAre(0, 1));
}

TEST_F(PeopleWithFaces, HaveOneFaceEachThatLooksAtTheCamera) {
    const cv::Rect2d left(10, 105, 40, 40);
    const struct {
        const char* name;
        std::vector<cv::Rect2d> faces;
        double secondPerson;
        double nose;
        bool isKnown;
    } cases[] = {
        {"front", {left}, 300, 0.5, true},
        {"turned", {left}, 300, 0.74, false},
        {"two faces", {left, {12, 110, 40, 40}}, 300, 0.5, false},
        {"shared by two people", {left}, 5, 0.5, false},
        {"below the middle", {{10, 200, 40, 40}}, 300, 0.5, false},
        {"beside the person", {{45, 105, 40, 40}}, 300, 0.5, false},
    };
    for (const auto& each : cases) {
        engines.landmarks->nose = each.nose;
        std::vector<mot_frame::Sighting> people(2);
        people[0].person.box = person(0, kRed).box;
        people[1].person.box = person(each.secondPerson, kRed).box;
        std::vector<ObjectDetection> faces;
        for (const cv::Rect2d& box : each.faces)
            faces.push_back(scripted::found("face", box));
        mot_frame::ExtractFrontFaceFeatures(scripted::picture({}), faces, *engine, people);
        EXPECT_EQ(!people[0].face_feat.empty(), each.isKnown) << each.name;
        EXPECT_TRUE(people[1].face_feat.empty()) << each.name;
    }
}

}  // namespace
}  // namespace vexa

/*
 * Tests how faces help to tell people apart, first through the whole tracker and then by calling
 * the step that assigns faces to people. As the scripted face features are all equal, a match by
 * face depends only on whether a person was given a face at all.
 */
#include "tracking/crowds/people/front_faces.h"

#include "shown_people.h"
#include "support/scripted_faces.h"
#include "tracking/faces/face_engine.h"

namespace vexa {
namespace {

struct PeopleWithFaces : ShownPeople {
    /// All faces are the same.
    PeopleWithFaces() {
        engines.features->script = [](const cv::Mat&) { return std::vector<float>{3, 4}; };
    }

    scripted::FaceEngines engines;
    std::shared_ptr<face_recognition::FaceEngine> engine = std::make_shared<face_recognition::FaceEngine>(
        face_recognition::FaceEngineConfig{}, EngineType::MNN, EngineType::MNN, engines);
};

TEST_F(PeopleWithFaces, KnowAFaceAboveAnotherCoat) {
    start({}, engine);
    // It spans x 210 to 250 and y 105 to 145, inside the upper half of the second person, who
    // spans 200 to 260 and 100 to 260.
    const ObjectDetection face = scripted::found("face", {210, 105, 40, 40});
    show({person(0, kRed), person(200, kGreen)}, 10, {face});
    show({person(0, kRed)}, 89);
    // The new coat hides who he is, so he starts as track 2; only the merge, by his face, gives
    // him back id 1.
    EXPECT_THAT(show({person(0, kRed), person(200, kYellow)}, 10, {face}), testing::ElementsAre(0, 2));
    EXPECT_THAT(mot.MergeSameTrack(), testing::SizeIs(1));
    EXPECT_THAT(show({person(0, kRed), person(200, kYellow)}), testing::ElementsAre(0, 1));
}

// The first person spans x 0 to 60 and y 100 to 260. A second person at 5 also covers the face at
// 10 to 50, a face from y 200 lies below the middle at 180, and one from x 45 to 85 has its centre
// at 65, outside him.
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

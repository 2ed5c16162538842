/*
 * Tests two trackers that follow a person through a video, one by the head and one by the face
 * alone, and find the person again by the face. Stage plays the film: draw paints the figures and
 * tells the scripted detectors to find them, and show feeds the picture to the tracker at 40 ms a
 * frame. SetParameter has to come first, then Init, then Update. In the results of Update, 0 means
 * that the target is followed, 3 that it is lost for now, 2 that it has been lost for long, and 1
 * a failure.
 */
#include <gmock/gmock.h>

#include "foundation/files.h"
#include "support/networks.h"
#include "support/scratch_pc.h"
#include "support/scripted_faces.h"
#include "tracking/controllers/faces/longterm_face_tracker.h"
#include "tracking/controllers/faces/orq_face_tracker.h"

namespace vexa {
namespace {

using scripted::Figure;
using testing::HasSubstr;

const cv::Scalar kRed(0, 0, 255);
const cv::Scalar kBlue(255, 0, 0);
const cv::Rect2d kLeft(100, 100, 60, 60);
const cv::Rect2d kRight(400, 100, 60, 60);

enum class Followed { Heads, Faces };

/// People are heads of one colour each, by which their faces are known. The target is red.
struct Stage {
    explicit Stage(Followed which) : followed(which) {}

    std::unique_ptr<PlaneTracker> make() const {
        if (followed == Followed::Heads) return std::make_unique<OrqFaceTracker>(visual, engines);
        return std::make_unique<LongTermFaceTracker>(visual, engines);
    }
    std::string settings() const {
        return followed == Followed::Heads ? SETTINGS_FOLDER "OrqFaceTracker.json"
                                           : SETTINGS_FOLDER "LongTermFaceTracker.json";
    }

    // Begins a new film with a new tracker, so a test may call it repeatedly. The first figure is
    // the target, so the list must not be empty. Changes to the scripted engines remain from one
    // start to the next.
    void start(const std::vector<Figure>& people) {
        tracker = make();
        ASSERT_EQ(tracker->SetParameter(settings(), "models/"), 0);
        time = 1'000'000;
        ASSERT_EQ(tracker->Init(draw(people), time, people[0].box, "face"), 0);
    }

    // Sets what both detectors find as well as painting the picture. A test that wants other finds
    // has to change them after this call, or they are overwritten.
    cv::Mat draw(const std::vector<Figure>& people) {
        heads.finds.clear();
        faces.finds.clear();
        for (const auto& [box, colour] : people) {
            heads.finds.push_back(scripted::found("head", box));
            faces.finds.push_back(scripted::found("face", box));
        }
        return scripted::picture(people);
    }

    /// For some frames, 40 ms each. The result is the last status.
    int show(const std::vector<Figure>& people, int frames = 1) { return update(draw(people), frames); }
    // Hands the tracker its own last box each time, as a caller would. Only the status of the last
    // frame comes back, so a test that cares about the moment of a change splits the frames over
    // several calls.
    int update(const cv::Mat& image, int frames) {
        int status = 0;
        for (int i = 0; i < frames; ++i)
            status = tracker->Update(image, time += 40, tracker->GetTrackedBox());
        return status;
    }

    Followed followed;
    // The two detectors below are references into engines, so engines must be declared before
    // them. The tracker comes later still and is therefore destroyed first.
    scripted::FaceEngines engines;
    scripted::Detector& faces = engines.detector("models/det_face_3e2931fdFP16.kor");
    scripted::Detector& heads = engines.detector("models/det_head_1b33755bFP16.kor");
    std::shared_ptr<scripted::VisualTracker> visual = std::make_shared<scripted::VisualTracker>();
    std::unique_ptr<PlaneTracker> tracker;
    std::int64_t time = 0;
};

struct FaceTrackers : Stage, testing::TestWithParam<Followed> {
    // GetParam is static, so it can be used here although the base TestWithParam is constructed
    // after Stage.
    FaceTrackers() : Stage(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(, FaceTrackers, testing::Values(Followed::Heads, Followed::Faces),
                         [](const auto& info) { return info.param == Followed::Heads ? "Heads" : "Faces"; });

TEST_P(FaceTrackers, FindsALostFaceAgainAndNoOther) {
    const Figure other{kRight, kBlue};
    start({{kLeft, kRed}, other});
    EXPECT_EQ(show({{kLeft, kRed}, other}, 20), 0);
    // Three missed frames are tolerated and the fourth reports the loss. Status 3 then lasts for
    // 75 frames, or 3 seconds, before it turns into 2. Even after that the face is found again.
    EXPECT_EQ(show({other}, 3), 0);  // Detectors miss a face now and then.
    EXPECT_EQ(show({other}), 3);
    EXPECT_EQ(show({other}, 74), 3);
    EXPECT_EQ(show({other}), 2);
    const cv::Rect2d elsewhere(300, 300, 50, 50);
    EXPECT_EQ(show({other, {elsewhere, kRed}}, 2), 0);
    EXPECT_EQ(tracker->GetTrackedBox(), elsewhere);
}

/// They change places from one frame to the next, so that each has the other's track.
TEST_P(FaceTrackers, NoticesThatItFollowsSomebodyElse) {
    start({{kLeft, kRed}, {kRight, kBlue}});
    show({{kLeft, kRed}, {kRight, kBlue}}, 15);
    // After 15 frames in the right places the tracker follows the wrong person for 14 more. The
    // next frame, the thirtieth, is the one in which it compares the faces and moves over.
    show({{kLeft, kBlue}, {kRight, kRed}}, 14);
    EXPECT_EQ(tracker->GetTrackedBox(), kLeft);
    EXPECT_EQ(show({{kLeft, kBlue}, {kRight, kRed}}), 0);
    EXPECT_EQ(tracker->GetTrackedBox(), kRight);
}

/// It hasn't looked at the camera, or the picture says nothing.
TEST_P(FaceTrackers, TakesTheNearestForAFaceThatItDoesNotKnow) {
    // From the lost place at x = 100, this box is 150 away and kRight is 300. It is blue, so the
    // choice can't come from the colour of the target.
    const cv::Rect2d near(250, 100, 60, 60);
    for (const bool isBlind : {false, true}) {
        engines.landmarks->nose = isBlind ? 0.5 : 0.74;
        // The script stays set once it is there, so the blind round has to be the second one.
        // Features of NAN can't be compared with anything.
        if (isBlind) engines.features->script = [](const cv::Mat&) { return std::vector<float>(256, NAN); };
        start({{kLeft, kRed}, {kRight, kBlue}});
        show({{kLeft, kRed}, {kRight, kBlue}}, 20);
        EXPECT_EQ(show({{kRight, kBlue}}, 4), 3);
        EXPECT_EQ(show({{kRight, kBlue}, {near, kBlue}}), 0);
        EXPECT_EQ(tracker->GetTrackedBox(), near);
    }
}

TEST_P(FaceTrackers, OverlooksWhoCoversTheCamera) {
    start({{kLeft, kRed}});
    show({{kLeft, kRed}}, 5);
    // The big head has the target's colour and still isn't taken in 50 frames, so its size alone
    // rules it out.
    EXPECT_EQ(show({{{0, 0, 400, 400}, kRed}}, 50), 3);
}

TEST_P(FaceTrackers, RefusesWhatCannotWork) {
    const cv::Mat image = draw({{kLeft, kRed}});
    tracker = make();
    EXPECT_EQ(tracker->Init(image, 0, kLeft, "face"), 1);
    faces.status = 14;
    // A detector's own code is passed on, while a failure of the feature engine below becomes -1.
    // After either, Init still refuses to start.
    EXPECT_EQ(tracker->SetParameter(settings(), "models/"), 14);
    EXPECT_EQ(tracker->Init(image, 0, kLeft, "face"), 1);
    faces.status = 0;
    engines.features->status = 500;
    EXPECT_EQ(tracker->SetParameter(settings(), "models/"), -1);
    engines.features->status = 0;
    ASSERT_EQ(tracker->SetParameter(settings(), "models/"), 0);

    EXPECT_EQ(tracker->Update(image, 0, kLeft), 1);
    // The kind of target is compared with regard to case.
    EXPECT_EQ(tracker->Init(image, 0, kLeft, "Face"), 1);
    visual->initStatus = 34;
    EXPECT_EQ(tracker->Init(image, 0, kLeft, "face"), 1);
    visual->initStatus = 0;
    ASSERT_EQ(tracker->Init(image, 0, kLeft, "face"), 0);
    // Both detectors fail, so that the test holds for either tracker, whichever of the two it
    // relies on.
    faces.status = heads.status = 14;
    EXPECT_EQ(tracker->Update(image, 40, kLeft), 1);

    // To other models the known face means nothing.
    ASSERT_EQ(tracker->SetParameter(settings(), "others/"), 0);
    EXPECT_EQ(tracker->Update(image, 80, kLeft), 1);
}

struct HeadsByFace : Stage, testing::Test {
    HeadsByFace() : Stage(Followed::Heads) {}
};

TEST_F(HeadsByFace, BeginWithTheHeadInTheBox) {
    start({{kLeft, kRed}});
    const cv::Mat image = draw({{kRight, kBlue}, {kLeft, kRed}});
    // This box shares 50 x 50 pixels with the head at kLeft, and the tracker takes the head's box.
    // The next one shares only 20 x 50, so it is kept as given.
    ASSERT_EQ(tracker->Init(image, time, {110, 110, 60, 60}, "face"), 0);
    EXPECT_EQ(tracker->GetTrackedBox(), kLeft);
    ASSERT_EQ(tracker->Init(image, time, {140, 110, 60, 60}, "face"), 0);
    EXPECT_EQ(tracker->GetTrackedBox(), cv::Rect2d(140, 110, 60, 60));
    heads.status = 14;
    EXPECT_EQ(tracker->Init(image, time, kLeft, "face"), 1);
}

TEST_F(HeadsByFace, AreNotComparedWhileNoFaceIsSeen) {
    start({{kLeft, kRed}, {kRight, kBlue}});
    EXPECT_EQ(show({{kRight, kBlue}}, 10), 3);
    const cv::Mat image = draw({{kRight, kBlue}, {kLeft, kRed}});
    // This face begins where the head at kLeft ends, so no head has a face of its own. It replaces
    // the finds that draw has just set.
    faces.finds = {scripted::found("face", {100, 160, 60, 60})};
    // A face detector that fails counts like one that finds nothing: the target stays lost, but
    // Update doesn't report a failure.
    for (const int failure : {0, 14}) {
        faces.status = failure;
        EXPECT_EQ(update(image, 4), 3);
    }
    faces.status = 0;
    faces.finds = {scripted::found("face", {105, 105, 50, 50})};
    EXPECT_EQ(update(image, 2), 0);
    // The face identifies the person, but the box is that of the head, not the smaller one of the
    // face.
    EXPECT_EQ(tracker->GetTrackedBox(), kLeft);
}

struct FacesAlone : Stage, testing::Test {
    FacesAlone() : Stage(Followed::Faces) {}
};

/// Somebody else comes to the place where the target was, 80 or 120 ms after it was lost.
TEST_F(FacesAlone, AreKnownByTheirPlaceJustAfterALoss) {
    for (const int away : {2, 3}) {
        start({{kLeft, kRed}});
        show({{kLeft, kRed}}, 5);
        // The first three empty frames are tolerated, the fourth reports the loss. With 2 more
        // than three, the newcomer appears in the sixth frame, 80 ms after that report; with 3 it
        // is 120 ms.
        EXPECT_EQ(show({}, 3 + away), 3);
        // The newcomer overlaps the old place but has another colour, so only the place can speak
        // for him, and only in the shorter case.
        EXPECT_EQ(show({{kLeft + cv::Point2d(30, 30), kBlue}}), away == 2 ? 0 : 3);
    }
}

TEST_F(FacesAlone, WantABoxOfSomeSizeAndATruthValue) {
    start({{kLeft, kRed}});
    // Unlike the tracker for heads, this one has no box until the first Update.
    EXPECT_EQ(tracker->GetTrackedBox(), cv::Rect2d());
    EXPECT_THAT(outputOf([&] {
                    // The area of 500 pixels doesn't help: a width of 5 is too small by itself.
                    EXPECT_EQ(tracker->Init(draw({}), 0, {10, 10, 5, 100}, "face"), 1);
                }),
                HasSubstr("LongTermFaceTracker::target bbox is too small."));

    const ScratchPc pc;
    std::string content = files::read(settings()).value();
    // Turns the first true of the settings into a 1, which isn't accepted as a truth value. If the
    // settings had no true, replace would throw.
    content.replace(content.find("true"), 4, "1");
    pc.write("settings.json", content);
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(tracker->SetParameter(pc.folder() / "settings.json", ""), 1); }),
                HasSubstr("type must be boolean, but is number"));
}

TEST(KnownFace, ForgetsTheFifthOfNineFeatures) {
    const scripted::FaceEngines engines;
    // The engine has no models, but comparing features needs none.
    const face_recognition::FaceEngine engine({}, EngineType::MNN, EngineType::MNN, engines);
    // Features with a single 1 in different places are at right angles, so the likeness is 1 to
    // the same feature and 0 to the others.
    const auto feature = [](int number) {
        std::vector<float> values(256);
        values[number] = 1;
        return values;
    };
    KnownFace face;
    EXPECT_EQ(face.LikenessTo(feature(0), engine), 0);
    for (int i = 0; i < 9; ++i)
        face.Add(feature(i));
    // Eight of the nine features remain. The one with index 4 is gone, not the oldest, so both
    // early and late views of the face are kept.
    for (int i = 0; i < 9; ++i)
        EXPECT_NEAR(face.LikenessTo(feature(i), engine), i != 4, 1e-4) << i;
}

}  // namespace
}  // namespace vexa

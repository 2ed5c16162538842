/*
 * Tests the two steps between a face box and an upright face picture. LandmarksContext finds 98
 * points, either in a box of an image or in a crop, and appends them to the caller's list.
 * FaceAlignment then picks five of the points and computes the turn, scale and shift that bring
 * them to fixed places in a picture of 112 x 112. Both report failures by code and leave the
 * output as it was.
 */
#include "tiny_engines.h"
#include "tracking/faces/face_alignment.h"
#include "tracking/faces/landmarks_context.h"

namespace vexa::face_attr {
namespace {

class FaceLandmarks : public TinyEngines {
protected:
    static std::vector<float> firstThree(const Landmarks& points) { return floatsAt(points.data(), 3); }

    LandmarksContext context{model("landmarks"), {}, kMnn};
    Landmarks points;
};

TEST_F(FaceLandmarks, ABoxIsPaddedWithGreyToASquareAndGoesInRedFirst) {
    // The landmark that is already there must stay, so the 98 new ones make 99 and the network's
    // first point is at index 1.
    FaceRecord face{.box = {20.25, 30, 100, 60}, .landmarks = {{1, 2}}};
    ASSERT_EQ(context.Detect(orange(CV_8UC4), face), 0);
    ASSERT_EQ(face.landmarks.size(), 99u);
    EXPECT_EQ(face.landmarks[10], cv::Point2f(70.25f, 60));

    // The square has a side of 110, a tenth more than the box's longer side, and so 12100 pixels:
    // 6000 from the box and 6100 of grey 128. The network gives plane means as coordinates from 0
    // to 1, which are scaled by 110 and moved to the square's corner at (70.25 - 55, 60 - 55) =
    // (15.25, 5). For red 200 the mean is 163.7, which puts x at about 85.9.
    const auto inSquare = [](float value) { return (value * 6000 + 128 * 6100) / 12100 / 255 * 110; };
    EXPECT_THAT(floatsAt(&face.landmarks[1], 3),
                closeTo({15.25f + inSquare(200), 5 + inSquare(100), 15.25f + inSquare(50)}, 0.2f));

    ASSERT_EQ(context.DetectInBox(orange(), {0, 0, 101, 101}, points), 0);
    EXPECT_EQ(points[10], cv::Point2f(50.5f, 50.5f));
}

TEST_F(FaceLandmarks, ACropGoesInBlueFirst) {
    ASSERT_EQ(context.DetectCrop(orange(), points, false), 0);
    EXPECT_THAT(firstThree(points), closeTo({50 / 255.f, 100 / 255.f, 200 / 255.f}));
    // With true the points are in pixels of the crop, with false they stay between 0 and 1. The
    // second call appends, so its points begin at index 98.
    ASSERT_EQ(context.DetectCrop(orange(), points, true), 0);
    ASSERT_EQ(points.size(), 196u);
    EXPECT_EQ(points[98 + 10], cv::Point2f(160, 120));
}

TEST_F(FaceLandmarks, AFailureAppendsNothing) {
    const cv::Rect2d inside(0, 0, 50, 50);
    EXPECT_EQ(context.DetectInBox({}, inside, points), 2);
    EXPECT_EQ(context.DetectInBox(orange(CV_8UC2), inside, points), 3);
    EXPECT_EQ(context.DetectCrop(orange(CV_8UC1), points, true), 3);
    // The second box ends at 320.6, just past the width of 320. The sizes 1e30 and NAN have no
    // counterpart among the integers, so the check has to come before a conversion.
    for (const cv::Rect2d& box :
         {cv::Rect2d(), {270.6, 0, 50, 50}, {-1, 0, 9, 9}, {0, 0, 1e30, 9}, {0, 0, 9, NAN}})
        expectRefusal(150, "not inside", [&] { return context.DetectInBox(orange(), box, points); });

    const auto detect = [&](const char* name, EngineType type = kMnn) {
        return LandmarksContext(model(name), {}, type).DetectInBox(orange(), inside, points);
    };
    expectRefusal(201, "err_code: 201", [&] { return detect("landmarks", EngineType::OnnxRuntime); });
    expectRefusal(109, "number of landmarks", [&] { return detect("landmarks_short"); });
    expectRefusal(109, "doesn't fit", [&] { return detect("landmarks_small"); });
    expectRefusal(28, "no output output_1", [&] { return detect("landmarks_misnamed"); });
    EXPECT_TRUE(points.empty());
}

// Where the five points belong in the aligned picture. The first alignment test both makes its
// input from them and compares the outcome with them.
const Landmarks kReference{{38.2946f, 51.6963f},
                           {73.5318f, 51.5014f},
                           {56.0252f, 71.7366f},
                           {41.5493f, 92.3655f},
                           {70.7299f, 92.2041f}};

TEST(Alignment, TurnedAndScaledDotsLandOnTheReference) {
    // For each supported number of landmarks, the indices of the five that are used. The others
    // stay at (0, 0) below, so a wrong index would spoil the alignment.
    const std::pair<std::size_t, std::vector<int>> lists[] = {
        {5, {0, 1, 2, 3, 4}}, {98, {96, 97, 54, 76, 82}}, {106, {104, 105, 46, 84, 90}}};
    for (const double degrees : {0, 30, -30, 90, 200}) {
        cv::Matx23d turn = cv::getRotationMatrix2D({56, 70}, degrees, 2.5);
        // The turn is about (56, 70), and this moves that centre to (206, 190), so that the dots
        // stay inside the 400 x 400 image at the tested angles.
        turn += cv::Matx23d(0, 0, 150, 0, 0, 120);
        Landmarks dots;
        cv::transform(kReference, dots, turn);
        for (const auto& [count, indices] : lists) {
            cv::Mat image = cv::Mat::zeros(400, 400, CV_8UC1), aligned;
            Landmarks landmarks(count);
            for (int i = 0; i < 5; ++i) {
                landmarks[indices[i]] = dots[i];
                cv::circle(image, dots[i], 6, 50 * (i + 1), cv::FILLED);
            }
            ASSERT_EQ(FaceAlignment::Align(image, landmarks, aligned), 0);
            ASSERT_EQ(aligned.size(), cv::Size(112, 112));
            for (int i = 0; i < 5; ++i) {
                // A dot of radius 6 shrinks to 6 / 2.5 = 2.4, so this patch of 13 x 13 holds one
                // whole dot and no other. Its moments give the centre, and its brightness tells
                // which dot it is.
                const cv::Rect around(cv::Point(kReference[i]) - cv::Point(6, 6), cv::Size(13, 13));
                const cv::Moments dot = cv::moments(aligned(around));
                const cv::Point2f centre(around.x + dot.m10 / dot.m00, around.y + dot.m01 / dot.m00);
                EXPECT_LT(cv::norm(centre - kReference[i]), 1) << degrees;
                EXPECT_EQ(aligned.at<uchar>(kReference[i]), 50 * (i + 1)) << degrees;
            }
        }
    }
}

TEST(Alignment, PointsOnALineAreTurnedTheRightWayAndNothingIsMirrored) {
    // A step of (1, 0) becomes (3, 4), which is a scale of 5 with a turn. For points on a line a
    // mirrored solution fits just as well, so the expected matrix pins down the pure rotation.
    const cv::Mat1f line = (cv::Mat1f(3, 2) << 0, 0, 1, 0, 2, 0);
    const cv::Mat1f turned = (cv::Mat1f(3, 2) << 5, 7, 8, 11, 11, 15);
    const cv::Matx33f transform = FaceAlignment::SimilarTransform(line, turned).value();
    EXPECT_THAT(transform.val, closeTo({3, -4, 5, 4, 3, 7, 0, 0, 1}));

    const cv::Mat1f corner = (cv::Mat1f(3, 2) << 0, 0, 4, 0, 0, 1);
    const cv::Mat1f mirrored = (cv::Mat1f(3, 2) << 0, 0, 4, 0, 0, -1);
    EXPECT_GT(cv::determinant(FaceAlignment::SimilarTransform(corner, mirrored).value()), 0);
}

TEST(Alignment, RefusesWhatGivesNoTransform) {
    const cv::Mat image = cv::Mat::zeros(9, 9, CV_8UC3);
    cv::Mat aligned;
    EXPECT_EQ(FaceAlignment::Align({}, kReference, aligned), 41);
    // Points that all coincide have no extent from which a scale or an angle could follow.
    for (const Landmarks& points :
         {Landmarks(), Landmarks(68), Landmarks(5, {3.3f, 4}), Landmarks(5, {NAN, 4})})
        EXPECT_EQ(FaceAlignment::Align(image, points, aligned), 112);
    EXPECT_TRUE(aligned.empty());
}

}  // namespace
}  // namespace vexa::face_attr

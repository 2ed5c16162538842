/*
 * Tests the way from a person's box to joints in image coordinates. The box becomes a window with
 * the proportions of the network's input, an affine transform maps between window and input, and
 * the peaks of the heat maps are mapped back through the same window. The first two tests check
 * this geometry by itself, and the others run small networks through PoseEstimatorContext.
 */
#include "tiny_engines.h"
#include "tracking/pose/pose_estimator_context.h"
#include "tracking/pose/pose_geometry.h"

namespace vexa {
namespace {

TEST(PoseGeometry, TheWindowHasTheInputsProportionsAndMayTurnAndShift) {
    // The box of 60 x 120 is widened to 90 x 120 to match 192:256, then enlarged by 1.25 to 112.5
    // x 150. The scale counts in units of 200 pixels: 112.5 / 200 = 0.5625 and 150 / 200 = 0.75.
    const PoseWindow window =
        CropPersonForPose(cv::Mat::zeros(9, 9, CV_8UC3), {100, 50, 60, 120}, {192, 256}).window;
    EXPECT_THAT((std::vector{window.centre.x, window.centre.y, window.scale.x, window.scale.y}),
                closeTo({130, 110, 0.5625f, 0.75f}));
    const auto misses = [&](const PoseTransformOptions& options, cv::Vec3d from, cv::Vec2d to) {
        return cv::norm(GetPoseAffineTransform(window, {192, 256}, options) * from - to);
    };
    EXPECT_LT(misses({}, {130, 110, 1}, {96, 128}), 1e-3);
    // The input's corner maps back to the window's corner: 130 - 56.25 = 73.75 and 110 - 75 = 35.
    EXPECT_LT(misses({.inverse = true}, {0, 0, 1}, {73.75, 35}), 1e-3);
    EXPECT_LT(misses({.rotation = 90}, {186.25, 110, 1}, {96, 32}), 1e-3);
    // The shift is a share of the window: 0.1 * 150 = 15 pixels down, from 110 to 125.
    EXPECT_LT(misses({.shift = {0, 0.1f}}, {130, 125, 1}, {96, 128}), 1e-3);
}

TEST(PoseGeometry, PeaksLeanTowardsTheHigherNeighbourAndStayInTheImage) {
    const struct {
        cv::Point peak;
        float value;
        float windowLeft;
        std::vector<float> expected;
    } cases[] = {{{10, 20}, 0.9f, 0, {10.25f, 20, 0.9f}},
                 {{1, 20}, 0.9f, 0, {1, 20, 0.9f}},
                 {{10, 20}, -0.1f, 5, {5, 0, 0}},
                 {{1, 20}, 0.9f, -4, {0, 20, 0}},
                 {{41, 20}, 0.9f, 0, {39, 20, 0}}};
    for (const auto& each : cases) {
        cv::Mat1f map(64, 48, -0.5f);
        map(each.peak) = each.value;
        // The right neighbour is higher than the left one at -0.5, which moves the peak by 0.25.
        // At column 1, next to the border, it stays where it is.
        map(each.peak + cv::Point(1, 0)) = -0.2f;
        std::vector<cv::Point3f> points;
        DecodePoseKeypoints(std::vector<cv::Mat>{map}, {40, 64},
                            {.centre = {24 + each.windowLeft, 32}, .scale = {0.24f, 0.32f}}, points);
        ASSERT_EQ(points.size(), 1u);
        EXPECT_THAT((std::vector{points[0].x, points[0].y, points[0].z}), closeTo(each.expected))
            << each.peak;
    }
}

using Pose = TinyEngines;

TEST_F(Pose, FindsABlueAGreenAndARedDotInThisOrder) {
    // The box starts left of the image, which is allowed here, unlike for landmarks.
    PoseEstimatorContext pose(model("pose"), {}, kMnn);
    const std::array<cv::Point, 3> dots{{{20, 60}, {50, 100}, {10, 150}}};
    std::vector<cv::Point3f> joints;
    for (const int type : {CV_8UC3, CV_8UC4}) {
        cv::Mat image = cv::Mat::zeros(240, 320, type);
        for (int i = 0; i < 3; ++i)
            cv::circle(image, dots[i], 2, cv::Scalar(255 * (i == 0), 255 * (i == 1), 255 * (i == 2)),
                       cv::FILLED);
        ASSERT_EQ(pose.Estimate(image, {-5, 50, 60, 120}, joints), 0);
    }
    ASSERT_EQ(joints.size(), 6u);
    for (int i = 0; i < 3; ++i) {
        EXPECT_LT(cv::norm(cv::Point2f(joints[i].x, joints[i].y) - cv::Point2f(dots[i])), 3) << i;
        EXPECT_GT(joints[i].z, 0.5);
        EXPECT_EQ(joints[i], joints[i + 3]);
    }
}

TEST_F(Pose, AFailureAppendsNothing) {
    std::vector<cv::Point3f> joints;
    // The default box has no width but a height, which is enough: the window gets its width from
    // the input's proportions. Only a box without both is refused.
    const auto estimate = [&](const char* name, const cv::Mat& image, cv::Rect2d box = {0, 0, 0, 90}) {
        return PoseEstimatorContext(model(name), {}, kMnn).Estimate(image, box, joints);
    };
    EXPECT_EQ(estimate("pose", {}), 2);
    EXPECT_EQ(estimate("pose", orange(CV_8UC1)), 3);
    expectRefusal(150, "no extent", [&] { return estimate("pose", orange(), {5, 5, 0, 0}); });
    expectRefusal(262, "another size", [&] { return estimate("general", orange()); });
    expectRefusal(28, "no output feature", [&] { return estimate("pose_misnamed", orange()); });
    expectRefusal(109, "heat maps", [&] { return estimate("pose_flat", orange()); });
    EXPECT_EQ(PoseEstimatorContext(model("pose"), {.model_id = 1}, kMnn).GetStatus(), 500);
    EXPECT_EQ(PoseEstimatorContext(model("pose"), {}, EngineType::TensorRT).GetStatus(), 140);
    EXPECT_TRUE(joints.empty());
}

}  // namespace
}  // namespace vexa

/*
 * Tests how camera rotations and focal lengths are recovered from overlapping pictures. A Capture
 * photographs the painted box with jittered cameras while the engine starts from the unjittered
 * ones; fed tile by tile, the engine corrects its own rotations at the last step, and worstError
 * measures what is left. Further tests call the estimator, the solver and the straightening
 * directly, on blank tiles or on points computed without error.
 */
#include <gmock/gmock.h>
#include <opencv2/calib3d.hpp>

#include "image/printed.h"
#include "panorama/engine/elastic_blender_cpu.h"
#include "panorama_sphere/capture.h"

namespace qorm::elasticflow {
namespace {

using testing::HasSubstr;
using CpuCapture = Capture<ElasticBlenderCPU>;

// Rodrigues turns the matrix into an axis whose length is the angle in radians, so the result has
// no sign.
double degreesOf(const cv::Matx33d& rotation) {
    cv::Vec3d vector;
    cv::Rodrigues(rotation, vector);
    return cv::norm(vector) * 180 / CV_PI;
}

/// The most by which a tile is off, once both sets are turned as a whole to fit best.
double worstError(const Rotations& found, const Rotations& truth) {
    // Pictures alone can't tell how the whole set is turned, so a common turn must not count as an
    // error. U * Vt from the decomposition of this sum is the turn that brings found closest to
    // truth in the least-squares sense.
    cv::Matx33f sum;
    // The checked access throws if found has fewer tiles than truth, which also covers the
    // unchecked one further down.
    for (std::size_t tile = 0; tile < truth.size(); ++tile)
        sum += truth[tile] * found.at(tile).t();
    const cv::SVD parts(sum);
    const cv::Matx33f turn = cv::Mat(parts.u * parts.vt);
    double worst = 0;
    for (std::size_t tile = 0; tile < truth.size(); ++tile)
        worst = std::max(worst, degreesOf(truth[tile].t() * turn * found[tile]));
    return worst;
}

class Refinement : public testing::TestWithParam<CaptureOptions> {};

TEST_P(Refinement, BringsADegreeOfJitterBelowATenth) {
    CpuCapture capture(GetParam());
    // Makes sure that there is an error to remove; without it the test could pass with an engine
    // that does nothing.
    ASSERT_GT(worstError(capture.cameras().cam_rs_, capture.trueRotations), 0.8);
    // Refinement takes the tiles by their own number, unlike Feed, which gets them in the order of
    // blendIds.
    capture.forEachStep(
        [&](int tile) { return capture.Feed4RefineRotation(capture.frame(tile), 0.8f, false); });
    EXPECT_LT(worstError(capture.cameras().cam_rs_, capture.trueRotations), 0.1);
    for (const cv::Matx33f& camera : capture.cameras().cam_ks_)
        EXPECT_NEAR(camera(0, 0) / capture.trueCamera(0, 0), 1, 0.003);
    EXPECT_TRUE(capture.settings().flow_prealign_ && capture.settings().seam_enable_)
        << "the engine works with what was chosen, and leaves it alone";
}

// In the layouts with a zoom the engine is told a focal length that is 2 percent off. The test
// allows 0.3 percent, so these pass only if the focal length is refined too.
INSTANTIATE_TEST_SUITE_P(
    Layouts, Refinement,
    testing::Values(
        CaptureOptions{.layout = 5, .size = {960, 540}, .fov = 50, .jitter = 1},
        CaptureOptions{.layout = 1207, .size = {960, 540}, .jitter = 1},
        CaptureOptions{.layout = 9, .size = {800, 600}, .fov = 60, .jitter = 1, .format = ePixelFormat::NV12},
        CaptureOptions{.layout = 1009, .size = {800, 600}, .fov = 60, .jitter = 1},
        CaptureOptions{.layout = 18, .fov = 84, .jitter = 1, .zoom = 1.02f},
        CaptureOptions{.layout = 1018, .fov = 84, .jitter = 1, .zoom = 1.02f},
        CaptureOptions{.layout = 1025, .jitter = 1, .zoom = 0.98f},
        CaptureOptions{.layout = 1125, .jitter = 1, .zoom = 0.98f},
        CaptureOptions{.layout = 1026, .jitter = 1, .zoom = 0.98f}),
    layoutName);

const CaptureOptions kGrid{.layout = 9, .size = {640, 480}, .fov = 60, .jitter = 1};

TEST(RefinementFeed, TileByTileGivesWhatAllAtOnceGivesAndCanBeRepeated) {
    CpuCapture atOnce(kGrid);
    atOnce.forEachStep([&](int tile) { return atOnce.Feed4RefineRotation(atOnce.frame(tile), 0.5f, false); });
    EXPECT_NEAR(atOnce.progress().value(), 0.05 + 0.29 + 0.1, 1e-5);

    CpuCapture stepwise(kGrid);
    const auto take = [&](int tile) {
        return stepwise.Feed4RefineRotationPro(stepwise.frame(tile), 0.5f, false);
    };
    // The frame is 600 pixels wide instead of 640. It is refused at once and not counted, as the
    // round after it still takes nine steps.
    EXPECT_EQ(stepwise.Feed4RefineRotationPro(cv::Mat::zeros(480, 600, CV_8UC3), 0.5f, false).message,
              "Image size error!");
    stepwise.forEachStep(take);
    // The middle part reaches eight ninths here, so the sum is about 0.408 against 0.44 above.
    EXPECT_NEAR(stepwise.progress().value(), 0.05 + 0.29 * 8 / 9 + 0.1, 1e-5);
    EXPECT_LT(worstError(stepwise.cameras().cam_rs_, atOnce.cameras().cam_rs_), 0.005);

    // A finished round can be followed by another. After the stitching below, a tile for
    // refinement is refused.
    stepwise.forEachStep(take);
    EXPECT_FALSE(stepwise.stitch().empty());
    EXPECT_EQ(take(0).message, "inputted images number for refine rotation error");
}

TEST(RefinementFeed, AFailureLeavesTheRotationsAsTheyWere) {
    CpuCapture capture(kGrid);
    const Rotations before = capture.cameras().cam_rs_;
    const cv::Mat frame = capture.frame(0);
    const auto take = [&](const cv::Mat& tile) { return capture.Feed4RefineRotation(tile, 0.2f, false); };
    for (int tile = 0; tile < 8; ++tile)
        ASSERT_EQ(take(frame).code, Status::kNeedsMoreInput);
    // The cropped frame comes ninth, when the rotations are due. The comparison that follows is
    // exact, so not even a part of them may have been written.
    EXPECT_EQ(take(frame.rowRange(0, 300)).message, "rotation number error when refine rotation");
    EXPECT_EQ(capture.cameras().cam_rs_, before);

    // An empty frame ends the input, and the next frame is taken as usual, so the failure doesn't
    // block the engine.
    EXPECT_EQ(take({}).code, Status::kEndOfInput);
    EXPECT_EQ(take(frame).code, Status::kNeedsMoreInput);
}

TEST(RsEstimator, BlankTilesAreHeldByTheirPriorsInARowAndLeftAloneInAGrid) {
    for (const int layout : {5, 9}) {
        CpuCapture capture({.layout = layout, .size = {320, 240}, .fov = 60});
        const std::vector<cv::Mat> blank(layout, cv::Mat::zeros(120, 160, CV_8UC1));
        // The tiles are half as large as the camera's 320 by 240 frames, hence the scale of 0.5,
        // while the focal length is that of the full frame.
        RsEstimator estimator(CaptureLayout(layout), capture.trueCamera(0, 0), {160, 120},
                              {.straighten = true});
        estimator.SetImageScale(0.5f);
        Rotations rotations = capture.trueRotations;
        const std::string log = printedBy([&] { estimator.CalcRotation(blank, rotations); });
        EXPECT_EQ(log.find("No match points of images, rots not changed") != std::string::npos, layout == 9);
        // The row of five keeps its four neighbouring pairs although nothing matches. The grid
        // ends up without pairs and logs that it changed nothing.
        EXPECT_EQ(estimator.pairMatches().size(), layout == 5 ? 4U : 0U);
        for (int tile = 0; tile < layout; ++tile)
            EXPECT_LT(degreesOf(rotations[tile].t() * capture.trueRotations[tile]), 0.01);
    }
}

TEST(RsEstimator, RefusesWrongCounts) {
    const std::vector<cv::Mat> tiles(8, cv::Mat::zeros(120, 160, CV_8UC1));
    Rotations rotations(9, cv::Matx33f::eye());
    EXPECT_THAT(printedBy([&] { RsEstimator(CaptureLayout(9), 100, {}, {}).CalcRotation(tiles, rotations); }),
                HasSubstr("Need 9 images and rots, but get 8 and 9, rots not changed"));
    EXPECT_THAT(printedBy([&] {
                    // Layout 42 comes out with 0 images, so there is nothing to match.
                    RsEstimator(CaptureLayout(42), 100, {}, {}).Feed4CalcRotation(tiles[0], rotations);
                }),
                HasSubstr("No match info of 0 images, rots not changed"));
    EXPECT_EQ(rotations.size(), 9U);
}

TEST(RotationSolve, FindsAFocalLengthForEachRing) {
    CpuCapture capture({.layout = 1025, .jitter = 1});
    const Intrinsics truth{.focals = {350, 360, 370}, .cx = 240, .cy = 320};
    const auto pixelOf = [&](int tile, const cv::Vec3d& ray) {
        // The transposed rotation takes a ray from the world into the camera. Tiles 0 to 6, 7 to
        // 16 and 17 to 24 form the rings, with focal lengths 350, 360 and 370.
        const cv::Vec3d seen = truth.matrix(tile < 7    ? 0
                                            : tile < 17 ? 1
                                                        : 2) *
                               cv::Matx33d(capture.trueRotations[tile].t()) * ray;
        return cv::Point2d(seen[0], seen[1]) / seen[2];
    };
    std::vector<PairMatches> pairs;
    for (const auto& pair : pairLayoutOf(CaptureLayout(1025))) {
        // The sum of two viewing directions points midway between them, so the three points set
        // around it lie where the two tiles meet.
        const cv::Vec3d between =
            (capture.trueRotations[pair.a] + capture.trueRotations[pair.b]) * cv::Vec3f(0, 0, 1);
        Correspondences points;
        for (const cv::Vec3d& aside : {cv::Vec3d(0.3, 0, 0), cv::Vec3d(0, 0.3, 0), cv::Vec3d(0, 0, 0.3)})
            points.add(pixelOf(pair.a, between + aside), pixelOf(pair.b, between + aside));
        pairs.push_back({pair.a, pair.b, points});
    }
    Rotations rotations = capture.cameras().cam_rs_;
    // All rings start at 355 and must part from there. The centre is not among the values to
    // refine and has to stay exactly 240.
    Intrinsics found{.focals = {355, 355, 355}, .cx = 240, .cy = 320};
    ASSERT_TRUE(RefineCameras(pairs, {.focals = true}, 500, rotations, found));
    EXPECT_THAT(found.focals, testing::Pointwise(testing::FloatNear(0.01f), truth.focals));
    EXPECT_EQ(found.cx, 240);
    EXPECT_LT(worstError(rotations, capture.trueRotations), 0.005);
}

TEST(RotationSolve, StraighteningUndoesALeaningTripodButNotWithoutAMeanDirection) {
    const cv::Matx33f lean = RotationFromAngles(8, 20, -5);
    Rotations leaning;
    for (const float yaw : {-60.f, 0.f, 60.f})
        leaning.push_back(lean * RotationFromAngles(15, yaw, 0));
    // The lean includes a yaw of 20 degrees. The correction is applied from the left and must undo
    // that as well, for which it needs the mean viewing direction.
    EXPECT_LT(degreesOf(StraightenRotations(leaning) * lean), 0.01);

    Rotations allRound;
    for (const float yaw : {0.f, 90.f, 180.f, 270.f})
        allRound.push_back(RotationFromAngles(0, yaw, 0));
    // Four directions a quarter turn apart cancel out, so there is no mean direction and the
    // answer is exactly the identity.
    EXPECT_EQ(StraightenRotations(allRound), cv::Matx33f::eye());
}

}  // namespace
}  // namespace qorm::elasticflow

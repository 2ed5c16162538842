/*
 * Measures the dense flow on textures moved by a known shift, so that the mean distance to an even
 * flow is the error in pixels. The fixture's find passes one matrix to calc as both first guess
 * and result, and an empty one gives no guess. An FDSFlow keeps settings, masks and data of
 * earlier frames between calls. Several tests build on that, so the order of their calls matters,
 * and loops that need a clean start make a new object with stitchersFlow.
 */
#include "panorama/flow/fds_flow.h"

#include <opencv2/video/tracking.hpp>
#include <tbb/task_arena.h>

#include "panorama_flow/texture.h"

namespace {

using namespace qorm::flow;

const cv::Size kSize(320, 200);
const cv::Rect kInside(16, 16, 288, 168);
const cv::Point2f kShift(5.3f, -2.7f);

std::shared_ptr<FDSFlow> stitchersFlow() {
    auto flow = FDSFlow::create(FDSFlow::kFastest);
    flow->finest_scale = 0;
    flow->reuse_masks = false;
    return flow;
}

cv::Mat evenFlow(cv::Point2f motion) {
    return {kSize, CV_32FC2, cv::Scalar(motion.x, motion.y)};
}

double meanDistance(const cv::Mat& a, const cv::Mat& b, cv::Rect area = kInside) {
    cv::Mat parts[2], lengths;
    cv::split(a(area) - b(area), parts);
    cv::magnitude(parts[0], parts[1], lengths);
    return cv::mean(lengths)[0];
}

double meanError(const cv::Mat& flow, cv::Point2f truth, cv::Rect area = kInside) {
    return meanDistance(flow, evenFlow(truth), area);
}

struct DenseFlow : testing::Test {
    // guess is a header that shares its pixels with the caller's matrix. If calc gives it a new
    // buffer, only the returned matrix holds the flow.
    cv::Mat find(cv::Point2f shift, const std::vector<cv::Mat>& masks = {}, cv::Mat guess = {}) {
        flow->calc(texture.still(), texture.movedBy(shift), guess, masks);
        return guess;
    }

    std::shared_ptr<FDSFlow> flow = stitchersFlow();
    Texture texture{kSize};
    cv::Mat all{kSize, CV_8U, cv::Scalar(255)};
};

TEST_F(DenseFlow, FindsAShiftWithinATenthOfAPixel) {
    const double error = meanError(find(kShift, {all, all}, evenFlow({})), kShift, {{}, kSize});
    RecordProperty("error", std::to_string(error));
    EXPECT_LE(error, 0.1);
}

TEST_F(DenseFlow, FindsItWithOtherSettingsToo) {
    struct Case {
        const char* name;
        void (*change)(FDSFlow&);
        double error = 0.1;
    };
    // The last two cases overwrite the whole object, so the settings from stitchersFlow are lost
    // there, and a larger error is allowed.
    for (const Case& each : std::initializer_list<Case>{
             {"plain distances", [](FDSFlow& f) { f.use_mean_normalization = false; }},
             {"no neighbours", [](FDSFlow& f) { f.use_spatial_propagation = false; }},
             {"masked distances", [](FDSFlow& f) { f.use_masked_ssd = true; }},
             {"patches beyond the border", [](FDSFlow& f) { f.patch_size = 12, f.border_size = 2; }},
             {"gaps between patches", [](FDSFlow& f) { f.patch_stride = 11; }},
             {"median of patches", [](FDSFlow& f) { f.sparse_median_ksize = 3; }},
             {"refined", [](FDSFlow& f) { f.variational_refinement_iter = 5; }},
             {"fast preset", [](FDSFlow& f) { f = *FDSFlow::create(FDSFlow::kFast); }, 0.3},
             {"medium preset", [](FDSFlow& f) { f = *FDSFlow::create(FDSFlow::kMedium); }, 0.15}}) {
        flow = stitchersFlow();
        each.change(*flow);
        EXPECT_LE(meanError(find(kShift, {all, all}), kShift), each.error) << each.name;
    }
}

TEST_F(DenseFlow, AgreesWithOpenCvOnATurnedAndBrighterPicture) {
    cv::Mat turned, ours, theirs;
    cv::warpAffine(texture.still() + 20, turned, cv::getRotationMatrix2D({160, 100}, 3, 1.02), kSize,
                   cv::INTER_LINEAR, cv::BORDER_REFLECT);
    flow->calc(texture.still(), turned, ours);
    const auto peer = cv::DISOpticalFlow::create(cv::DISOpticalFlow::PRESET_ULTRAFAST);
    peer->setFinestScale(0);
    peer->calc(texture.still(), turned, theirs);
    // Shows that there is real motion to agree on, since two flows of zero would pass the next
    // check too.
    EXPECT_GT(meanError(ours, {}), 3);
    EXPECT_LT(meanDistance(ours, theirs), 0.02);
}

TEST_F(DenseFlow, IsTheSameOnOneThreadAndAfterOtherCalls) {
    const cv::Mat first = find(kShift);
    // Another shift, other masks and a guess change whatever the object keeps between calls, and
    // the arena below leaves one thread to do the work. The flow must still be equal in each
    // value.
    find({-9, 4}, {all / 2, all / 2}, evenFlow({1, 1}));
    cv::Mat again;
    tbb::task_arena(1).execute([&] { again = find(kShift); });
    EXPECT_EQ(cv::norm(first, again), 0);
}

TEST_F(DenseFlow, TakesAFittingFlowAsAGuess) {
    const cv::Point2f far(25, 14);
    flow->coarsest_scale_limit = 0;
    // With a single level the search starts from the guess, which is 1.4 pixels off. The area ends
    // at (278, 168), so its content is still in the picture after a move by (25, 14).
    EXPECT_LT(meanError(find(far, {}, evenFlow({24, 15})), far, {8, 8, 270, 160}), 0.1);
    // A guess of doubles doesn't fit, so calc puts a CV_32FC2 flow in its place and starts without
    // it.
    const cv::Mat replaced = find(far, {}, cv::Mat(kSize, CV_64FC2, cv::Scalar(24, 15)));
    ASSERT_EQ(replaced.type(), CV_32FC2);
    EXPECT_GT(meanError(replaced, far), 5) << "one level can't find it alone";
}

TEST_F(DenseFlow, LeavesOutWhatAPairOfMasksHides) {
    const cv::Rect left(16, 16, 60, 168), right(200, 16, 100, 168);
    cv::Mat rightHalf = all.clone();
    rightHalf.colRange(0, 160) = 0;
    for (const bool pixelByPixel : {false, true}) {
        flow->use_masked_ssd = pixelByPixel;
        const cv::Mat found = find(kShift, {rightHalf, all});
        EXPECT_LT(meanError(found, kShift, right), 0.1);
        EXPECT_EQ(meanError(found, {}, left), 0);
    }
    // use_masked_ssd is still true from the loop. A pixel counts only where both masks hold 255,
    // so 254 hides it as 0 does, while a single mask is ignored.
    EXPECT_EQ(meanError(find(kShift, {all, all * 0}), {}), 0);
    EXPECT_EQ(meanError(find(kShift, {all - 1, all}), {}), 0) << "only 255 keeps the gradients";
    EXPECT_LT(meanError(find(kShift, {all * 0}), kShift), 0.1);

    flow->reuse_masks = true;
    // The masks of this call are kept, so the full masks of the next one don't bring the left half
    // back.
    find(kShift, {rightHalf, all});
    EXPECT_EQ(meanError(find(kShift, {all, all}), {}, left), 0);
}

TEST_F(DenseFlow, StaysInItsRange) {
    flow->coarsest_scale_limit = 1;
    flow->use_flow_range = true;
    // The two points are opposite corners, and neither has to be the smaller one: x runs from -1
    // to 8 and y from -8 to 1.
    flow->flow_range_a = {8, -8};
    flow->flow_range_b = {-1, 1};
    EXPECT_LT(meanError(find({2, -1}), {2, -1}), 0.1);
    cv::Mat parts[2];
    cv::split(find({-2, -1}), parts);
    EXPECT_TRUE(cv::checkRange(parts[0], true, nullptr, -1, 8));

    flow->use_weights = flow->use_weight_threshold = true;
    // With a threshold this high the shift of 2 must not be followed, and x has to stay below 1.
    flow->weight_threshold = 1e9;
    cv::split(find({2, 0}), parts);
    EXPECT_TRUE(cv::checkRange(parts[0], true, nullptr, -1, 1));
}

TEST_F(DenseFlow, KeepsToTheGuessWithoutConfidence) {
    flow->coarsest_scale_limit = 0;
    cv::Mat confidence = all.clone(), guessed = evenFlow({3, 0}), unguessed;
    confidence.colRange(0, 160) = 0;
    flow->calc(texture.still(), texture.movedBy({2, 0}), guessed, {}, confidence);
    // Without confidence the guess of 3 gives way by only 0.02 towards the true 2. In the other
    // half it is given up for the true shift.
    EXPECT_LT(meanError(guessed, {2.98f, 0}, {16, 16, 140, 168}), 0.005);
    EXPECT_LT(meanError(guessed, {2, 0}, {164, 16, 140, 168}), 0.05);

    flow->calc(texture.still(), texture.movedBy({1, 0}), unguessed, {}, confidence);
    EXPECT_LT(meanError(unguessed, {1, 0}), 0.05);
}

TEST_F(DenseFlow, DescendsOnlyOnItsFramesAndInItsRegions) {
    // Frames 0 and 4 descend everywhere, frame 2 only in the region. There is no guess, so a frame
    // that doesn't descend returns zero.
    flow->descent_period = 4;
    flow->use_spatial_propagation = false;
    flow->coarsest_scale_limit = 1;
    flow->region_lists = {{{.area = {160, 0, 160, 200}, .period = 2}}};
    const cv::Point2f shift(1.5f, 0);
    const cv::Rect outside(16, 16, 110, 168), inside(190, 16, 110, 168);
    for (int frame = 0; frame < 5; ++frame) {
        const cv::Mat found = find(shift);
        EXPECT_LT(meanError(found, frame % 4 == 0 ? shift : cv::Point2f(), outside), 0.1) << frame;
        EXPECT_LT(meanError(found, frame % 2 == 0 ? shift : cv::Point2f(), inside), 0.1) << frame;
    }
    // calc has added the list for level 1, with the area of level 0 halved.
    EXPECT_EQ(flow->region_lists.at(1).at(0).area, cv::Rect2f(80, 0, 80, 100));
}

TEST_F(DenseFlow, DescendsOnlyWhereTheDistanceHasGrown) {
    flow->use_ssd_map = true;
    flow->coarsest_scale_limit = 0;
    const cv::Mat other = Texture(kSize, 2).still();
    cv::Mat unused;
    // The order of these calls matters. A shift of 1 fits worse than 0.5 did and starts a descent.
    // The other picture then raises the stored distance so far that a shift of 0.25 starts none,
    // and its flow stays at zero.
    EXPECT_LT(meanError(find({0.5f, 0}), {0.5f, 0}), 0.1) << "the first frame has nothing to compare with";
    EXPECT_LT(meanError(find({1, 0}), {1, 0}), 0.1);
    flow->calc(texture.still(), other, unused);
    EXPECT_LT(meanError(find({0.25f, 0}), {}), 0.01) << "it fits better than the other picture did";

    const Texture small({70, 50});
    flow->calc(small.still(), small.movedBy({0.5f, 0}), unused);
    EXPECT_NEAR(cv::mean(unused)[0], 0.5, 0.1) << "the first frame of another size has nothing either";
}

TEST_F(DenseFlow, SmoothsASuddenSidewaysMotionAway) {
    for (const auto& [onPatches, fromFrameBefore] : {std::pair{true, false}, {true, true}, {false, true}}) {
        flow = stitchersFlow();
        flow->use_temporal_median = flow->keep_row_motion = true;
        flow->median_on_sparse_grid = onPatches;
        flow->use_previous_flow = fromFrameBefore;
        flow->flow_range_a = {10, 10};
        flow->flow_range_b = {-10, -10};
        for (int frame = 0; frame < 7; ++frame)
            find({2.05f, 0}, {}, evenFlow({}));
        std::vector<float> rowMotion;
        flow->getRowMotion(rowMotion);
        // There is one value for each row of patches: (200 - 8) / 4 + 1 = 49.
        ASSERT_EQ(rowMotion.size(), 49);
        EXPECT_NEAR(rowMotion[20], 2, 0.1);
        // After seven frames at 2.05 a jump to 6 hardly changes x, while y follows to 1 at once.
        EXPECT_LT(meanError(find({6, 1}, {}, evenFlow({})), {2, 1}), 0.1) << onPatches << fromFrameBefore;
    }
}

TEST_F(DenseFlow, CarriesTheFrameBeforeOverWithoutADescent) {
    for (const bool atPoints : {false, true}) {
        flow = stitchersFlow();
        flow->use_temporal_median = flow->use_previous_flow = true;
        flow->use_point_propagation = atPoints;
        // Only the first frame descends and the guess is zero, so the second frame can get its
        // motion from the stored flow alone.
        flow->descent_period = 100;
        find(kShift, {}, evenFlow({}));
        EXPECT_LT(meanError(find(kShift, {}, evenFlow({})), kShift), 0.1) << atPoints;
    }
}

TEST_F(DenseFlow, ForgetsEarlierFramesWhenTheSizeChanges) {
    // These options make the object keep data from frame to frame, here five frames of 70 by 50
    // that move by -2. Used for the larger picture, it would have the wrong size and the wrong
    // motion.
    flow->use_temporal_median = flow->use_previous_flow = flow->use_point_propagation = true;
    flow->use_weights = flow->keep_ssd_map = flow->reuse_masks = true;
    flow->flow_range_a = {10, 10};
    flow->flow_range_b = {-10, -10};
    const Texture small({70, 50});
    const cv::Mat smallMask(50, 70, CV_8U, cv::Scalar(255));
    cv::Mat smallFlow = cv::Mat::zeros(50, 70, CV_32FC2);
    for (int frame = 0; frame < 5; ++frame)
        flow->calc(small.still(), small.movedBy({-2, 0}), smallFlow, {smallMask, smallMask});
    EXPECT_LT(meanError(find(kShift, {all, all}, evenFlow({})), kShift), 0.15);
}

TEST(DenseFlowLevels, AreChosenToFitTheImages) {
    struct Case {
        cv::Size size;
        int wanted, finest, coarsest, patchSize;
    };
    for (const Case& each : std::initializer_list<Case>{{{320, 200}, 2, 2, 3, 8},
                                                        {{64, 48}, 2, 0, 1, 8},
                                                        {{12, 8}, 0, 0, 0, 8},
                                                        {{130, 130}, 3, 0, 2, 12},
                                                        {{2000, 24}, 2, 0, 1, 8}}) {
        FDSFlow flow;
        // calc rewrites this setting when it doesn't fit: a picture of 64 by 48 turns the wanted
        // level 2 into 0.
        flow.finest_scale = each.wanted;
        const Texture texture(each.size);
        cv::Mat found;
        flow.calc(texture.still(), texture.movedBy({1, 0}), found);
        EXPECT_EQ(std::tuple(flow.finest_scale, flow.coarsest_scale, flow.patch_size),
                  std::tuple(each.finest, each.coarsest, each.patchSize))
            << each.size;
        EXPECT_NEAR(cv::mean(found)[0], 1, 0.3) << each.size;
        int columns = 0, rows = 0;
        // At level 2 the 200 rows shrink to 50, and (50 - 8) / 4 + 1 makes 11 rows of patches.
        EXPECT_EQ(flow.getSparseGridSize(each.finest, columns, rows),
                  ((each.size.height >> each.finest) - each.patchSize) / 4 + 1);
    }
}

TEST_F(DenseFlow, RefusesUnfitImages) {
    const auto refusal = [&](const cv::Mat& first, const cv::Mat& second, const cv::Mat& confidence = {}) {
        try {
            cv::Mat found;
            flow->calc(first, second, found, {}, confidence);
        } catch (const cv::Exception& error) {
            return std::to_string(error.code) + " " + error.err;
        }
        return std::string();
    };
    // A view of some columns isn't continuous but its clone is, which lets the checks of the two
    // images be told apart.
    const cv::Mat narrow = all.colRange(0, 100), tiny(8, 8, CV_8U, cv::Scalar(0));
    EXPECT_EQ(refusal({}, all), "-215 !I0.empty() && I0.depth() == CV_8U && I0.channels() == 1");
    EXPECT_EQ(refusal(all, cv::Mat3b(kSize)),
              "-215 !I1.empty() && I1.depth() == CV_8U && I1.channels() == 1");
    EXPECT_EQ(refusal(all, narrow), "-215 I0.sameSize(I1)");
    EXPECT_EQ(refusal(narrow, narrow), "-215 I0.isContinuous()");
    EXPECT_EQ(refusal(narrow.clone(), narrow), "-215 I1.isContinuous()");
    EXPECT_EQ(refusal(tiny, tiny), "-201 The input image must have either width or height >= 12");
    EXPECT_THAT(refusal(all, all, tiny), testing::HasSubstr("confidence"));
    EXPECT_EQ(flow->frame_count, 0);
}

}  // namespace

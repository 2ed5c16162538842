/*
 * Compares box measures, crowding and occlusion checks, prior generators, delta decoding and
 * class-wise suppression with numbers worked out by hand. The tests share no state. Some start
 * from an output vector that already holds an entry, which shows whether a call replaces, empties
 * or extends what it is given. Boxes are x, y, width, height, while anchors are two corners whose
 * last pixel counts as inside.
 */
#include <cmath>

#include <gmock/gmock.h>

#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/priors.h"
#include "tracking/geometry/suppression.h"

using namespace vexa;
using namespace vexa::mmdet;
using namespace vexa::util;
using testing::ElementsAre;
using Box = cv::Rect2d;
using Boxes = std::vector<Box>;

namespace {

TEST(BoxMeasures, OfTwoBoxesThatOverlap) {
    // They have 25 in common, cover 275, and are enclosed by 25 x 15.
    const Box a(0, 0, 10, 10);
    const Box b(5, 5, 20, 10);
    EXPECT_DOUBLE_EQ(BoxIoU(a, b), 25. / 275);
    EXPECT_DOUBLE_EQ(BoxGIoU(a, b), 25. / 275 - 100. / 375);
    // The boxes share 5 of the 15 rows they span together, so the IoU is multiplied by 1/3.
    EXPECT_EQ(BoxVerticalIoU(a, b), static_cast<float>(25. / 275 / 3));
    // The cover ratio divides by the area of the first box, 25 / 200; the maximum takes the
    // smaller box instead, 25 / 100.
    EXPECT_EQ(BoxCoverRatio(b, a), 0.125);
    EXPECT_EQ(BoxMaxCoverRatio(b, a), 0.25);
    EXPECT_EQ(BoxAreaRatio(a, b), 2);
    EXPECT_EQ(BoxAreaRatio(b, a), 2);
    EXPECT_DOUBLE_EQ(BoxCenterDistance(a, b), std::sqrt(125));
    // 0.5 is the ratio of the widths, 10 / 20, and 125 is the squared distance of the centres. The
    // enclosing diagonal squared is 625 + 225 = 850, and the extra 0.01 keeps the divisor above
    // zero.
    EXPECT_DOUBLE_EQ(BoxRuler::ShapeDIoUDistance(a, b), 1 - 25. / 275 * std::sqrt(0.5) + 125 / 850.01);
}

TEST(BoxMeasures, OfBoxesWithoutAreaAreNumbers) {
    const Boxes boxes{{}, {3, 3, 0, 4}, {3, 3, -2, 4}, {0, 0, 10, 10}};
    // The first three boxes have no size, no width and a negative width; the last is an ordinary
    // partner for them.
    for (const Box& empty : std::span(boxes).first(3)) {
        for (const Box& other : boxes) {
            EXPECT_EQ(BoxIntersection(empty, other), Box());
            for (const auto measure : {BoxIoU, BoxVerticalIoU, BoxCoverRatio, BoxMaxCoverRatio})
                EXPECT_EQ(measure(empty, other), 0);
            // One sum covers both measures, because an infinity or a NaN in either cannot cancel
            // out to a finite number.
            EXPECT_TRUE(std::isfinite(BoxGIoU(empty, other) + BoxRuler::ShapeDIoUDistance(empty, other)));
        }
    }
    EXPECT_EQ(BoxAreaRatio({}, {}), INFINITY);
}

TEST(BoxRuler, GoesRoundAPanorama) {
    // This box runs to 1010 in an image 1000 wide, so its last 10 columns are columns 0 to 9
    // again. They share 10 of 30 columns with the left box, which gives a GIoU of 1/3 and a
    // distance of 2/3.
    const Box right(990, 0, 20, 10);
    const Box left(0, 0, 20, 10);
    const BoxRuler round({1000, 500}, true);
    EXPECT_DOUBLE_EQ(round.GIoUDistance(right, left), 2. / 3);
    EXPECT_DOUBLE_EQ(round.GIoUDistance(left, right), 2. / 3);
    EXPECT_DOUBLE_EQ(round.GIoUDistance(left, {10, 0, 20, 10}), 2. / 3);
    // Without the wrap the boxes are disjoint and enclosed by 1010 x 10, so the distance is 1 +
    // 9700 / 10100, about 1.96.
    EXPECT_GT(BoxRuler({1000, 500}, false).GIoUDistance(right, left), 1.9);
}

TEST(IsTargetCrowded, LooksAtTheBoxesOnTheTargetOrElseAtTheNearest) {
    const Boxes boxes{{0, 0, 10, 10}, {100, 0, 10, 10}, {105, 0, 10, 10}};
    EXPECT_FALSE(IsTargetCrowded(boxes[0], boxes));
    EXPECT_TRUE(IsTargetCrowded(boxes[1], boxes));
    // This box touches none of the three, so the nearest one decides: the lone box here, one of
    // the overlapping pair in the next case.
    EXPECT_FALSE(IsTargetCrowded({20, 0, 10, 10}, boxes));
    EXPECT_TRUE(IsTargetCrowded({80, 0, 10, 10}, boxes));
    EXPECT_TRUE(
        IsTargetCrowded({0, 0, 104, 10}, boxes));  // The lone box fits best, but it isn't the only one.
    EXPECT_FALSE(IsTargetCrowded(boxes[0], {}));
    EXPECT_FALSE(IsTargetCrowded(boxes[0], Boxes{boxes[0], {0, 0, 5, 1}}));  // An IoU of exactly 0.05.
}

TEST(IsBoxOccluded, ByOverlapOrByCover) {
    const Box box(0, 0, 10, 10);
    EXPECT_FALSE(IsBoxOccluded(Boxes{box}, 0));
    // The small box has an IoU of 8 / 100 with the first, which is enough by itself.
    EXPECT_TRUE(IsBoxOccluded(Boxes{box, {0, 0, 8, 1}}, 0));
    // The overlap is 2 x 10. That is an IoU of about 0.002, but it covers 20% of the small box and
    // just 0.2% of the large one, so the answer depends on the index.
    const Boxes besideALargeOne{box, {8, 0, 100, 100}};
    EXPECT_TRUE(IsBoxOccluded(besideALargeOne, 0));
    EXPECT_FALSE(IsBoxOccluded(besideALargeOne, 1));
}

std::vector<Anchor> anchorsOf(const AnchorGenerator::Settings& settings, cv::Size grid = {1, 1}) {
    // The entry put in first is gone after a grid with cells, but survives an empty grid, which
    // leaves the vector untouched.
    std::vector<Anchor> anchors{{1, 2, 3, 4}};
    AnchorGenerator(settings).GridAnchors(grid, anchors, 8);
    return anchors;
}

TEST(AnchorGenerator, SnapsToPixelsAndRepeatsRowByRow) {
    const float scales[]{4};
    const float ratios[]{0.5f, 1, 2};
    const AnchorGenerator::Settings settings{
        .baseSize = 8, .scales = scales, .ratios = ratios, .centerOffset = 0.5f};
    // The side is 8 * 4 = 32 and the centre 0.5 * (8 - 1) = 3.5. For ratio 0.5 the width is 45.25,
    // so x runs from 3.5 - 22.13 to 3.5 + 22.13, rounded to -19 and 26.
    EXPECT_THAT(anchorsOf(settings),
                ElementsAre(Anchor{-19, -7, 26, 14}, Anchor{-12, -12, 19, 19}, Anchor{-7, -19, 14, 26}));
    const auto grid = anchorsOf(settings, {3, 2});
    ASSERT_EQ(grid.size(), 18U);
    // Row 1, column 2, middle ratio: the anchor {-12, -12, 19, 19} moved by two strides of 8 to
    // the right and one down.
    EXPECT_EQ(grid[(1 * 3 + 2) * 3 + 1], (Anchor{4, -4, 35, 27}));
    EXPECT_THAT(anchorsOf(settings, {3, 0}), ElementsAre(Anchor{1, 2, 3, 4}));
}

TEST(AnchorGenerator, KeepsAGivenCentreAndEitherOrder) {
    const float scales[]{1, 2};
    const float ratios[]{1, 4};
    AnchorGenerator::Settings settings{
        .baseSize = 8, .scales = scales, .ratios = ratios, .center = 1, .centerOffset = 0.5f};
    EXPECT_EQ(anchorsOf(settings)[1], (Anchor{-7, -7, 9, 9}));  // Halves go away from zero.
    // The second anchor is now ratio 4 at scale 1, 4 x 16, instead of ratio 1 at scale 2, 16 x 16.
    settings.scaleMajor = false;
    EXPECT_EQ(anchorsOf(settings)[1], (Anchor{-1, -7, 3, 9}));
}

TEST(PointGenerator, AppendsLevelAfterLevelWithWholeStrides) {
    const cv::Size grids[]{{2, 2}, {1, 1}};
    std::vector<PriorPoint> points(1);
    // The stride 8.9 counts as 8, so the points lie at 4 and 12. With two grids for three strides,
    // the last stride yields nothing.
    PointGenerator({8.9f, 16, 32}, 0.5f).GridPoints(grids, points);
    EXPECT_EQ(points, (std::vector<PriorPoint>{
                          {}, {4, 4, 8, 8}, {12, 4, 8, 8}, {4, 12, 8, 8}, {12, 12, 8, 8}, {8, 8, 16, 16}}));
}

TEST(DecodeDeltaBox, MovesGrowsAndCuts) {
    const Anchor anchor{0, 0, 15, 15};
    const float means[]{0, 0.25f, 0, 0};
    const float stds[]{0.5f, 1, 2, 1};
    const DeltaCoding coding{.means = means, .stds = stds};
    EXPECT_EQ(DecodeDeltaBox(anchor, {0, -0.25f, 0, 0}, coding, {}), Box(0, 0, 16, 16));
    // The deltas become 1 * 0.5 = 0.5 and -1 * 1 + 0.25 = -0.75 of the anchor's 16 pixels, a move
    // by 8 and -12. A limit of 0 in the next cases leaves that axis uncut.
    EXPECT_EQ(DecodeDeltaBox(anchor, {1, -1, 0, 0}, coding, {}), Box(8, -12, 16, 16));
    EXPECT_EQ(DecodeDeltaBox(anchor, {1, -1, 0, 0}, coding, {20, 0}), Box(8, -12, 12, 16));
    EXPECT_EQ(DecodeDeltaBox(anchor, {1, -1, 0, 0}, coding, {0, 20}), Box(8, 0, 16, 4));
    // The width delta becomes 2.5 * 2 = 5, beyond the bound of -ln(0.016), about 4.14, so growth
    // and shrinkage both stop at a factor of 0.016.
    const Box extreme = DecodeDeltaBox(anchor, {0, 0, 2.5f, -10}, coding, {});
    EXPECT_NEAR(extreme.width, 16 / 0.016, 0.01);
    EXPECT_NEAR(extreme.height, 16 * 0.016, 0.001);
}

TEST(MultiClassNMS, SuppressesWithinAClassOnly) {
    const Box box(10, 10, 50, 50);
    const auto keptWith = [&](int classOffset, const DetectorConfig& settings) {
        Boxes boxes(4, box);
        std::vector<int> kept{99};
        // Four equal boxes differ just in class and score. A class offset of 416 moves the classes
        // apart, so the best of classes 0 and 1 both stay; with 0 they suppress each other.
        MultiClassNMS(boxes, {0.6f, 0.9f, 0.7f, 0.05f}, std::vector{0, 1, 1, 2}, classOffset, settings, kept);
        for (const int index : kept)
            EXPECT_EQ(boxes.at(index), box);
        return kept;
    };
    EXPECT_THAT(keptWith(416, {}), ElementsAre(1, 0));
    EXPECT_THAT(keptWith(0, {}), ElementsAre(1));
    // The limit applies before suppression: the two best scores both belong to class 1, so class 0
    // never takes part.
    EXPECT_THAT(keptWith(416, {.candidate_limit = 2}), ElementsAre(1));
    EXPECT_THAT(keptWith(416, {.score_threshold = 1}), ElementsAre());
}

}  // namespace

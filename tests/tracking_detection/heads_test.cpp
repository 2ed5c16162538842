/*
 * Feeds hand-made feature maps to the decoding heads and checks the boxes, scores, labels and key
 * points that come out. The helpers of planted.h describe a 32 x 16 input with 8 cells at stride 8
 * and 2 cells at stride 16, so the find that a planted value leads to can be worked out on paper.
 * `headOf` asks the factory for a head, and `decode` runs it and returns the finds as text. Other
 * tests look at the candidate lists per class, at what the factory and the heads refuse, and at
 * the YOLOv3 layer, which is built directly.
 */
#include "planted.h"
#include "support/networks.h"
#include "tracking/detection/heads/mmdet_head_factory.h"
#include "tracking/detection/yolov3/yolov3_layer.h"

using namespace vexa;
using namespace vexa::mmdet;
using namespace testing;
using enum HeadType;

namespace {

// As a logit this is a score of about 2e-9, below the thresholds used here, so cells that are not
// planted stay silent.
constexpr float kNothing = -20;

std::shared_ptr<BaseHead> headOf(const MMDetectionConfig& config, bool kptVariant = false) {
    std::shared_ptr<BaseHead> head;
    // A refused configuration leaves `head` null, which is what the factory tests look for.
    MMDetHeadFactory::GreateHead(config, head, kptVariant);
    return head;
}

std::vector<std::string> decode(const HeadParam& head, const HeadOutputs& outputs,
                                DecodeOptions options = {}) {
    Detections found;
    EXPECT_TRUE(headOf(smallConfig(head))->GetDetections(outputs, found, options));
    return linesOf(found);
}

HeadParam distances(HeadType type, int classes) {
    return {.num_classes = classes, .center_offset = 0.5f, .head_type = type};
}

/// In the first cell of the first level its anchors are (0, 0) to (7, 7) and (-4, -4) to (11, 11).
HeadParam twoAnchors(HeadType type, int classes) {
    // Means of 0 and deviations of 1 leave box offsets as they are, so an offset of 0 returns the
    // anchor itself. Scales 1 and 2 at stride 8 give the sides 8 and 16.
    return {.num_classes = classes,
            .num_keypoints = 1,
            .center_offset = 0.5f,
            .keypoint_std = 0.1f,
            .head_type = type,
            .ratios = {1},
            .target_means = {0, 0, 0, 0},
            .target_stds = {1, 1, 1, 1},
            .scales = {1, 2}};
}

TEST(Heads, Yolov8SuppressesWithinAClassAndWraps) {
    // Cell 1 is centred on (12, 4), so the distances 1, 0.5, 2, 1 times 8 span (4, 0) to (28, 12);
    // its classes 0 and 1 tie and the first wins. Cell 2 describes the same box with a lower score
    // and is suppressed. The find of level 1 overlaps them by 20 / 32 but has class 2, so it
    // stays, with an empty name because there are two labels.
    const HeadOutputs outputs{
        .cls = smallMaps(3, kNothing, {{0, 1, 0, {2, 2}}, {0, 2, 0, {1}}, {1, 0, 2, {0}}}),
        .reg = smallMaps(
            4, 0, {{0, 1, 0, {1, 0.5, 2, 1}}, {0, 2, 0, {2, 0.5, 1, 1}}, {1, 0, 0, {0.75, 0.5, 1, 0.25}}})};
    const HeadParam head = distances(KYOLOv8Head, 3);
    EXPECT_THAT(decode(head, outputs), ElementsAre("a 0.88 4 0 24 12", " 0.50 -4 0 28 12"));
    // A box that starts left of the input moves by its width: -4 + 32 = 28.
    EXPECT_THAT(decode(head, outputs, {.horizontal_wrap = true}), Contains(" 0.50 28 0 28 12"));
    // Without suppression the score threshold does not apply either, so the 8 + 2 cells give 10
    // finds.
    EXPECT_THAT(decode(head, outputs, {.do_nms = false}), SizeIs(10));
}

TEST(Heads, WhatIsNotFiniteIsNoFindAndHidesNone) {
    const HeadParam head = distances(KYOLOv8Head, 1);
    const FeatureMaps scores = smallMaps(1, kNothing, {{0, 0, 0, {3}}, {0, 3, 0, {2}}, {1, 0, 0, {NAN}}});
    for (const float odd : {NAN, INFINITY}) {
        const HeadOutputs outputs{scores, smallMaps(4, 0.5, {{0, 0, 0, {odd, odd, odd, odd}}})};
        EXPECT_THAT(decode(head, outputs), ElementsAre("a 0.88 24 0 8 8"));
        // Of the 10 cells, the one with the odd box and the one with the NaN score are missing.
        EXPECT_THAT(decode(head, outputs, {.do_nms = false}), SizeIs(8));
    }
}

TEST(Heads, Yolov11LetsTheBetterOfThePairedClassesStay) {
    const FeatureMaps boxes = smallMaps(4, 1);  // Neighbours overlap by a third.
    const auto found = [&](const std::vector<Planted>& classes) {
        return decode(distances(KYOLOv11Head, 7), {smallMaps(7, kNothing, classes), boxes});
    };
    // Classes 4 and 5 compete with each other. Class 5 in cell 1 scores 0.88 and removes class 4
    // in cell 0, which scores 0.73. Class 0 overlaps the winner just as much but is not paired
    // with it, and the class 4 box of cell 3 begins at x = 20, where the winner ends.
    EXPECT_THAT(found({{0, 0, 4, {1}}, {0, 1, 5, {2}}, {0, 2, 0, {0}}, {0, 3, 4, {-1}}}),
                ElementsAre(" 0.88 4 -4 16 16", "a 0.50 12 -4 16 16", " 0.27 20 -4 16 16"));
    // Within one class an overlap of a third is allowed, so both stay; the limit between the
    // paired classes is stricter.
    EXPECT_THAT(found({{0, 0, 4, {1}}, {0, 1, 4, {2}}}), SizeIs(2));
}

TEST(Heads, KeyPointsFollowTheirBox) {
    // A key point has three channels, and channel 3 starts the second one. A point is twice its
    // offset plus the cell, times the stride: (0.25 x 2 + 1) x 8 = 12 and (1 x 2 + 0) x 8 = 16. An
    // offset of 0 gives the cell's upper left corner, (8, 0).
    const HeadOutputs outputs{.cls = smallMaps(1, kNothing, {{0, 1, 0, {2}}, {1, 0, 0, {0}}}),
                              .reg = smallMaps(4, 0.25, {{0, 1, 0, {2, 0, 1, 1}}}),
                              .extra = smallMaps(6, 0, {{0, 1, 3, {0.25, 1, 0}}})};
    const HeadParam head = distances(KYOLOv8KptHead, 1);
    EXPECT_THAT(decode(head, outputs),
                ElementsAre("a 0.88 -4 4 24 8 (8 0) (12 16)", "a 0.50 4 4 8 8 (0 0) (0 0)"));
    // The points move with the wrapped box, even past the input's width: 8 + 32 = 40 and 12 + 32 =
    // 44.
    EXPECT_THAT(decode(head, outputs, {.horizontal_wrap = true}),
                Contains("a 0.88 28 4 24 8 (40 0) (44 16)"));
    EXPECT_THAT(decode(head, outputs, {.do_nms = false}), Each(Not(HasSubstr("("))));
}

TEST(Heads, KeyPointVariantReadsColumnsFirst) {
    std::vector<float> values(4 * 4 * 2);
    // The values are ordered by column, then side, then row, so the second number of each pair
    // belongs to row 1: distances 1, 0, 2, 1. Around the centre (20, 12) they span (12, 12) to
    // (36, 20).
    std::ranges::copy(std::array{0, 1, 0, 0, 0, 2, 0, 1}, values.begin() + 2 * 4 * 2);  // Column 2, row 1.
    const HeadOutputs outputs{
        .cls = {smallMaps(1, kNothing, {{0, 6, 0, {0}}})[0]},
        .reg = {std::make_shared<DenseFeatureMap<float>>(values.data(), Shape{1, 4, 4, 2})},
        .extra = {smallMaps(3, 0)[0]}};
    Detections found;
    ASSERT_TRUE(headOf(smallConfig(distances(KYOLOv8KptHead, 1)), true)->GetDetections(outputs, found, {}));
    EXPECT_THAT(linesOf(found), ElementsAre("a 0.50 12 12 24 8 (16 8)"));
}

TEST(Heads, YoloxTakesTheBestLogitAndOneOfSeveralTheFirstSaturatedClass) {
    // As floats the sigmoids of 30 and 40 are both 1, so the logits themselves must decide for
    // "b". The centre is ((1 + 0.5) x 16, 0.25 x 16) = (24, 4), and the size is 16 x e^0 = 16 by
    // 16 x 2 = 32. An objectness logit of 0 halves the score.
    const HeadOutputs outputs{.cls = smallMaps(2, kNothing, {{1, 1, 0, {30, 40}}}),
                              .reg = smallMaps(4, 0, {{1, 1, 0, {0.5, 0.25, 0, std::log(2.0f)}}}),
                              .extra = smallMaps(1, 0)};
    EXPECT_THAT(decode({.num_classes = 2, .head_type = KYOLOXHead}, outputs),
                ElementsAre("b 0.50 16 -12 16 32"));

    MMDetectionConfig config = smallConfig({.num_classes = 2, .head_type = KMultiYOLOXHead});
    config.multi_head_params = {config.head_param, config.head_param};
    config.multi_labels = {{"a", "b"}, {"c", "d"}};
    // The single entry belongs to head 0, whose find of 0.50 then misses 0.6. Head 1 has no entry
    // and still reports the same find, as "c" since it compares the saturated scores.
    config.extra_post_params = {{.score_threshold = 0.6f}};
    const auto several = headOf(config);
    Detections found;
    ASSERT_TRUE(several->GetMultiHeadBboxes(outputs, 1, found, true));
    EXPECT_THAT(linesOf(found), ElementsAre("c 0.50 16 -12 16 32"));
    ASSERT_TRUE(several->GetMultiHeadBboxes(outputs, 0, found, true));
    EXPECT_THAT(found, IsEmpty());
    EXPECT_FALSE(several->GetMultiHeadBboxes(outputs, 2, found, true));
}

TEST(Heads, Yolov5MeasuresFromItsAnchors) {
    // Each level has two anchors, given as width and height: 12 x 16 and 2 x 2, then 4 x 4 and 6 x
    // 6.
    const HeadParam head{
        .num_classes = 2, .head_type = KYOLOv5Head, .base_sizes = {12, 16, 2, 2, 4, 4, 6, 6}};
    // These values are used as probabilities: 0.9 x 0.5 = 0.45. In level 1, class channel 3 and
    // box channel 4 belong to the second anchor. Its centre is (1 x 2 - 0.5 + 1) x 16 = 40 by (0.5
    // x 2 - 0.5) x 16 = 8, and its width (1 x 2)^2 x 6 = 24.
    const HeadOutputs outputs{.cls = smallMaps(4, 0, {{0, 0, 0, {0.9, 0.9}}, {1, 1, 3, {0.8}}}),
                              .reg = smallMaps(8, 0.5, {{1, 1, 4, {1, 0.5, 1, 0.5}}}),
                              .extra = smallMaps(2, 0.5)};
    EXPECT_THAT(decode(head, outputs), ElementsAre("a 0.45 -2 -4 12 16", "b 0.40 28 5 24 6"));
    EXPECT_THAT(decode(head, outputs, {.horizontal_wrap = true}), Contains("a 0.45 30 -4 12 16"));
}

TEST(Heads, FoveaTellsTheAttributeOfTheWinningClass) {
    const HeadParam head{.num_classes = 2,
                         .head_type = KFoveaAttrHead,
                         .base_edges = {4, 8},
                         .attr_num_classes = {1, 2},
                         .attr_labels = {{"x"}, {"y", "z"}}};
    // Channel 0 holds the attribute of class "a", so its 9 must not count when "b" wins. Channels
    // 1 and 2 belong to "b", where 2 against 0 gives "z" with 0.8808.
    const HeadOutputs outputs{smallMaps(2, kNothing, {{0, 1, 1, {0}}}), smallMaps(4, 0),
                              smallMaps(3, 0, {{0, 1, 0, {9, 0, 2}}})};
    Detections found;
    ASSERT_TRUE(headOf(smallConfig(head))->GetDetections(outputs, found, {}));
    ASSERT_THAT(linesOf(found), ElementsAre("b(z) 0.50 8 0 9 9"));
    EXPECT_EQ(found[0].attribute, "z");
    EXPECT_NEAR(found[0].attribute_score, 0.8808, 1e-4);
}

TEST(Heads, RetinaFaceNeedsNoClassCountAndTakesAScoreAtTheThreshold) {
    MMDetectionConfig config = smallConfig(twoAnchors(KRetinaFaceHead, 0));
    config.post_process.score_threshold = 0.5f;
    const FeatureMaps cls = {smallMaps(4, 0)[0]};
    const HeadOutputs outputs{cls, {smallMaps(8, 0)[0]}, {smallMaps(4, 0, {{0, 5, 2, {1, -2}}})[0]}};
    Detections found;
    ASSERT_TRUE(headOf(config)->GetDetections(outputs, found, {.do_nms = false}));
    ASSERT_THAT(found, SizeIs(16));
    // Cell 5 has the entries 10 and 11, and 11 is the larger anchor, from (4, 4) to (19, 19), cut
    // at row 16. Its point starts at the centre 11.5 and moves by the offset x 0.1 x 15: 11.5 +
    // 1.5 = 13 and 11.5 - 3 = 8.5.
    EXPECT_EQ(linesOf(found)[11], "a 0.50 4 4 16 12 (13 8.5)");
    ASSERT_TRUE(headOf(config)->GetDetections(outputs, found, {}));
    EXPECT_THAT(found, IsEmpty()) << "the suppression's threshold is strict";
}

TEST(Heads, AnchorHeadKnowsWhereTheBackgroundIs) {
    struct Case {
        bool sigmoid, backgroundFirst;
        int channels;
        std::vector<float> logits;
        float score;
    };
    // The three classes include the background. With sigmoid it has no channel, so two channels
    // remain and logit 2 gives 0.8808. With softmax it is the first or the last of three channels
    // and ties with class 1 at 0.5, which must not hide the class.
    for (const Case& each : {Case{true, false, 2, {0, 2}, 0.8808f}, Case{false, true, 3, {1, -99, 1}, 0.5f},
                             Case{false, false, 3, {-99, 1, 1}, 0.5f}}) {
        HeadParam head = twoAnchors(KAnchorHeadB, 3);
        head.use_sigmoid = each.sigmoid;
        head.background_first = each.backgroundFirst;
        MMDetectionConfig config = smallConfig(head);
        config.post_process.score_threshold = 0.4f;
        const HeadOutputs outputs{
            smallMaps(2 * each.channels, kNothing, {{0, 5, each.channels, each.logits}}), smallMaps(8, 0)};
        std::vector<ClassCandidates> classes(3);
        ASSERT_TRUE(headOf(config)->GetBboxes(outputs, true, classes));
        // In the sigmoid case class 0 reaches 0.5, above the threshold of 0.4, but an anchor is
        // listed under its best class alone.
        EXPECT_THAT(classes[0].kept, IsEmpty());
        EXPECT_THAT(classes[1].kept, ElementsAre(0));
        EXPECT_THAT(classes[1].scores, ElementsAre(FloatNear(each.score, 1e-4)));
        EXPECT_THAT(classes[1].boxes, ElementsAre(cv::Rect2d(4, 4, 16, 12)));
    }
}

TEST(Heads, AnchorHeadLimitsEachClassAndRefusesOtherAnchors) {
    MMDetectionConfig config = smallConfig(twoAnchors(KAnchorHead, 2));
    config.post_process.max_per_class = 3;
    std::vector<ClassCandidates> classes(1);
    const auto logOf = [&](int anchors, bool fits) {
        return outputOf([&] {
            EXPECT_EQ(headOf(config)->GetBboxes({smallMaps(2 * anchors, 0), smallMaps(4 * anchors, 0)}, false,
                                                classes),
                      fits);
        });
    };
    // Five anchors with two classes make 10 channels, where the configured two anchors need 4.
    EXPECT_THAT(logOf(5, false),
                HasSubstr("the class output of level 0 is 10 x 2 x 4, but the head needs 4 x 2 x 4"));
    EXPECT_THAT(logOf(2, true), HasSubstr("nms bypassed"));
    // The 8 cells of level 0 alone offer 16 equal anchors, and the limit of 3 keeps the first
    // ones.
    EXPECT_THAT(classes[0].kept, ElementsAre(0, 1, 2));
}

TEST(Heads, RefuseTooFewMaps) {
    // The configuration has two strides, so the third group lacks the map of the second level.
    const FeatureMaps one = {smallMaps(1, 0)[0]};
    Detections found;
    for (const HeadType type : {KYOLOXHead, KYOLOv8KptHead})
        EXPECT_FALSE(headOf(smallConfig(distances(type, 1)))
                         ->GetDetections({smallMaps(1, 0), smallMaps(4, 0), one}, found, {}));
    EXPECT_THAT(found, IsEmpty());
}

TEST(Heads, FactoryRefusesWhatNoHeadCanWorkWith) {
    for (const HeadType type : {None, KMultiYOLOXHead, HeadType{12}})
        EXPECT_THAT(outputOf([&] { EXPECT_FALSE(headOf(smallConfig(distances(type, 1)))); }),
                    HasSubstr("Invalid head type"));
    // The first has no classes and the next three lack the anchors, edges or attributes that
    // `distances` does not fill in. The last has its anchors, but one class is too few for this
    // head.
    for (const HeadParam& head :
         {distances(KYOLOv8Head, 0), distances(KYOLOv5Head, 1), distances(KFoveaAttrHead, 1),
          distances(KRetinaFaceHead, 1), twoAnchors(KAnchorHead, 1)})
        EXPECT_THAT(outputOf([&] { EXPECT_FALSE(headOf(smallConfig(head))); }),
                    HasSubstr("Invalid head parameters"));
    for (const DetectorConfig& settings : {DetectorConfig{.score_threshold = -1}, {.iou_threshold = -1}}) {
        MMDetectionConfig config = smallConfig(distances(KYOLOv8Head, 1));
        config.post_process = settings;
        EXPECT_THAT(outputOf([&] { EXPECT_FALSE(headOf(config)); }), HasSubstr("Invalid head parameters"));
    }
}

TEST(Yolov3Layer, TakesAnObjectnessAtTheThreshold) {
    constexpr int kCells = 13 * 13;
    // Three anchors times four box values, one objectness and two classes make 21 channels, which
    // is why a layer for three classes refuses the map.
    std::vector<float> values(21 * kCells, kNothing);
    for (int channel = 0; channel < 7; ++channel)
        values[channel * kCells + 6 * 13 + 6] = 0;
    const DenseFeatureMap<float> map(values.data(), {1, 21, 13, 13});
    const Yolov3Layer::Anchors anchors{{{116, 90}, {156, 198}, {373, 326}}};
    Yolov3Layer::Candidates found;
    EXPECT_FALSE(Yolov3Layer(3, 0, 0.5f, anchors).Decode({416, 416}, map, found));
    ASSERT_TRUE(Yolov3Layer(2, 0, 0.5f, anchors).Decode({416, 416}, map, found));
    // The centre is 6.5 x 32 = 208 both ways, so the first anchor starts at 208 - 58 = 150 and 208
    // - 45 = 163. The threshold is compared with the objectness of 0.5, not with the score, 0.5 x
    // 0.5 = 0.25.
    EXPECT_THAT(found.boxes, ElementsAre(cv::Rect(150, 163, 116, 90)));
    EXPECT_THAT(found.classes, ElementsAre(0));
    EXPECT_THAT(found.scores, ElementsAre(0.25f));

    values[4 * kCells] = std::numeric_limits<float>::quiet_NaN();
    ASSERT_TRUE(Yolov3Layer(2, 0, 0.5f, anchors).Decode({416, 416}, map, found));
    EXPECT_THAT(found.scores, ElementsAre(0.25f, 0.25f)) << "it appends, and NaN reaches no threshold";
}

}  // namespace

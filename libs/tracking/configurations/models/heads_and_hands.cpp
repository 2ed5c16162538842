/*
 * Describes the head and hand detectors as constant data: tensor names, anchor sizes and anchor
 * centers come first, then a table of rows that combine them for each family, then the two
 * families that publish the tables. A release id must stand in a row of its own family, so the two
 * have to change together. The tables have internal linkage and are reached through the families.
 * Those need the extern declarations from families.h before their definitions, since a constexpr
 * object would otherwise be internal too.
 */
#include "tracking/configurations/models/common_values.h"
#include "tracking/configurations/models/families.h"

namespace vexa::mmdet::models {
namespace {

// The lists run level by level, and equal positions in cls and reg belong together: 184 goes with
// 185, 186 with 187 and 188 with 189. Reordering one list alone would pair scores with the boxes
// of another level.
constexpr TensorNames kFrom184{.cls = {"184", "186", "188"}, .reg = {"185", "187", "189"}};
constexpr TensorNames kFrom363{.cls = {"363", "365", "367"}, .reg = {"364", "366", "368"}};
constexpr TensorNames kFrom409{.cls = {"409", "411", "413"}, .reg = {"410", "412", "414"}};
// Has four names in each list to match the four strides of kFourLevelHead, with which it shares a
// row.
constexpr TensorNames kFourClsReg{.cls = {"cls_0", "cls_1", "cls_2", "cls_3"},
                                  .reg = {"reg_0", "reg_1", "reg_2", "reg_3"}};

constexpr Anchors kSmallFour{
    .ratios = {1}, .scales = {1, 1.259921f, 1.587401f, 2}, .baseSizes = {8, 20.158737f, 50.796833f}};
constexpr Anchors kSmallFive{.ratios = {1},
                             .scales = {1, 1.2599211f, 1.587401f, 2, 2.5198421f},
                             .baseSizes = {8, 25.398417f, 80.63495f}};
// Close to kSmallFive but not equal: the second scale puts an anchor at 10.05 instead of 10.08 on
// the first level. Merging the two would shift the anchors of the versions that use this one.
constexpr Anchors kSmallFiveRounded{
    .ratios = {1}, .scales = {1, 1.256f, 1.5874f, 2, 2.52f}, .baseSizes = {8, 25.4f, 80.635f}};
// Climbs by the square root of 2 across the levels: 11.3, 16, 22.6, then 32, 45.3, 64, then 90.5,
// 128, 181. Three anchors give 3 x 2 = 6 score channels and 3 x 4 = 12 box channels.
constexpr Anchors kTall{
    .ratios = {1.2f}, .scales = {1, 1.4142135f, 2}, .baseSizes = {11.313708f, 32, 90.50967f}};
constexpr Anchors kTallRounded{.ratios = {1.2f}, .scales = {1, 1.414f, 2}, .baseSizes = {11.31f, 32, 90.51f}};
// Lies one step below kTall, so the anchors run from 8 to 128 instead of from 11.3 to 181.
constexpr Anchors kTallSmall{.ratios = {1.2f}, .scales = {1, 1.4142135f, 2}, .baseSizes = {8, 22.63f, 64}};
constexpr Anchors kTallClose{.ratios = {1.2f}, .scales = {1, 1.26f, 1.5875f}, .baseSizes = {16, 32, 64}};
// Extends kTallClose by a base for the fourth level; baseSizes needs one entry for each stride of
// the head.
constexpr Anchors kTallOnFourLevels{
    .ratios = {1.2f}, .scales = {1, 1.26f, 1.5875f}, .baseSizes = {16, 32, 64, 128}};
// Two anchors for each level double from 8 up to 256. With two classes they account for the 4 and
// 8 channels of 4b02a231.
constexpr Anchors kTallPairs{.ratios = {1.2f}, .scales = {1, 2}, .baseSizes = {8, 32, 128}};

// Sets the offset to 0 in place of the default 0.5, which the two hand constants below keep.
constexpr Centers kNearMidCell{.used = true, .ofLevels = {3.5f, 7.5f, 16.5f}, .offset = 0};
// Half of each default stride: 8, 16 and 32 give 4, 8 and 16.
constexpr Centers kHandMidCell{.used = true, .ofLevels = {4, 8, 16}};
// Differs from kHandMidCell at the last level only. Both serve versions with a 320 by 320 input,
// 62f5e84b here and 33d4fbfa there, so the input size doesn't tell which one a version needs.
constexpr Centers kHandShifted{.used = true, .ofLevels = {4, 8, 32}};

constexpr Head kFourLevelHead{.type = HeadType::KAnchorHead,
                              .classes = 2,
                              .strides = {4, 8, 16, 32},
                              .scores = kSoftmaxLast,
                              .anchors = &kTallOnFourLevels,
                              .centers = {.used = true, .ofLevels = {1.5f, 3.5f, 7.5f, 16.5f}, .offset = 0}};
constexpr Head kBareHandHead = softmax(kThreeSquares, kHandShifted);
// Shares anchors and centers with kBareHandHead but has three classes, hence 3 x 3 = 9 score
// channels in its rows against 3 x 2 = 6.
constexpr Head kHandOrGloveHead{.type = HeadType::KAnchorHead,
                                .classes = 3,
                                .scores = kSoftmaxLast,
                                .anchors = &kThreeSquares,
                                .centers = kHandShifted};

// Columns: ids, input height and width, tensor names, output channels, normalisation, head, extras.
// clang-format off
constexpr Row kHeadRows[]{
    {{"b718db97"}, {640, 640}, kFrom461, {10, 20}, kImageNet, kFarFiveSquaresHead},
    {{"b57bcca2", "044dc839"}, {640, 640}, kFrom461, {10, 20}, kImageNet, kFiveSquaresHead},
    {{"940a8b32", "d11bd539", "1f76db8a"}, {640, 640}, kFrom678, {10, 20}, kImageNet, kFiveSquaresHead},
    {{"57b9a9b8"}, {416, 416}, kFrom479, {}, kImageNet, kFiveSquaresHead},
    {{"5181087b"}, {640, 640}, kFrom678, {}, kImageNet, kFiveSquaresHead},
    {{"d613597b"}, {128, 128}, kFrom409, {8, 16}, kImageNet, softmax(kSmallFour, kByStride, kSoftmaxFirst)},
    {{"ceae4861"}, {256, 256}, kFrom409, {8, 16}, kImageNet, softmax(kSmallFive, kByStride, kSoftmaxFirst)},
    {{"fdd706da"}, {128, 128}, kFrom363, {8, 16}, kImageNet, softmax(kSmallFour, kByStride, kSoftmaxFirst)},
    {{"7dabe602"}, {224, 224}, kFrom184, {10, 20}, kImageNet, softmax(kSmallFiveRounded, kByStride)},
    {{"5dc0d63a"}, {168, 224}, kClsReg, {10, 20}, kImageNet, softmax(kSmallFiveRounded, kByStride)},
    {{"cc3bdbc1"}, {168, 224}, kClsReg, {6, 12}, kImageNet, softmax(kTallSmall, kByStride)},
    {{"a83e8ca9", "4bbaf214"}, {168, 168}, kClsReg, {6, 12}, kImageNet, kThreeSquaresHead},
    {{"32ccf603"}, {224, 224}, kClsReg, {6, 12}, kImageNet, kThreeSquaresHead},
    {{"58721bc1", "dc4d29bf"}, {192, 256}, kClsReg, {6, 12}, kImageNet, softmax(kTall, kByStride)},
    {{"1e7a277c"}, {256, 192}, kClsReg, {6, 12}, kImageNet, softmax(kTall, kByStride)},
    {{"657dddd4"}, {224, 384}, kClsReg, {6, 12}, kImageNet, softmax(kTall, kByStride)},
    {{"8bf66d2a"}, {384, 224}, kClsReg, {6, 12}, kImageNet, softmax(kTall, kByStride)},
    {{"e3877547"}, {192, 256}, kClsReg, {6, 12}, kImageNet, softmax(kTallSmall, kByStride)},
    {{"1b33755b"}, {256, 256}, kClsReg, {6, 12}, kImageNet, softmax(kTall, kMidCell)},
    {{"ae841900"}, {384, 384}, kClsReg, {6, 12}, kImageNet, softmax(kTall, kMidCell)},
    {{"326b325b"}, {448, 800}, kFourClsReg, {6, 12}, kImageNet, kFourLevelHead},
    {{"3e85856f"}, {544, 960}, kClsReg, {6, 12}, kImageNet, softmax(kTallClose, kNearMidCell)},
    {{"4b02a231"}, {544, 960}, kClsReg, {4, 8}, kImageNet, softmax(kTallPairs, kNearMidCell)},
    {{"6335ea3e"}, {192, 352}, kClsReg, {6, 12}, kImageNet, softmax(kTallRounded, kMidCell)},
    {{"16cded54"}, {384, 640}, kClsRegObj, {1, 4, 1}, kImageNet, yolox(1), {.order = kObjBeforeBoxes}},
    {{"b6bcc2c2"}, {448, 800}, kClsRegObj, {1, 4, 1}, kImageNet, yolox(1), {.order = kObjBeforeBoxes}},
    {{"3492ab18", "42662590"}, {544, 960}, kClsDetObj, {1, 4, 1}, kImageNet, yolox(1),
     {.order = kObjBeforeBoxes}},
    {{"ac3374a2"}, {192, 352}, kClsDetObj, {1, 4, 1}, kImageNet, yolox(1), {.order = kObjBeforeBoxes}},
    {{"3ab0918c"}, {416, 416}, kClsDetObj, {1, 4, 1}, kZeroToOne, yolox(1), {.letterbox = kCentred}},
    {{"f9a9246d"}, {416, 416}, kSecondHead, {1, 4, 1}, kZeroToOne, yolox(1), {.letterbox = kCentred}},
    {{"b3393738"}, {416, 416}, kClsDetObj, {1, 4, 1}, kZeroToOne, yolox(1),
     {.letterbox = kCentred, .order = kObjBeforeBoxes}},
    {{"cb940659", "3fd1a986"}, {256, 256}, kClsDetObj, {1, 4, 1}, kZeroToOne, yolox(1)},
    {{"172dcd83"}, {320, 320}, kClsRegObj, {1, 4, 1}, kZeroToOne, yolox(1)},
};

// Ids are text and not hexadecimal numbers, as 32sdgd0d shows. The last row is of another kind:
// its 36 box channels are 9 anchors with 4 values each, and its 9 score channels leave one for
// each anchor.
constexpr Row kHandRows[]{
    {{"77e51635", "bb30c1f2", "08976b01"}, {168, 168}, kClsReg, {6, 12}, kImageNet, kThreeSquaresHead},
    {{"9b599b34"}, {224, 224}, kClsReg, {6, 12}, kImageNet, kThreeSquaresHead},
    {{"32sdgd0d", "32886b1f"}, {320, 320}, kClsReg, {6, 12}, kImageNet, kThreeSquaresHead},
    {{"ea922eac"}, {208, 256}, kClsReg, {6, 12}, kImageNet, kThreeSquaresHead},
    {{"33d4fbfa"}, {320, 320}, kClsReg, {6, 12}, kImageNet, softmax(kThreeSquares, kHandMidCell)},
    {{"62f5e84b"}, {320, 320}, kClsReg, {6, 12}, kImageNet, kBareHandHead},
    {{"50475b4c", "5851504b"}, {208, 256}, kClsReg, {6, 12}, kImageNet, kBareHandHead},
    {{"0f009b4e", "1448a1d1"}, {208, 256}, kClsReg, {9, 12}, kImageNet, kHandOrGloveHead},
    {{"570f9e57", "6e52cd8c"}, {176, 304}, kClsReg, {9, 12}, kImageNet, kHandOrGloveHead},
    {{"c5df8b87"}, {176, 304}, kClsReg, {6, 12}, kImageNet, kBareHandHead},
    {{"61d7c96f"}, {416, 416}, kFrom505, {9, 36}, kImageNet, nineAnchors(2), {.letterbox = kStretched}},
};
// clang-format on

}  // namespace

// The release shares its row with two other ids, which give the same 640 by 640 description. Only
// code 0 has a release, so versions for other shapes, such as 224 by 384, are reached by their id.
constexpr Family kHeadModelConfig{
    .logName = "head_model_config.h", .releases = {.square = "1f76db8a"}, .rows = kHeadRows};
constexpr Family kHandModelConfig{
    .logName = "hand_model_config.h", .releases = {.square = "77e51635"}, .rows = kHandRows};

}  // namespace vexa::mmdet::models

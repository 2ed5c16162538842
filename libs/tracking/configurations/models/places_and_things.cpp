/*
 * Describes the detectors for buildings, sculptures, landscapes, whiteboards and the broader
 * object sets, with a table of rows and a family for each. Most rows are anchor-free heads that
 * differ in class count, normalisation and letterbox, and the rest use nine anchors on three or
 * five levels. A lookup starts at the family, which gives the id for an aspect-ratio code, and
 * ends at the row that lists this id.
 */
#include "tracking/configurations/models/common_values.h"
#include "tracking/configurations/models/families.h"

namespace vexa::mmdet::models {
namespace {

// Five names in each list, 18 apart, for the heads made by nineAnchorsOnFiveLevels. A head with
// three levels can't use them.
constexpr TensorNames kFrom557{.cls = {"557", "575", "593", "611", "629"},
                               .reg = {"558", "576", "594", "612", "630"}};
constexpr TensorNames kFrom887{
    .cls = {"887", "914", "941"}, .reg = {"888", "915", "942"}, .obj = {"889", "916", "943"}};

// Columns: ids, input height and width, tensor names, output channels, normalisation, head, extras.
// clang-format off
constexpr Row kBuildingRows[]{
    {{"3ee5f428"}, {576, 1152}, kClsDet, {9, 36}, kImageNet, nineAnchors(2),
     {.letterbox = kTopLeft, .derivesNothing = true}},
    {{"0cf59baf"}, {640, 1280}, kClsDetObj, {7, 4, 1}, kZeroToOne, yolox(7), {.letterbox = kTopLeft}},
};

// Same input and tensors, but 11 classes against 8, so the class numbers of one version don't
// carry over to the other.
constexpr Row kBuildingSculptureRows[]{
    {{"47521ec6"}, {640, 1280}, kClsDetObj, {11, 4, 1}, kImageNet, yolox(11), {.letterbox = kTopLeft}},
    {{"a6ed42cf"}, {640, 1280}, kClsDetObj, {8, 4, 1}, kImageNet, yolox(8), {.letterbox = kTopLeft}},
};

// Matches 3ee5f428 of the buildings except for the input size. Both set derivesNothing, so
// dropping it here would change the output names and the level map.
constexpr Row kSculptureRows[]{
    {{"323a4d2c"}, {640, 1280}, kClsDet, {9, 36}, kImageNet, nineAnchors(2),
     {.letterbox = kTopLeft, .derivesNothing = true}},
};

// The rows differ only in normalisation. Moving an id between them would still give matching
// shapes but feed the network pixels on another scale.
constexpr Row kLandscapeRows[]{
    {{"7083b154"}, {640, 1280}, kClsDetObj, {1, 4, 1}, kZeroToOne, yolox(1), {.letterbox = kTopLeft}},
    {{"3f9e5b41", "41138f9d"}, {640, 1280}, kClsDetObj, {1, 4, 1}, kImageNet, yolox(1),
     {.letterbox = kTopLeft}},
};

constexpr Row kWhiteBoardRows[]{
    {{"e18133be"}, {416, 416}, kClsRegObj, {1, 4, 1}, kImageNet, yolox(1), {.letterbox = kTopLeft}},
    {{"418f3ca8", "40597dd4"}, {640, 640}, kClsRegObj, {1, 4, 1}, kImageNet, yolox(1),
     {.letterbox = kTopLeft, .order = kObjBeforeBoxes}},
};

// Three classes, one of them without a channel, over nine anchors: 9 x 2 = 18.
constexpr Row kWhiteBoard2clsRows[]{
    {{"fc1a5b62"}, {416, 416}, kFrom660, {18, 36}, kImageNet, nineAnchors(3, kUnitDeviations)},
};

// The channel lists are empty, so these versions declare no output shapes.
constexpr Row kCocoRows[]{
    {{"a8d06303"}, {640, 640}, kFrom557, {}, kImageNet, nineAnchorsOnFiveLevels(81, kSigmoidFirst)},
    {{"1263e389"}, {416, 832}, kFrom557, {}, kImageNet, nineAnchorsOnFiveLevels(81, kSigmoidFirst)},
};

// Here 101 classes go with 9 x 100 = 900 score channels, and the width of 3072 is three times the
// height.
constexpr Row kOpenImagesRows[]{
    {{"1b3d7f1c"}, {1024, 3072}, kFrom1063, {900, 36}, kImageNet, nineAnchorsOnFiveLevels(101, kSigmoidLast)},
};

constexpr Row kORQRows[]{
    {{"7cdadb7b"}, {416, 416}, kFrom887, {10, 4, 1}, kZeroToOne, yolox(10), {.letterbox = kStretched}},
};
// clang-format on

}  // namespace

constexpr Family kBuildingModelConfig{
    .logName = "building_model_config.h", .releases = {.square = "3ee5f428"}, .rows = kBuildingRows};
constexpr Family kBuildingSculptureModelConfig{.logName = "building_sculpture_config.h",
                                               .releases = {.square = "47521ec6"},
                                               .rows = kBuildingSculptureRows};
constexpr Family kSculptureModelConfig{
    .logName = "sculpture_model_config.h", .releases = {.square = "323a4d2c"}, .rows = kSculptureRows};
// The release is the second row, with kImageNet, so the order of the rows doesn't decide which
// version is the default.
constexpr Family kLandscapeModelConfig{
    .logName = "landscape_model_config.h", .releases = {.square = "3f9e5b41"}, .rows = kLandscapeRows};
constexpr Family kWhiteBoardModelConfig{
    .logName = "whiteboard_model_config.h", .releases = {.square = "418f3ca8"}, .rows = kWhiteBoardRows};
constexpr Family kWhiteBoard2clsModelConfig{.logName = "whiteboard2cls_model_config.h",
                                            .releases = {.square = "fc1a5b62"},
                                            .rows = kWhiteBoard2clsRows};
// An id that isn't in the table writes no error line here, unlike in the families above.
constexpr Family kCocoModelConfig{.logName = "coco_model_config.h",
                                  .releases = {.square = "a8d06303"},
                                  .rows = kCocoRows,
                                  .logsUnknownId = false};
// Only code 4 has a release, in keeping with the 1024 by 3072 input; code 0 has none.
constexpr Family kOpenImagesModelConfig{.logName = "openimages_model_config.h",
                                        .releases = {.threeToOne = "1b3d7f1c"},
                                        .rows = kOpenImagesRows,
                                        .logsUnknownId = false};
constexpr Family kORQModelConfig{
    .logName = "orq10cls_model_config.h", .releases = {.square = "7cdadb7b"}, .rows = kORQRows};

}  // namespace vexa::mmdet::models

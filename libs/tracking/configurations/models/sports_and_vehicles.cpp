/*
 * Describes the detectors for balls, sports gear, bikes and vehicles in the same three layers:
 * shared parts, a table of rows for each model, and a family that names the table and its default
 * version. The families name a release for code 0 alone, whatever the shape of the input, so other
 * versions have to be asked for by id.
 */
#include "tracking/configurations/models/common_values.h"
#include "tracking/configurations/models/families.h"

namespace vexa::mmdet::models {
namespace {

// Levels are 14 apart, and each box tensor comes right after its class tensor, as 660 and 661 do.
constexpr TensorNames kCarNames{.cls = {"660", "674", "688"}, .reg = {"661", "675", "689"}};

// Columns: ids, input height and width, tensor names, output channels, normalisation, head, extras.
// clang-format off
constexpr Row kBallRows[]{
    {{"efbd2f62", "7ba67e75", "4fd725ed"}, {416, 416}, kFrom660, {9, 36}, kImageNet, nineAnchors(2)},
    {{"fe17fbd7"}, {640, 640}, kFrom461, {10, 20}, kImageNet, kFiveSquaresHead},
};

// The rows differ only in input size. The release is the 640 by 640 one, so the smaller 384 by 640
// and 288 by 512 inputs need their id.
constexpr Row kBasketBall3ClsRows[]{
    {{"b8b21ad2"}, {640, 640}, kClsRegObj, {1, 4, 1}, kImageNet, yolox(3)},
    {{"96d66987", "29fc3089", "581a9ce7"}, {384, 640}, kClsRegObj, {1, 4, 1}, kImageNet, yolox(3)},
    {{"43905497"}, {288, 512}, kClsRegObj, {1, 4, 1}, kImageNet, yolox(3)},
};

// Both rows have six classes and the same input but differ in normalisation. The id speq0612 isn't
// hexadecimal, so ids have to be handled as text.
constexpr Row kSportEquipmentRows[]{
    {{"fc6aee39"}, {640, 1280}, kClsDetObj, {6, 4, 1}, kZeroToOne, yolox(6), {.letterbox = kTopLeft}},
    {{"speq0612", "d7aca0b1"}, {640, 1280}, kClsDetObj, {6, 4, 1}, kImageNet, yolox(6),
     {.letterbox = kTopLeft}},
};

// Nine anchors with two scored classes give 18 channels, while the head's count of 3 includes the
// class without a channel.
constexpr Row kBikeMotoRows[]{
    {{"92b2a201", "95f9b6f3"}, {416, 416}, kFrom660, {18, 36}, kImageNet, nineAnchors(3)},
};

constexpr Row kCarRows[]{
    {{"09ea63e2"}, {352, 352}, kCarNames, {9, 36}, kImageNet, nineAnchors(2)},
};

constexpr Row kVehicleRows[]{
    {{"eeb8f772"}, {640, 1280}, kClsDetObj, {11, 4, 1}, kZeroToOne, yolox(11), {.letterbox = kTopLeft}},
};

// The head's 14 classes equal the first channel count, since yolox takes no extra class for the
// background.
constexpr Row kVehicleSportRows[]{
    {{"3e0ac5c9"}, {640, 1280}, kClsDetObj, {14, 4, 1}, kImageNet, yolox(14), {.letterbox = kTopLeft}},
};
// clang-format on

}  // namespace

// Names the second of three ids in the first row; the other two would give the same description.
constexpr Family kBallModelConfig{
    .logName = "ball_model_config.h", .releases = {.square = "7ba67e75"}, .rows = kBallRows};
constexpr Family kBasketBall3ClsModelConfig{.logName = "basketball3cls_model_config.h",
                                            .releases = {.square = "b8b21ad2"},
                                            .rows = kBasketBall3ClsRows};
constexpr Family kSportEquipmentModelConfig{
    .logName = "sportequip_model_config.h", .releases = {.square = "fc6aee39"}, .rows = kSportEquipmentRows};
// Stays silent about an unknown id, which the other families here log.
constexpr Family kBikeMotoModelConfig{.logName = "bikemoto_model_config.h",
                                      .releases = {.square = "92b2a201"},
                                      .rows = kBikeMotoRows,
                                      .logsUnknownId = false};
constexpr Family kCarModelConfig{
    .logName = "car_model_config.h", .releases = {.square = "09ea63e2"}, .rows = kCarRows};
constexpr Family kVehicleModelConfig{
    .logName = "vehicle_model_config.h", .releases = {.square = "eeb8f772"}, .rows = kVehicleRows};
constexpr Family kVehicleSportModelConfig{
    .logName = "vehicle_sport_model_config.h", .releases = {.square = "3e0ac5c9"}, .rows = kVehicleSportRows};

}  // namespace vexa::mmdet::models

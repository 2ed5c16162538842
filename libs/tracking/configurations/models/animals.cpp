#include "tracking/configurations/models/common_values.h"
#include "tracking/configurations/models/families.h"

namespace vexa::mmdet::models {
namespace {

constexpr TensorNames kClsRegPt{.cls = kCls, .reg = kReg, .obj = {"pt_0", "pt_1", "pt_2"}};
constexpr TensorNames kImagesClsReg{.input = "images", .cls = kCls, .reg = kReg};

constexpr Head kDogOrCatHead{.type = HeadType::KYOLOv8Head, .classes = 2, .gridOffset = 0.5f};
constexpr Head kHorseHead{
    .type = HeadType::KYOLOv5Head,
    .classes = 1,
    .boxSizes = {12, 16, 19, 36, 40, 28, 36, 75, 76, 55, 72, 146, 142, 110, 192, 243, 459, 401}};

// Columns: ids, input height and width, tensor names, output channels, normalisation, head, extras.
// clang-format off
constexpr Row kAninal4CLSRows[]{
    {{"6efc9409", "6ed0bd13", "0cc39302"}, {640, 640}, kClsDetObj, {4, 4, 1}, kZeroToOne, yolox(4),
     {.letterbox = kCentred}},
    {{"6b2f64e6"}, {640, 1280}, kClsDetObj, {4, 4, 1}, kImageNet, yolox(4), {.letterbox = kTopLeft}},
    {{"fcb26b6c", "e4196c6a"}, {640, 640}, kClsDetObj, {4, 4, 1}, kImageNet, yolox(4),
     {.letterbox = kCentred, .order = kObjBeforeBoxes}},
};

constexpr Row kAninal8CLSRows[]{
    {{"ca631b56"}, {1024, 3072}, kFrom1063, {72, 36}, kImageNet, nineAnchorsOnFiveLevels(9, kSigmoidLast)},
};

constexpr Row kAninal9CLSRows[]{
    {{"d35a0c0d"}, {1024, 3072}, kFrom1063, {81, 36}, kImageNet, nineAnchorsOnFiveLevels(10, kSigmoidLast)},
};

constexpr Row kHorseRows[]{
    {{"da8762be"}, {384, 640}, kClsRegObj, {1, 4, 1}, kImageNet, yolox(1)},
    {{"57a0f470"}, {416, 416}, kClsRegObj, {3, 12, 3}, kZeroToOne, kHorseHead},
};

constexpr Row kPet2ClsRows[]{
    {{"520b8331"}, {416, 416}, kClsRegPt, {2, 4, 1}, kZeroToOne, yolox(2), {.letterbox = kStretched}},
    {{"6069f6b1"}, {416, 416}, kImagesClsReg, {2, 4}, kZeroToOne, kDogOrCatHead},
    {{"08f463f6"}, {320, 320}, kImagesClsReg, {2, 4}, kZeroToOne, kDogOrCatHead},
};
// clang-format on

}  // namespace

constexpr Family kAninal4CLSModelConfig{.logName = "animal4cls_model_config.h",
                                        .releases = {.threeToOne = "6efc9409"},
                                        .rows = kAninal4CLSRows,
                                        .logsUnknownId = false};
constexpr Family kAninal8CLSModelConfig{.logName = "animal8cls_model_config.h",
                                        .releases = {.threeToOne = "ca631b56"},
                                        .rows = kAninal8CLSRows,
                                        .logsUnknownId = false};
constexpr Family kAninal9CLSModelConfig{.logName = "animal9cls_model_config.h",
                                        .releases = {.threeToOne = "d35a0c0d"},
                                        .rows = kAninal9CLSRows,
                                        .logsUnknownId = false};
constexpr Family kHorseModelConfig{
    .logName = "horse_model_config.h", .releases = {.square = "da8762be"}, .rows = kHorseRows};
constexpr Family kPet2ClsModelConfig{.logName = "pet2cls_model_config.h",
                                     .releases = {.square = "520b8331"},
                                     .rows = kPet2ClsRows,
                                     .noReleaseText = "Invalid aspect ratio"};

}  // namespace vexa::mmdet::models

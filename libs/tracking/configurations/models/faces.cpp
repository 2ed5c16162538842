#include "tracking/configurations/models/common_values.h"
#include "tracking/configurations/models/families.h"

namespace vexa::mmdet::models {
namespace {

constexpr TensorNames kFrom482{.cls = {"482", "484", "486"}, .reg = {"483", "485", "487"}};
constexpr TensorNames kFrom487{.cls = {"487", "489", "491"}, .reg = {"488", "490", "492"}};
constexpr TensorNames kFrom672{
    .cls = {"672", "675", "678"}, .reg = {"673", "676", "679"}, .kpt = {"674", "677", "680"}};
constexpr TensorNames kClsRegLdmk{.cls = kCls, .reg = kReg, .kpt = {"ldmk_0", "ldmk_1", "ldmk_2"}};

constexpr Anchors kCloseSquares{
    .ratios = {1}, .scales = {1, 1.2599211f, 1.587401f}, .baseSizes = {16, 32, 64}};
constexpr Anchors kSmallTriples{.ratios = {1}, .scales = {1, 1.41f, 2}, .baseSizes = {8, 22.63f, 64}};
constexpr Anchors kSmallPairs{.ratios = {1}, .scales = {1, 2}, .baseSizes = {8, 32, 128}};
constexpr Anchors kLargePairs{.ratios = {1}, .scales = {1, 2}, .baseSizes = {16, 64, 256}};

constexpr Centers kMidLargePair{.used = true, .ofLevels = {7.5f, 31.5f, 127.5f}, .offset = 0};

constexpr Head faceOrMask(const Anchors& anchors, Scores scores) {
    return {.type = HeadType::KAnchorHeadC,
            .classes = 3,
            .scores = scores,
            .anchors = &anchors,
            .centers = kMidCell};
}

constexpr Head kPairsHead = faceOrMask(kSmallPairs, kSoftmaxLast);
constexpr Head kTriplesHead = faceOrMask(kSmallTriples, kSigmoidLast);

constexpr Head withLandmarks(const Anchors& anchors, std::optional<int> classes = {}) {
    return {.type = HeadType::KRetinaFaceHead,
            .classes = classes,
            .anchors = &anchors,
            .centers = kMidLargePair,
            .landmarks = Landmarks{.count = 5, .deviation = 0.1f}};
}

// Columns: ids, input height and width, tensor names, output channels, normalisation, head, extras.
// clang-format off
constexpr Row kFaceRows[]{
    {{"fdbc5e99"}, {640, 640}, kFrom678, {10, 20}, kImageNet, kFarFiveSquaresHead},
    {{"1021b84b"}, {416, 416}, kImagesClsRegKpt, {1, 204, 4}, kZeroToOne, kKeypointHead,
     {.letterbox = kCentred, .order = kKptBeforeBoxes, .padValue = 114}},
    {{"98c34826"}, {640, 640}, kImagesClsRegKpt, {1, 204, 4}, kZeroToOne, kKeypointHead,
     {.letterbox = kCentred, .order = kKptBeforeBoxes, .padValue = 114}},
    {{"384288"}, {384, 288}, kImagesClsRegKpt, {1, 204, 4}, kZeroToOne, kKeypointHead,
     {.letterbox = kCentred, .order = kKptBeforeBoxes, .padValue = 114}},
};

constexpr Row kFaceMediumRows[]{
    {{"230d568a"}, {320, 320}, kFrom482, {10, 20}, kImageNet, kFarFiveSquaresHead},
    {{"b1ff29ec", "fefa4b16", "2a4a604d", "925d0f90"}, {640, 640}, kClsRegLdmk, {4, 8, 20}, kImageNet,
     withLandmarks(kLargePairs), {.order = kKptBeforeBoxes}},
    {{"1031eb39"}, {640, 640}, kClsRegLdmk, {4, 8, 20}, kImageNet, withLandmarks(kLargePairs)},
    {{"b78c1e01"}, {320, 320}, kFrom672, {4, 8, 20}, kImageNet, withLandmarks(kSmallPairs, 2),
     {.order = kKptBeforeBoxes}},
    {{"b5ee7217"}, {320, 576}, kClsRegLdmk, {4, 8, 20}, kImageNet, withLandmarks(kSmallPairs, 2),
     {.order = kKptBeforeBoxes}},
    {{"19cc80af", "fc667a3f"}, {640, 640}, kClsReg, {10, 20}, kImageNet, softmax(kFiveSquares, kMidLargePair),
     {.derivesNothing = true}},
};

constexpr Row kFaceAmbarellaRows[]{
    {{"e460c6e3"}, {320, 320}, kFrom479, {10, 20}, kImageNet, kFarFiveSquaresHead},
    {{"21a4997a"}, {416, 416}, kFrom479, {10, 20}, kImageNet, kFarFiveSquaresHead},
    {{"2d87f1b3"}, {512, 512}, kFrom479, {10, 20}, kImageNet, kFarFiveSquaresHead},
    {{"b0aafa4d"}, {640, 640}, kFrom479, {10, 20}, kImageNet, kFarFiveSquaresHead},
    {{"3e2931fd"}, {416, 416}, kFrom487, {10, 20}, kImageNet, softmax(kFiveSquares, kByStride)},
    {{"f4790596", "08c10fd5"}, {100, 100}, kClsReg, {6, 12}, kImageNet, softmax(kCloseSquares, kByStride)},
    {{"f58db0f1"}, {168, 168}, kClsReg, {6, 12}, kImageNet, kThreeSquaresHead},
    {{"f928f8a4"}, {192, 256}, kClsReg, {10, 20}, kImageNet, softmax(kThreeSquares, kMidCell)},
    {{"38bab52a"}, {180, 320}, kClsReg, {10, 20}, kImageNet, softmax(kThreeSquares, kMidCell)},
};

constexpr Row kFaceAndMaskRows[]{
    {{"647789a0", "e4a11c6a", "c83802e2", "f30b2d6b"}, {416, 416}, kClsReg, {18, 36}, kImageNet, kPairsHead},
    {{"be8c9a62", "cfd0c91f"}, {192, 352}, kClsReg, {18, 36}, kImageNet, kTriplesHead},
    {{"b8f8fbae", "a9d9763a"}, {352, 192}, kClsReg, {18, 36}, kImageNet, kTriplesHead},
    {{"1e2d51d7"}, {192, 352}, kClsReg, {18, 36}, kImageNet, kPairsHead},
    {{"02ceccab"}, {352, 192}, kClsReg, {18, 36}, kImageNet, kPairsHead},
    {{"741f328b", "0c32c3f8"}, {352, 352}, kClsRegObj, {2, 4, 1}, kImageNet, yolox(2),
     {.letterbox = kCentred}},
    {{"043882d3", "1f6ffd97", "f4531387"}, {192, 352}, kClsRegObj, {2, 4, 1}, kImageNet, yolox(2),
     {.letterbox = kCentred}},
    {{"1d684150", "297b44d7", "ea4e43b9"}, {352, 192}, kClsRegObj, {2, 4, 1}, kImageNet, yolox(2),
     {.letterbox = kCentred}},
    {{"21dc696c", "7a928457", "c8fa1074"}, {256, 256}, kClsRegObj, {2, 4, 1}, kImageNet, yolox(2),
     {.letterbox = kCentred}},
    {{"99e4d5d0"}, {352, 192}, kClsRegObj, {2, 4, 1}, kImageNet, yolox(2),
     {.letterbox = kCentred, .gridsOf = InputSize{352, 352}}},
    {{"5512a0c5"}, {192, 352}, kClsRegObj, {2, 4, 1}, kImageNet, yolox(2),
     {.letterbox = kCentred, .gridsOf = InputSize{352, 352}}},
    {{"2b2ded32"}, {256, 256}, kClsRegObj, {2, 4, 1}, kImageNet, yolox(2),
     {.letterbox = kCentred, .gridsOf = InputSize{352, 352}}},
    {{"9f71fc44"}, {640, 640}, kClsRegObj, {2, 4, 1}, kImageNet, yolox(2),
     {.letterbox = kCentred, .order = kObjBeforeBoxes}},
    {{"c0b56526"}, {352, 352}, kClsRegObj, {2, 4, 1}, kImageNet, yolox(2),
     {.letterbox = kCentred, .order = kObjBeforeBoxes}},
};
// clang-format on

}  // namespace

constexpr Family kFaceModelConfig{.logName = "face_model_config.h",
                                  .releases = {.square = "fdbc5e99"},
                                  .rows = kFaceRows,
                                  .logsUnknownId = false};
constexpr Family kFaceMediumModelConfig{
    .logName = "face_model_config.h", .releases = {.square = "230d568a"}, .rows = kFaceMediumRows};
constexpr Family kFaceAmbarellaModelConfig{.logName = "face_model_config.h",
                                           .releases = {.square = "3e2931fd"},
                                           .rows = kFaceAmbarellaRows,
                                           .logsUnknownId = false};
constexpr Family kFaceAndMaskModelConfig{
    .logName = "face_and_mask_model_config.h", .releases = {.square = "c83802e2"}, .rows = kFaceAndMaskRows};

}  // namespace vexa::mmdet::models

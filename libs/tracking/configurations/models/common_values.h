#pragma once

#include "tracking/configurations/models/model_row.h"

/// What the rows of several families have in common. The decimals are the values that the models were trained
/// with, and must not be replaced by the roots and powers that they resemble.
namespace vexa::mmdet::models {

// Tensor names

inline constexpr List<const char*> kCls{"cls_0", "cls_1", "cls_2"};
inline constexpr List<const char*> kReg{"reg_0", "reg_1", "reg_2"};
inline constexpr List<const char*> kDet{"det_0", "det_1", "det_2"};
inline constexpr List<const char*> kObj{"obj_0", "obj_1", "obj_2"};
inline constexpr List<const char*> kKpt{"kpt_0", "kpt_1", "kpt_2"};

inline constexpr TensorNames kClsReg{.cls = kCls, .reg = kReg};
inline constexpr TensorNames kClsDet{.cls = kCls, .reg = kDet};
inline constexpr TensorNames kClsRegObj{.cls = kCls, .reg = kReg, .obj = kObj};
inline constexpr TensorNames kClsDetObj{.cls = kCls, .reg = kDet, .obj = kObj};
inline constexpr TensorNames kImagesClsRegKpt{.input = "images", .cls = kCls, .reg = kReg, .kpt = kKpt};
inline constexpr TensorNames kSecondHead{.cls = {"cls_2_1", "cls_2_2", "cls_2_3"},
                                         .reg = {"det_2_1", "det_2_2", "det_2_3"},
                                         .obj = {"obj_2_1", "obj_2_2", "obj_2_3"}};
inline constexpr TensorNames kFrom461{.cls = {"461", "463", "465"}, .reg = {"462", "464", "466"}};
inline constexpr TensorNames kFrom479{.cls = {"479", "481", "483"}, .reg = {"480", "482", "484"}};
inline constexpr TensorNames kFrom505{.cls = {"505", "515", "525"}, .reg = {"506", "516", "526"}};
inline constexpr TensorNames kFrom660{.cls = {"660", "670", "680"}, .reg = {"661", "671", "681"}};
inline constexpr TensorNames kFrom678{.cls = {"678", "680", "682"}, .reg = {"679", "681", "683"}};
inline constexpr TensorNames kFrom1063{.cls = {"1063", "1081", "1099", "1117", "1135"},
                                       .reg = {"1064", "1082", "1100", "1118", "1136"}};

inline constexpr List<Group> kObjBeforeBoxes{&TensorNames::cls, &TensorNames::obj, &TensorNames::reg};
inline constexpr List<Group> kKptBeforeBoxes{&TensorNames::cls, &TensorNames::kpt, &TensorNames::reg};

// From the picture to the input

inline constexpr Normalisation kImageNet{.mean = {123.675f, 116.28f, 103.53f},
                                         .norm = {1 / 58.395f, 1 / 57.12f, 1 / 57.375f}};
inline constexpr Normalisation kZeroToOne{.mean = {0, 0, 0}, .norm = {1 / 255.f, 1 / 255.f, 1 / 255.f}};

inline constexpr Letterbox kCentred{.keepRatio = true, .fuse = true};
inline constexpr Letterbox kTopLeft{.keepRatio = true, .fuse = false};
inline constexpr Letterbox kStretched{.keepRatio = false, .fuse = false};

// Heads with anchors

inline constexpr Scores kSigmoidFirst{.sigmoid = true, .backgroundFirst = true};
inline constexpr Scores kSigmoidLast{.sigmoid = true, .backgroundFirst = false};
inline constexpr Scores kSoftmaxFirst{.sigmoid = false, .backgroundFirst = true};
inline constexpr Scores kSoftmaxLast{.sigmoid = false, .backgroundFirst = false};

inline constexpr Anchors kNineAnchors{.ratios = {0.5f, 1, 2}, .scales = {4, 5.0397f, 6.3496f}};
inline constexpr Anchors kFiveSquares{
    .ratios = {1}, .scales = {1, 1.26f, 1.587f, 2, 2.52f}, .baseSizes = {16, 50.8f, 161.27f}};
inline constexpr Anchors kThreeSquares{
    .ratios = {1}, .scales = {1, 1.4142135f, 2}, .baseSizes = {11.313708f, 32, 90.50967f}};

inline constexpr Centers kByBaseSize{};
inline constexpr Centers kByStride{.used = true};
inline constexpr Centers kMidCell{.used = true, .ofLevels = {4, 8, 16}, .offset = 0};

inline constexpr List<float> kUnitDeviations{1, 1, 1, 1};
inline constexpr List<float> kFiveLevels{8, 16, 32, 64, 128};

/// `classes` counts the background, here and in the next one.
constexpr Head nineAnchors(int classes, List<float> deviations = kUsualDeviations) {
    return {.type = HeadType::KAnchorHeadB,
            .classes = classes,
            .scores = kSigmoidFirst,
            .anchors = &kNineAnchors,
            .deviations = deviations};
}

constexpr Head nineAnchorsOnFiveLevels(int classes, Scores scores) {
    return {.type = HeadType::KAnchorHeadC,
            .classes = classes,
            .strides = kFiveLevels,
            .scores = scores,
            .anchors = &kNineAnchors,
            .deviations = kUnitDeviations};
}

/// One class against the background.
constexpr Head softmax(const Anchors& anchors, Centers centers, Scores scores = kSoftmaxLast) {
    return {.type = HeadType::KAnchorHead,
            .classes = 2,
            .scores = scores,
            .anchors = &anchors,
            .centers = centers};
}

inline constexpr Head kFiveSquaresHead = softmax(kFiveSquares, kByBaseSize, kSoftmaxFirst);
inline constexpr Head kThreeSquaresHead = softmax(kThreeSquares, kByStride);
/// Its boxes' centres move ten times as far as those of the others.
inline constexpr Head kFarFiveSquaresHead{.type = HeadType::KAnchorHead,
                                          .classes = 2,
                                          .scores = kSoftmaxFirst,
                                          .anchors = &kFiveSquares,
                                          .deviations = {1, 1, 0.2f, 0.2f}};

// Heads without anchors

constexpr Head yolox(int classes) {
    return {.type = HeadType::KYOLOXHead, .classes = classes, .gridOffset = 0.0f};
}

inline constexpr Head kKeypointHead{.type = HeadType::KYOLOv8KptHead, .classes = 1, .gridOffset = 0.5f};

}  // namespace vexa::mmdet::models

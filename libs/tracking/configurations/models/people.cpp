/*
 * Describes the models that find people, alone or together with other things, as constant tables
 * built from a common set of small parts. A row takes its tensor names, normalisation and head
 * from those parts and adds a letterbox or a fetch order where the version has one. Each family
 * then joins a table to the ids that serve when no version is named. The person table mixes
 * anchor, attribute, keypoint and anchor-free heads, so neighbouring rows may need quite different
 * outputs.
 */
#include "tracking/configurations/models/common_values.h"
#include "tracking/configurations/models/families.h"

namespace vexa::mmdet::models {
namespace {

// Names of successive levels are 6 apart, and each box tensor follows its class tensor: 498 and
// 499, then 504 and 505.
constexpr TensorNames kFrom498{.cls = {"498", "504", "510"}, .reg = {"499", "505", "511"}};
// Three tensors for each level, in the order class, box, objectness: 845, 846 and 847, with the
// next level 19 further on.
constexpr TensorNames kFrom845{
    .cls = {"845", "864", "883"}, .reg = {"846", "865", "884"}, .obj = {"847", "866", "885"}};
// Copying an initializer_list copies no elements, so this shares the arrays behind kCls and kDet.
// Those have to remain constants that live as long as the program.
constexpr TensorNames kClsDetAttr{.cls = kCls, .reg = kDet, .attr = {"attr_0", "attr_1", "attr_2"}};
constexpr TensorNames kClsDetKpt{.cls = kCls, .reg = kDet, .kpt = kKpt};
constexpr TensorNames kClsBoxObj{.cls = kCls, .reg = {"box_0", "box_1", "box_2"}, .obj = kObj};
// Counts its levels from 1 and has no underscore, unlike the other named sets here.
constexpr TensorNames kCountedFromOne{.cls = {"cls1", "cls2", "cls3"}, .reg = {"det1", "det2", "det3"}};
// The first number is the head and the second the level. Only the multi-head family uses it, while
// kSecondHead also serves a row of the head models.
constexpr TensorNames kFirstHead{.cls = {"cls_1_1", "cls_1_2", "cls_1_3"},
                                 .reg = {"det_1_1", "det_1_2", "det_1_3"},
                                 .obj = {"obj_1_1", "obj_1_2", "obj_1_3"}};

// An order lists pointers to members of TensorNames, so it works with whichever names the row has.
// A group left out, such as objectness in kClsThenBoxes, isn't in the fetch order at all.
constexpr List<Group> kBoxesFirst{&TensorNames::reg, &TensorNames::cls, &TensorNames::obj};
// Fetches attributes before boxes, although the rows that use it declare their channels as 1, 4,
// 3. The channel list can't be read as the fetch order.
constexpr List<Group> kAttrBeforeBoxes{&TensorNames::cls, &TensorNames::attr, &TensorNames::reg};
constexpr List<Group> kKptAfterBoxes{&TensorNames::cls, &TensorNames::reg, &TensorNames::kpt};
constexpr List<Group> kClsThenBoxes{&TensorNames::cls, &TensorNames::reg};

// Subtracting 0 and scaling by 1 leaves a pixel as it is: 200 stays 200.
constexpr Normalisation kUnscaled{.mean = {0, 0, 0}, .norm = {1, 1, 1}};

// The three labels match the 3 attribute channels that the rows of kAgeHead declare, so adding a
// label means a network with another output.
constexpr Attribute kAge{.labels = {"adult", "baby", "kids"}, .baseEdges = {16, 32, 64}};
// Keeps only a pointer to kAge, which therefore has to outlive it. The grid offset isn't set here,
// so the record keeps the one it had.
constexpr Head kAgeHead{.type = HeadType::KFoveaAttrHead, .classes = 1, .attribute = &kAge};
constexpr Head kSevenClassHead{.type = HeadType::KYOLOv11Head, .classes = 7, .gridOffset = 0.5f};
// An offset of 0 is a value and not an omission: the optional is filled, so it replaces what the
// record held. Removing it would let an earlier offset through.
constexpr Head kOneOfSeveral{.type = HeadType::KMultiYOLOXHead, .classes = 1, .gridOffset = 0.0f};

// Columns: ids, input height and width, tensor names, output channels, normalisation, head, extras.
// clang-format off
constexpr Row kPersonRows[]{
    {{"754387d9", "48fbdae7"}, {416, 416}, kFrom660, {9, 36}, kImageNet, nineAnchors(2)},
    {{"008109ee"}, {320, 320}, kClsReg, {6, 12}, kImageNet, kThreeSquaresHead},
    {{"1ce9086a", "655705c3"}, {640, 640}, kClsDet, {9, 36}, kImageNet, nineAnchors(2),
     {.letterbox = kCentred}},
    {{"bea26913", "550cb13d", "4b01009d", "d86cad3e"}, {640, 640}, kClsDetAttr, {1, 4, 3}, kImageNet,
     kAgeHead, {.letterbox = kCentred, .order = kAttrBeforeBoxes}},
    {{"e0547af4"}, {416, 416}, kClsDetObj, {1, 4, 1}, kZeroToOne, yolox(1)},
    {{"11622b9b"}, {256, 416}, kClsDetObj, {1, 4, 1}, kZeroToOne, yolox(1)},
    {{"bc1f83c5"}, {416, 416}, kClsDetObj, {1, 4, 1}, kZeroToOne, yolox(1), {.order = kObjBeforeBoxes}},
    {{"4076ee24"}, {640, 1280}, kClsDetObj, {1, 4, 1}, kZeroToOne, yolox(1), {.letterbox = kTopLeft}},
    {{"ae28e8fa"}, {640, 640}, kClsDetObj, {1, 4, 1}, kZeroToOne, yolox(1),
     {.letterbox = kCentred, .order = kObjBeforeBoxes}},
    {{"5bf8f20a"}, {320, 320}, kClsDetObj, {1, 4, 1}, kZeroToOne, yolox(1)},
    {{"a58a7366", "f43143c9"}, {416, 416}, kImagesClsRegKpt, {1, 51, 4}, kZeroToOne, kKeypointHead,
     {.letterbox = kCentred, .order = kKptBeforeBoxes, .padValue = 114}},
    {{"6f2afb74", "e1d78a56"}, {640, 640}, kImagesClsRegKpt, {1, 51, 4}, kZeroToOne, kKeypointHead,
     {.letterbox = kCentred, .order = kKptBeforeBoxes, .padValue = 114}},
    {{"9a6f5106"}, {416, 416}, kImagesClsRegKpt, {1, 51, 4}, kZeroToOne, kKeypointHead,
     {.letterbox = kCentred, .order = kKptBeforeBoxes}},
    {{"deebb804"}, {256, 256}, kImagesClsRegKpt, {1, 51, 4}, kZeroToOne, kKeypointHead,
     {.letterbox = kCentred, .order = kKptBeforeBoxes}},
    {{"cf5ebe7c"}, {320, 320}, kImagesClsRegKpt, {1, 51, 4}, kZeroToOne, kKeypointHead,
     {.letterbox = kCentred, .order = kKptBeforeBoxes}},
    {{"384288"}, {384, 288}, kImagesClsRegKpt, {1, 51, 4}, kZeroToOne, kKeypointHead,
     {.letterbox = kCentred, .order = kKptBeforeBoxes, .padValue = 114}},
    {{"72dbef50"}, {320, 640}, kClsDetKpt, {1, 4, 51}, kUnscaled, kKeypointHead,
     {.letterbox = kTopLeft, .order = kKptAfterBoxes}},
    {{"3bed295e"}, {640, 1280}, kCountedFromOne, {4, 4}, kZeroToOne, kSevenClassHead,
     {.letterbox = kStretched, .order = kClsThenBoxes}},
};

// The count given to nineAnchors includes one class without a score channel: nineAnchors(4) goes
// with 9 x 3 = 27 channels. The count given to yolox doesn't, so yolox(3) goes with 3. Moving a
// version from one head to the other means changing the number. Sizes are height first, which is
// all that separates 6240ff0f from 23f06dc3.
constexpr Row kPersonCarDogRows[]{
    {{"baac8da5", "5acd6a5b"}, {416, 416}, kFrom505, {27, 36}, kImageNet, nineAnchors(4)},
    {{"363dc61f"}, {416, 416}, kFrom660, {27, 36}, kImageNet, nineAnchors(4)},
    {{"8ae7b143", "f7591e3f"}, {416, 416}, kFrom660, {27, 36}, kImageNet, nineAnchors(4, kUnitDeviations)},
    {{"36d1a9c1"}, {416, 1248}, kFrom660, {27, 36}, kImageNet, nineAnchors(4, kUnitDeviations)},
    {{"6240ff0f"}, {416, 736}, kFrom505, {}, kImageNet, nineAnchors(4)},
    {{"23f06dc3"}, {736, 416}, kFrom505, {}, kImageNet, nineAnchors(4)},
    {{"e8403a6b"}, {416, 416}, kFrom498, {}, kImageNet, nineAnchors(4)},
    {{"59c36caf"}, {416, 416}, kFrom498, {}, kImageNet, nineAnchors(2)},
    {{"bd43edfa"}, {576, 320}, kFrom845, {3, 4, 1}, kImageNet, yolox(3)},
    {{"775d5bb4"}, {416, 416}, kFrom845, {3, 4, 1}, kImageNet, yolox(3)},
    {{"e95028c5"}, {416, 416}, kClsRegObj, {3, 4, 1}, kZeroToOne, yolox(3),
     {.letterbox = kStretched, .order = kBoxesFirst}},
};

constexpr Row kPersonPetRows[]{
    {{"a94fbe94"}, {416, 416}, kClsDetObj, {2, 4, 1}, kZeroToOne, yolox(2)},
};

constexpr Row kPersonRBKCRows[]{
    {{"5172eb34", "146b9be6", "94d45304"}, {640, 1280}, kClsDetObj, {5, 4, 1}, kImageNet, yolox(5),
     {.letterbox = kTopLeft}},
};

constexpr Row kPersonRiderRows[]{
    {{"f354893c", "fc537daa"}, {640, 1280}, kClsDetObj, {2, 4, 1}, kImageNet, yolox(2),
     {.letterbox = kTopLeft}},
};

// The two versions with kClsBoxObj call their box tensors box_0 to box_2 and the others use
// kClsDetObj. The last two rows differ in class count alone, 1 against 2.
constexpr Row kCamholderRows[]{
    {{"d584abd7"}, {640, 1280}, kClsBoxObj, {1, 4, 1}, kZeroToOne, yolox(1), {.letterbox = kTopLeft}},
    {{"0e6c616c"}, {320, 640}, kClsBoxObj, {1, 4, 1}, kZeroToOne, yolox(1), {.letterbox = kTopLeft}},
    {{"e85c3db6"}, {416, 832}, kClsDetObj, {1, 4, 1}, kZeroToOne, yolox(1), {.letterbox = kCentred}},
    {{"c7e0ef7f"}, {384, 768}, kClsDetObj, {1, 4, 1}, kZeroToOne, yolox(1), {.letterbox = kCentred}},
    {{"76affe5c"}, {384, 768}, kClsDetObj, {2, 4, 1}, kZeroToOne, yolox(2), {.letterbox = kCentred}},
};

// The repeated id is intended: each row is one head of the same version. Their order is the order
// of the heads, and the first also supplies the input size and normalisation.
constexpr Row kMultiDetPersonHeadFaceRows[]{
    {{"f9a9246d"}, {416, 416}, kFirstHead, {1, 4, 1}, kZeroToOne, kOneOfSeveral},
    {{"f9a9246d"}, {416, 416}, kSecondHead, {1, 4, 1}, kZeroToOne, kOneOfSeveral},
};
// clang-format on

}  // namespace

// Five tasks share this family. Its release is a 416 by 416 anchor head without keypoints, so the
// keypoint versions are reached by naming their id.
constexpr Family kPersonModelConfig{
    .logName = "person_model_config.h", .releases = {.square = "48fbdae7"}, .rows = kPersonRows};
// Has a release for each of the four codes: 416 by 416, 416 by 736, 736 by 416, and 416 by 1248
// for three to one.
constexpr Family kPersonCarDogModelConfig{
    .logName = "person_car_dog_model_config.h",
    .releases = {.square = "363dc61f", .wide = "6240ff0f", .tall = "23f06dc3", .threeToOne = "36d1a9c1"},
    .rows = kPersonCarDogRows};
constexpr Family kPersonPetModelConfig{
    .logName = "person_pet_model_config.h", .releases = {.square = "a94fbe94"}, .rows = kPersonPetRows};
// Code 0 doesn't promise a square input: this release takes 640 by 1280, and so do those of
// kPersonRiderModelConfig and kCamholderModelConfig.
constexpr Family kPersonRBKCModelConfig{
    .logName = "person_rbkc_model_config.h", .releases = {.square = "5172eb34"}, .rows = kPersonRBKCRows};
constexpr Family kPersonRiderModelConfig{
    .logName = "person_rider_model_config.h", .releases = {.square = "f354893c"}, .rows = kPersonRiderRows};
constexpr Family kCamholderModelConfig{
    .logName = "camholder_model_config.h", .releases = {.square = "d584abd7"}, .rows = kCamholderRows};
// Without multiHead the two rows with one id would be described as separate versions instead of
// two heads.
constexpr Family kMultiDetPersonHeadFaceModelConfig{.logName = "multidet_person_model_config.h",
                                                    .releases = {.square = "f9a9246d"},
                                                    .rows = kMultiDetPersonHeadFaceRows,
                                                    .multiHead = true};

}  // namespace vexa::mmdet::models

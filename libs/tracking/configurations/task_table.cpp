/*
 * Maps each detection task to the family of its models, its label table and the precision it runs
 * at, and finds the entry for a given task. Several tasks may share a family and differ only in
 * labels or precision, so a family doesn't identify a task.
 */
#include "tracking/configurations/task_table.h"

#include <algorithm>

#include "tracking/configurations/models/families.h"

namespace vexa::mmdet {
namespace {

using namespace models;
using enum MMDetectionTask;
using enum util::MNNPrecision;
using Tables = DetectionLabelTables;

// Labels are held as pointers to members, so the table is constant and needs no loaded labels. The
// multi-head task has null there and names its table in the last field instead; the empty braces
// between only skip the field that kWhiteBoard sets. A new task needs a row here, or findTask
// won't know it.
constexpr TaskRow kTasks[]{
    {kPersonCarDog, kPersonCarDogModelConfig, &Tables::person_car_dog, Low},
    {kCar, kCarModelConfig, &Tables::car, Low},
    {kPerson, kPersonModelConfig, &Tables::person, Low},
    {kFaceAmbarella, kFaceAmbarellaModelConfig, &Tables::face, Normal},
    {kFace, kFaceModelConfig, &Tables::face, Low},
    {kHead, kHeadModelConfig, &Tables::head, Low},
    {kBall, kBallModelConfig, &Tables::ball, Low},
    {kFaceMedium, kFaceMediumModelConfig, &Tables::face, Normal},
    {kCoco, kCocoModelConfig, &Tables::coco, Normal},
    {kOpenImages, kOpenImagesModelConfig, &Tables::openimages, Normal},
    {kAnimal8Cls, kAninal8CLSModelConfig, &Tables::animal8cls, Normal},
    {kAnimal9Cls, kAninal9CLSModelConfig, &Tables::animal9cls, Normal},
    {kBikeMoto, kBikeMotoModelConfig, &Tables::bikemoto, Low},
    {kHand, kHandModelConfig, &Tables::hand, Low},
    {kAnimal4Cls, kAninal4CLSModelConfig, &Tables::animal4cls, Normal},
    {kWhiteBoard2Cls, kWhiteBoard2clsModelConfig, &Tables::whiteboard2cls, Low},
    {kFaceAndMask, kFaceAndMaskModelConfig, &Tables::face_and_mask, Low},
    {kPet2Cls, kPet2ClsModelConfig, &Tables::pet2cls, Low},
    {kORQ, kORQModelConfig, &Tables::orq10cls, Normal},
    {kBasketBall3Cls, kBasketBall3ClsModelConfig, &Tables::basketball3cls, Low},
    {kVehicle, kVehicleModelConfig, &Tables::vehicle, Low},
    {kBuilding, kBuildingModelConfig, &Tables::building, Low},
    {kSculpture, kSculptureModelConfig, &Tables::sculpture, Low},
    {kCamholder, kCamholderModelConfig, &Tables::camholder, Low},
    {kSportEquipment, kSportEquipmentModelConfig, &Tables::sportequip, Low},
    {kLandscape, kLandscapeModelConfig, &Tables::landscape, Low},
    {kBuildingSculpture, kBuildingSculptureModelConfig, &Tables::building_sculpture, Low},
    {kWhiteBoard, kWhiteBoardModelConfig, &Tables::whiteboard, Low, 0.001f},
    {kPersonRider, kPersonRiderModelConfig, &Tables::person_rider, Low},
    {kPersonRBKC, kPersonRBKCModelConfig, &Tables::person_rbkc, Low},
    {kVehicleSport, kVehicleSportModelConfig, &Tables::vehicle_sport, Low},
    {kHorse, kHorseModelConfig, &Tables::horse, Low},
    {kPersonAlt, kPersonModelConfig, &Tables::person, Low},
    {kFaceNormalPrecision, kFaceModelConfig, &Tables::face, Normal},
    {kMultiDetPersonHeadFace, kMultiDetPersonHeadFaceModelConfig, nullptr, Low, {}, &Tables::multidet_person},
    {kPersonPet, kPersonPetModelConfig, &Tables::person_pet, Low},
    {kPersonSport, kPersonModelConfig, &Tables::person_sport, Low},
    {kPersonKeypoint, kPersonModelConfig, &Tables::person, Low},
    {kPersonPose, kPersonModelConfig, &Tables::person, Low},
};

}  // namespace

// Gives null for a number without a row, such as 7, so callers have to check. Otherwise the
// pointer leads into the constant table, stays valid for the whole run and isn't to be freed.
const TaskRow* findTask(MMDetectionTask task) {
    // Searches by the task field, because a task's number isn't its position: kFaceMedium is 8 but
    // stands at index 7. With duplicates the first row would win.
    const TaskRow* row = std::ranges::find(kTasks, task, &TaskRow::task);
    // A failed search returns the end of the array, which mustn't be read, so it becomes null.
    return row == std::end(kTasks) ? nullptr : row;
}

}  // namespace vexa::mmdet

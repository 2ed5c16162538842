/*
 * Numbers what a detector can look for, in a fixed 32-bit type, and the task table maps each
 * number to its models, labels and precision.
 */
#pragma once

#include <cstdint>

namespace vexa::mmdet {

/// What a detector is to find. The numbers stand in the trackers' settings; 7 is no task.
enum class MMDetectionTask : std::int32_t {
    kPersonCarDog = 0,
    kCar = 1,
    kPerson = 2,
    kFaceAmbarella = 3,
    kFace = 4,
    kHead = 5,
    kBall = 6,
    kFaceMedium = 8,
    kCoco = 9,
    kOpenImages = 10,
    kAnimal8Cls = 11,
    kAnimal9Cls = 12,
    kBikeMoto = 13,
    kHand = 14,
    kAnimal4Cls = 15,
    kWhiteBoard2Cls = 16,
    kFaceAndMask = 17,
    kPet2Cls = 18,
    kORQ = 19,
    kBasketBall3Cls = 20,
    kVehicle = 21,
    kBuilding = 22,
    kSculpture = 23,
    kCamholder = 24,
    kSportEquipment = 25,
    kLandscape = 26,
    kBuildingSculpture = 27,
    kWhiteBoard = 28,
    kPersonRider = 29,
    kPersonRBKC = 30,
    kVehicleSport = 31,
    kHorse = 32,
    // Has the same models, labels and precision as kPerson in the task table.
    kPersonAlt = 33,
    // Differs from kFace only in running at Normal precision instead of Low.
    kFaceNormalPrecision = 34,
    kMultiDetPersonHeadFace = 35,
    kPersonPet = 36,
    kPersonSport = 37,
    kPersonKeypoint = 38,
    kPersonPose = 39,
};

}  // namespace vexa::mmdet

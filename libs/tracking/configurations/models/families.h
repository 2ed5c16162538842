#pragma once

#include "tracking/configurations/models/model_row.h"

/// Every detection model that the library knows, under the file that holds its versions.
namespace vexa::mmdet::models {

// people.cpp
extern const Family kPersonModelConfig;
extern const Family kPersonCarDogModelConfig;
extern const Family kPersonPetModelConfig;
extern const Family kPersonRBKCModelConfig;
extern const Family kPersonRiderModelConfig;
extern const Family kCamholderModelConfig;
extern const Family kMultiDetPersonHeadFaceModelConfig;

// faces.cpp
extern const Family kFaceModelConfig;
extern const Family kFaceMediumModelConfig;
extern const Family kFaceAmbarellaModelConfig;
extern const Family kFaceAndMaskModelConfig;

// heads_and_hands.cpp
extern const Family kHeadModelConfig;
extern const Family kHandModelConfig;

// animals.cpp
extern const Family kAninal4CLSModelConfig;
extern const Family kAninal8CLSModelConfig;
extern const Family kAninal9CLSModelConfig;
extern const Family kHorseModelConfig;
extern const Family kPet2ClsModelConfig;

// sports_and_vehicles.cpp
extern const Family kBallModelConfig;
extern const Family kBasketBall3ClsModelConfig;
extern const Family kSportEquipmentModelConfig;
extern const Family kBikeMotoModelConfig;
extern const Family kCarModelConfig;
extern const Family kVehicleModelConfig;
extern const Family kVehicleSportModelConfig;

// places_and_things.cpp
extern const Family kBuildingModelConfig;
extern const Family kBuildingSculptureModelConfig;
extern const Family kSculptureModelConfig;
extern const Family kLandscapeModelConfig;
extern const Family kWhiteBoardModelConfig;
extern const Family kWhiteBoard2clsModelConfig;
extern const Family kCocoModelConfig;
extern const Family kOpenImagesModelConfig;
extern const Family kORQModelConfig;

}  // namespace vexa::mmdet::models

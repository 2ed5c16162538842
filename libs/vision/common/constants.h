#pragma once

#include <map>
#include <string>
#include <vector>

#include <opencv2/core/types.hpp>

#include "vision/common/engine_type.h"

namespace vexa {

/// What the detectors of this library can tell apart. Labels are compared as they stand.
namespace label {
inline constexpr const char* kUnknown = "unknown";
inline constexpr const char* kPerson = "person";
inline constexpr const char* kCar = "car";
inline constexpr const char* kDog = "dog";
inline constexpr const char* kBall = "ball";
inline constexpr const char* kHead = "head";
inline constexpr const char* kPoint = "point";
inline constexpr const char* kFace = "face";
inline constexpr const char* kHorse = "horse";
inline constexpr const char* kPet = "pet";
inline constexpr const char* kCat = "cat";
inline constexpr const char* kAdult = "adult";
inline constexpr const char* kBabyKids = "baby_kids";
/// For what a tracker has made up without a detection.
inline constexpr const char* kVirtual = "virtual";
}  // namespace label

/// The label of each class id.
inline const std::map<int, std::string> DetectClassMap = {
    {-1, label::kUnknown}, {0, label::kPerson}, {1, label::kCar},       {2, label::kDog},   {3, label::kBall},
    {4, label::kHead},     {5, label::kPoint},  {6, label::kFace},      {7, label::kHorse}, {8, label::kPet},
    {9, label::kCat},      {10, label::kAdult}, {11, label::kBabyKids},
};

inline const std::map<EngineType, std::string> EngineNameMap = {
    {EngineType::CoreML, "coreml"}, {EngineType::MNN, "mnn"}, {EngineType::TensorRT, "tensorrt"}};

/// The engine numbers and the model sizes that a tracker's configuration may name.
inline const std::map<int, int> EngineTypeMap = {{0, 0}, {1, 1}, {2, 2}, {3, 3}};
inline const std::map<std::string, int> kModelSizes = {{"tiny", 0}, {"full", 1}};

/// 56 colours that tell tracked things apart in a drawing.
inline const std::vector<cv::Scalar> kPalette = [] {
    std::vector<cv::Scalar> colours;
    for (const double on : {255, 128, 192, 64, 32, 96, 160, 224}) {
        const double grey = on == 255 ? 0 : on;  // Black stands in the place of white.
        colours.insert(
            colours.end(),
            {{on, 0, 0}, {0, on, 0}, {0, 0, on}, {on, on, 0}, {on, 0, on}, {0, on, on}, {grey, grey, grey}});
    }
    return colours;
}();

}  // namespace vexa

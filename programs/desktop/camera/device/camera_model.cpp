#include "desktop/camera/device/camera_model.h"

#include <algorithm>

#include "uvc/camera_records.h"

namespace Webcam {
namespace {

struct Description {
    CameraModel model;
    std::uint16_t productId;
    const char* deviceType;
    const char* namePrefix;
};

constexpr Description kModels[] = {
    {CameraModel::First, uvc::product::kFirstModel, "ostrel1", "Ostrel-"},
    {CameraModel::Vzt2Host, uvc::product::kVzt2Host, "ostrel2_main", "Ostrel 2C-"},
    {CameraModel::Vzt2Gimbal, uvc::product::kVzt2Gimbal, "ostrel2_gimbal", "Ostrel 2-"},
    {CameraModel::Vzt3Host, uvc::product::kVzt3Host, "ostrel2C_pro", "Ostrel 2C Pro-"},
    {CameraModel::Vzt3Gimbal, uvc::product::kVzt3Gimbal, "ostrel2_pro", "Ostrel 2 Pro-"},
    {CameraModel::Other, 0, "", "Ostrel-"},
};

const Description& describe(CameraModel model) {
    return *std::ranges::find(kModels, model, &Description::model);
}

}  // namespace

CameraModel modelOf(std::uint16_t productId) {
    const auto* found = std::ranges::find(kModels, productId, &Description::productId);
    return found == std::end(kModels) ? CameraModel::Other : found->model;
}

const char* deviceTypeOf(CameraModel model) {
    return describe(model).deviceType;
}

const char* namePrefixOf(CameraModel model) {
    return describe(model).namePrefix;
}

}  // namespace Webcam

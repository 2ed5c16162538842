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
    const char* casingName;
    const char* productCodeEntry;
};

constexpr Description kModels[] = {
    {CameraModel::First, uvc::product::kFirstModel, "ostrel1", "Ostrel-", "KORVEL", "product_code_ostrel"},
    {CameraModel::Vzt2Host, uvc::product::kVzt2Host, "ostrel2_main", "Ostrel 2C-", "OSTREL 2C",
     "product_code_vzt2_fixed"},
    {CameraModel::Vzt2Gimbal, uvc::product::kVzt2Gimbal, "ostrel2_gimbal", "Ostrel 2-", "OSTREL 2",
     "product_code_vzt2_gimbal"},
    {CameraModel::Vzt3Host, uvc::product::kVzt3Host, "ostrel2C_pro", "Ostrel 2C Pro-", "OSTREL 2C PRO",
     "product_code_vzt3_fixed"},
    {CameraModel::Vzt3Gimbal, uvc::product::kVzt3Gimbal, "ostrel2_pro", "Ostrel 2 Pro-", "OSTREL 2 PRO",
     "product_code_vzt3_gimbal"},
    {CameraModel::Other, 0, "", "Ostrel-", "OSTREL 2", "product_code_vzt2_gimbal"},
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

const char* casingNameOf(CameraModel model) {
    return describe(model).casingName;
}

const char* productCodeEntryOf(CameraModel model) {
    return describe(model).productCodeEntry;
}

bool mayBeMicrophoneOf(CameraModel model, std::string_view name) {
    const auto says = [name](std::string_view words) { return name.find(words) != name.npos; };
    if (says("Ostrel 2 Pro") || says("Ostrel 2C Pro")) return isVzt3(model);
    return says("Ostrel 2") && isVzt2(model);
}

}  // namespace Webcam

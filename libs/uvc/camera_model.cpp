#include "uvc/camera_model.h"

#include <algorithm>

#include "uvc/camera_records.h"

namespace uvc {
namespace {

constexpr CameraModel kModels[] = {
    {.productId = product::kFirstModel,
     .generation = 1,
     .types = {0, 0},
     .picture = "Ostrel1",
     .inEvents = "ostrel1",
     .namePrefix = "Ostrel-",
     .onCasing = "KORVEL",
     .productCode = "product_code_ostrel",
     .helpPage = "ostrel",
     .onPhone = "Ostrel",
     .inPhoneLog = "ostrel",
     .firmware = {"", "KorvelWebCamFW.bin", "a:\\KorvelWebCamFW.bin"}},
    {.productId = product::kVzt2Host,
     .generation = 2,
     .host = true,
     .types = {2, 4},
     .picture = "VZT2Host",
     .inEvents = "ostrel2_main",
     .namePrefix = "Ostrel 2C-",
     .onCasing = "OSTREL 2C",
     .productCode = "product_code_vzt2_fixed",
     .helpPage = "ostrel2c",
     .onPhone = "VZT2",
     .inPhoneLog = "host vzt2",
     .firmware = {"vzt2host", "KorvelOSTREL2CFW_HOST.bin", "a:\\KorvelOSTREL2CFW_HOST.bin"}},
    {.productId = product::kVzt2Gimbal,
     .generation = 2,
     .types = {1, 3},
     .picture = "VZT2PTZ",
     .inEvents = "ostrel2_gimbal",
     .namePrefix = "Ostrel 2-",
     .onCasing = "OSTREL 2",
     .productCode = "product_code_vzt2_gimbal",
     .helpPage = "ostrel2",
     .onPhone = "VZT2_Gimbal",
     .inPhoneLog = "gimbal vzt2",
     .firmware = {"vzt2gimbal", "KorvelOSTREL2FW_GIMBAL.bin", "a:\\KorvelOSTREL2FW_GIMBAL.bin"}},
    {.productId = product::kVzt3Host,
     .generation = 3,
     .host = true,
     .types = {6, 8},
     .picture = "VZT3Host",
     .inEvents = "ostrel2C_pro",
     .namePrefix = "Ostrel 2C Pro-",
     .onCasing = "OSTREL 2C PRO",
     .productCode = "product_code_vzt3_fixed",
     .helpPage = "ostrel2cpro",
     .onPhone = "VZT3",
     .firmware = {"vzt3host", "KorvelOSTREL2PROFW_HOST.bin", "a:\\KorvelOSTREL2CPROFW_HOST.bin"}},
    {.productId = product::kVzt3Gimbal,
     .generation = 3,
     .types = {5, 7},
     .picture = "VZT3PTZ",
     .inEvents = "ostrel2_pro",
     .namePrefix = "Ostrel 2 Pro-",
     .onCasing = "OSTREL 2 PRO",
     .productCode = "product_code_vzt3_gimbal",
     .helpPage = "ostrel2pro",
     .onPhone = "VZT3_Gimbal",
     .firmware = {"vzt3gimbal", "KorvelOSTREL2RROFW_GIMBAL.bin", "a:\\KorvelOSTREL2PROFW_GIMBAL.bin"}},
    // Not sold: the first one before it had its number, and one that never came.
    {.productId = product::kFirstModelOld, .firmware = {.onCamera = "a:\\KorvelWebCamFW.bin"}},
    {.productId = 0x4C02, .firmware = {"vzt3", "KorvelVZT3FW_GIMBAL.bin"}},
};

constexpr CameraModel kUnknown;

}  // namespace

std::span<const CameraModel> cameraModels() {
    return kModels;
}

const CameraModel& modelOf(std::uint16_t productId) {
    const auto* const found = std::ranges::find(kModels, productId, &CameraModel::productId);
    return found == std::end(kModels) ? kUnknown : *found;
}

const CameraModel* modelOfType(int type) {
    const auto* const found = std::ranges::find_if(kModels, [type](const CameraModel& model) {
        return model.supported() && std::ranges::count(model.types, type) > 0;
    });
    return found == std::end(kModels) ? nullptr : found;
}

}  // namespace uvc

/*
 * Translates product ids into CameraModel and looks up a model's texts in the family's table. The
 * enum value serves as the table index, so both must keep the same order.
 */
#include "desktop/camera/device/camera_model.h"

#include <algorithm>

#include "uvc/camera_model.h"

namespace Webcam {
namespace {

/// The enum has the order of the family's table, in which the models that aren't sold come last.
constexpr auto kOther = static_cast<std::size_t>(CameraModel::Other);

const uvc::CameraModel& describe(CameraModel model) {
    // Static, because callers receive a reference to it.
    static constexpr uvc::CameraModel kUnknown;
    return model == CameraModel::Other ? kUnknown : uvc::cameraModels()[static_cast<std::size_t>(model)];
}

}  // namespace

CameraModel modelOf(std::uint16_t productId) {
    const auto models = uvc::cameraModels();
    const auto found = std::ranges::find(models, productId, &uvc::CameraModel::productId);
    // An id that isn't found gives the table's length, which min() caps at Other; index 2 gives
    // Vzt2Gimbal.
    return static_cast<CameraModel>(std::min<std::size_t>(found - models.begin(), kOther));
}

const char* deviceTypeOf(CameraModel model) {
    return describe(model).inEvents;
}

const char* namePrefixOf(CameraModel model) {
    return describe(model).namePrefix;
}

const char* casingNameOf(CameraModel model) {
    return describe(model).onCasing;
}

const char* productCodeEntryOf(CameraModel model) {
    return describe(model).productCode;
}

bool mayBeMicrophoneOf(CameraModel model, std::string_view name) {
    const auto says = [name](std::string_view words) { return name.find(words) != name.npos; };
    // The longer names contain the shorter one tested below, so they must be ruled out first.
    if (says("Ostrel 2 Pro") || says("Ostrel 2C Pro")) return isVzt3(model);
    return says("Ostrel 2") && isVzt2(model);
}

}  // namespace Webcam

#pragma once

#include <cstdint>
#include <string_view>

namespace Webcam {

/// The models of the family. A host is a body without a gimbal. What a model can do is a Capability.
enum class CameraModel { First, Vzt2Host, Vzt2Gimbal, Vzt3Host, Vzt3Gimbal, Other };

[[nodiscard]] CameraModel modelOf(std::uint16_t productId);
/// For usage events and file names, such as "ostrel2_main".
[[nodiscard]] const char* deviceTypeOf(CameraModel model);
/// What the name of a camera begins with, such as "Ostrel 2C-".
[[nodiscard]] const char* namePrefixOf(CameraModel model);
/// What stands on the camera.
[[nodiscard]] const char* casingNameOf(CameraModel model);
/// The entry of services.ini that holds the model's name on the web.
[[nodiscard]] const char* productCodeEntryOf(CameraModel model);
/// Whether a microphone of this name may be that of a camera of this model. Names tell only the generation.
[[nodiscard]] bool mayBeMicrophoneOf(CameraModel model, std::string_view name);

[[nodiscard]] constexpr bool isVzt2(CameraModel model) {
    return model == CameraModel::Vzt2Host || model == CameraModel::Vzt2Gimbal;
}
[[nodiscard]] constexpr bool isVzt3(CameraModel model) {
    return model == CameraModel::Vzt3Host || model == CameraModel::Vzt3Gimbal;
}

}  // namespace Webcam

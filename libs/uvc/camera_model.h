#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace uvc {

/// A model of the family, with all names under which others know it. A model that nobody knows has those that
/// stand here.
struct CameraModel {
    struct Firmware {
        const char* onServer = "";       ///< Its part of the newest one's address.
        const char* downloaded = "";     ///< The name of the file on the PC.
        const char* onCamera = nullptr;  ///< Where the camera takes it. Without this it isn't supported.
    };

    std::uint16_t productId = 0;
    int generation = 0;
    bool host = false;  ///< A body without a gimbal.
    /// The numbers of the black and the white one, by which views ask for their pictures and pages.
    std::array<int, 2> types{};
    const char* picture = "";                              ///< That of the white one ends in "White".
    const char* inEvents = "";                             ///< In usage events and names of files.
    const char* namePrefix = "Ostrel-";                    ///< The end of its serial number follows.
    const char* onCasing = "OSTREL 2";                     ///< What is printed on it.
    const char* productCode = "product_code_vzt2_gimbal";  ///< The entry of services.ini with its web name.
    const char* helpPage = "ostrel";
    const char* onPhone = nullptr;  ///< Its MettingCameraType. Without one it isn't shown there.
    const char* inPhoneLog = nullptr;
    Firmware firmware = {};

    [[nodiscard]] constexpr bool supported() const { return firmware.onCamera != nullptr; }
};

[[nodiscard]] std::span<const CameraModel> cameraModels();
[[nodiscard]] const CameraModel& modelOf(std::uint16_t productId);
[[nodiscard]] const CameraModel* modelOfType(int type);

}  // namespace uvc

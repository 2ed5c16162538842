#pragma once

#include <cstddef>
#include <map>
#include <utility>
#include <variant>
#include <vector>

#include "platform/devices/video_input.h"
#include "platform/linux/devices/v4l2/usb_cameras.h"
#include "platform/linux/devices/v4l2/video_node.h"

namespace platform::v4l2 {

/// A camera's controls by the driver, in the units of VideoInput. One thread at a time calls. A silent camera
/// holds a call for many seconds.
class CameraControls {
public:
    using Control = std::variant<CameraControl, VideoProcessing>;
    struct Setting {
        std::int32_t value = 0;
        std::int32_t flags = 0;
    };
    struct Property {
        std::vector<std::byte> data;  ///< Has as much room as the caller, and gets what fits.
        std::size_t length = 0;
    };

    CameraControls(VideoNode node, UnitNumbers units) : node_(std::move(node)), units_(std::move(units)) {}

    DeviceResult range(Control control, ControlRange& range) const;
    DeviceResult get(Control control, Setting& setting) const;
    DeviceResult set(Control control, Setting setting) const;

    DeviceResult getProperty(const PropertyAddress& address, Property& property);
    DeviceResult setProperty(const PropertyAddress& address, std::vector<std::byte> data);

    /// The camera's MJPEG modes, one for each size and rate.
    DeviceResult modes(std::vector<StreamCapability>& modes) const;

private:
    using UnitControl = std::pair<std::uint8_t, std::uint8_t>;  ///< The unit's number and the selector.

    [[nodiscard]] bool query(UnitControl control, std::uint8_t request, std::span<std::byte> data) const;
    [[nodiscard]] bool readLength(UnitControl control, std::size_t& length) const;
    DeviceResult transfer(UnitControl control, std::uint8_t request, std::vector<std::byte>& data);

    const VideoNode node_;
    const UnitNumbers units_;
    std::map<UnitControl, std::size_t> driversLengths_;
};

}  // namespace platform::v4l2

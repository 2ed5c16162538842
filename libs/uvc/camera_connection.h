#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "platform/devices/video_input.h"
#include "uvc/camera_records.h"
#include "uvc/controls.h"
#include "uvc/payload.h"

namespace uvc {

/// How a handle reaches its camera. The camera is looked up at the first request, and anew after a failed
/// one, for all handles of that camera in this process: it may have been unplugged and be back. It is asked
/// for the length of each control only once in that time.
class CameraConnection {
public:
    /// `owner` begins the log lines about a camera that can't be found.
    CameraConnection(const char* owner, const UVCCameraInfo& info);

    /// Reads a control of an extension unit.
    std::optional<Reply> read(Control control);
    /// Writes a control, with zeros behind the payload when it is longer.
    bool write(Control control, const Payload& payload);

    /// Reads a control, lets `change` have its bytes, and writes them back. Threads take turns at it, so that
    /// none undoes the change of another.
    bool modify(Control control, const std::function<void(Reply&)>& change);

    /// One number at the start of a control.
    template <class Wire, class T>
    bool get(Control control, T& value) {
        const auto reply = read(control);
        if (reply) value = static_cast<T>(reply->template get<Wire>(0));
        return reply.has_value();
    }
    template <class Wire, class T>
    bool set(Control control, T value) {
        return write(control, Payload{}.put(0, static_cast<Wire>(value)));
    }

    /// Any other request; kNotWorking when the camera can't be found.
    platform::DeviceResult request(
        const std::function<platform::DeviceResult(platform::VideoInput&)>& question);

    [[nodiscard]] std::uint16_t product() const { return info_.pid; }
    bool reachable() { return bind() != nullptr; }
    /// Lets the camera go, which is about to leave the bus.
    void drop();

private:
    struct Binding;

    std::shared_ptr<platform::VideoInput> bind();
    platform::DeviceResult findLength(platform::VideoInput& camera, Control control, std::size_t& length);
    [[nodiscard]] bool givenUp() const;

    const std::string owner_;
    const UVCCameraInfo info_;
    const std::shared_ptr<Binding> binding_;
};

}  // namespace uvc

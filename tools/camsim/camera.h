#pragma once

#include <chrono>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "camsim/parts/camera_parts.h"
#include "camsim/script.h"
#include "platform/devices/device_result.h"
#include "platform/devices/video_input.h"
#include "platform/devices/video_stream.h"
#include "platform/simulated/devices/camera_link.h"

/// One simulated camera: hands each request to the part that answers it. Any thread may call.
///
/// Requests carry the plugging-in that they belong to and are refused after the next one.
class Camera {
public:
    Camera(const Model& model, std::string serial, std::string firmware, int port);

    const std::string& serial() const { return parts_.identity.serial; }
    platform::simulated::CameraDescription description();
    /// How many devices the system sees of it.
    int devices();

    /// What stands between a request and its answer; controls are named as `A22` or `zoom`.
    struct Obstacle {
        std::chrono::milliseconds delay{0};
        bool silent = false;
    };
    Obstacle obstacle(const std::string& control);
    /// Returns how long it takes.
    std::chrono::milliseconds beginRequest();
    static std::string nameOf(const platform::simulated::PropertyHead& property);
    static std::string nameOf(int set, int control);

    struct Answer {
        platform::DeviceResult result = platform::device_result::kOk;
        Bytes value;
        std::size_t length = 0;
    };
    Answer getProperty(std::uint64_t plugging, const platform::simulated::PropertyHead& property,
                       bool onlyLength);
    platform::DeviceResult setProperty(std::uint64_t plugging,
                                       const platform::simulated::PropertyHead& property, Bytes value);

    platform::DeviceResult controlRange(std::uint64_t plugging, int set, int control,
                                        platform::ControlRange& range);
    platform::DeviceResult getControl(std::uint64_t plugging, int set, int control, std::int32_t& value,
                                      std::int32_t& flags);
    platform::DeviceResult setControl(std::uint64_t plugging, int set, int control, std::int32_t value,
                                      std::int32_t flags);
    platform::DeviceResult pins(std::uint64_t plugging, std::vector<platform::simulated::WirePinEntry>& pins);

    platform::VideoStreamStart beginStream(std::uint64_t plugging, PictureSize size, int fps);
    void endStream();
    bool openMicrophone();
    void closeMicrophone();
    bool isThere(std::uint64_t plugging);
    std::uint64_t plugging();
    View view();
    Footage footage();

    /// Lets time go on: modes settle, the gimbal moves, the camera comes back in another USB mode. Called
    /// often.
    void advance();

    ScriptResult run(const std::vector<std::string>& words);

    /// The vendor's USB mode: results as libusb gives them.
    int usbRequest(std::uint64_t plugging, int kind, int value, Bytes& data);
    int usbWrite(std::uint64_t plugging, std::span<const std::byte> data);
    VendorUsb::Outgoing usbRead(std::uint64_t plugging, std::size_t size);
    bool ejectDisk();

private:
    bool answers(std::uint64_t plugging) const { return parts_.bus.is(Bus::Role::Video, plugging); }
    bool refuses(const std::string& control) const { return parts_.faults.of(control).refuse; }
    Answer readStandardProperty(const platform::simulated::PropertyHead& property) const;
    bool writeStandardProperty(const platform::simulated::PropertyHead& property, const Bytes& value);
    void log(std::string command);

    std::mutex mutex_;  ///< Guards the parts.
    CameraParts parts_;
};

#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <thread>

#include "camsim/bytes.h"
#include "platform/devices/video_input.h"
#include "platform/devices/video_stream.h"
#include "platform/simulated/devices/usb_ip.h"

/// What a camera sends over its two endpoints, for as long as these objects live.
namespace usb {

class PictureSender {
public:
    /// The longest piece of a picture, with its header.
    static constexpr std::size_t kPayload = 16384;

    explicit PictureSender(platform::simulated::UsbIpLink& link) : link_(link) {}

    [[nodiscard]] bool start(const platform::VideoInputEntry& camera, platform::VideoStreamConfig mode);
    /// Sends as many pieces as the host has asked for.
    void flush();

private:
    void take(std::span<const std::byte> picture);

    platform::simulated::UsbIpLink& link_;
    std::mutex mutex_;
    Bytes picture_;
    std::size_t sent_ = 0;
    bool oddPicture_ = false;
    std::unique_ptr<platform::VideoStream> stream_;  ///< Last, so that it ends first.
};

[[nodiscard]] std::jthread sendSound(platform::simulated::UsbIpLink& link, const std::string& serial);

}  // namespace usb

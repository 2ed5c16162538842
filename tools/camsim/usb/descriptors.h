#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "camsim/bytes.h"

/// How a camera describes itself on USB: a device of the video class 1.5 that sends MJPEG over a bulk
/// endpoint, with a microphone of the audio class 1.
namespace usb {

enum Interface : std::uint8_t { kVideoControl, kVideoStreaming, kAudioControl, kAudioStreaming };
enum Entity : std::uint8_t {
    kCameraTerminal = 1,
    kOutputTerminal = 3,
    kProcessingUnit = 5,
    kFirstExtensionUnit = 9
};
inline constexpr int kPictureEndpoint = 1;
inline constexpr int kSoundEndpoint = 2;
inline constexpr std::uint8_t kProductString = 1;

/// A millisecond of 16-bit sound in one channel.
inline constexpr std::size_t kSoundPacket = 96;

struct FrameSize {
    std::uint16_t width = 0;
    std::uint16_t height = 0;
    std::vector<std::uint32_t> intervals;  ///< In 100 ns, the shortest first.

    bool operator==(const FrameSize&) const = default;
};

/// A bit for each control that there is.
struct ControlMasks {
    std::uint32_t cameraTerminal = 0;
    std::uint32_t processingUnit = 0;
    std::array<std::uint32_t, 3> extensionUnits{};
};

[[nodiscard]] Bytes deviceDescriptor(std::uint16_t vendorId, std::uint16_t productId);
[[nodiscard]] Bytes configurationDescriptor(const ControlMasks& controls,
                                            const std::vector<FrameSize>& sizes);
[[nodiscard]] Bytes stringDescriptor(const std::u16string& text);

}  // namespace usb

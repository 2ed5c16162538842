#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "uvc/payload.h"

namespace uvc {

/// What the camera passes on to its gimbal, and the gimbal's answers:
/// a5 d0 | type | length n | n bytes | checksum (2 bytes).
namespace gimbal {

enum class PacketType : std::uint8_t {
    Version = 0x03,
    QueryValue = 0x04,
    Reset = 0x30,
    SetData = 0x32,
    Query = 0x40,
    Command = 0x41,
};

inline constexpr std::size_t kLengthAt = 3;
inline constexpr std::size_t kDataAt = 4;

Payload packet(PacketType type, std::span<const std::byte> data = {});

}  // namespace gimbal

/// CRC-16/MCRF4XX over the bytes and one more.
std::uint16_t GimbalPacketChecksum(std::span<const std::byte> bytes, std::uint8_t extra);

}  // namespace uvc

/*
 * Frames a command for the gimbal: header, type, length and data go into a zeroed payload,
 * followed by a checksum that also takes in one extra byte that isn't sent.
 */
#include "uvc/gimbal_packet.h"

#include <algorithm>

namespace uvc {
namespace {

constexpr std::uint8_t kChecksumExtra = 0x2F;

std::uint16_t addToChecksum(std::uint16_t checksum, std::uint8_t byte) {
    std::uint8_t mixed = byte ^ static_cast<std::uint8_t>(checksum);
    mixed ^= static_cast<std::uint8_t>(mixed << 4);
    return static_cast<std::uint16_t>((checksum >> 8) ^ (mixed << 8) ^ (mixed << 3) ^ (mixed >> 4));
}

}  // namespace

std::uint16_t GimbalPacketChecksum(std::span<const std::byte> bytes, std::uint8_t extra) {
    std::uint16_t checksum = 0xFFFF;
    for (const std::byte byte : bytes)
        checksum = addToChecksum(checksum, std::to_integer<std::uint8_t>(byte));
    return addToChecksum(checksum, extra);
}

Payload gimbal::packet(PacketType type, std::span<const std::byte> data) {
    Payload payload;
    payload.putByte(0, 0xA5).putByte(1, 0xD0).put(2, type);
    payload.putByte(kLengthAt, static_cast<std::int32_t>(data.size()));
    std::ranges::copy(data, payload.bytes().begin() + kDataAt);
    // With 3 data bytes the checksum covers bytes 0 to 6, the header included, and lands at offset
    // 7.
    const std::size_t end = kDataAt + data.size();
    return payload.put(end, GimbalPacketChecksum(payload.bytes().first(end), kChecksumExtra));
}

}  // namespace uvc

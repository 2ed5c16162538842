/*
 * Draws identifiers from four words of std::random_device, 16 bytes in all, and prints them in the
 * usual grouped hexadecimal form.
 */
#include "diagnostics/uuid.h"

#include <bit>
#include <random>

#include "foundation/log.h"

namespace crashpad {

UUID UUID::random() {
    std::random_device source;
    auto uuid = std::bit_cast<UUID>(std::array{source(), source(), source(), source()});
    uuid.third = static_cast<std::uint16_t>((uuid.third & 0x0FFF) | 0x4000);  // Version 4: all is random.
    // The top two bits become 10: 0xFF turns into 0xBF.
    uuid.rest[0] = static_cast<std::uint8_t>((uuid.rest[0] & 0x3F) | 0x80);
    return uuid;
}

std::string UUID::ToString() const {
    return qelog::StringPrintf("%08x-%04x-%04x-%02x%02x-%02x%02x%02x%02x%02x%02x", first, second, third,
                               rest[0], rest[1], rest[2], rest[3], rest[4], rest[5], rest[6], rest[7]);
}

}  // namespace crashpad

#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace crashpad {

/// Laid out as the files hold it.
struct UUID {
    std::uint32_t first = 0;
    std::uint16_t second = 0;
    std::uint16_t third = 0;
    std::array<std::uint8_t, 8> rest{};

    [[nodiscard]] static UUID random();
    /// 36 characters, in small letters.
    [[nodiscard]] std::string ToString() const;

    bool operator==(const UUID&) const = default;
};

}  // namespace crashpad

#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

/// In the order in which it is written: {FAF1672D-…} begins with 0xFA.
using Guid = std::array<std::uint8_t, 16>;

/// Nothing unless the text holds exactly 32 upper-case hexadecimal digits.
constexpr std::optional<Guid> parseGuid(std::string_view text) {
    Guid result{};
    std::size_t digits = 0;
    for (const char c : text) {
        const int value = c >= '0' && c <= '9' ? c - '0' : c >= 'A' && c <= 'F' ? c - 'A' + 10 : -1;
        if (value < 0) continue;
        if (digits == 2 * result.size()) return std::nullopt;
        result[digits / 2] = static_cast<std::uint8_t>(result[digits / 2] * 16 + value);
        ++digits;
    }
    return digits == 2 * result.size() ? std::optional(result) : std::nullopt;
}

/// "{FAF1672D-B71B-4793-8C91-7B1C9B7F95F8}" as a Guid, at compile time.
consteval Guid guid(const char (&text)[39]) {
    return parseGuid(text).value();
}

/// In memory and in a device's descriptors the first three numbers are little-endian. Also the way back.
constexpr Guid storedOrder(Guid id) {
    std::reverse(id.begin(), id.begin() + 4);
    std::reverse(id.begin() + 4, id.begin() + 6);
    std::reverse(id.begin() + 6, id.begin() + 8);
    return id;
}

/// A Guid as that text.
inline std::string guidText(const Guid& id) {
    constexpr std::string_view kDigits = "0123456789ABCDEF";
    std::string text = "{";
    for (std::size_t at = 0; at < id.size(); ++at) {
        if (at == 4 || at == 6 || at == 8 || at == 10) text += '-';
        text += {kDigits[id[at] / 16], kDigits[id[at] % 16]};
    }
    return text + '}';
}

}  // namespace platform

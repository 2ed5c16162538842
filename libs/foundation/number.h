#pragma once

#include <charconv>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace text {

/// The number that is the whole text, in any locale; nothing for any other text, or when it doesn't fit.
/// An integer may be given a base.
template <class T, class... Base>
[[nodiscard]] std::optional<T> number(std::string_view text, Base... base) {
    T value{};
    const char* const end = text.data() + text.size();
    const auto parsed = std::from_chars(text.data(), end, value, base...);
    return parsed.ec == std::errc() && parsed.ptr == end ? std::optional(value) : std::nullopt;
}

/// The bytes that pairs of hexadecimal digits stand for; nothing with other letters or half a byte.
[[nodiscard]] inline std::optional<std::vector<std::uint8_t>> hexBytes(std::string_view digits) {
    if (digits.size() % 2 != 0) return std::nullopt;
    std::vector<std::uint8_t> bytes;
    for (; !digits.empty(); digits.remove_prefix(2)) {
        const auto byte = number<std::uint8_t>(digits.substr(0, 2), 16);
        if (!byte) return std::nullopt;
        bytes.push_back(*byte);
    }
    return bytes;
}

}  // namespace text

#pragma once

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <limits>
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

/// The number that a text begins with, after blanks and a sign; 0 without one. One out of range ends at the
/// limit.
template <class T>
[[nodiscard]] T leadingNumber(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    T value{};
    if (std::from_chars(text.data(), text.data() + text.size(), value).ec != std::errc::result_out_of_range)
        return value;
    return text.starts_with('-') ? std::numeric_limits<T>::lowest() : std::numeric_limits<T>::max();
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

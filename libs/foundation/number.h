#pragma once

#include <charconv>
#include <optional>
#include <string_view>

namespace text {

/// The number that is the whole text, in any locale; nothing for any other text, or when it doesn't fit.
template <class T>
[[nodiscard]] std::optional<T> number(std::string_view text) {
    T value{};
    const char* const end = text.data() + text.size();
    const auto parsed = std::from_chars(text.data(), end, value);
    return parsed.ec == std::errc() && parsed.ptr == end ? std::optional(value) : std::nullopt;
}

}  // namespace text

#pragma once

#include <algorithm>
#include <limits>

#include <nlohmann/json.hpp>

namespace json_number {

/// A number without its fraction; one beyond all integers becomes the last of them, and true is 1. Anything
/// else throws, as the value's own get() does. That one is undefined for a number that doesn't fit.
[[nodiscard]] inline int integerOf(const nlohmann::json& value) {
    constexpr double kLargest = std::numeric_limits<int>::max();
    return value.is_boolean() ? value.get<bool>()
                              : static_cast<int>(std::clamp(value.get<double>(), -kLargest, kLargest));
}

}  // namespace json_number

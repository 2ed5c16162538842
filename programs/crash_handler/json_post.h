#pragma once

#include <optional>
#include <string>

#include <nlohmann/json_fwd.hpp>

namespace crashpad {

/// Without blanks, its keys in order; bytes that are no UTF-8 become replacement characters.
[[nodiscard]] std::string compactText(const nlohmann::json& value);

/// Waits for the reply's body, 15 s at most. A failure is logged; without an address nothing is sent.
[[nodiscard]] std::optional<std::string> postJson(const std::string& url, const std::string& json);

}  // namespace crashpad

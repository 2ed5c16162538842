#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

/// Command lines with short and long options, by the usual rules: "-xs", "-n NAME", "--name=NAME", "--na
/// NAME".
namespace platform::command_line {

/// An optional value can only be given as "--name=VALUE".
enum class Value { None, Required, Optional };

struct Option {
    const char* name;
    char letter = 0;  ///< 0 without a short form.
    Value value = Value::None;
};

struct Given {
    std::size_t option;  ///< Its place among the known options.
    std::optional<std::string> value;
};

/// The options in their order; words that are none are skipped. Nothing, and a line on standard error, for an
/// option that is unknown or lacks its value. One thread at a time.
[[nodiscard]] std::optional<std::vector<Given>> parse(int argc, char* argv[], std::span<const Option> known);

}  // namespace platform::command_line

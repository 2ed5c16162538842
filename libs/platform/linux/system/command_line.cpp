/*
 * Turns the program's arguments into a list of options with their values, by way of `getopt_long`.
 * Each result names its option by its place in `known`, whether it was given by letter or by name.
 * Arguments that are no options are left out.
 */
#include "platform/system/command_line.h"

#include <algorithm>

#include <getopt.h>

namespace platform::command_line {
namespace {

/// A long option is answered by its place plus this, which is beyond all letters.
constexpr int kFirstLongOption = 256;

int argumentRule(Value value) {
    if (value == Value::None) return no_argument;
    return value == Value::Required ? required_argument : optional_argument;
}

}  // namespace

std::optional<std::vector<Given>> parse(int argc, char* argv[], std::span<const Option> known) {
    std::string letters;
    std::vector<option> names;
    for (const Option& each : known) {
        if (each.letter) letters += each.letter + std::string(each.value == Value::Required ? ":" : "");
        names.push_back({each.name, argumentRule(each.value), nullptr,
                         kFirstLongOption + static_cast<int>(names.size())});
    }
    // An entry of zeros marks the end of the names for `getopt_long`.
    names.push_back({});

    std::vector<Given> given;
    // Zero makes glibc start afresh, so that `parse` can run more than once.
    optind = 0;
    for (int found = 0; (found = getopt_long(argc, argv, letters.c_str(), names.data(), nullptr)) != -1;) {
        // An unknown option or a missing value rejects the whole command line.
        if (found == '?') return std::nullopt;
        // The third option's long form is answered with 258, and 258 - 256 gives place 2; a letter
        // is looked up instead.
        const auto place = found >= kFirstLongOption
                               ? found - kFirstLongOption
                               : std::ranges::find(known, found, &Option::letter) - known.begin();
        given.push_back({.option = static_cast<std::size_t>(place),
                         .value = optarg ? std::optional<std::string>(optarg) : std::nullopt});
    }
    return given;
}

}  // namespace platform::command_line

/*
 * Reads and writes the JSON files of the simulated PC and works on their content: findMember looks
 * a name up in any case, and change lays one JSON over another. Since change finds members through
 * findMember, a file may write a name in another case than the built-in content.
 */
#include "platform/simulated/system/simulated_file.h"

#include <algorithm>
#include <cctype>
#include <fstream>
#include <iostream>

#include "platform/system/simulated_pc.h"

namespace platform {

std::optional<Json> readSimulated(const char* file) {
    const std::filesystem::path path = simulatedPc() / file;
    std::error_code missing;
    if (!std::filesystem::exists(path, missing)) return Json();
    try {
        return Json::parse(std::ifstream(path));
    } catch (const Json::exception& error) {
        std::cerr << "simulated PC: " << path.string() << " is ignored: " << error.what() << '\n';
        return std::nullopt;
    }
}

bool writeSimulated(const char* file, const Json& content) {
    const std::filesystem::path path = simulatedPc() / file;
    // Written beside and then renamed, so a reader finds the old file or the whole new one.
    const std::filesystem::path beside = path.string() + ".new";
    std::error_code error;
    std::filesystem::create_directories(path.parent_path(), error);
    std::ofstream stream(beside);
    // The replace handler puts a substitute for invalid UTF-8, at which dump would otherwise
    // throw.
    stream << content.dump(4, ' ', false, Json::error_handler_t::replace) << '\n';
    // Closed before the test, so that a failed flush also keeps the old file.
    stream.close();
    if (stream) std::filesystem::rename(beside, path, error);
    return stream && !error;
}

Json::iterator findMember(Json& json, std::string_view name) {
    if (!json.is_object()) return json.end();
    auto member = json.begin();
    while (member != json.end() &&
           !std::ranges::equal(member.key(), name, [](unsigned char a, unsigned char b) {
               return std::tolower(a) == std::tolower(b);
           })) {
        ++member;
    }
    return member;
}

void change(Json& json, const Json& changes) {
    if (changes.is_null()) return;  // There is no file.
    if (!changes.is_object()) {
        json = changes;
        return;
    }
    if (!json.is_object()) json = Json::object();
    for (const auto& [name, value] : changes.items()) {
        const std::size_t slash = name.find('/');
        const std::string first = name.substr(0, slash);
        const auto member = findMember(json, first);
        // Null must be handled before the recursion, where it would change nothing.
        if (slash == std::string::npos && value.is_null()) {
            if (member != json.end()) json.erase(member);
            continue;
        }
        Json& changed = member != json.end() ? *member : json[first];
        // {"a/b": 1} on {"a": {"c": 2}} finds a, goes on with {"b": 1} and ends as {"a": {"c": 2,
        // "b": 1}}.
        change(changed, slash == std::string::npos ? value : Json::object({{name.substr(slash + 1), value}}));
    }
}

}  // namespace platform

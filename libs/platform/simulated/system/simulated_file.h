#pragma once

#include <iostream>
#include <optional>

#include <nlohmann/json.hpp>

/// The files that say what is special about the simulated PC.
namespace platform {

using Json = nlohmann::ordered_json;

/// Content of a file in the PC's folder; empty without the file. Nothing, and a line on standard error, when
/// it can't be read.
std::optional<Json> readSimulated(const char* file);
bool writeSimulated(const char* file, const Json& content);

/// The member of this name, in any case; end() when there is none.
Json::iterator findMember(Json& json, std::string_view name);

/// Changes `json` by what a file says: objects member by member, where null takes one away and "a/b" names a
/// member of a member; all else as a whole.
void change(Json& json, const Json& changes);

/// One fact of facts.json, or of the PC that it changes. T() when it is missing or of another kind.
Json simulatedFact(const char* name);
template <class T>
T simulatedFact(const char* name) {
    try {
        return simulatedFact(name).get<T>();
    } catch (const Json::exception& error) {
        std::cerr << "simulated PC: facts.json, " << name << ": " << error.what() << '\n';
        return T();
    }
}

}  // namespace platform

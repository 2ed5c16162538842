#include "platform/system/registry.h"

#include <fstream>

#include "platform/simulated/system/simulated_file.h"

namespace platform::registry {
namespace {

/// The user lets desktop programs use camera and microphone.
constexpr const char* kOrdinaryPc = R"({
    "HKEY_LOCAL_MACHINE": {
        "SOFTWARE/Microsoft/Windows NT/CurrentVersion": {"UBR": 3803}
    },
    "HKEY_CURRENT_USER": {
        "SOFTWARE/Microsoft/Windows/CurrentVersion/CapabilityAccessManager/ConsentStore": {
            "webcam": {"Value": "Allow", "NonPackaged": {"Value": "Allow"}},
            "microphone": {"Value": "Allow", "NonPackaged": {"Value": "Allow"}}
        }
    },
    "HKEY_CLASSES_ROOT": {}
})";

std::string processorName() {
    std::ifstream facts("/proc/cpuinfo");
    for (std::string line; std::getline(facts, line);) {
        if (line.starts_with("model name")) return line.substr(line.find(':') + 2);
    }
    return "Unknown";
}

std::string machineGuid() {
    std::string id;
    std::getline(std::ifstream("/etc/machine-id"), id);
    if (id.size() != 32) id.assign(32, '0');
    for (const std::size_t dash : {20U, 16U, 12U, 8U})
        id.insert(dash, 1, '-');
    return id;
}

Json content() {
    Json registry = Json::object();
    change(registry, Json::parse(kOrdinaryPc));
    change(registry,
           {{"HKEY_LOCAL_MACHINE/HARDWARE/DESCRIPTION/System/CentralProcessor/0/ProcessorNameString",
             processorName()},
            {"HKEY_LOCAL_MACHINE/SOFTWARE/Microsoft/Cryptography/MachineGuid", machineGuid()}});
    if (const auto changes = readSimulated("registry.json")) change(registry, *changes);
    return registry;
}

const char* nameOf(Hive hive) {
    switch (hive) {
        case Hive::LocalMachine:
            return "HKEY_LOCAL_MACHINE";
        case Hive::CurrentUser:
            return "HKEY_CURRENT_USER";
        case Hive::ClassesRoot:
            return "HKEY_CLASSES_ROOT";
    }
    return "";
}

/// The key with all below it.
Read<Json> readKey(Hive hive, std::string_view key) {
    Json found = content()[nameOf(hive)];
    while (!key.empty()) {
        const std::size_t end = key.find_first_of("/\\");
        const auto next = findMember(found, key.substr(0, end));
        if (next == found.end() || !next->is_object()) return Missing::Key;
        found = Json(*next);
        key.remove_prefix(end == std::string_view::npos ? key.size() : end + 1);
    }
    return found;
}

Read<Json> readValue(Hive hive, const std::string& key, const std::string& value) {
    auto found = readKey(hive, key);
    if (const auto* missing = std::get_if<Missing>(&found)) return *missing;
    Json& json = std::get<Json>(found);
    const auto member = findMember(json, value);
    if (member == json.end() || member->is_object()) return Missing::Value;
    return Json(*member);
}

template <class Number>
Read<Number> readNumber(Hive hive, const std::string& key, const std::string& value) {
    const auto found = readValue(hive, key, value);
    if (const auto* missing = std::get_if<Missing>(&found)) return *missing;
    const Json& json = std::get<Json>(found);
    if (!json.is_number_integer()) return Missing::Value;
    return json.get<Number>();
}

void addValuePaths(const Json& key, const std::string& prefix, std::vector<std::string>& paths) {
    for (const auto& [name, member] : key.items()) {
        if (member.is_object()) {
            addValuePaths(member, prefix + name + "/", paths);
        } else {
            paths.push_back(prefix + name);
        }
    }
}

}  // namespace

Read<std::string> readText(Hive hive, const std::string& key, const std::string& value,
                           std::size_t maxBytes) {
    const auto found = readValue(hive, key, value);
    if (const auto* missing = std::get_if<Missing>(&found)) return *missing;
    const Json& json = std::get<Json>(found);
    if (!json.is_string()) return Missing::Value;
    auto text = json.get<std::string>();
    if (text.size() >= maxBytes) return Missing::Room;
    return text;
}

Read<std::uint32_t> readU32(Hive hive, const std::string& key, const std::string& value) {
    return readNumber<std::uint32_t>(hive, key, value);
}

Read<std::int64_t> readI64(Hive hive, const std::string& key, const std::string& value) {
    return readNumber<std::int64_t>(hive, key, value);
}

Read<std::vector<std::string>> listValuePaths(Hive hive, const std::string& key) {
    const auto found = readKey(hive, key);
    if (const auto* missing = std::get_if<Missing>(&found)) return *missing;
    std::vector<std::string> paths;
    addValuePaths(std::get<Json>(found), "", paths);
    return paths;
}

}  // namespace platform::registry

/*
 * Plays the registry with a tree of JSON in which objects are keys and other members are values.
 * Each read builds the tree from the built-in content, a few values of the real machine and the
 * changes in registry.json, then walks to the key and, for a single value, checks its kind.
 * Writing reaches only HKEY_CLASSES_ROOT: a copy of that hive is edited under a named mutex and
 * goes back to the file. Names are found in any case.
 */
#include "platform/system/registry.h"

#include <fstream>
#include <functional>

#include "platform/simulated/system/simulated_file.h"
#include "platform/system/named_mutex.h"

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
    // From the back, so that a dash doesn't move the places still to come; 32 digits become groups
    // of 8, 4, 4, 4 and 12.
    for (const std::size_t dash : {20U, 16U, 12U, 8U})
        id.insert(dash, 1, '-');
    return id;
}

/// Before registry.json changes it. Nothing of it changes while the program runs.
Json ordinaryContent() {
    Json registry = Json::object();
    // change splits names such as "SOFTWARE/Microsoft" into nested keys; just parsed, they would
    // stay single members, which findKey, going name by name, couldn't find.
    change(registry, Json::parse(kOrdinaryPc));
    change(registry,
           {{"HKEY_LOCAL_MACHINE/HARDWARE/DESCRIPTION/System/CentralProcessor/0/ProcessorNameString",
             processorName()},
            {"HKEY_LOCAL_MACHINE/SOFTWARE/Microsoft/Cryptography/MachineGuid", machineGuid()}});
    return registry;
}

Json content() {
    // Made once per program and copied for each call; registry.json is read each time, so what
    // other programs wrote is seen.
    static const Json ordinary = ordinaryContent();
    Json registry = ordinary;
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

enum class IfMissing { Fail, Create };

/// The key at this path below `top`; null when there is none.
Json* findKey(Json& top, std::string_view path, IfMissing ifMissing) {
    // Either slash separates names, and one at the end changes nothing. With Create, missing keys
    // are added on the way, but a path that meets a value still gives null. The result points into
    // `top`, and adding or erasing its neighbours may move it.
    Json* key = &top;
    while (!path.empty()) {
        const std::size_t end = path.find_first_of("/\\");
        const std::string name(path.substr(0, end));
        const auto next = findMember(*key, name);
        if (next == key->end() && ifMissing == IfMissing::Fail) return nullptr;
        key = next != key->end() ? &*next : &((*key)[name] = Json::object());
        if (!key->is_object()) return nullptr;
        path.remove_prefix(end == std::string_view::npos ? path.size() : end + 1);
    }
    return key;
}

/// The key with all below it.
Read<Json> readKey(Hive hive, std::string_view path) {
    Json registry = content();
    const Json* const key = findKey(registry[nameOf(hive)], path, IfMissing::Fail);
    if (!key) return Missing::Key;
    return *key;
}

/// Lets `edit` change the hive of classes, and stores it if that returns true. A damaged file stays as it is.
bool editClasses(const std::function<bool(Json& hive)>& edit) {
    auto writers = NamedMutex::create("registry");
    if (!writers || writers->lock() == MutexLock::Failed) return false;
    const std::string hive = nameOf(Hive::ClassesRoot);
    auto file = readSimulated("registry.json");
    bool stored = false;
    // A file that couldn't be read stops here, before edit. If edit refuses, its changes are lost
    // with this copy.
    if (Json classes = content()[hive]; file && edit(classes)) {
        Json changed = {{hive, classes}};
        for (const auto& [name, member] : file->items()) {
            // Members such as "HKEY_CLASSES_ROOT/CLSID" are dropped because `classes` already
            // includes their changes; kept, they would be applied again and could bring removed
            // keys back. A removed key needs no null, since the ordinary hive is empty.
            if (!name.starts_with(hive)) changed[name] = member;
        }
        stored = writeSimulated("registry.json", changed);
    }
    writers->unlock();
    return stored;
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
    // Text, true and 1.5 aren't integers and count as a missing value.
    if (!json.is_number_integer()) return Missing::Value;
    return json.get<Number>();
}

// Goes down depth first and lists values only: {"webcam": {"Value": "Allow", "NonPackaged":
// {"Value": "Allow"}}} gives webcam/Value and webcam/NonPackaged/Value. A key without values
// leaves no path.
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
    // The size must stay below maxBytes: with 4, "abc" fits and "abcd" doesn't.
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

bool writeClassText(const std::string& key, const std::string& value, const std::string& text) {
    return editClasses([&](Json& hive) {
        Json* const found = findKey(hive, key, IfMissing::Create);
        if (!found) return false;
        // An existing value is overwritten under the spelling it has, instead of a second one
        // being added in another case.
        const auto member = findMember(*found, value);
        (member != found->end() ? *member : (*found)[value]) = text;
        return true;
    });
}

bool removeClassKey(const std::string& key) {
    const std::size_t last = key.find_last_of("/\\");
    const std::string parentPath = last == std::string::npos ? std::string() : key.substr(0, last);
    return editClasses([&](Json& hive) {
        Json* const parent = findKey(hive, parentPath, IfMissing::Fail);
        if (!parent) return false;
        // Without a slash `last` is npos, and npos + 1 wraps to 0: the whole key is the name, and
        // its parent is the hive itself.
        const auto member = findMember(*parent, key.substr(last + 1));
        if (member == parent->end() || !member->is_object()) return false;
        parent->erase(member);
        return true;
    });
}

}  // namespace platform::registry

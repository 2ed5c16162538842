#include "platform/filter/registration.h"

#include <algorithm>
#include <initializer_list>

#include "platform/system/folders.h"
#include "platform/system/registry.h"

namespace platform::filter {
namespace {

constexpr std::size_t kLongestText = 4096;

std::string classKey(const Guid& classId) {
    return "CLSID/" + guidText(classId);
}

std::string serverKey(const std::string& classId) {
    return "CLSID/" + classId + "/InprocServer32";
}

std::string inputsKey() {
    return classKey(kVideoInputCategory) + "/Instance";
}

struct Value {
    std::string key;
    std::string name;
    std::string text;
};

HResult write(std::initializer_list<Value> values) {
    const bool written = std::ranges::all_of(values, [](const Value& value) {
        return registry::writeClassText(value.key, value.name, value.text);
    });
    return written ? hresult::kOk : hresult::kAccessDenied;
}

HResult remove(const std::string& key) {
    return registry::removeClassKey(key) ? hresult::kOk : hresult::kNotFound;
}

std::string readOrEmpty(const std::string& key, const std::string& value) {
    const auto read = registry::readText(registry::Hive::ClassesRoot, key, value, kLongestText);
    const auto* text = std::get_if<std::string>(&read);
    return text ? *text : std::string();
}

/// Whoever moved or deleted the product's folder left the registration behind.
bool isLibraryGone(const std::string& classId) {
    const std::string library = readOrEmpty(serverKey(classId), "");
    std::error_code ignored;
    return !library.empty() && !std::filesystem::exists(library, ignored);
}

}  // namespace

HResult RegisterServer(const FilterSetup& filter, const std::filesystem::path& library) {
    return write({{classKey(filter.classId), "", filter.name},
                  {serverKey(guidText(filter.classId)), "", library.string()},
                  {serverKey(guidText(filter.classId)), "ThreadingModel", "Both"}});
}

HResult UnregisterServer(const Guid& classId) {
    return remove(classKey(classId));
}

HResult RegisterFilter(const FilterSetup& filter) {
    const std::string key = inputsKey() + "/" + guidText(filter.classId);
    const std::string description = "version 1, merit " + std::to_string(filter.merit) + ", output '" +
                                    filter.pinName + "' of " + guidText(filter.majorType) +
                                    guidText(filter.subtype);
    // The name comes last, since with it the entry is listed.
    return write({{key, "CLSID", guidText(filter.classId)},
                  {key, "FilterData", description},
                  {key, "FriendlyName", filter.name}});
}

HResult UnregisterFilter(const Guid& classId) {
    return remove(inputsKey() + "/" + guidText(classId));
}

std::vector<RegisteredInput> registeredVideoInputs() {
    constexpr std::string_view kName = "/FriendlyName";
    const auto found = registry::listValuePaths(registry::Hive::ClassesRoot, inputsKey());
    const auto* paths = std::get_if<std::vector<std::string>>(&found);
    if (!paths) return {};
    std::vector<RegisteredInput> inputs;
    for (const std::string& path : *paths) {
        if (!path.ends_with(kName)) continue;
        const std::string classId = path.substr(0, path.size() - kName.size());
        const std::string name = readOrEmpty(inputsKey() + "/" + classId, "FriendlyName");
        if (!name.empty() && !isLibraryGone(classId)) inputs.push_back({name, classId});
    }
    return inputs;
}

std::filesystem::path libraryOfClass(const Guid& classId) {
    return readOrEmpty(serverKey(guidText(classId)), "");
}

std::filesystem::path registrationTool() {
    return folders::program() / "regsvr32.exe";
}

}  // namespace platform::filter

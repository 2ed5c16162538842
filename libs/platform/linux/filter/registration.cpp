/*
 * Keeps the registered filters in a JSON file, as a map from the text of the class to a filter's
 * name, files and video flag. Registering takes two independent steps: RegisterServer stores the
 * files, and RegisterFilter marks the entry as a video input. Both, and their opposites, go
 * through change, which locks, reads, edits and writes the whole file, so that two writers can't
 * lose each other's entries. The readers don't take that lock.
 */
#include "platform/filter/registration.h"

#include <map>

#include "platform/linux/system/kept_file.h"
#include "platform/system/folders.h"
#include "platform/system/named_mutex.h"

// Linux knows no source filters: those that are registered stand in a file of ours.
namespace platform::filter {
namespace {

constexpr const char* kFile = "filters.json";

struct Filter {
    std::string name;
    std::string library;
    std::string service;
    bool isVideoInput = false;
};
// Keys that a file lacks get the defaults above, so an entry with fewer fields can still be read.
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(Filter, name, library, service, isVideoInput)

using Filters = std::map<std::string, Filter>;  ///< By the text of their class.

/// Nothing when the file can't be understood.
std::optional<Filters> readFilters() {
    const auto file = readJson(keptFile(kFile));
    if (!file) return std::nullopt;
    try {
        // A JSON null counts as an empty list, unlike a file that can't be understood. The
        // difference lets change write a first entry but refuse to overwrite a damaged file.
        return file->is_null() ? Filters() : file->get<Filters>();
    } catch (const Json::exception&) {
        return std::nullopt;
    }
}

Filter filterOf(const Guid& classId) {
    // An unknown class gives a Filter with empty strings. The entry that [] makes for it is in a
    // temporary map and isn't stored.
    return readFilters().value_or(Filters())[guidText(classId)];
}

/// Stores what `edit` changes if it returns kOk. A damaged file stays as it is.
HResult change(const auto& edit) {
    auto writers = NamedMutex::create("filters");
    if (!writers || writers->lock() == MutexLock::Failed) return hresult::kAccessDenied;
    auto filters = readFilters();
    HResult result = filters ? edit(*filters) : hresult::kAccessDenied;
    // After any other result the edited map is dropped and the file isn't written. A failed write
    // is reported as kAccessDenied.
    if (result == hresult::kOk && !writeJson(keptFile(kFile), nlohmann::json(*filters)))
        result = hresult::kAccessDenied;
    writers->unlock();
    return result;
}

/// Whoever moved or deleted the product's folder left the registration behind.
bool isLibraryGone(const Filter& filter) {
    std::error_code ignored;
    // An entry that RegisterFilter made alone has no library yet and doesn't count as gone. A path
    // that can't be checked does.
    return !filter.library.empty() && !std::filesystem::exists(filter.library, ignored);
}

}  // namespace

HResult RegisterServer(const FilterSetup& filter, const FilterFiles& files) {
    return change([&](Filters& filters) {
        // Finds or makes the entry. An existing one keeps its video flag, so registering again
        // doesn't take it off the list.
        Filter& entry = filters[guidText(filter.classId)];
        entry.name = filter.name;
        entry.library = files.library.string();
        entry.service = files.service.string();
        return hresult::kOk;
    });
}

HResult UnregisterServer(const Guid& classId) {
    return change([&](Filters& filters) {
        // Removes the whole entry with its video flag. UnregisterFilter finds nothing afterwards,
        // so it has to come first if both are to return kOk.
        return filters.erase(guidText(classId)) > 0 ? hresult::kOk : hresult::kNotFound;
    });
}

HResult RegisterFilter(const FilterSetup& filter) {
    return change([&](Filters& filters) {
        Filter& entry = filters[guidText(filter.classId)];
        entry.name = filter.name;
        entry.isVideoInput = true;
        return hresult::kOk;
    });
}

HResult UnregisterFilter(const Guid& classId) {
    return change([&](Filters& filters) {
        const auto entry = filters.find(guidText(classId));
        // Reads and clears the flag in one step, but keeps the library and service. A second call
        // finds it false, returns kNotFound and so writes nothing.
        const bool listed = entry != filters.end() && std::exchange(entry->second.isVideoInput, false);
        return listed ? hresult::kOk : hresult::kNotFound;
    });
}

std::vector<RegisteredInput> registeredVideoInputs() {
    std::vector<RegisteredInput> inputs;
    // A file that can't be read gives no inputs. The others come in the order of their class
    // texts, not of their registration.
    for (const auto& [classId, filter] : readFilters().value_or(Filters())) {
        if (filter.isVideoInput && !isLibraryGone(filter)) inputs.push_back({filter.name, classId});
    }
    return inputs;
}

FilterFiles filesOfClass(const Guid& classId) {
    // Both paths are empty for an unknown class. Whether the files still exist isn't checked here.
    const Filter filter = filterOf(classId);
    return {.library = filter.library, .service = filter.service};
}

std::filesystem::path registrationTool() {
    return folders::program() / "regsvr32.exe";
}

}  // namespace platform::filter

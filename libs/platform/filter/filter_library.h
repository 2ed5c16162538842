#pragma once

#include <filesystem>
#include <optional>

#include "platform/filter/interfaces.h"
#include "platform/system/shared_library.h"

namespace platform::filter {

/// What a filter's library is told about itself when it is loaded.
struct Module {
    const char* file;
};
inline constexpr std::uint32_t kProcessAttach = 1;

/// All that a filter's library exports.
extern "C" {
int DllMain(const Module* module, std::uint32_t reason, void* reserved);
/// Gives the interface `id` of the class's IClassFactory.
HResult DllGetClassObject(const Guid* classId, const Guid* id, void** result);
/// kOk when none of its filters is alive, else kFalse.
HResult DllCanUnloadNow();
HResult DllRegisterServer();
HResult DllUnregisterServer();
}

/// A filter's library, loaded. It has to outlive what it has made.
class FilterLibrary {
public:
    /// Nothing when the file is missing, or is no such library.
    [[nodiscard]] static std::optional<FilterLibrary> load(const std::filesystem::path& file);

    /// Empty when the library has no such class.
    [[nodiscard]] ComPtr<IBaseFilter> createFilter(const Guid& classId) const;
    [[nodiscard]] HResult registerServer() const { return call("DllRegisterServer"); }
    [[nodiscard]] HResult unregisterServer() const { return call("DllUnregisterServer"); }
    [[nodiscard]] bool canUnloadNow() const { return call("DllCanUnloadNow") == hresult::kOk; }

private:
    explicit FilterLibrary(SharedLibrary library) : library_(std::move(library)) {}
    HResult call(const char* function) const;

    SharedLibrary library_;
};

}  // namespace platform::filter

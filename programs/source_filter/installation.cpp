#include "source_filter/installation.h"

#include <mutex>

#include "foundation/text.h"
#include "platform/filter/media_type.h"
#include "platform/filter/registration.h"
#include "platform/system/registry.h"
#include "vcam/virtual_camera_mode.h"

namespace korva::vcam {

using namespace platform::filter;
namespace fs = std::filesystem;
namespace registry = platform::registry;

namespace {

constexpr const char* kServiceKey = "korvel\\virtualcamservice";
constexpr const char* kServiceValue = "install_location";
constexpr std::size_t kLongestLocation = 2048;

constexpr std::uint32_t kMeritDoNotUse = 0x200000;  // The system never picks the filter by itself.
constexpr FilterSetup kSetup{.classId = kFilterClass,
                             .name = kVirtualCameraName,
                             .merit = kMeritDoNotUse,
                             .pinName = "Image Output",
                             .majorType = kMediaTypeVideo,
                             .subtype = kSubtypeYuy2};

std::mutex libraryLock;
fs::path libraryFile;

fs::path ownLibraryFile() {
    const std::lock_guard lock(libraryLock);
    return libraryFile;
}

/// The library lies in VcamClient/X64 below the programs.
fs::path serviceBeside(const fs::path& library) {
    return library.empty() ? fs::path() : library.parent_path().parent_path().parent_path() / "VcamService";
}

/// Empty when the registry doesn't say.
fs::path ReadServiceInstallLocation() {
    const auto read =
        registry::readText(registry::Hive::ClassesRoot, kServiceKey, kServiceValue, kLongestLocation);
    const auto* location = std::get_if<std::string>(&read);
    return location ? text::pathFromUtf8(*location) : fs::path();
}

HResult write(const fs::path& library) {
    if (const HResult result = RegisterServer(kSetup, library); result < 0) return result;
    if (!registry::writeClassText(kServiceKey, kServiceValue, text::toUtf8(serviceBeside(library))))
        return hresult::kAccessDenied;
    return RegisterFilter(kSetup);
}

HResult remove() {
    if (const HResult result = UnregisterFilter(kFilterClass); result < 0) return result;
    std::ignore = registry::removeClassKey(kServiceKey);  // It may be missing.
    return UnregisterServer(kFilterClass);
}

}  // namespace

void setOwnLibraryFile(const fs::path& file) {
    const std::lock_guard lock(libraryLock);
    libraryFile = file;
}

fs::path GetServiceExePath() {
    const fs::path location = ReadServiceInstallLocation();
    return location.empty() ? serviceBeside(ownLibraryFile()) : location;
}

HResult RegisterFilterServer(Registration registration) {
    const fs::path library = ownLibraryFile();
    if (library.empty()) return hresult::kModuleNotFound;
    return registration == Registration::Write ? write(library) : remove();
}

}  // namespace korva::vcam

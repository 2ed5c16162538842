/*
 * Registers and unregisters the filter, and finds the service's program. Both build on the
 * library's own path, which setOwnLibraryFile must store first; a lock guards it, as any thread
 * may ask.
 */
#include "source_filter/installation.h"

#include <mutex>

#include "platform/filter/media_type.h"
#include "platform/filter/registration.h"
#include "vcam/virtual_camera_mode.h"

namespace korva::vcam {

using namespace platform::filter;
namespace fs = std::filesystem;

namespace {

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
    // Three steps up drop the file name, X64 and VcamClient: /app/VcamClient/X64/filter.so gives
    // /app/VcamService.
    return library.empty() ? fs::path() : library.parent_path().parent_path().parent_path() / "VcamService";
}

HResult write(const fs::path& library) {
    // Negative results are failures. The filter is registered only once its class is, and a
    // failure there leaves the class registered.
    const HResult result = RegisterServer(kSetup, {.library = library, .service = serviceBeside(library)});
    return result < 0 ? result : RegisterFilter(kSetup);
}

HResult remove() {
    // The reverse order of write: while the filter can't be removed, its class stays.
    if (const HResult result = UnregisterFilter(kFilterClass); result < 0) return result;
    return UnregisterServer(kFilterClass);
}

}  // namespace

void setOwnLibraryFile(const fs::path& file) {
    const std::lock_guard lock(libraryLock);
    libraryFile = file;
}

fs::path GetServiceExePath() {
    const fs::path registered = filesOfClass(kFilterClass).service;
    return registered.empty() ? serviceBeside(ownLibraryFile()) : registered;
}

HResult RegisterFilterServer(Registration registration) {
    const fs::path library = ownLibraryFile();
    // The path is empty until the library has been told where it lies; removal is refused then
    // too.
    if (library.empty()) return hresult::kModuleNotFound;
    return registration == Registration::Write ? write(library) : remove();
}

}  // namespace korva::vcam

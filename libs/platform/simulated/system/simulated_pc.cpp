#include "platform/system/simulated_pc.h"

#include <cstdlib>

#include <unistd.h>

#include "platform/system/folders.h"

namespace platform {
namespace {

const char* namedFolder() {
    const char* folder = std::getenv("SIMULATED_PC");
    return folder && *folder ? folder : nullptr;
}

/// In memory where the user has a folder there, since pictures of the room don't belong on a disk.
std::filesystem::path folderOfThisSession() {
    const char* const inMemory = std::getenv("XDG_RUNTIME_DIR");
    if (inMemory && access(inMemory, W_OK) == 0) return std::filesystem::path(inMemory) / "korvel";
    return folders::localAppData() / "Korvel/session";
}

}  // namespace

std::filesystem::path simulatedPc() {
    const char* folder = namedFolder();
    return folder ? std::filesystem::absolute(folder) : folderOfThisSession();
}

bool simulatedPcIsNamed() {
    return namedFolder() != nullptr;
}

}  // namespace platform

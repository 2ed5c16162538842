#include "platform/system/folders.h"

#include <cstdlib>

#include "platform/system/process.h"

namespace platform::folders {

std::filesystem::path localAppData() {
    const char* chosen = std::getenv("XDG_DATA_HOME");
    if (chosen && *chosen == '/') return chosen;
    const char* home = std::getenv("HOME");
    return std::filesystem::path(home && *home ? home : "/") / ".local/share";
}

std::filesystem::path program() {
    return ownProgramFile().parent_path();
}

}  // namespace platform::folders

/*
 * Finds the user's and the program's folders from the environment and the program's own path.
 */
#include "platform/system/folders.h"

#include <cstdlib>

#include "platform/system/process.h"

namespace platform::folders {

std::filesystem::path home() {
    const char* home = std::getenv("HOME");
    return home && *home ? home : "/";
}

std::filesystem::path localAppData() {
    const char* chosen = std::getenv("XDG_DATA_HOME");
    // A relative path is ignored as if the variable weren't set.
    return chosen && *chosen == '/' ? chosen : home() / ".local/share";
}

std::filesystem::path program() {
    return ownProgramFile().parent_path();
}

}  // namespace platform::folders

/*
 * Looks for a line that is exactly ENABLED=yes; an unreadable file counts as not running.
 */
#include "platform/linux/system/ufw.h"

#include <fstream>
#include <string>

namespace platform {

bool ufwRuns(const std::filesystem::path& settings) {
    std::ifstream file(settings);
    for (std::string line; std::getline(file, line);)
        if (line == "ENABLED=yes") return true;
    return false;
}

}  // namespace platform

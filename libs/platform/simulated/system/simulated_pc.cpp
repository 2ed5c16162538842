#include "platform/system/simulated_pc.h"

#include <cstdlib>

#include "platform/system/folders.h"

namespace platform {

std::filesystem::path simulatedPc() {
    const char* folder = std::getenv("SIMULATED_PC");
    if (folder && *folder) return std::filesystem::absolute(folder);
    return folders::localAppData() / "simulated-pc";
}

}  // namespace platform

#include "platform/system/simulated_pc.h"

#include <cstdlib>

#include "platform/system/folders.h"

namespace platform {
namespace {

const char* namedFolder() {
    const char* folder = std::getenv("SIMULATED_PC");
    return folder && *folder ? folder : nullptr;
}

}  // namespace

std::filesystem::path simulatedPc() {
    const char* folder = namedFolder();
    return folder ? std::filesystem::absolute(folder) : folders::localAppData() / "simulated-pc";
}

bool simulatedPcIsNamed() {
    return namedFolder() != nullptr;
}

}  // namespace platform

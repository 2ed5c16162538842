#pragma once

#include <filesystem>

namespace platform {

/// The folder of the simulated PC: what only another system or real hardware has comes from there, and all named
/// objects live below it, so that several simulated PCs don't see each other. The environment's SIMULATED_PC names it;
/// else it is a folder of the user's.
std::filesystem::path simulatedPc();

}  // namespace platform

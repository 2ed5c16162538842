#pragma once

#include <filesystem>

namespace platform {

/// The folder of the simulated PC: what only another system or real hardware has comes from there, and all
/// named objects live below it, so that several simulated PCs don't see each other. The environment's
/// SIMULATED_PC names it; else it is a folder of the user's, and the objects are in memory.
///
/// Files there say what is special about the PC; without them it is an ordinary one:
/// - facts.json names facts as machine.h does: {"batteryFlag": 1, "cudaDevices": []}. "elevated" says whether
///   programs run as administrator, and "refusesElevation" what the user answers. Graphics adapters
///   (remembered in real_graphics.json) and "networkAdapters" (network_adapters.h) are the real machine's
///   unless it names some.
/// - registry.json is the registry: {"HKEY_CURRENT_USER": {"SOFTWARE/Microsoft": {"Value": 1}}}. A null takes
///   away what an ordinary PC has.
/// - services.ini has entries that take the place of the programs' own (assets/services.ini).
/// - power makes a power event happen when its number is written there: 4 sends the PC to sleep, 18 and 7
///   wake it.
/// The system itself writes firewall.json and desktop.log, which tells what programs asked of the desktop,
/// such as to open a page.
std::filesystem::path simulatedPc();

/// A PC that SIMULATED_PC names is kept from this machine's real cameras and from its loopback device.
bool simulatedPcIsNamed();

}  // namespace platform

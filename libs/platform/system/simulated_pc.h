#pragma once

#include <filesystem>

namespace platform {

/// The folder of the simulated PC: what only another system or real hardware has comes from there, and all
/// named objects live below it, so that several simulated PCs don't see each other. The environment's
/// SIMULATED_PC names it; else it is a folder of the user's.
///
/// Three files there say what is special about the PC; without them it is an ordinary one. facts.json names
/// facts like machine.h does ({"batteryFlag": 1, "cudaDevices": []}) and says with "elevated" whether
/// programs run as administrator and with "refusesElevation" what the user answers. Where it names no
/// graphics adapters they are the real machine's Vulkan devices, which real_graphics.json remembers.
/// Its "networkAdapters" (network_adapters.h) are the real ones too, unless it names some.
/// registry.json holds keys in keys, or levels in one name
/// ({"HKEY_CURRENT_USER": {"SOFTWARE/Microsoft": {"Value": 1}}}); null takes away what an ordinary PC has.
/// firewall.json is written by the system itself, and so is desktop.log: what programs asked of the desktop,
/// such as to open a page. The number of a power event, written to the file "power", makes it happen: 4 sends
/// the PC to sleep, 18 and 7 wake it. Entries of services.ini take the place of the programs' own
/// (assets/services.ini).
std::filesystem::path simulatedPc();

/// A PC that SIMULATED_PC names is kept from this machine's real cameras and from its loopback device.
bool simulatedPcIsNamed();

}  // namespace platform

#pragma once

#include <filesystem>

namespace platform {

/// Simulated cameras and all named objects live in this folder, so that several PCs on one machine don't see
/// each other. The environment's SIMULATED_PC names it; else it is one of the user's session.
///
/// A PC that is named answers in the real machine's place. Files in its folder say what is special about it:
/// - facts.json names facts as machine.h does: {"hasBattery": true, "cudaDevices": []}; also "dark"
///   (appearance.h), "asleep" (sleep_watch.h), "networkAdapters", "cameraUsers" and "microphoneRefusal".
///   "firewall" keeps others on the network away: it is "closed" until the user lets them in, "refuses" that,
///   or is opened "by hand" only. "refusesElevation" says that no program may run as administrator. What it
///   doesn't name is an ordinary PC's or the real machine's.
/// - services.ini has entries that take the place of the programs' own (assets/services.ini).
/// The PC itself writes desktop.log, which tells what programs asked of the desktop, such as to open a page.
std::filesystem::path simulatedPc();

/// A PC that SIMULATED_PC names is kept from this machine's real cameras and from its loopback device.
bool simulatedPcIsNamed();

}  // namespace platform

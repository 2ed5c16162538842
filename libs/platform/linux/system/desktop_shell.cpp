/*
 * Passes requests to open, show or reboot on to programs of the desktop, and records which windows
 * are protected from capture. The three requests go through ask(), which chooses between the real
 * program and the simulated PC's log. The capture table is separate: setCapture and captureOf
 * share it under one mutex.
 */
#include "platform/system/desktop_shell.h"

#include <fstream>
#include <map>
#include <mutex>

#include "platform/simulated/system/facts.h"
#include "platform/system/process.h"
#include "platform/system/simulated_pc.h"

namespace platform::desktop {
namespace {

std::mutex protectionMutex;
std::map<std::uintptr_t, Capture> protectedWindows;

/// A PC that SIMULATED_PC names has no desktop: it writes each request down.
bool ask(const std::string& request, const ProgramStart& real) {
    if (!simulatedPcIsNamed()) return startDetached(real).has_value();
    std::ofstream log(simulatedPc() / "desktop.log", std::ios::app);
    // std::endl flushes, so the result also tells whether the line could be written out.
    return bool(log << request << std::endl);
}

ProgramStart opening(const std::string& addressOrFile) {
    return {"/usr/bin/xdg-open", {addressOrFile}};
}

}  // namespace

bool open(const std::string& addressOrFile) {
    return ask("open " + addressOrFile, opening(addressOrFile));
}

bool showInFolder(const std::string& file) {
    // Opens the folder only: "/data/a.txt" opens "/data", while the log names the file.
    return ask("show " + file, opening(std::filesystem::path(file).parent_path()));
}

bool rebootComputer() {
    return ask("reboot", {"/usr/bin/systemctl", {"reboot"}});
}

bool setCapture(std::uintptr_t window, Capture capture) {
    const std::lock_guard lock(protectionMutex);
    // Erased first, so that a window that is set again doesn't count twice: with room for two and
    // both taken, setting one of them anew finds a size of 1.
    protectedWindows.erase(window);
    if (capture == Capture::Allowed) return true;
    if (protectedWindows.size() >= simulatedFact<std::size_t>("protectedWindows")) return false;
    protectedWindows.emplace(window, capture);
    return true;
}

Capture captureOf(std::uintptr_t window) {
    const std::lock_guard lock(protectionMutex);
    const auto found = protectedWindows.find(window);
    return found == protectedWindows.end() ? Capture::Allowed : found->second;
}

}  // namespace platform::desktop

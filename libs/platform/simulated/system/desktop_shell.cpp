/*
 * Answers desktop requests by appending a line to a log in the PC's folder; opening something then
 * also goes to xdg-open, unless a PC is named. Capture states live in a map of this process under
 * a mutex, and captureOf answers from that map, not from the log.
 */
#include "platform/system/desktop_shell.h"

#include <fstream>
#include <map>
#include <mutex>

#include "platform/simulated/system/simulated_file.h"
#include "platform/system/process.h"
#include "platform/system/simulated_pc.h"

// The simulated PC writes each request down in its file "desktop.log".
namespace platform::desktop {
namespace {

std::mutex protectionMutex;
std::map<std::uintptr_t, Capture> protectedWindows;

bool writeDown(const std::string& request) {
    std::error_code ignored;
    std::filesystem::create_directories(simulatedPc(), ignored);
    std::ofstream log(simulatedPc() / "desktop.log", std::ios::app);
    // The flush comes before the test, so a failed write makes this false, and open and
    // showInFolder then open nothing.
    return bool(log << request + "\n" << std::flush);
}

/// On the user's own PC things really open; one that SIMULATED_PC names has no desktop.
bool openOnRealDesktop(const std::string& addressOrFile) {
    return simulatedPcIsNamed() || startDetached({"/usr/bin/xdg-open", {addressOrFile}});
}

}  // namespace

bool open(const std::string& addressOrFile) {
    return writeDown("open " + addressOrFile) && openOnRealDesktop(addressOrFile);
}

bool showInFolder(const std::string& file) {
    return writeDown("show " + file) && openOnRealDesktop(std::filesystem::path(file).parent_path());
}

std::string wallpaperFile() {
    const std::filesystem::path file = simulatedPc() / "wallpaper.jpg";
    std::error_code ignored;
    return std::filesystem::exists(file, ignored) ? file.string() : std::string();
}

bool rebootComputer() {
    return writeDown("reboot");
}

bool setCapture(std::uintptr_t window, Capture capture) {
    // Indexed by the value of Capture, so the order must follow that enum.
    constexpr const char* names[] = {"allowed", "excluded", "black"};
    writeDown("capture " + std::to_string(window) + " " + names[int(capture)]);
    const std::lock_guard lock(protectionMutex);
    // Erased first so that the window doesn't count against the limit itself: with a limit of 1, a
    // window can go from excluded to black, but a second window is refused.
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

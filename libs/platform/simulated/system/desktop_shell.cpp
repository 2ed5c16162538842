#include "platform/system/desktop_shell.h"

#include <fstream>

#include "platform/system/process.h"
#include "platform/system/simulated_pc.h"

// The simulated PC writes each request down in its file "desktop.log".
namespace platform::desktop {
namespace {

bool writeDown(const std::string& request) {
    std::error_code ignored;
    std::filesystem::create_directories(simulatedPc(), ignored);
    std::ofstream log(simulatedPc() / "desktop.log", std::ios::app);
    return bool(log << request + "\n" << std::flush);
}

}  // namespace

bool open(const std::string& addressOrFile) {
    return writeDown("open " + addressOrFile);
}

bool rebootComputer() {
    return writeDown("reboot");
}

bool setCapture(std::uintptr_t window, Capture capture) {
    constexpr const char* names[] = {"allowed", "excluded", "black"};
    return writeDown("capture " + std::to_string(window) + " " + names[int(capture)]);
}

}  // namespace platform::desktop

#pragma once

#include <cstdint>
#include <string>

/// What a program asks of the user's desktop.
namespace platform::desktop {

/// Opens an address or a file with the program that the user has chosen for its kind.
bool open(const std::string& addressOrFile);

/// Opens the folder of a file in the file manager, which may mark the file.
bool showInFolder(const std::string& file);
bool rebootComputer();

enum class Capture { Allowed, Excluded, Black };
/// What others see of a window who record or share the screen. False where the system can't do it, as
/// X11 can't; a simulated PC can for as many windows at once as its facts.json says in "protectedWindows".
bool setCapture(std::uintptr_t window, Capture capture);
[[nodiscard]] Capture captureOf(std::uintptr_t window);

}  // namespace platform::desktop

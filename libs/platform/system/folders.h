#pragma once

#include <filesystem>

namespace platform::folders {

/// The user's own folder.
std::filesystem::path home();
/// The user's folder for data of programs on this machine.
std::filesystem::path localAppData();
/// The folder of the running program.
std::filesystem::path program();

}  // namespace platform::folders

#pragma once

#include <filesystem>

namespace korva::vcam {

/// Today's log file, in a folder that exists.
std::filesystem::path PrepareLogFile();

/// The folder of crash dumps, with room for another one: the ten newest stay, as long as they are no larger
/// than 1 GiB together.
std::filesystem::path PrepareCrashFolder();

}  // namespace korva::vcam

#pragma once

#include <filesystem>

/// Where the programs keep their files. The desktop program finds the same folders through Qt. Nothing is
/// created unless it is said.
namespace WinPathUtil {

/// The user's folder of this product, for all its programs.
std::filesystem::path GetAppDataDirectory();
/// The log of the virtual-camera service.
std::filesystem::path GetLogDirectory();
std::filesystem::path GetCrashDumpDirectory();
std::filesystem::path GetModelCacheDirectory();
/// Holds the result of the blur benchmark. Created when missing.
std::filesystem::path GetTestDirectory();

/// The folder of the running program.
std::filesystem::path GetExecDirectory();
/// The picture that stands for a camera without one, for frames that are wider than high or for all others.
std::filesystem::path GetPlaceholderImagePath(bool landscape);

/// Whether there is something at the path. A missing folder is created with its parents; a failure is logged.
bool EnsurePathExists(const std::filesystem::path& folder);

}  // namespace WinPathUtil

#pragma once

#include <string>
#include <vector>

/// The PC in the words of reports about it.
namespace Webcam::Helper {

inline constexpr char kOsName[] = "Microsoft Windows";

std::string GetCpuName();
std::string GetOSVersion();       ///< "Windows 10.0 Build 19045 (revision: 3803; 64bit)"
std::string GetOSVersionShort();  ///< "Windows 10.0"
std::string GetMachineGuid();     ///< Empty when the system has none.
float GetTotalMemoryMB();
/// Names of the adapters, without the one that only the processor draws for.
std::vector<std::string> GetGraphicsCards();
/// Each adapter with the version of its driver.
std::vector<std::string> GetGPUDriverVersion();

}  // namespace Webcam::Helper

#pragma once

#include <filesystem>

#include "platform/filter/com.h"

/// Where this library and the service lie, and what the system is told about them.
namespace korva::vcam {

inline constexpr platform::Guid kFilterClass = platform::guid("{B6FB98A8-05A4-49DC-99E4-11905FD7E26F}");

/// The system says so when it loads the library.
void setOwnLibraryFile(const std::filesystem::path& file);

/// The service's program as it was registered, else the one that was installed with this library.
std::filesystem::path GetServiceExePath();

enum class Registration { Write, Remove };
/// Makes the virtual camera known to video applications, or unknown again.
platform::filter::HResult RegisterFilterServer(Registration registration);

}  // namespace korva::vcam

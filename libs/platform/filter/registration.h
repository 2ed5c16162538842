#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "platform/filter/com.h"

/// How the system comes to know a filter: its class names its library, and its entry among the video inputs
/// makes it a camera.
namespace platform::filter {

inline constexpr Guid kVideoInputCategory = guid("{860BB310-5D01-11D0-BD3B-00A0C911CE86}");

/// A filter with one output of one type.
struct FilterSetup {
    Guid classId;
    const char* name;
    std::uint32_t merit;
    const char* pinName;
    Guid majorType;
    Guid subtype;
};

struct FilterFiles {
    std::filesystem::path library;
    std::filesystem::path service;  ///< The program that gives the filter its pictures.
};

[[nodiscard]] HResult RegisterServer(const FilterSetup& filter, const FilterFiles& files);
[[nodiscard]] HResult UnregisterServer(const Guid& classId);
/// Lists the filter among the video inputs, and takes it off that list.
[[nodiscard]] HResult RegisterFilter(const FilterSetup& filter);
[[nodiscard]] HResult UnregisterFilter(const Guid& classId);

struct RegisteredInput {
    std::string name;
    std::string classId;  ///< In text, as guidText() writes it.
};
/// Without those whose library is gone, so that they can be installed again.
[[nodiscard]] std::vector<RegisteredInput> registeredVideoInputs();
/// Empty when the class isn't registered.
[[nodiscard]] FilterFiles filesOfClass(const Guid& classId);

/// The system's program that lets a library register itself: `TOOL /s [/u] LIBRARY` ends with 0 when that
/// worked.
[[nodiscard]] std::filesystem::path registrationTool();

}  // namespace platform::filter

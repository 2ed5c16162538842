#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>

/// Addresses, keys and ids of outside services, from "services.ini" beside the program. An entry in a file of
/// that name on the simulated PC takes the place of the program's own; where no PC is named, only while
/// cloudsim runs. Each call reads anew. Never log what these functions answer.
namespace services_file {

/// The program serves two regions from different addresses: China and all others.
[[nodiscard]] bool isChinaRegion();

/// An entry of the region that the user's system is in; empty when there is none.
[[nodiscard]] std::string regional(const std::string& name);
/// An entry that is the same for all regions.
[[nodiscard]] std::string common(const std::string& name);
/// A PEM file with authorities that are trusted beside the system's own; empty when there is none.
[[nodiscard]] std::filesystem::path extraCaFile();

/// The values by their names, by the names of their groups.
using Groups = std::map<std::string, std::map<std::string, std::string>>;
[[nodiscard]] Groups parse(std::string_view content);
[[nodiscard]] std::string format(const Groups& groups);
[[nodiscard]] std::filesystem::path onSimulatedPc();
/// The mutex that the running cloudsim holds.
inline constexpr char kSimulatedServices[] = "cloudsim";

}  // namespace services_file

#pragma once

#include <filesystem>
#include <optional>
#include <string>

/// Inbound rules of the system's firewall, kept across runs.
namespace platform::firewall {

struct Rule {
    std::filesystem::path program;
    bool enabled = true;
    bool allow = true;
};

/// The first rule of this name. Needs no rights.
std::optional<Rule> find(const std::string& name);
/// Lets others reach the program; replaces every rule of this name. Needs an administrator's rights.
bool setInboundAllow(const std::string& name, const std::filesystem::path& program);
/// Whether two program paths are the same for the system, which ignores case.
bool samePath(const std::filesystem::path& a, const std::filesystem::path& b);

}  // namespace platform::firewall

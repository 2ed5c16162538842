#pragma once

#include <filesystem>

namespace platform {

/// Whether the firewall "ufw" runs. Which ports it opens is known to an administrator only.
bool ufwRuns(const std::filesystem::path& settings = "/etc/ufw/ufw.conf");

}  // namespace platform

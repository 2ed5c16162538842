#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace platform {

struct Volume {
    std::string displayName;  ///< Its label, or else its root.
    std::string name;         ///< Its label; may be empty.
    std::filesystem::path root;
};

/// The volumes of removable disks that are mounted and ready. One that stays mounted keeps its root.
[[nodiscard]] std::vector<Volume> mountedVolumes();

}  // namespace platform

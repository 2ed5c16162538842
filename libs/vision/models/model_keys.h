#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace vexa {

/// The keys of a key table, ready for use; none, with an error line, when the file is missing or damaged.
/// In the file each digit and letter of a key is shifted within its kind:
/// {"keys": ["32 letters and digits", ...], "digit_shift": 3, "lower_shift": 11, "upper_shift": 20}
[[nodiscard]] std::vector<std::string> readModelKeys(const std::filesystem::path& file);

}  // namespace vexa

#pragma once

#include <filesystem>
#include <vector>

namespace zip {

/// Names all files and folders below a root: those of one folder in the system's order, then the folders
/// among them, the last one first. Links are named but not entered; what can't be searched is passed over.
class DirectoryWalker {
public:
    explicit DirectoryWalker(const std::filesystem::path& root) : pending_{root} {}

    /// The root joined with the next name; empty when the walk is over.
    [[nodiscard]] std::filesystem::path Next();

private:
    std::vector<std::filesystem::path> pending_;
    std::filesystem::directory_iterator search_;
};

}  // namespace zip

#pragma once

#include <filesystem>

/// A certificate for this machine's loopback address that is its own authority, and its key, as PEM files.
struct Certificate {
    std::filesystem::path file;
    std::filesystem::path keyFile;

    /// Makes both files unless they are there.
    [[nodiscard]] bool make() const;
};

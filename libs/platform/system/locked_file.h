#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

/// A file that no other object of this class holds meanwhile, in any process. The lock ends with the object
/// or its process.
class LockedFile {
public:
    /// Creates the file if need be, and waits for its present holder. Null when it can't be opened.
    [[nodiscard]] static std::unique_ptr<LockedFile> acquire(const std::filesystem::path& file);
    /// Null also when the file is missing or held.
    [[nodiscard]] static std::unique_ptr<LockedFile> tryAcquire(const std::filesystem::path& file);
    virtual ~LockedFile() = default;

    [[nodiscard]] virtual std::optional<std::string> read() = 0;
    /// Gives the file new content. When the disk has no room for it, the old content stays.
    [[nodiscard]] virtual bool write(std::string_view content) = 0;
};

}  // namespace platform

#pragma once

#include <cstddef>
#include <filesystem>
#include <span>

namespace platform {

/// A file's content, read where the system keeps it: all programs that map the file share that memory.
class MappedFile {
public:
    /// Empty when the file can't be read.
    explicit MappedFile(const std::filesystem::path& file);
    ~MappedFile();
    MappedFile(const MappedFile&) = delete;
    MappedFile& operator=(const MappedFile&) = delete;

    std::span<const std::byte> content() const { return content_; }

private:
    std::span<const std::byte> content_;
};

}  // namespace platform

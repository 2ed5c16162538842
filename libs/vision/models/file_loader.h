#pragma once

#include <cstdint>
#include <fstream>
#include <optional>
#include <string>
#include <vector>

namespace vexa {

/// A file that is open for reading.
class FileLoader {
public:
    /// `path` is UTF-8. One of 1024 UTF-16 units or more isn't opened, nor is a folder.
    explicit FileLoader(const std::string& path);

    [[nodiscard]] bool isOpen() const { return stream_.is_open(); }
    /// In bytes; 0 when it can't be told.
    [[nodiscard]] std::int64_t size() const { return size_; }
    /// Nothing unless the file is open and can be read whole.
    [[nodiscard]] std::optional<std::vector<std::uint8_t>> read();

private:
    std::ifstream stream_;
    std::int64_t size_ = 0;
};

}  // namespace vexa

#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <string>

#include "platform/linux/system/descriptor.h"

namespace platform {

/// The file that stands for a named object, mapped into memory. The object exists exactly as long as some
/// process holds its file: each holder has a shared lock on it, which the system takes back when the process
/// dies.
class NamedFile {
public:
    /// Opens the object, or makes a new one of zeros. `prepare` completes a new one before anybody else can
    /// open it. Nothing, and errno tells why, when that fails or when the existing one is smaller than
    /// `size`.
    static std::optional<NamedFile> createOrOpen(const std::string& name, std::size_t size,
                                                 const std::function<void(NamedFile&)>& prepare = {});
    /// Nothing when nobody holds an object of this name.
    static std::optional<NamedFile> open(const std::string& name, std::size_t size);

    NamedFile(NamedFile&& other) noexcept;
    NamedFile& operator=(NamedFile&& other) noexcept;
    ~NamedFile();

    bool isNew() const { return isNew_; }
    std::span<std::byte> bytes() const { return bytes_; }
    const std::filesystem::path& path() const { return path_; }

private:
    explicit NamedFile(std::filesystem::path path) : path_(std::move(path)) {}
    bool map(std::size_t size);
    void discard();

    std::filesystem::path path_;
    Descriptor file_;
    std::span<std::byte> bytes_;
    bool isNew_ = false;
};

/// Where the object of this name has its file. The names come from a system with backslashes in them.
std::filesystem::path namedObjectPath(const std::string& name);

}  // namespace platform

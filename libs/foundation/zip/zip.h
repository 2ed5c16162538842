#pragma once

#include <cstdint>
#include <filesystem>
#include <stop_token>
#include <string>
#include <string_view>

namespace zip {

/// Packs every file and folder below `folder` into a new archive. Links are listed, but what they point to is
/// not packed. The first entry that fails, or a stop, ends the packing with false; the archive then holds
/// the entries so far. A folder that doesn't exist gives an empty archive. Nothing is logged.
[[nodiscard]] bool ZipDirectory(const std::filesystem::path& folder, const std::filesystem::path& archive,
                                const std::stop_token& stop = {});

struct UnpackOptions {
    /// Each name loses what stands before its first slash: "top/a/b.txt" becomes "a/b.txt".
    bool withoutTopFolder = false;
    /// Of all files together, so that a small archive can't fill the disk.
    std::uint64_t mostBytes = 256 << 20;
};

enum class UnpackStatus {
    Ok,
    NoEntries,    ///< The archive is empty, or it is none.
    UnsafeEntry,  ///< A link, or a name that leads out of the folder. Nothing was written.
    TooLarge,     ///< Nothing was written.
    EntryFailed,  ///< Damaged, or not writable. The entries before it were written.
};

struct UnpackResult {
    UnpackStatus status = UnpackStatus::Ok;
    std::string entry;  ///< The name of the entry at fault, as the archive has it.

    explicit operator bool() const { return status == UnpackStatus::Ok; }
};

/// Unpacks an archive from outside into `folder`, which is created if need be. Each file is replaced whole.
[[nodiscard]] UnpackResult unpack(const std::filesystem::path& archive, const std::filesystem::path& folder,
                                  const UnpackOptions& options = {});

/// The bytes as a gzip stream; empty when memory runs out.
[[nodiscard]] std::string gzip(std::string_view bytes);

}  // namespace zip

#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// Files as wholes. What a call can't do it tells in the log.
namespace files {

/// Nothing when the file can't be read; that alone isn't logged, since it often just isn't there.
std::optional<std::string> read(const std::filesystem::path& file);

/// Gives the file new content, and creates its folder if need be. Readers find the old content or the new
/// one, never a part; when it can't be written, the old one stays.
bool replace(const std::filesystem::path& file, std::string_view content);

/// Writes into the file that is there, for where no second one fits beside it, as on a full disk. Readers may
/// find a part, which also stays when the new content doesn't fit.
bool overwrite(const std::filesystem::path& file, std::string_view content);

/// The same for files that belong together: all old ones stay until commit().
class Replacement {
public:
    Replacement() = default;
    ~Replacement();
    Replacement(const Replacement&) = delete;
    Replacement& operator=(const Replacement&) = delete;

    [[nodiscard]] bool write(const std::filesystem::path& file, std::string_view content);
    [[nodiscard]] bool commit();
    /// Also a power failure leaves whole files, and the new ones once this has returned. It takes as long as
    /// the disk does.
    [[nodiscard]] bool commitOnDisk();

private:
    /// Each file, with the place of its new content beside it.
    std::vector<std::pair<std::filesystem::path, std::filesystem::path>> written_;
};

/// Gives a damaged file the suffix ".damaged", so that it outlasts the new one that will take its place.
/// Those that were put aside earlier stay too.
bool putAside(const std::filesystem::path& damaged);
/// The same with a copy: the damaged file stays until the new one takes its place.
bool copyAside(const std::filesystem::path& damaged);

/// Removes all that is in a folder. Links are removed, never followed; also the folder must not be one.
bool clearFolder(const std::filesystem::path& folder);

}  // namespace files

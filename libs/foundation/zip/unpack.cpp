/*
 * Unpacks a zip archive in two passes. The first reads the whole list of entries and checks each
 * name and the sum of the sizes; only then does the second create folders and write files, so a
 * refused archive leaves the disk as it was. Both passes get an entry's place from placeOf(), so
 * what was checked is what is written. They share one minizip handle, which stands on one entry at
 * a time.
 */
#include <algorithm>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include <minizip/unzip.h>

#include "foundation/files.h"
#include "foundation/text.h"
#include "foundation/zip/archive_file.h"
#include "foundation/zip/zip.h"

namespace fs = std::filesystem;

namespace zip {
namespace {

using Archive = std::unique_ptr<void, decltype(&unzClose)>;

struct Entry {
    std::string name;
    std::uint64_t size = 0;
    bool isLink = false;
    // Lets contentOf() jump back to the entry after the list was read to its end.
    unz64_file_pos position{};
};

// Describes the entry that the archive stands on. The first query tells how long the name is, the
// second fills it in.
std::optional<Entry> currentEntry(unzFile archive) {
    constexpr uLong kTypeBits = 0170000;  // Of a Unix file mode, which lies in the attributes' upper half.
    constexpr uLong kLinkType = 0120000;
    unz_file_info64 info{};
    if (unzGetCurrentFileInfo64(archive, &info, nullptr, 0, nullptr, 0, nullptr, 0) != UNZ_OK) return {};
    // The string has the length from the list, so a null character within the name is kept and
    // placeOf() can refuse it.
    Entry entry{.name = std::string(info.size_filename, '\0'),
                .size = info.uncompressed_size,
                .isLink = ((info.external_fa >> 16) & kTypeBits) == kLinkType};
    const bool named = unzGetCurrentFileInfo64(archive, nullptr, entry.name.data(), info.size_filename,
                                               nullptr, 0, nullptr, 0) == UNZ_OK;
    if (!named || unzGetFilePos64(archive, &entry.position) != UNZ_OK) return {};
    return entry;
}

/// The archive's entries; none when their list is damaged anywhere.
std::vector<Entry> entriesOf(unzFile archive) {
    std::vector<Entry> entries;
    int step = unzGoToFirstFile(archive);
    for (; step == UNZ_OK; step = unzGoToNextFile(archive)) {
        std::optional<Entry> entry = currentEntry(archive);
        if (!entry) return {};
        entries.push_back(std::move(*entry));
    }
    // Only the code for the end of the list proves that it was read whole; after another one the
    // entries so far are dropped.
    return step == UNZ_END_OF_LIST_OF_FILE ? entries : std::vector<Entry>();
}

/// Where an entry goes, relative to the folder; a folder's path has no file name. Nothing when it would lie
/// outside on any system.
std::optional<fs::path> placeOf(const Entry& entry, const UnpackOptions& options) {
    std::string name = entry.name;
    std::ranges::replace(name, '\\', '/');
    // Without a slash find() gives npos, and npos + 1 wraps to 0, so nothing is erased. "top/"
    // becomes empty and stands for the target folder itself.
    if (options.withoutTopFolder) name.erase(0, name.find('/') + 1);
    // Checked after the top folder is gone, as "top//a" has become "/a" by then. A colon could
    // name a drive or a stream on Windows. The length 2 is needed because the null character would
    // otherwise end the literal.
    if (entry.isLink || name.starts_with('/') || name.find_first_of(std::string(":\0", 2)) != name.npos ||
        !text::utf8ToUtf16(name))
        return std::nullopt;
    // Normalizing moves what leads outside to the front: "a/../../b" becomes "../b" and is
    // refused, while "a/../b" becomes "b" and passes.
    const fs::path place = text::pathFromUtf8(name).lexically_normal();
    if (!place.empty() && *place.begin() == "..") return std::nullopt;
    return place;
}

/// Nothing unless it has the size and the checksum that the archive's list gives.
std::optional<std::string> contentOf(unzFile archive, const Entry& entry) {
    if (unzGoToFilePos64(archive, &entry.position) != UNZ_OK || unzOpenCurrentFile(archive) != UNZ_OK)
        return {};
    // The size comes from the archive, but check() has already held it to the limit.
    std::string content(entry.size, '\0');
    const int size = unzReadCurrentFile(archive, content.data(), static_cast<unsigned>(content.size()));
    // Closing reports a wrong checksum once all bytes were read. A negative error code in `size`
    // can't equal the entry's size, since std::cmp_not_equal() respects the sign.
    if (unzCloseCurrentFile(archive) != UNZ_OK || std::cmp_not_equal(size, entry.size)) return {};
    return content;
}

bool extract(unzFile archive, const Entry& entry, const fs::path& target) {
    if (!target.has_filename()) {
        std::error_code error;
        fs::create_directories(target, error);
        return !error;
    }
    const std::optional<std::string> content = contentOf(archive, entry);
    return content && files::replace(target, *content);
}

UnpackResult check(const std::vector<Entry>& entries, const UnpackOptions& options) {
    if (entries.empty()) return {.status = UnpackStatus::NoEntries};
    // Counts down instead of adding up, so huge sizes can't overflow a sum. With a limit of 100,
    // sizes of 60 and 50 leave 40 and then fail.
    std::uint64_t room = options.mostBytes;
    for (const Entry& entry : entries) {
        if (!placeOf(entry, options)) return {UnpackStatus::UnsafeEntry, entry.name};
        if (entry.size > room) return {UnpackStatus::TooLarge, entry.name};
        room -= entry.size;
    }
    return {};
}

}  // namespace

UnpackResult unpack(const fs::path& archive, const fs::path& folder, const UnpackOptions& options) {
    zlib_filefunc64_def calls = fileCallsForPaths();
    const Archive file(unzOpen2_64(&archive, &calls), unzClose);
    const std::vector<Entry> entries = file ? entriesOf(file.get()) : std::vector<Entry>();
    // An archive that couldn't be opened has an empty list and ends here as NoEntries.
    if (UnpackResult checked = check(entries, options); !checked) return checked;
    for (const Entry& entry : entries) {
        // value() can't throw, because check() found a place for each entry with the same options.
        if (!extract(file.get(), entry, folder / placeOf(entry, options).value()))
            return {UnpackStatus::EntryFailed, entry.name};
    }
    return {};
}

}  // namespace zip

/*
 * Packs a folder into a zip archive through minizip, and bytes in memory into a gzip stream.
 * ZipDirectory() asks the walker for one path at a time and addEntry() writes it before the next
 * is named. Contents pass through a small buffer, so large files don't have to fit in memory.
 */
#include <algorithm>
#include <array>
#include <fstream>

#include <minizip/zip.h>

#include "foundation/text.h"
#include "foundation/zip/archive_file.h"
#include "foundation/zip/directory_walker.h"
#include "foundation/zip/zip.h"
#include "platform/system/clock.h"

namespace fs = std::filesystem;

namespace zip {
namespace {

constexpr uLong kNameIsUtf8 = 0x800;
constexpr int kMemoryLevel = 8;
// Zip dates count their years from 1980, so an earlier one can't be stored.
constexpr int kFirstYear = 1980;
constexpr std::size_t kPieceBytes = 8192;

/// All zero for what isn't a file, and for a file that is older than the format can tell.
zip_fileinfo entryTime(const fs::path& path) {
    zip_fileinfo info{};
    std::error_code error;
    const fs::file_time_type changed = fs::last_write_time(path, error);
    if (error || !fs::is_regular_file(path, error)) return info;
    const std::tm local = platform::clock::localTime(std::chrono::file_clock::to_sys(changed));
    const int year = local.tm_year + 1900;
    if (year < kFirstYear) return info;
    info.tmz_date.tm_sec = local.tm_sec;
    info.tmz_date.tm_min = local.tm_min;
    info.tmz_date.tm_hour = local.tm_hour;
    info.tmz_date.tm_mday = local.tm_mday;
    info.tmz_date.tm_mon = local.tm_mon;
    // minizip takes the full year and subtracts 1980 itself. The month counts from 0 in both
    // structures.
    info.tmz_date.tm_year = year;
    return info;
}

// Names in a zip are relative, with forward slashes, and a slash at the end marks a folder: the
// folder "/data/a/b" below "/data" becomes "a/b/".
std::string entryName(const fs::path& folder, const fs::path& path) {
    std::string name = text::toUtf8(path.lexically_relative(folder));
    std::ranges::replace(name, '\\', '/');
    std::error_code ignored;
    return fs::is_directory(path, ignored) ? name + '/' : name;
}

bool writeContent(zipFile archive, const fs::path& path, const std::stop_token& stop) {
    std::ifstream file(path, std::ios::binary);
    if (!file) return false;
    std::array<char, kPieceBytes> piece;
    // The last, short read fails but still has bytes to write, so gcount() steers the loop and not
    // the stream's state. A file of 10000 bytes gives 8192, 1808 and then 0.
    while (file.read(piece.data(), piece.size()).gcount() > 0) {
        if (stop.stop_requested()) return false;
        if (zipWriteInFileInZip(archive, piece.data(), static_cast<unsigned>(file.gcount())) != ZIP_OK)
            return false;
    }
    return true;
}

bool addEntry(zipFile archive, const fs::path& folder, const fs::path& path, const std::stop_token& stop) {
    const zip_fileinfo time = entryTime(path);
    // Negative window bits ask for bare deflate data, because the zip entry brings its own header
    // and checksum.
    if (zipOpenNewFileInZip4(archive, entryName(folder, path).c_str(), &time, nullptr, 0, nullptr, 0, nullptr,
                             Z_DEFLATED, Z_DEFAULT_COMPRESSION, 0, -MAX_WBITS, kMemoryLevel,
                             Z_DEFAULT_STRATEGY, nullptr, 0, 0, kNameIsUtf8) != ZIP_OK)
        return false;
    std::error_code ignored;
    // Only regular files are opened; a pipe, for one, could block the reading.
    const bool hasContent = fs::is_regular_file(fs::symlink_status(path, ignored));
    const bool written = !hasContent || writeContent(archive, path, stop);
    // The entry is closed before `written` is looked at, so a failed or stopped one is still
    // finished in the archive.
    return zipCloseFileInZip(archive) == ZIP_OK && written;
}

}  // namespace

bool ZipDirectory(const fs::path& folder, const fs::path& archive, const std::stop_token& stop) {
    zlib_filefunc64_def calls = fileCallsForPaths();
    // Passes the address of the path and not its text, since openFile() casts it back to a path.
    const zipFile file = zipOpen2_64(&archive, APPEND_STATUS_CREATE, nullptr, &calls);
    if (!file) return false;
    DirectoryWalker walker(folder);
    fs::path path = walker.Next();
    while (!path.empty() && addEntry(file, folder, path, stop))
        path = walker.Next();
    // The path is empty only if the walk reached its end; after a failure or a stop it still names
    // the entry concerned. zipClose() stands first so that it runs in both cases and writes the
    // archive's list.
    return zipClose(file, nullptr) == ZIP_OK && path.empty();
}

std::string gzip(std::string_view bytes) {
    constexpr int kWithGzipHeader = 16;
    z_stream stream{};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, MAX_WBITS + kWithGzipHeader, kMemoryLevel,
                     Z_DEFAULT_STRATEGY) != Z_OK)
        return {};
    // deflateBound() gives the largest size the result can have, so a single call with Z_FINISH
    // has room for everything.
    std::string packed(deflateBound(&stream, static_cast<uLong>(bytes.size())), '\0');
    // zlib's field isn't const here, but deflate() only reads from it.
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
    stream.avail_in = static_cast<uInt>(bytes.size());
    stream.next_out = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_out = static_cast<uInt>(packed.size());
    const bool whole = deflate(&stream, Z_FINISH) == Z_STREAM_END;
    packed.resize(whole ? stream.total_out : 0);
    deflateEnd(&stream);
    return packed;
}

}  // namespace zip

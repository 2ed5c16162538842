#include "foundation/files.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <fstream>

#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/system/disk_room.h"
#include "platform/system/process.h"

namespace fs = std::filesystem;

namespace files {
namespace {

bool logFailure(const fs::path& file, const std::error_code& error) {
    LOG_E() << "can't write " << text::toUtf8(file) << ": " << error.message();
    return false;
}

std::error_code write(const fs::path& file, std::ios::openmode mode, std::string_view content) {
    errno = 0;
    std::ofstream stream(file, std::ios::binary | mode);
    stream.write(content.data(), static_cast<std::streamsize>(content.size()));
    stream.close();
    return {stream.good() ? 0 : errno ? errno : EIO, std::generic_category()};
}

fs::path placeAside(const fs::path& damaged) {
    const auto named = [&damaged](const std::string& suffix) { return fs::path(damaged) += suffix; };
    std::error_code ignored;
    fs::path place = named(".damaged");
    for (int number = 2; fs::exists(place, ignored); ++number)
        place = named(".damaged" + std::to_string(number));
    return place;
}

bool tellAside(const fs::path& damaged, const fs::path& kept, const std::error_code& error) {
    LOG_E() << "damaged file " << text::toUtf8(damaged)
            << (error ? " can't be put aside: " + error.message() : " is kept as " + text::toUtf8(kept));
    return !error;
}

}  // namespace

std::optional<std::string> read(const fs::path& file) {
    std::error_code error;
    if (!fs::is_regular_file(file, error)) return std::nullopt;  // A named pipe would make it wait.
    std::ifstream stream(file, std::ios::binary);
    if (!stream) return std::nullopt;
    std::string content;
    std::array<char, 16384> piece;  // An iterator over the stream would throw where a disk fails.
    while (stream.read(piece.data(), piece.size()) || stream.gcount() > 0)
        content.append(piece.data(), static_cast<std::size_t>(stream.gcount()));
    if (stream.bad()) return std::nullopt;
    return content;
}

bool replace(const fs::path& file, std::string_view content) {
    Replacement replacement;
    return replacement.write(file, content) && replacement.commit();
}

bool overwrite(const fs::path& file, std::string_view content) {
    // It isn't emptied first: others could take its room.
    std::error_code error = write(file, std::ios::in, content);
    if (!error) fs::resize_file(file, content.size(), error);
    return !error || logFailure(file, error);
}

Replacement::~Replacement() {
    std::error_code ignored;
    for (const auto& [file, beside] : written_)
        fs::remove(beside, ignored);
}

bool Replacement::write(const fs::path& file, std::string_view content) {
    std::error_code ignored;
    fs::create_directories(file.parent_path(), ignored);
    static std::atomic<unsigned> count = 0;  // Threads and programs may write the same file at the same time.
    fs::path beside = file;
    beside += "." + std::to_string(platform::ownProcessId()) + "-" + std::to_string(count++) + ".new";
    written_.emplace_back(file, beside);
    const std::error_code error = files::write(beside, std::ios::trunc, content);
    return !error || logFailure(file, error);
}

bool Replacement::commit() {
    return std::ranges::all_of(written_, [](const auto& written) {
        const auto& [file, beside] = written;
        std::error_code error;
        fs::rename(beside, file, error);
        return !error || logFailure(file, error);
    });
}

bool Replacement::commitOnDisk() {
    for (const auto& [file, beside] : written_)
        platform::keepOnDisk(beside);
    if (!commit()) return false;
    for (const auto& [file, beside] : written_)
        platform::keepOnDisk(file.parent_path());
    return true;
}

bool putAside(const fs::path& damaged) {
    const fs::path kept = placeAside(damaged);
    std::error_code error;
    fs::rename(damaged, kept, error);
    return tellAside(damaged, kept, error);
}

bool copyAside(const fs::path& damaged) {
    const fs::path kept = placeAside(damaged);
    std::error_code error;
    fs::copy_file(damaged, kept, error);
    return tellAside(damaged, kept, error);
}

bool clearFolder(const fs::path& folder) {
    std::error_code error;
    if (fs::is_symlink(folder, error)) {
        LOG_W() << "not cleared, it is a link: " << text::toUtf8(folder);
        return false;
    }
    bool cleared = true;
    fs::directory_iterator entry(folder, error);
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
        std::error_code failure;
        fs::remove_all(entry->path(), failure);  // Doesn't follow links.
        if (!failure) continue;
        LOG_W() << "can't remove " << text::toUtf8(entry->path()) << ": " << failure.message();
        cleared = false;
    }
    if (error) LOG_W() << "can't read the folder " << text::toUtf8(folder) << ": " << error.message();
    return cleared && !error;
}

}  // namespace files

/*
 * Reads and replaces a file while holding an exclusive flock on it. Both ways to acquire it go
 * through lock(), and the lock lasts as long as the descriptor that the returned object owns.
 */
#include "platform/system/locked_file.h"

#include <cerrno>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

#include "platform/linux/system/descriptor.h"

namespace platform {
namespace {

class LinuxLockedFile final : public LockedFile {
public:
    explicit LinuxLockedFile(Descriptor file) : file_(std::move(file)) {}

    std::optional<std::string> read() override {
        const off_t size = lseek(file_.get(), 0, SEEK_END);
        if (size < 0) return std::nullopt;
        std::string content(static_cast<std::size_t>(size), '\0');
        // Reads from offset 0, wherever lseek has left the position.
        if (pread(file_.get(), content.data(), content.size(), 0) != size) return std::nullopt;
        return content;
    }

    bool write(std::string_view content) override {
        const auto size = static_cast<off_t>(content.size());
        // Reserved before the old content is touched, so that a full disk leaves it as it was.
        // fallocate rejects a length of 0, and a file system without it is written to directly.
        const bool hasRoom =
            size == 0 || fallocate(file_.get(), FALLOC_FL_KEEP_SIZE, 0, size) == 0 || errno == EOPNOTSUPP;
        // Cut last: 10 bytes written over 30 leave 20 old ones until then.
        return hasRoom && pwrite(file_.get(), content.data(), content.size(), 0) == size &&
               ftruncate(file_.get(), size) == 0;
    }

private:
    Descriptor file_;
};

std::unique_ptr<LockedFile> lock(const std::filesystem::path& path, int openFlags, int lockFlags) {
    Descriptor file(open(path.c_str(), O_RDWR | O_CLOEXEC | openFlags, S_IRUSR | S_IWUSR));
    // A signal can interrupt the wait, which then starts again.
    if (!file || TEMP_FAILURE_RETRY(flock(file.get(), LOCK_EX | lockFlags)) != 0) return nullptr;
    return std::make_unique<LinuxLockedFile>(std::move(file));
}

}  // namespace

std::unique_ptr<LockedFile> LockedFile::acquire(const std::filesystem::path& file) {
    return lock(file, O_CREAT, 0);
}

std::unique_ptr<LockedFile> LockedFile::tryAcquire(const std::filesystem::path& file) {
    // Doesn't create the file, so a missing one gives null, as does a lock that another holds.
    return lock(file, 0, LOCK_NB);
}

}  // namespace platform

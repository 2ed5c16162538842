#include "platform/linux/system/named_file.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/system/simulated_pc.h"

namespace platform {
namespace {

constexpr mode_t kForUserOnly = 0600;

bool lockFile(const Descriptor& file, int operation) {
    int result = 0;
    do
        result = flock(file.get(), operation);
    while (result < 0 && errno == EINTR);
    return result == 0;
}

/// Keeps all others from opening and closing named objects, for the moment in which it is decided who is the
/// first or the last.
Descriptor enterGate(const std::filesystem::path& folder) {
    Descriptor gate(::open((folder / "gate").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, kForUserOnly));
    if (gate) lockFile(gate, LOCK_EX);
    return gate;
}

/// Called behind the gate: whether nobody holds the object. Its file may be there, left by a process that
/// died.
bool isUnused(const Descriptor& file) {
    return lockFile(file, LOCK_EX | LOCK_NB);
}

/// Returns the error number. The room is taken at once: memory without a place on the disk would end the
/// process when it is written.
int makeEmpty(const Descriptor& file, std::size_t size) {
    if (fchmod(file.get(), kForUserOnly) < 0 || ftruncate(file.get(), 0) < 0) return errno;
    return posix_fallocate(file.get(), 0, static_cast<off_t>(size));
}

}  // namespace

std::filesystem::path namedObjectPath(const std::string& name) {
    std::string fileName = name;
    std::ranges::replace_if(
        fileName, [](char c) { return c == '\\' || c == '/'; }, '-');
    return simulatedPc() / "objects" / ("named-" + fileName);
}

std::optional<NamedFile> NamedFile::createOrOpen(const std::string& name, std::size_t size,
                                                 const std::function<void(NamedFile&)>& prepare) {
    NamedFile result(namedObjectPath(name));
    const std::filesystem::path& path = result.path_;
    std::error_code failure, ignored;
    std::filesystem::create_directories(path.parent_path(), failure);
    if (failure) {
        errno = failure.value();
        return std::nullopt;
    }
    // The ends of pipes lie in this folder too.
    std::filesystem::permissions(path.parent_path(), std::filesystem::perms::owner_all, ignored);
    const Descriptor gate = enterGate(path.parent_path());
    result.file_ = Descriptor(::open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, kForUserOnly));
    if (!gate || !result.file_) return std::nullopt;

    result.isNew_ = isUnused(result.file_);
    if (result.isNew_) {
        const int error = makeEmpty(result.file_, size);
        if (error != 0) {
            result.discard();
            errno = error;
            return std::nullopt;
        }
    }
    if (!lockFile(result.file_, LOCK_SH) || !result.map(size)) return std::nullopt;
    if (result.isNew_ && prepare) prepare(result);
    return result;
}

std::optional<NamedFile> NamedFile::open(const std::string& name, std::size_t size) {
    NamedFile result(namedObjectPath(name));
    const Descriptor gate = enterGate(result.path_.parent_path());
    if (gate) result.file_ = Descriptor(::open(result.path_.c_str(), O_RDWR | O_CLOEXEC));
    if (!result.file_) return std::nullopt;
    if (isUnused(result.file_)) {
        result.discard();
        errno = ENOENT;
        return std::nullopt;
    }
    if (!lockFile(result.file_, LOCK_SH) || !result.map(size)) return std::nullopt;
    return result;
}

/// Behind the gate: takes an unused file away.
void NamedFile::discard() {
    unlink(path_.c_str());
    file_.reset();
}

bool NamedFile::map(std::size_t size) {
    struct stat facts {};
    if (fstat(file_.get(), &facts) < 0) return false;
    if (static_cast<std::size_t>(facts.st_size) < size) {
        errno = EINVAL;
        return false;
    }
    // A mapping keeps the lock of its descriptor, and the kernel may free it well after its process has died.
    const Descriptor unlocked(::open(path_.c_str(), O_RDWR | O_CLOEXEC));
    void* memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, unlocked.get(), 0);
    if (memory == MAP_FAILED) return false;
    bytes_ = {static_cast<std::byte*>(memory), size};
    return true;
}

NamedFile::NamedFile(NamedFile&& other) noexcept
    : path_(std::move(other.path_)),
      file_(std::move(other.file_)),
      bytes_(std::exchange(other.bytes_, {})),
      isNew_(other.isNew_) {}

NamedFile& NamedFile::operator=(NamedFile&& other) noexcept {
    std::swap(path_, other.path_);
    std::swap(file_, other.file_);
    std::swap(bytes_, other.bytes_);
    std::swap(isNew_, other.isNew_);
    return *this;
}

NamedFile::~NamedFile() {
    const int error = errno;  // A caller may still want to know why it failed.
    if (!bytes_.empty()) munmap(bytes_.data(), bytes_.size());
    if (file_) {
        const Descriptor gate = enterGate(path_.parent_path());
        if (gate && isUnused(file_)) discard();
    }
    errno = error;
}

}  // namespace platform

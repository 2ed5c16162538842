#include "platform/system/mapped_file.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>

#include "platform/linux/system/descriptor.h"

namespace platform {

MappedFile::MappedFile(const std::filesystem::path& file) {
    // Without O_NONBLOCK a named pipe would make it wait for a writer.
    const Descriptor descriptor(::open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    struct stat facts {};
    if (!descriptor || ::fstat(descriptor.get(), &facts) != 0 || facts.st_size <= 0) return;
    const auto size = static_cast<std::size_t>(facts.st_size);
    void* begin = ::mmap(nullptr, size, PROT_READ, MAP_SHARED, descriptor.get(), 0);
    if (begin != MAP_FAILED) content_ = {static_cast<const std::byte*>(begin), size};
}

MappedFile::~MappedFile() {
    if (!content_.empty()) ::munmap(const_cast<std::byte*>(content_.data()), content_.size());
}

}  // namespace platform

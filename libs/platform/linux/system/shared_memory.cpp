#include "platform/system/shared_memory.h"

#include "platform/linux/system/named_file.h"

namespace platform {

struct SharedMemory::State {
    NamedFile file;
};

std::optional<SharedMemory> SharedMemory::createOrOpen(const std::string& name, std::size_t size,
                                                       const AccessRule& /*access*/) {
    auto file = NamedFile::createOrOpen(name, size);
    if (!file) return std::nullopt;
    return SharedMemory(std::make_unique<State>(std::move(*file)));
}

std::optional<SharedMemory> SharedMemory::open(const std::string& name, std::size_t size) {
    auto file = NamedFile::open(name, size);
    if (!file) return std::nullopt;
    return SharedMemory(std::make_unique<State>(std::move(*file)));
}

SharedMemory::SharedMemory(std::unique_ptr<State> state) : state_(std::move(state)) {}
SharedMemory::SharedMemory(SharedMemory&&) noexcept = default;
SharedMemory& SharedMemory::operator=(SharedMemory&&) noexcept = default;
SharedMemory::~SharedMemory() = default;

std::span<std::byte> SharedMemory::bytes() const {
    return state_->file.bytes();
}

}  // namespace platform

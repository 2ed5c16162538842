/*
 * Lays out shared memory as a page of marks and kSlots slots of equal size. create() makes the
 * memory, and map() opens it again from a descriptor. Both derive the slots from the total size
 * alone, so the two sides agree on each offset.
 */
#include "platform/simulated/devices/frame_memory.h"

#include <utility>

#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform::simulated {
namespace {

constexpr std::size_t kPage = 4096;  // The first one holds the marks, the slots follow.

std::byte* mapWhole(int memory, std::size_t size) {
    void* begin = ::mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, memory, 0);
    return begin == MAP_FAILED ? nullptr : static_cast<std::byte*>(begin);
}

}  // namespace

FrameMemory::FrameMemory(Descriptor memory, std::byte* begin, std::size_t size)
    : memory_(std::move(memory)), begin_(begin), size_(size) {}

// The null left behind keeps the other's destructor from unmapping memory that this object now
// owns.
FrameMemory::FrameMemory(FrameMemory&& other) noexcept
    : memory_(std::move(other.memory_)), begin_(std::exchange(other.begin_, nullptr)), size_(other.size_) {}

FrameMemory::~FrameMemory() {
    if (begin_) ::munmap(begin_, size_);
}

std::optional<FrameMemory> FrameMemory::create(std::size_t slotBytes) {
    Descriptor memory(::memfd_create("camera pictures", MFD_CLOEXEC));
    // Slots are rounded up to whole pages: 5000 bytes take 8192, which makes 4096 + 4 * 8192 =
    // 36864 in all.
    const std::size_t size = kPage + kSlots * ((slotBytes + kPage - 1) / kPage * kPage);
    if (!memory || ::ftruncate(memory.get(), static_cast<off_t>(size)) != 0) return std::nullopt;
    std::byte* begin = mapWhole(memory.get(), size);
    if (!begin) return std::nullopt;
    return FrameMemory(std::move(memory), begin, size);
}

std::optional<FrameMemory> FrameMemory::map(Descriptor memory) {
    struct stat facts {};
    if (!memory || ::fstat(memory.get(), &facts) != 0) return std::nullopt;
    const auto size = static_cast<std::size_t>(facts.st_size);
    // Memory of one page or less has no room for slots, and below a page the subtraction in slot()
    // would wrap around.
    std::byte* begin = size > kPage ? mapWhole(memory.get(), size) : nullptr;
    if (!begin) return std::nullopt;
    return FrameMemory(std::move(memory), begin, size);
}

std::span<std::byte> FrameMemory::slot(std::size_t index) const {
    // For 36864 bytes this gives 8192, so slot 1 begins at 12288. The index isn't checked and must
    // be below kSlots.
    const std::size_t bytes = (size_ - kPage) / kSlots;
    return {begin_ + kPage + index * bytes, bytes};
}

std::atomic<std::uint32_t>& FrameMemory::taken(std::size_t index) const {
    // The marks lie side by side at the start of the first page. New memory is filled with zeros,
    // so all slots begin as free.
    return reinterpret_cast<std::atomic<std::uint32_t>*>(begin_)[index];
}

}  // namespace platform::simulated

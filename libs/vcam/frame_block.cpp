/*
 * Opens the shared picture block with its mutex and, where there is one, the block that holds the
 * time of writing. Both public ways to open go through the private open(), which differs only by
 * the block's name; read() then lends the bytes out under the mutex.
 */
#include "vcam/frame_block.h"

#include <array>
#include <cerrno>
#include <cstdint>
#include <cstring>

#include "platform/system/process.h"

namespace korva::vcam {

// YUY2 alternates brightness and colour bytes, and 0x80 is neutral colour, so zeros alone would
// not be black. The rest is the pattern's beginning: 20 bytes take one full copy and 4 bytes.
void FillBlackYuy2(std::span<std::byte> buffer) {
    constexpr std::array<std::uint8_t, 16> kBlack{0, 0x80, 0, 0x80, 0, 0x80, 0, 0x80,
                                                  0, 0x80, 0, 0x80, 0, 0x80, 0, 0x80};
    std::byte* next = buffer.data();
    std::size_t left = buffer.size();
    for (; left >= kBlack.size(); left -= kBlack.size(), next += kBlack.size())
        std::memcpy(next, kBlack.data(), kBlack.size());
    if (left > 0) std::memcpy(next, kBlack.data(), left);
}

std::string frame_block::plainName(const std::string& process) {
    return kName + ("Plain" + process);
}

std::string frame_block::timeName(const std::string& block) {
    return block + "Time";
}

std::optional<FrameBlockReader> FrameBlockReader::open(int* mutexError) {
    return open(frame_block::kName, mutexError);
}

std::optional<FrameBlockReader> FrameBlockReader::openPlain() {
    auto reader = open(frame_block::plainName(std::to_string(platform::ownProcessId())), nullptr);
    // It is still empty when there was no picture yet.
    const bool filled = reader && reader->memory_.bytes()[frame_block::kMarkerAt] == frame_block::kLiveMarker;
    return filled ? std::move(reader) : std::nullopt;
}

std::optional<FrameBlockReader> FrameBlockReader::open(const std::string& name, int* mutexError) {
    auto memory = platform::SharedMemory::open(name, frame_block::kSize);
    if (!memory) return std::nullopt;
    auto mutex = platform::NamedMutex::create(frame_block::kMutex, {.everyLocalUser = true});
    // Only a failed mutex sets the number; a missing block leaves it untouched, so the caller can
    // tell the two apart. It is read at once, before another call can change errno.
    if (!mutex && mutexError) *mutexError = errno;
    if (!mutex) return std::nullopt;
    auto time =
        platform::SharedMemory::open(frame_block::timeName(name), sizeof(frame_block::Clock::time_point));
    return FrameBlockReader(std::move(*memory), std::move(time), std::move(*mutex));
}

FrameBlockReader::FrameBlockReader(platform::SharedMemory memory, std::optional<platform::SharedMemory> time,
                                   platform::NamedMutex mutex)
    : memory_(std::move(memory)), time_(std::move(time)), mutex_(std::move(mutex)) {}

// `use` runs with the mutex held, so it should be short, and written() still tells of the previous
// read during it. A failed read leaves that time unchanged.
bool FrameBlockReader::read(std::chrono::milliseconds time,
                            const std::function<void(std::span<const std::byte>)>& use) {
    const auto lock = mutex_.lock(time);
    // An abandoned mutex is held by this process all the same, so it is used and unlocked like any
    // other.
    if (lock != platform::MutexLock::Acquired && lock != platform::MutexLock::AcquiredAbandoned) return false;
    use(memory_.bytes());
    if (time_) std::memcpy(&written_, time_->bytes().data(), sizeof written_);
    mutex_.unlock();
    return true;
}

}  // namespace korva::vcam

#include "vcam/frame_block.h"

namespace korva::vcam {

std::optional<FrameBlockReader> FrameBlockReader::open() {
    auto memory = platform::SharedMemory::open(frame_block::kName, frame_block::kSize);
    if (!memory) return std::nullopt;
    auto mutex = platform::NamedMutex::create(frame_block::kMutex, false, {.everyLocalUser = true});
    if (!mutex) return std::nullopt;
    return FrameBlockReader(std::move(*memory), std::move(*mutex));
}

FrameBlockReader::FrameBlockReader(platform::SharedMemory memory, platform::NamedMutex mutex)
    : memory_(std::move(memory)), mutex_(std::move(mutex)) {}

bool FrameBlockReader::read(std::chrono::milliseconds time,
                            const std::function<void(std::span<const std::byte>)>& use) {
    const auto lock = mutex_.lock(time);
    if (lock != platform::MutexLock::Acquired && lock != platform::MutexLock::AcquiredAbandoned) return false;
    use(memory_.bytes());
    mutex_.unlock();
    return true;
}

}  // namespace korva::vcam

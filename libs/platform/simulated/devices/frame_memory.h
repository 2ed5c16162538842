#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "platform/simulated/devices/camera_link.h"

namespace platform::simulated {

/// Memory that a streaming camera shares with the program that receives its pictures: the camera writes each
/// picture where the receiver reads it. A slot belongs to the receiver from the message that names it until
/// it sets it free.
class FrameMemory {
public:
    static constexpr std::size_t kSlots = 4;

    static std::optional<FrameMemory> create(std::size_t slotBytes);
    static std::optional<FrameMemory> map(Descriptor memory);
    FrameMemory(FrameMemory&& other) noexcept;
    FrameMemory& operator=(FrameMemory&&) = delete;
    ~FrameMemory();

    int descriptor() const { return memory_.get(); }
    std::span<std::byte> slot(std::size_t index) const;
    /// True while the receiver has the slot.
    std::atomic<std::uint32_t>& taken(std::size_t index) const;

private:
    FrameMemory(Descriptor memory, std::byte* begin, std::size_t size);

    Descriptor memory_;
    std::byte* begin_ = nullptr;
    std::size_t size_ = 0;
};

}  // namespace platform::simulated

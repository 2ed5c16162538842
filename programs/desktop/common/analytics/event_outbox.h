#pragma once

#include <filesystem>
#include <span>
#include <vector>

#include "foundation/event_service.h"

namespace Webcam {

/// The events that the service hasn't taken yet, oldest first. They outlast the program in a file, a JSON
/// line each. For one thread.
class EventOutbox {
public:
    /// Beyond this the oldest are dropped, so that a PC without a network doesn't fill its disk.
    static constexpr std::size_t kCapacity = 1000;

    /// Reads what earlier runs left in the folder, and skips lines that are damaged.
    explicit EventOutbox(const std::filesystem::path& folder);
    /// Deletes what earlier runs left in the folder.
    static void discard(const std::filesystem::path& folder);

    [[nodiscard]] std::span<const event_service::Event> events() const { return events_; }
    void append(std::span<const event_service::Event> events);
    void removeOldest(std::size_t count);

private:
    const std::filesystem::path file_;
    std::vector<event_service::Event> events_;
};

}  // namespace Webcam

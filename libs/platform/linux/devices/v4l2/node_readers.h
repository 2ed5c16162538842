#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <stop_token>

#include "platform/linux/system/file_events.h"

namespace platform::v4l2 {

/// Counts who has a device open, as they open and close its node. The user's programs that had it open
/// before count as one, until all have closed it.
class NodeReaders {
public:
    explicit NodeReaders(const std::filesystem::path& node);

    /// False when the node can't be watched; errno then tells why.
    explicit operator bool() const { return ownWatch_ >= 0; }

    /// Until the node has been open for longer than a look at it takes. False when it was stopped.
    [[nodiscard]] bool waitForOne(const std::stop_token& stop);
    /// Or until `enough` says so, which is asked after each coming and going but those of a mere look.
    void waitForNone(const std::function<bool()>& enough, const std::stop_token& stop);
    /// Whether one of the user's other programs has it open now. Whoever comes and goes is counted here too.
    [[nodiscard]] bool includeUsersOwn();

private:
    using Clock = std::chrono::steady_clock;

    /// Where nobody is left, the last to close it may not have been one of those who are counted.
    void findEarlierOne();
    [[nodiscard]] bool isOpenByUser() const;
    /// False when nobody came or went since the last time.
    bool count();

    const std::filesystem::path node_;
    FileEvents events_;
    int ownWatch_ = -1;
    int readers_ = 0;
    Clock::time_point openSince_;
};

}  // namespace platform::v4l2

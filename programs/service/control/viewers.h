#pragma once

#include <cstddef>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "platform/system/clock.h"
#include "service/stages/camera_config.h"

namespace korva::vcam {

inline constexpr std::size_t kLongestClientName = 64;

/// The process of a client, which names itself "PROCESS-THREAD" or "PROCESS".
std::string processOf(const std::string& client);

/// The processes that have the virtual camera open, and the size that each wants. One of them may be several
/// clients: it beats from other threads than the one that asks for a size. For one thread at a time.
class Viewers {
public:
    using Time = platform::clock::Duration;

    /// The first one that beats has started the service with this size.
    explicit Viewers(const VideoResolution& first) : first_(first) {}

    /// A client's name comes from outside: only its beginning counts, and only so many are remembered.
    void beat(const std::string& client, Time now);
    /// Returns the size that all get from now on.
    VideoResolution want(const std::string& client, const VideoResolution& size);
    /// The process of the program that sets the effects. Its preview follows the others: what it wants counts
    /// only while nobody else is there.
    void setProgram(const std::string& process);

    void close(const std::string& client);
    /// Those who haven't been heard for too long.
    void closeSilent(Time now);
    /// When that is next due.
    [[nodiscard]] std::optional<Time> nextSilence() const;

    /// They couldn't be heard: each has its whole time anew.
    void postpone(Time now);

    [[nodiscard]] bool any(Time now) const;
    /// Besides the program that sets the effects. Nothing while the last one to come may be that program: it
    /// asks every second.
    [[nodiscard]] std::optional<bool> hasOthers(Time now) const;
    /// What the newest of those who want one wants.
    [[nodiscard]] std::optional<VideoResolution> size() const;

private:
    struct Wish {
        std::string process;
        VideoResolution size;
    };
    [[nodiscard]] bool isThere(const std::string& process) const;

    std::optional<VideoResolution> first_;
    std::optional<Time> cameAt_;  ///< The last process that did, and the program hasn't asked since.
    std::map<std::string, Time> lastBeats_;
    /// The program's first, then the newest last. A process may want a size before it beats.
    std::vector<Wish> wishes_;
    std::string program_;
};

}  // namespace korva::vcam

#pragma once

#include <atomic>
#include <chrono>
#include <map>
#include <string>
#include <string_view>

#include "foundation/log.h"
#include "platform/system/clock.h"

/// LOG_RARELY(LOG_I()) << "map size: " << size;
/// For a line that would come with each frame: it is written once in ten seconds at most.
#define LOG_RARELY(line)                       \
    for (bool due =                            \
             [] {                              \
                 static qelog::RareLine place; \
                 return place.takeTurn();      \
             }();                              \
         due; due = false)                     \
    line

namespace qelog {

inline constexpr std::chrono::seconds kRepeatPause{10};

/// One place in the code that logs rarely. Any thread.
class RareLine {
public:
    /// True the first time, and again when the pause is over.
    [[nodiscard]] bool takeTurn();

private:
    std::atomic<platform::clock::Duration> nextTurn_{platform::clock::Duration::min()};
};

/// For work that is done in rounds, and may fail in the same way each time. A line that also came in the
/// round before is written once in ten seconds at most, whichever library it comes from. Lines that differ
/// only in their numbers count as the same.
class RepeatFilter {
public:
    /// While it lives, the calling thread does a round of the filter's work. Any thread, but one at a time.
    class Round {
    public:
        explicit Round(RepeatFilter& filter);
        ~Round();
        Round(const Round&) = delete;
        Round& operator=(const Round&) = delete;
    };

    /// Asked by the log for each line: false when the calling thread's filter holds it back.
    [[nodiscard]] static bool admits(std::string_view line);

private:
    /// When each line was last written.
    using Lines = std::map<std::string, platform::clock::Duration>;

    Lines thisRound_;
    Lines roundBefore_;
};

}  // namespace qelog

#pragma once

#include <QImage>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "support/scratch_pc.h"
#include "support/tool_process.h"

/// A video application that holds the virtual camera, and a look at every picture that it gets. The simulated
/// camera must show its own room or its green screen. An overlay that is looked for is magenta and stands in
/// the middle.
class WatchedCall {
public:
    explicit WatchedCall(const ScratchPc& pc);
    ~WatchedCall();

    struct Pictures {
        int all = 0;
        int fresh = 0;     ///< They differ from the one before.
        int lit = 0;       ///< They aren't black.
        int bare = 0;      ///< They show the room as the camera does.
        int withWall = 0;  ///< They show the room's wall, sharp or blurred: more of it than a whiteboard has.
        int withoutOverlay = 0;  ///< Black ones don't count.
        int longestStill = 0;    ///< So many came one after the other and were the same; a second has 30.
    };
    /// Since the last call of it.
    [[nodiscard]] Pictures take();
    [[nodiscard]] Pictures soFar() const;
    /// The newest picture; null before the first one.
    [[nodiscard]] QImage picture() const;
    /// The first pictures of each kind that follow are kept under this name in the folder that the variable
    /// SCREENSHOTS names.
    void name(const std::string& deed);

private:
    void watch();
    void keep(std::span<const std::uint8_t> picture, const std::string& why);

    const std::string pipe_;
    mutable std::mutex lock_;  ///< Guards the next group.
    Pictures pictures_;
    std::vector<std::uint8_t> newest_;
    std::string deed_;
    std::map<std::string, int> kept_;

    std::optional<ToolProcess> application_;
    std::thread watching_;
};

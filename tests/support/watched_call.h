#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <thread>

#include "support/scratch_pc.h"
#include "support/tool_process.h"

/// A video application that holds the virtual camera, and a look at every picture that it gets. The simulated
/// camera must show its own room or its green screen.
class WatchedCall {
public:
    explicit WatchedCall(const ScratchPc& pc);
    ~WatchedCall();

    struct Pictures {
        int all = 0;
        int fresh = 0;  ///< They differ from the one before.
        int bare = 0;   ///< They show the room as the camera does.
    };
    /// Since the last call of it.
    [[nodiscard]] Pictures take();
    [[nodiscard]] Pictures soFar() const;
    /// Bare pictures are kept under this name in the folder that the variable SCREENSHOTS names: the first
    /// ones of each name.
    void name(const std::string& deed);

private:
    void watch();
    void keep(std::span<const std::uint8_t> picture);

    const std::string pipe_;
    mutable std::mutex lock_;  ///< Guards the next group.
    Pictures pictures_;
    std::string deed_;
    int kept_ = 0;

    std::optional<ToolProcess> application_;
    std::thread watching_;
};

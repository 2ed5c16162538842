#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <string>

#include "platform/system/clock.h"
#include "service/session/frame_sink.h"

namespace korva::vcam {

/// The camera's bare picture for the one process that asks for it, beside that of all others
/// (vcam/frame_block.h). Any thread.
class PlainPicture {
public:
    /// Holds for kLongestEffectPause. Returns when the process has a picture that is younger than this call;
    /// false when none comes within a second.
    bool show(const std::string& process);
    void end(const std::string& process);
    void write(const AVFrame& picture, int modeIndex);
    /// To be called from time to time while no pictures come: the last one may stay no longer than others.
    void endUnlessRenewed();

private:
    std::mutex lock_;
    std::condition_variable written_;
    std::string process_;
    std::optional<FrameSink> sink_;  ///< While somebody asks.
    platform::clock::Duration end_{};
    int pictures_ = 0;
};

}  // namespace korva::vcam

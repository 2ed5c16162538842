#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "platform/devices/audio_capture.h"

namespace platform {

/// How loud a microphone is for this program, 0 to 1. Any thread may call.
class AudioVolume {
public:
    /// `onChange` hears of every change, on a thread of its own, which mustn't wait for the one that destroys
    /// the object. Nothing, and why, on failure.
    static std::unique_ptr<AudioVolume> open(const std::string& id, std::function<void()> onChange,
                                             AudioFailure& failure);
    virtual ~AudioVolume() = default;

    virtual std::optional<float> get() = 0;
    virtual bool set(float volume) = 0;
};

}  // namespace platform

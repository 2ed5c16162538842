#pragma once

#include <cstdint>

#include "platform/devices/audio_endpoint.h"

namespace platform {

/// All that one process plays to a loudspeaker, or records from a microphone.
struct AudioSession {
    /// The same while the session lasts. Several processes may have the same one.
    std::string identifier;
    /// 0 for the system's own sounds.
    std::uint32_t processId = 0;
    AudioSource endpoint = AudioSource::Microphone;
    std::optional<std::string> deviceName;
    /// Whether sound flows. A session may also simply vanish when it stops.
    bool active = false;
};

/// One thread at a time uses it.
class AudioSessions {
public:
    /// `onChange` tells, on a thread of its own, that the list may have changed. It may miss a change, and is
    /// never running after the object is destroyed. Null, with the reason in `failure`, when the system can't
    /// tell of sessions.
    [[nodiscard]] static std::unique_ptr<AudioSessions> open(std::function<void()> onChange,
                                                             DeviceResult& failure);
    virtual ~AudioSessions() = default;

    /// Without those that can't be read. It waits for the sound system, for some seconds at worst.
    [[nodiscard]] virtual std::vector<AudioSession> list() = 0;
};

}  // namespace platform

#pragma once

#include <chrono>
#include <cstddef>
#include <memory>
#include <span>
#include <string>

#include "platform/devices/audio_endpoint.h"

namespace platform {

/// Some sound; the data is valid until the next read.
struct AudioPacket {
    std::span<const std::byte> data;
    int frames = 0;
    bool silent = false;  ///< Take it as silence, whatever the data holds.
};

/// What went wrong: the step in the system's own words ("Get device"), and its result.
struct AudioFailure {
    const char* step = "";
    DeviceResult result = device_result::kFailed;
};

/// Sound of one endpoint as it arrives; any number of programs may listen to it. One thread uses the object.
class AudioCapture {
public:
    /// Opens the endpoint of this id, the default one when it is empty. Nothing, and why, on failure.
    static std::unique_ptr<AudioCapture> open(AudioSource source, const std::string& id,
                                              AudioFailure& failure);
    virtual ~AudioCapture() = default;

    virtual const AudioFormat& format() const = 0;

    enum class Read {
        Samples,
        Nothing,  ///< No sound arrived in time. A loudspeaker may deliver none while nothing plays.
        Failed,   ///< The device is gone; all further reads fail too.
    };
    virtual Read read(AudioPacket& packet, std::chrono::milliseconds wait) = 0;
};

}  // namespace platform

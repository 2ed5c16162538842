#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/devices/device_result.h"

/// Where sound comes from.
namespace platform {

enum class AudioSource {
    Microphone,
    Loudspeaker,  ///< What the PC plays on it, not what it could record.
};

/// Samples as all programs that share an endpoint get them, interleaved.
struct AudioFormat {
    enum class Samples { Integer, Float } samples = Samples::Integer;
    int bits = 0;
    int channels = 0;
    int rate = 0;

    int frameBytes() const { return bits / 8 * channels; }
};

struct AudioEndpoint {
    std::string id;  ///< The same after the device was plugged in again.
    std::optional<std::string> friendlyName;
    std::optional<AudioFormat> format;  ///< Missing when it can't be read.
    std::string camera;  ///< The display name of the video input that is built into the same device, if any.
};

/// Appends the endpoints that are plugged in, in the system's order; none is no failure.
DeviceResult listAudioEndpoints(AudioSource source, std::vector<AudioEndpoint>& endpoints);

/// Tells, while it lives, that another endpoint of the kind has become the system's default. The call comes
/// on a thread of its own, which mustn't wait for the one that destroys the watch.
class DefaultAudioWatch {
public:
    static std::unique_ptr<DefaultAudioWatch> create(AudioSource source, std::function<void()> onChange);
    virtual ~DefaultAudioWatch() = default;
};

}  // namespace platform

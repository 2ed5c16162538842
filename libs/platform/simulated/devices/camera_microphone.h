#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

/// The microphones of simulated cameras, which come and go with them. The sound layer lists them beside its
/// own.
namespace platform::simulated {

struct CameraMicrophoneEntry {
    std::string name;    ///< As "Microphone (Korvel Ostrel 2C Pro)".
    std::string id;      ///< Opens it; the same after the camera was plugged in again.
    std::string camera;  ///< Its display name.
};
std::vector<CameraMicrophoneEntry> listCameraMicrophones();

/// A beep of 0.1 s at the beginning of each second, in time with the flash in the camera's picture, over
/// quiet noise.
class CameraMicrophone {
public:
    static constexpr int kRate = 48000;

    enum class Read {
        Samples,
        Nothing,  ///< No sound came within the time.
        Gone,     ///< The camera was unplugged.
    };

    /// Nothing when the microphone isn't there. Any number of programs may listen at once.
    static std::unique_ptr<CameraMicrophone> open(const std::string& id, int channels);
    virtual ~CameraMicrophone() = default;

    /// Waits for the next 10 ms of sound: interleaved samples, and when the first was heard, on the clock of
    /// the pictures' times (100 ns, the machine's steady clock).
    virtual Read read(std::vector<std::int16_t>& samples, std::int64_t& time, int waitMilliseconds) = 0;
};

}  // namespace platform::simulated

#pragma once

#include <string>

namespace platform {

/// Empty when the user's privacy settings let this program hear the microphone. Else the key of a text that
/// tells where to allow it: "record_failed_tip_because_audio_device_right_win10" or
/// "record_failed_tip_because_audio_device_right_win11".
[[nodiscard]] std::string microphoneRefusal();

}  // namespace platform

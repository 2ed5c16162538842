#pragma once

#include <string>

namespace platform {

/// Empty when the user's privacy settings let this program hear the microphone. Else the key of a text that
/// tells where to allow it.
[[nodiscard]] std::string microphoneRefusal();

}  // namespace platform

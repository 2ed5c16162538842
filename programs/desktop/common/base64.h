#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace Webcam {

/// The bytes of standard Base64 text, up to its first "=" or foreign character. Padding isn't needed.
std::vector<std::uint8_t> Base64Decode(std::string_view text);

}  // namespace Webcam

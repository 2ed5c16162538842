#include "platform/system/http.h"

namespace platform::http {

std::string escaped(std::string_view text, std::string_view kept) {
    constexpr std::string_view kPlain = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz-._~";
    constexpr std::string_view kHexDigits = kPlain.substr(0, 16);
    std::string result;
    for (const char character : text) {
        const auto byte = static_cast<unsigned char>(character);
        if (kPlain.find(character) != kPlain.npos || kept.find(character) != kept.npos) {
            result += character;
        } else {
            result += {'%', kHexDigits[byte / 16], kHexDigits[byte % 16]};
        }
    }
    return result;
}

}  // namespace platform::http

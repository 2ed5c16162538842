#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "platform/devices/video_input.h"

/// Takes the place of the platform's cameras in this program: what a camera answers stands in the test, byte
/// for byte, and what it is sent can be read as text. Controls are named like "A22", bytes are in
/// hexadecimal.
struct ScriptedCamera {
    std::map<std::string, std::vector<std::string>> replies;  ///< In turn; the last one stays.
    std::map<std::string, std::size_t> lengths;               ///< Else that of the next reply, or 255.
    std::set<std::string> refused;                            ///< Writes, as they stand in `writes`.
    std::vector<std::string> writes;                          ///< As "A22 ff0a0001".
    std::map<std::int32_t, std::int32_t> standard;            ///< Values of the numbered controls.

    static std::string hex(std::span<const std::byte> bytes) {
        std::string text;
        for (const std::byte byte : bytes) {
            text += "0123456789abcdef"[std::to_integer<int>(byte) >> 4];
            text += "0123456789abcdef"[std::to_integer<int>(byte) & 15];
        }
        return text;
    }
    static std::vector<std::byte> bytes(const std::string& hex) {
        std::vector<std::byte> bytes;
        for (std::size_t i = 0; i + 1 < hex.size(); i += 2) {
            bytes.push_back(static_cast<std::byte>(std::stoi(hex.substr(i, 2), nullptr, 16)));
        }
        return bytes;
    }
};

/// The one that this program's library finds, under the system's names `inputs`.
extern ScriptedCamera camera;
extern std::vector<platform::VideoInputEntry> inputs;

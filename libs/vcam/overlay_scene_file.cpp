/*
 * Names, reads and writes the file with a camera's overlay scene. The path is made of the cleaned
 * serial number and the name of the aspect, so each aspect of a camera has a scene of its own.
 */
#include "vcam/overlay_scene_file.h"

#include <algorithm>
#include <fstream>

#include "foundation/files.h"
#include "foundation/paths.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

std::string GetOverlayAspectName(int width, int height) {
    const auto is = [=](int w, int h) { return width == w && height == h; };
    // The padded portrait sizes count as what they stand for.
    if (width * 16 == height * 9 || is(1088, 1920) || is(736, 1280) || is(2176, 3840)) return "9_16";
    if (width * 3 == height * 4) return "4_3";
    if (width * 4 == height * 3) return "3_4";
    // Every other size also counts as wide.
    return "16_9";
}

std::string serialForFileName(std::string serial) {
    const auto isUnfit = [](char c) {
        const bool letter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
        return !letter && (c < '0' || c > '9') && c != '-' && c != '_' && c != '.';
    };
    std::ranges::replace_if(serial, isUnfit, '_');
    // Keeps the name from beginning with a dot: "../a" has become ".._a" above and ends as "_._a".
    if (serial.starts_with('.')) serial.front() = '_';
    return serial;
}

std::filesystem::path OverlaySceneFile(const std::string& serial, const std::string& aspect) {
    if (serial.empty()) return {};
    // The wide aspect has no suffix: serial "S1" gives "S1_overlay_scene.pb", and with "9_16" it
    // gives "S1_overlay_scene_9_16.pb".
    const std::string suffix = aspect == "16_9" ? "" : "_" + aspect;
    return WinPathUtil::GetAppDataDirectory() / "overlay" /
           (serialForFileName(serial) + "_overlay_scene" + suffix + ".pb");
}

OverlaySceneRead ReadOverlayScene(const std::filesystem::path& path, OverlayScene& scene) {
    std::ifstream file(path, std::ios::binary);
    if (!file) return OverlaySceneRead::NoFile;
    // The partial parse accepts missing required fields, so they are checked separately. After
    // Damaged the scene may hold part of the file; after NoFile it is untouched.
    const bool parsed = scene.ParsePartialFromIstream(&file) && scene.IsInitialized();
    return parsed ? OverlaySceneRead::Ok : OverlaySceneRead::Damaged;
}

bool WriteOverlayScene(const std::filesystem::path& path, const OverlayScene& scene) {
    return files::replace(path, scene.SerializePartialAsString());
}

}  // namespace korva::vcam

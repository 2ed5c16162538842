#pragma once

#include <filesystem>
#include <string>

class OverlayScene;

/// The overlays of a camera, one file for each shape of its picture. The desktop program writes them.
namespace korva::vcam {

/// "16_9", "9_16", "4_3" or "3_4"; any other shape counts as "16_9".
std::string GetOverlayAspectName(int width, int height);

/// A camera's serial number as the beginning of a file name. Any device can claim any serial number, so all
/// but letters, digits, "-", "_" and "." becomes "_", and so does a dot at the start.
std::string serialForFileName(std::string serial);

/// Empty for an empty serial number.
std::filesystem::path OverlaySceneFile(const std::string& serial, const std::string& aspect);

enum class OverlaySceneRead { Ok, NoFile, Damaged };
OverlaySceneRead ReadOverlayScene(const std::filesystem::path& file, OverlayScene& scene);
/// Replaces the file whole. False when it can't be written; the old one then stays.
bool WriteOverlayScene(const std::filesystem::path& file, const OverlayScene& scene);

}  // namespace korva::vcam

#pragma once

#include <QByteArray>
#include <optional>
#include <vector>

#include "desktop/camera/presets/preset_scene.h"

/// The form of a camera's project file, which keeps its presets. Nothing is returned for text that isn't one.
namespace Webcam::project_file {

std::optional<std::vector<PresetSceneInfo>> read(const QByteArray& text);
/// The file of earlier versions of the program: names and positions alone.
std::optional<std::vector<PresetSceneInfo>> readOldVersion(const QByteArray& text);
QByteArray write(const QString& serial, const std::vector<PresetSceneInfo>& scenes);

}  // namespace Webcam::project_file

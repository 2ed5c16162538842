#pragma once

#include <QString>

/// The backgrounds that come with the program: pictures first, then videos.
namespace Webcam {

inline constexpr int kBuiltinBackgrounds = 15;

/// The folder "Resources" beside the program.
[[nodiscard]] QString resourcesFolder();
[[nodiscard]] bool isBuiltinVideo(int id);
[[nodiscard]] QString builtinBackgroundFile(int id);
[[nodiscard]] QString builtinThumbnailFile(int id);

/// Most built-in pictures have a second file for upright output. Gives the file of the wanted orientation if
/// there is one, and else the path as it is.
[[nodiscard]] QString AdjustBackgroundPathForResolution(const QString& path, int id, bool vertical);
/// The two videos had other numbers in older versions, which stored settings and presets may still name.
[[nodiscard]] QString MapLegacyDefaultVideo(const QString& path);

}  // namespace Webcam

#pragma once

#include <cstdint>
#include <string>
#include <string_view>

enum ControlType : int;

namespace korva::vcam {

struct VirtualCamParam;

/// The kinds of blur, by the numbers that the file, the service's messages and the views use.
enum BlurMode : std::int32_t { kStandardBlur = 0, kGpuBlur = 1, kProBlur = 2 };

/// What a green screen is recognised by.
struct ChromaKeyConfig {
    std::string keyColor = "#00ff00";
    std::int32_t similarity = 77;
    std::int32_t smoothness = 9;
    std::int32_t spill = 10;
    std::int32_t edgeEnhancement = 50;

    bool operator==(const ChromaKeyConfig&) const = default;
};

inline constexpr ControlType kBareRoom{2};  ///< USE_NORMAL.

/// What is behind the person. The settings of what isn't in use are kept, and come back with it.
struct Background {
    /// Others see a person without the room.
    [[nodiscard]] bool hidesRoom() const;
    [[nodiscard]] bool isBlur() const;
    /// A picture or a video is there, with or without a green screen.
    [[nodiscard]] bool isReplaced() const;
    bool operator==(const Background&) const = default;

    /// kBareRoom, USE_BACKGROUND_BLUR, USE_BACKGROUND_REPLACE_IMAGE, USE_BACKGROUND_REPLACE_VIDEO,
    /// USE_CHROMA_KEY, or USE_SMART_WHITEBOARD, which isn't stored.
    ControlType kind = kBareRoom;
    BlurMode blurMode = kStandardBlur;
    std::int32_t strength = 12;  ///< Of the blur mode, 0 to 100. Each mode has its own in the file.
    bool spot = false;
    std::string file;  ///< The picture or video, or the whiteboard's corners.
    ChromaKeyConfig key;
};

[[nodiscard]] bool IsVideoPath(std::string_view path);

/// Where a camera's entry keeps the strength of this mode.
[[nodiscard]] std::int32_t VirtualCamParam::*blurStrengthIn(BlurMode mode);

/// What a camera's entry in the parameter file says.
[[nodiscard]] Background backgroundOf(const VirtualCamParam& param);
/// The other way, after which backgroundOf() gives the same value. Behind a blur or a bare room the entry
/// keeps whether there is a green screen, and loses the background's id in the library; with a replacement
/// the id is the caller's to set. A smart whiteboard changes nothing.
void storeBackground(const Background& background, VirtualCamParam& param);

inline constexpr std::int32_t kUsualBlur = 75;
/// How strong a blur has to be that hides the room in place of that background, no less well than that and
/// the usual one do. 0 where nothing hides it.
[[nodiscard]] std::int32_t hidingStrength(const Background& background);
/// The same with the person mode's blur, which hides most. Its other settings stay for when they are used
/// again.
[[nodiscard]] Background blurred(Background background, std::int32_t strength);

/// The same where it hides the room; else such a blur, unless that strength is 0.
[[nodiscard]] Background hidden(const Background& background, std::int32_t strength);

}  // namespace korva::vcam

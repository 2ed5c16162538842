/*
 * Translates between the flat flags and paths of a camera's entry and one Background value, and
 * works out how strong a blur must be to stand in for it. Reading goes through kindOf(), which
 * ranks flags that may be set together, and fileOf(). storeBackground() sets the flags so that the
 * same ranking finds the same kind again, so the two directions have to change together. The blur
 * helpers work on values alone and leave the entry as it is.
 */
#include "vcam/background.h"

#include <algorithm>
#include <array>

#include "foundation/text.h"
#include "vcam/virtual_cam_param.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

// The header only declares ControlType without its enumerators, so it spells kBareRoom as a
// number; this ties that number to the message's enumerator.
static_assert(kBareRoom == USE_NORMAL);

namespace {

// The first match wins: green screen, picture, video. With enable_backgroup_replace set but none
// of the three, the blur flag still decides.
ControlType kindOf(const VirtualCamParam& param) {
    if (param.enable_backgroup_replace) {
        if (param.chromaKeyEnabled) return USE_CHROMA_KEY;
        if (param.enable_image_replace) return USE_BACKGROUND_REPLACE_IMAGE;
        if (param.enable_video_replace) return USE_BACKGROUND_REPLACE_VIDEO;
    }
    return param.enable_bokeh ? USE_BACKGROUND_BLUR : USE_NORMAL;
}

/// Also while it isn't in use.
std::string fileOf(const VirtualCamParam& param) {
    if (kindOf(param) == USE_CHROMA_KEY) {
        if (!param.backgroundImage.empty()) return param.backgroundImage;
        if (param.enable_video_replace) return param.video_replace_path;
    }
    if (param.enable_image_replace) return param.image_replace_path;
    return param.enable_video_replace ? param.video_replace_path : std::string();
}

void storeFile(const Background& background, VirtualCamParam& param) {
    const ControlType kind = background.kind;
    const std::string& file = background.file;
    // A path that is kept behind a blur sets its flag too, or fileOf() wouldn't find it again.
    // kindOf() ignores that flag while enable_backgroup_replace is off.
    const bool isNamed = background.isReplaced() || !file.empty();
    // A green screen, blur or bare room doesn't tell what the file is, so its path does: a green
    // screen before "a.mp4" sets enable_video_replace and stores the path in both
    // video_replace_path and backgroundImage.
    const bool isVideo =
        kind == USE_BACKGROUND_REPLACE_VIDEO || (kind != USE_BACKGROUND_REPLACE_IMAGE && IsVideoPath(file));
    param.enable_video_replace = isNamed && isVideo;
    param.enable_image_replace = isNamed && !isVideo;
    if (isNamed) (isVideo ? param.video_replace_path : param.image_replace_path) = file;
    if (kind == USE_CHROMA_KEY) param.backgroundImage = file;
}

}  // namespace

bool Background::isReplaced() const {
    return kind == USE_BACKGROUND_REPLACE_IMAGE || kind == USE_BACKGROUND_REPLACE_VIDEO ||
           kind == USE_CHROMA_KEY;
}

bool Background::isBlur() const {
    return kind == USE_BACKGROUND_BLUR;
}

bool Background::hidesRoom() const {
    return isBlur() || isReplaced();
}

bool IsVideoPath(std::string_view path) {
    const std::string lower = text::lowerCase(path);
    return std::ranges::any_of(std::array{".mp4", ".avi", ".mov", ".mkv"},
                               [&](const char* extension) { return lower.find(extension) != lower.npos; });
}

// Any number other than the first two modes' gets the pro strength. Reading and writing both come
// through here, so an unknown mode keeps its strength as well.
std::int32_t VirtualCamParam::*blurStrengthIn(BlurMode mode) {
    if (mode == kStandardBlur) return &VirtualCamParam::blur_radius;
    return mode == kGpuBlur ? &VirtualCamParam::blur_radius_gpu : &VirtualCamParam::blur_radius_pro;
}

Background backgroundOf(const VirtualCamParam& param) {
    const BlurMode mode{param.blur_mode};
    return {.kind = kindOf(param),
            .blurMode = mode,
            .strength = param.*blurStrengthIn(mode),
            .spot = param.enable_spot,
            .file = fileOf(param),
            .key = {.keyColor = param.keyColor,
                    .similarity = param.similarity,
                    .smoothness = param.smoothness,
                    .spill = param.spill,
                    .edgeEnhancement = param.edgeEnhancement}};
}

void storeBackground(const Background& background, VirtualCamParam& param) {
    if (background.kind == USE_SMART_WHITEBOARD) return;
    param.use_virtual_param = background.kind == kBareRoom;
    param.enable_bokeh = background.isBlur();
    param.blur_mode = background.blurMode;
    param.*blurStrengthIn(background.blurMode) = background.strength;
    param.enable_spot = background.spot;

    param.enable_backgroup_replace = background.isReplaced();
    if (background.isReplaced()) {
        // Left alone otherwise, which is harmless to the kind: kindOf() reads it only behind
        // enable_backgroup_replace.
        param.chromaKeyEnabled = background.kind == USE_CHROMA_KEY;
    } else {
        param.blackground_replace_id = -1;
    }
    storeFile(background, param);
    param.keyColor = background.key.keyColor;
    param.similarity = background.key.similarity;
    param.smoothness = background.key.smoothness;
    param.spill = background.key.spill;
    param.edgeEnhancement = background.key.edgeEnhancement;
}

std::int32_t hidingStrength(const Background& background) {
    if (!background.hidesRoom()) return 0;
    // A blur of 90 gives 90, a blur of 12 gives 75, and a picture gives 75, whatever strength is
    // kept with it.
    return std::max(kUsualBlur, background.isBlur() ? background.strength : 0);
}

Background blurred(Background background, std::int32_t strength) {
    background.kind = USE_BACKGROUND_BLUR;
    background.blurMode = kStandardBlur;
    background.strength = strength;
    return background;
}

Background hidden(const Background& background, std::int32_t strength) {
    return background.hidesRoom() || strength == 0 ? background : blurred(background, strength);
}

}  // namespace korva::vcam

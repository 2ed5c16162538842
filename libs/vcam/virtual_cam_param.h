#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "vcam/background.h"
#include "vcam/picture_effects.h"

/// The parameter file: the virtual camera's settings for each camera, and which one the user has used when.
/// The desktop program writes it; the service takes the camera and its effects from there.
namespace korva::vcam {

/// One camera's entry, with the values of a new one. The fields have the names that the file uses. What is
/// behind the person is read and changed as one value (background.h).
struct VirtualCamParam : PictureEffects {
    std::string name;               ///< The camera's display name.
    std::string sn;                 ///< Its serial number.
    bool use_virtual_param = true;  ///< No background effect is chosen.
    bool use_virtual = false;
    bool overlay_enabled = false;
    bool enable_bokeh = false;
    bool enable_spot = false;
    std::int32_t blur_radius = kUsualBlur;  ///< Of the standard blur. Each kind has its own.
    std::int32_t blur_radius_pro = 75;
    std::int32_t blur_radius_gpu = 50;
    bool enable_backgroup_replace = false;
    bool enable_image_replace = false;
    std::string image_replace_path;
    bool enable_video_replace = false;
    std::string video_replace_path;
    std::int32_t blackground_replace_id = -1;
    std::string format_id = "1920x1080P30";
    std::int32_t blur_mode = kStandardBlur;  ///< A new entry has kGpuBlur on machines that can do that.
    bool previewSwitch = false;
    std::int32_t similarity = 77;
    std::int32_t smoothness = 9;
    std::int32_t spill = 10;
    std::int32_t edgeEnhancement = 50;
    bool chromaKeyEnabled = false;
    std::string keyColor = "#00ff00";
    std::string backgroundImage;
    std::int32_t green_similarity = 77;
    std::int32_t green_smoothness = 9;
    std::int32_t green_spill = 10;
    std::int32_t green_edge_enhancement = 50;
    std::int32_t blue_similarity = 33;
    std::int32_t blue_smoothness = 8;
    std::int32_t blue_spill = 10;
    std::int32_t blue_edge_enhancement = 50;
    /// The user's choices of a camera or a background are counted. By the last of these he has come to use
    /// this camera, or set what is behind him there, "none" included; 0 before.
    std::int32_t camera_chosen = 0;
    std::int32_t background_chosen = 0;
    bool isLost = false;  ///< What hideRoom() was called for. It isn't stored.

    bool operator==(const VirtualCamParam&) const = default;
};

std::filesystem::path VirtualCamParamsFile();

/// The first model can't stand behind the virtual camera.
[[nodiscard]] bool feedsVirtualCamera(const VirtualCamParam& camera);

/// Blurs it, in the preview as well: what the user had chosen is lost, and may have hidden it.
void hideRoom(VirtualCamParam& param);

/// There is a file, but it doesn't parse even after 200 ms (somebody may be writing it), or an entry lacks
/// one of the members that the service relies on, or has one of another type. Such an entry hides the room.
[[nodiscard]] bool IsDamaged(const std::filesystem::path& file);

/// All entries in the file's order. A member that is missing or of another type is empty, 0 or false, but for
/// the key colour and the settings of the chroma key, which have a new entry's values. Nothing when there is
/// no file, or no JSON in it.
std::optional<std::vector<VirtualCamParam>> ReadVirtualCamParams(const std::filesystem::path& file);
/// Replaces the file whole, as soon as that outlives a power failure, so not on a thread for which somebody
/// waits. Where it can't be replaced, as on a full disk, it is overwritten. False when that fails too.
bool WriteVirtualCamParams(const std::filesystem::path& file, std::span<const VirtualCamParam> params);

/// All entries that the service can use, as it takes them, from a file that may be written at this moment.
/// Without a choice the last one counts as used last. One entry without a name, which hides the room, if the
/// file doesn't parse.
[[nodiscard]] std::vector<VirtualCamParam> ReadStoredCameras(const std::filesystem::path& file);

}  // namespace korva::vcam

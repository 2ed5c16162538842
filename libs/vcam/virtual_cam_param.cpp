#include "vcam/virtual_cam_param.h"

#include <algorithm>
#include <functional>

#include <nlohmann/json.hpp>

#include "foundation/files.h"
#include "foundation/json_number.h"
#include "foundation/log.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "platform/system/clock.h"
#include "vcam/picture_effect_row.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

namespace {

using json_number::integerOf;
using nlohmann::json;
using namespace std::chrono_literals;

/// What the service wants with a member. A file that lacks one it needs is damaged.
enum class Service { Ignores, Takes, Needs };
using enum Service;

/// Calls `each` with each member's name and value, what the service wants with it, and what it is where the
/// file has nothing, or something of another type.
template <class Each>
void forEachMember(VirtualCamParam& entry, Each each) {
    const auto member = [&]<class T>(const char* name, T& value, Service service = Ignores,
                                     const std::type_identity_t<T>& absent = {}) {
        each(name, value, service, absent);
    };
    member("use_virtual_param", entry.use_virtual_param);
    member("use_virtual", entry.use_virtual);
    member("overlay_enabled", entry.overlay_enabled);
    member("enable_bokeh", entry.enable_bokeh, Needs);
    member("enable_spot", entry.enable_spot, Needs);
    member("enable_backgroup_replace", entry.enable_backgroup_replace, Needs);
    member("enable_image_replace", entry.enable_image_replace, Needs);
    member("enable_video_replace", entry.enable_video_replace, Needs);
    member("previewSwitch", entry.previewSwitch);
    member("chromaKeyEnabled", entry.chromaKeyEnabled, Needs);
    member("blur_radius", entry.blur_radius, Takes);
    member("blur_radius_pro", entry.blur_radius_pro, Takes);
    member("blur_radius_gpu", entry.blur_radius_gpu, Takes);
    member("blackground_replace_id", entry.blackground_replace_id);
    member("blur_mode", entry.blur_mode, Needs);
    member("similarity", entry.similarity, Needs, 77);
    member("smoothness", entry.smoothness, Needs, 9);
    member("spill", entry.spill, Needs, 10);
    member("edgeEnhancement", entry.edgeEnhancement, Needs, 50);
    member("green_similarity", entry.green_similarity, Ignores, 77);
    member("green_smoothness", entry.green_smoothness, Ignores, 9);
    member("green_spill", entry.green_spill, Ignores, 10);
    member("green_edge_enhancement", entry.green_edge_enhancement, Ignores, 50);
    member("blue_similarity", entry.blue_similarity, Ignores, 33);
    member("blue_smoothness", entry.blue_smoothness, Ignores, 8);
    member("blue_spill", entry.blue_spill, Ignores, 10);
    member("blue_edge_enhancement", entry.blue_edge_enhancement, Ignores, 50);
    member("name", entry.name, Needs);
    member("sn", entry.sn, Takes);
    member("image_replace_path", entry.image_replace_path, Needs);
    member("video_replace_path", entry.video_replace_path, Needs);
    member("format_id", entry.format_id);
    member("keyColor", entry.keyColor, Needs, "#00FF00");
    member("backgroundImage", entry.backgroundImage, Takes);
    member("camera_chosen", entry.camera_chosen, Takes);
    member("background_chosen", entry.background_chosen, Takes);
    forEachPictureEffect(static_cast<PictureEffects&>(entry),
                         [&](const auto& row, auto& value) { member(row.parameter, value, Takes); });
}

bool fits(const json& value, bool) {
    return value.is_boolean();
}
bool fits(const json& value, std::int32_t) {
    // A number with a fraction, or beyond 32 bits, is no integer of ours.
    if (!value.is_number()) return false;
    const double number = value.get<double>();
    return number >= INT32_MIN && number <= INT32_MAX && number == static_cast<std::int32_t>(number);
}
bool fits(const json& value, const std::string&) {
    return value.is_string();
}

/// Programs look things up by the number. The last kind is also that of a number that no kind has.
void correctBlurMode(VirtualCamParam& param) {
    if (param.blur_mode != kStandardBlur && param.blur_mode != kGpuBlur) param.blur_mode = kProBlur;
}

/// Before choices were counted, a bare room could also mean that the user had never thought of it.
void countOlder(const json& entry, VirtualCamParam& param) {
    if (!entry.is_object() || entry.contains("camera_chosen")) return;
    param.camera_chosen = entry.value("last_used", json()) == true;
    param.background_chosen = backgroundOf(param).hidesRoom();
}

json write(VirtualCamParam param, bool isLastUsed) {
    json entry{{"last_used", isLastUsed}};  // For programs that don't count.
    forEachMember(param, [&](const char* name, const auto& value, auto&&...) { entry[name] = value; });
    return entry;
}

/// Nothing when the entry lacks what the service needs, or has something of another type there.
std::optional<VirtualCamParam> readForService(const json& entry) try {
    VirtualCamParam param;
    forEachMember(param, [&]<class T>(const char* name, T& value, Service service, const T&) {
        if (service == Ignores || (service == Takes && !entry.contains(name))) return;
        if constexpr (std::is_same_v<T, std::int32_t>) {
            value = integerOf(entry.at(name));
        } else {
            entry.at(name).get_to(value);
        }
    });
    correctBlurMode(param);
    countOlder(entry, param);
    return param;
} catch (const json::exception&) {
    return std::nullopt;
}

VirtualCamParam read(const json& entry) {
    VirtualCamParam param;
    forEachMember(param, [&]<class T>(const char* name, T& value, Service, const T& absent) {
        const auto found = entry.is_object() ? entry.find(name) : entry.end();
        value = found != entry.end() && fits(*found, absent) ? found->template get<T>() : absent;
    });
    correctBlurMode(param);
    countOlder(entry, param);
    if (readForService(entry)) return param;
    LOG_E() << "An entry of the parameter file is damaged. It hides the room";
    hideRoom(param);
    return param;
}

/// No entries without a file; a damaged one when it can't be read in any of three attempts.
json parsePatiently(const std::filesystem::path& path) {
    for (int attempt = 0; attempt < 3; ++attempt) {
        if (attempt > 0) platform::clock::sleep(100ms);
        LOG_I() << "Reading camera config from: " << text::toUtf8(path);
        std::error_code ignored;
        if (!exists(path, ignored)) {
            LOG_W() << "Failed to open config file: " << text::toUtf8(path);
            return {};
        }
        try {
            json document = json::parse(files::read(path).value_or(""));
            LOG_I() << "Successfully parsed JSON config file";
            return document;
        } catch (const json::exception& error) {
            LOG_E() << "Exception caught while parsing JSON: " << error.what();
        }
    }
    return json::array({nullptr});
}

}  // namespace

std::filesystem::path VirtualCamParamsFile() {
    return WinPathUtil::GetAppDataDirectory() / "virtual_camera_params.json";
}

bool feedsVirtualCamera(const VirtualCamParam& camera) {
    return text::lowerCase(camera.name).find("pid_4c01") == camera.name.npos;
}

void hideRoom(VirtualCamParam& param) {
    param.isLost = param.use_virtual = true;
    param.background_chosen = std::max(param.background_chosen, 1);
    storeBackground(blurred(backgroundOf(param), kUsualBlur), param);
}

bool IsDamaged(const std::filesystem::path& file) {
    return !std::ranges::all_of(parsePatiently(file),
                                [](const json& entry) { return readForService(entry).has_value(); });
}

std::optional<std::vector<VirtualCamParam>> ReadVirtualCamParams(const std::filesystem::path& path) {
    const json document = json::parse(files::read(path).value_or(""), nullptr, false);
    if (document.is_discarded()) return std::nullopt;
    std::vector<VirtualCamParam> params;
    if (!document.is_array()) return params;
    for (const json& entry : document)
        params.push_back(read(entry));
    return params;
}

bool WriteVirtualCamParams(const std::filesystem::path& path, std::span<const VirtualCamParam> params) {
    json document = json::array();
    const auto lastUsed = std::ranges::max_element(params, {}, &VirtualCamParam::camera_chosen);
    for (const VirtualCamParam& param : params)
        document.push_back(write(param, param.camera_chosen > 0 && &param == &*lastUsed));
    // Text that isn't UTF-8 loses the bad bytes, not the file.
    const std::string content = document.dump(4, ' ', false, json::error_handler_t::replace) + "\n";
    files::Replacement replacement;
    if (replacement.write(path, content) && replacement.commitOnDisk()) return true;
    // The old one may show a room that the user has hidden since.
    return files::overwrite(path, content);
}

std::vector<VirtualCamParam> ReadStoredCameras(const std::filesystem::path& path) {
    std::vector<VirtualCamParam> params;
    for (const json& entry : parsePatiently(path)) {
        const auto whole = readForService(entry);
        params.push_back(whole ? *whole : read(entry));
    }
    std::erase_if(params, std::not_fn(feedsVirtualCamera));
    if (params.empty()) LOG_W() << "No valid config found in JSON file, using default values";
    if (std::ranges::any_of(params, &VirtualCamParam::camera_chosen)) {
        LOG_I() << "Found last_used config, using these parameters";
    } else if (!params.empty()) {
        params.back().camera_chosen = 1;
    }
    return params;
}

}  // namespace korva::vcam

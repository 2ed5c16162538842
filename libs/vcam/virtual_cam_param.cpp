#include "vcam/virtual_cam_param.h"

#include <nlohmann/json.hpp>

#include "foundation/files.h"
#include "foundation/json_number.h"
#include "foundation/log.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "platform/system/clock.h"

namespace korva::vcam {

namespace {

using json_number::integerOf;
using nlohmann::json;
using namespace std::chrono_literals;

template <class T>
struct Member {
    const char* name;
    T VirtualCamParam::*field;
    T absent{};
};

using P = VirtualCamParam;

const Member<bool> kFlags[] = {
    {"use_virtual_param", &P::use_virtual_param},
    {"use_virtual", &P::use_virtual},
    {"overlay_enabled", &P::overlay_enabled},
    {"enable_bokeh", &P::enable_bokeh},
    {"enable_spot", &P::enable_spot},
    {"enable_backgroup_replace", &P::enable_backgroup_replace},
    {"enable_image_replace", &P::enable_image_replace},
    {"enable_video_replace", &P::enable_video_replace},
    {"last_used", &P::last_used},
    {"previewSwitch", &P::previewSwitch},
    {"chromaKeyEnabled", &P::chromaKeyEnabled},
};

const Member<std::int32_t> kNumbers[] = {
    {"blur_radius", &P::blur_radius},
    {"blur_radius_pro", &P::blur_radius_pro},
    {"blur_radius_gpu", &P::blur_radius_gpu},
    {"blackground_replace_id", &P::blackground_replace_id},
    {"beaty_strength", &P::beaty_strength},
    {"beaty_whiten", &P::beaty_whiten},
    {"beaty_smooth", &P::beaty_smooth},
    {"beaty_clear", &P::beaty_clear},
    {"blur_mode", &P::blur_mode},
    {"similarity", &P::similarity, 77},
    {"smoothness", &P::smoothness, 9},
    {"spill", &P::spill, 10},
    {"edgeEnhancement", &P::edgeEnhancement, 50},
    {"green_similarity", &P::green_similarity, 77},
    {"green_smoothness", &P::green_smoothness, 9},
    {"green_spill", &P::green_spill, 10},
    {"green_edge_enhancement", &P::green_edge_enhancement, 50},
    {"blue_similarity", &P::blue_similarity, 33},
    {"blue_smoothness", &P::blue_smoothness, 8},
    {"blue_spill", &P::blue_spill, 10},
    {"blue_edge_enhancement", &P::blue_edge_enhancement, 50},
};

const Member<std::string> kTexts[] = {
    {"name", &P::name},
    {"sn", &P::sn},
    {"image_replace_path", &P::image_replace_path},
    {"video_replace_path", &P::video_replace_path},
    {"format_id", &P::format_id},
    {"beaty_name", &P::beaty_name},
    {"beaty_template", &P::beaty_template},
    {"keyColor", &P::keyColor, "#00FF00"},
    {"backgroundImage", &P::backgroundImage},
};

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

template <class T, std::size_t N>
void read(const json& entry, const Member<T> (&members)[N], VirtualCamParam& param) {
    for (const auto& member : members) {
        const auto found = entry.is_object() ? entry.find(member.name) : entry.end();
        param.*member.field =
            found != entry.end() && fits(*found, member.absent) ? found->template get<T>() : member.absent;
    }
}

template <class T, std::size_t N>
void write(const VirtualCamParam& param, const Member<T> (&members)[N], json& entry) {
    for (const auto& member : members)
        entry[member.name] = param.*member.field;
}

template <class T>
void readIfPresent(const json& entry, const char* name, T& value) {
    const auto found = entry.find(name);
    if (found == entry.end()) return;
    if constexpr (std::is_same_v<T, std::int32_t>) {
        value = integerOf(*found);
    } else {
        found->get_to(value);
    }
}

/// Whether the entry is the one that was used last.
bool readDefaults(const json& entry, CamDefaultParam& param) {
    const bool lastUsed = entry.at("last_used").get<bool>();
    entry.at("name").get_to(param.display_name_);
    entry.at("enable_bokeh").get_to(param.enable_bokeh);
    entry.at("enable_spot").get_to(param.enable_spot);
    param.blur_mode = integerOf(entry.at("blur_mode"));
    const char* radius = param.blur_mode == kStandardBlur ? "blur_radius"
                         : param.blur_mode == kGpuBlur    ? "blur_radius_gpu"
                                                          : "blur_radius_pro";
    param.blur_radius = integerOf(entry.at(radius));
    entry.at("enable_backgroup_replace").get_to(param.enable_backgroup_replace);
    entry.at("enable_image_replace").get_to(param.enable_image_replace);
    entry.at("image_replace_path").get_to(param.image_replace_path);
    entry.at("enable_video_replace").get_to(param.enable_video_replace);
    entry.at("video_replace_path").get_to(param.video_replace_path);
    entry.at("chromaKeyEnabled").get_to(param.chromaKeyEnabled);
    entry.at("keyColor").get_to(param.keyColor);
    param.similarity = integerOf(entry.at("similarity"));
    param.smoothness = integerOf(entry.at("smoothness"));
    param.spill = integerOf(entry.at("spill"));
    param.edgeEnhancement = integerOf(entry.at("edgeEnhancement"));
    readIfPresent(entry, "sn", param.sn);
    readIfPresent(entry, "backgroundImage", param.backgroundImage);
    readIfPresent(entry, "beaty_name", param.beaty_name);
    readIfPresent(entry, "beaty_strength", param.beaty_strength);
    readIfPresent(entry, "beaty_template", param.beaty_template);
    readIfPresent(entry, "beaty_smooth", param.beaty_smooth);
    readIfPresent(entry, "beaty_clear", param.beaty_clear);
    readIfPresent(entry, "beaty_whiten", param.beaty_whiten);
    return lastUsed;
}

/// Null when the file can't be opened, or doesn't parse in any of three attempts.
json parsePatiently(const std::filesystem::path& path) {
    for (int attempt = 0; attempt < 3; ++attempt) {
        if (attempt > 0) platform::clock::sleep(100ms);
        LOG_I() << "Reading camera config from: " << text::toUtf8(path);
        const auto content = files::read(path);
        if (!content) {
            LOG_W() << "Failed to open config file: " << text::toUtf8(path);
            return {};
        }
        try {
            json document = json::parse(*content);
            LOG_I() << "Successfully parsed JSON config file";
            return document;
        } catch (const json::exception& error) {
            LOG_E() << "Exception caught while parsing JSON: " << error.what();
        }
    }
    return {};
}

}  // namespace

std::filesystem::path VirtualCamParamsFile() {
    return WinPathUtil::GetAppDataDirectory() / "virtual_camera_params.json";
}

std::optional<std::vector<VirtualCamParam>> ReadVirtualCamParams(const std::filesystem::path& path) {
    const json document = json::parse(files::read(path).value_or(""), nullptr, false);
    if (document.is_discarded()) return std::nullopt;
    std::vector<VirtualCamParam> params;
    if (!document.is_array()) return params;
    for (const json& entry : document) {
        VirtualCamParam& param = params.emplace_back();
        read(entry, kFlags, param);
        read(entry, kNumbers, param);
        read(entry, kTexts, param);
    }
    return params;
}

bool WriteVirtualCamParams(const std::filesystem::path& path, std::span<const VirtualCamParam> params) {
    json document = json::array();
    for (const VirtualCamParam& param : params) {
        json& entry = document.emplace_back(json::object());
        write(param, kFlags, entry);
        write(param, kNumbers, entry);
        write(param, kTexts, entry);
    }
    // Text that isn't UTF-8 loses the bad bytes, not the file.
    return files::replace(path, document.dump(4, ' ', false, json::error_handler_t::replace) + "\n");
}

int appliedFilterStrength(std::string_view filter, int strength) {
    float scale = 1;
    if (filter == "style_makeup/ailingzhuang") scale = 0.8F;
    if (filter == "style_makeup/oumei") scale = 0.7F;
    // In single precision: 0.7 of 50 is then 35, and in double precision it would be 34.
    return static_cast<int>(scale * static_cast<float>(strength));
}

CamDefaultParam ReadLastUsedParam(const std::filesystem::path& path) try {
    CamDefaultParam param;
    for (const json& entry : parsePatiently(path)) {
        if (readDefaults(entry, param)) {
            LOG_I() << "Found last_used config, using these parameters";
            break;
        }
    }
    if (param.display_name_.empty()) LOG_W() << "No valid config found in JSON file, using default values";
    return param;
} catch (const json::exception& error) {
    LOG_E() << "The parameter file is incomplete, using default values: " << error.what();
    return {};
}

}  // namespace korva::vcam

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

/// What the service wants with a member. A file that lacks one it needs is damaged.
enum class Service { Ignores, Takes, Needs };
using enum Service;

template <class T>
struct Member {
    const char* name;
    T VirtualCamParam::*field;
    Service service = Ignores;
    T absent{};
};

using P = VirtualCamParam;

const Member<bool> kFlags[] = {
    {"use_virtual_param", &P::use_virtual_param},
    {"use_virtual", &P::use_virtual},
    {"overlay_enabled", &P::overlay_enabled},
    {"enable_bokeh", &P::enable_bokeh, Needs},
    {"enable_spot", &P::enable_spot, Needs},
    {"enable_backgroup_replace", &P::enable_backgroup_replace, Needs},
    {"enable_image_replace", &P::enable_image_replace, Needs},
    {"enable_video_replace", &P::enable_video_replace, Needs},
    {"last_used", &P::last_used, Needs},
    {"previewSwitch", &P::previewSwitch},
    {"chromaKeyEnabled", &P::chromaKeyEnabled, Needs},
};

const Member<std::int32_t> kNumbers[] = {
    {"blur_radius", &P::blur_radius, Takes},
    {"blur_radius_pro", &P::blur_radius_pro, Takes},
    {"blur_radius_gpu", &P::blur_radius_gpu, Takes},
    {"blackground_replace_id", &P::blackground_replace_id},
    {"beaty_strength", &P::beaty_strength, Takes},
    {"beaty_whiten", &P::beaty_whiten, Takes},
    {"beaty_smooth", &P::beaty_smooth, Takes},
    {"beaty_clear", &P::beaty_clear, Takes},
    {"blur_mode", &P::blur_mode, Needs},
    {"similarity", &P::similarity, Needs, 77},
    {"smoothness", &P::smoothness, Needs, 9},
    {"spill", &P::spill, Needs, 10},
    {"edgeEnhancement", &P::edgeEnhancement, Needs, 50},
    {"green_similarity", &P::green_similarity, Ignores, 77},
    {"green_smoothness", &P::green_smoothness, Ignores, 9},
    {"green_spill", &P::green_spill, Ignores, 10},
    {"green_edge_enhancement", &P::green_edge_enhancement, Ignores, 50},
    {"blue_similarity", &P::blue_similarity, Ignores, 33},
    {"blue_smoothness", &P::blue_smoothness, Ignores, 8},
    {"blue_spill", &P::blue_spill, Ignores, 10},
    {"blue_edge_enhancement", &P::blue_edge_enhancement, Ignores, 50},
};

const Member<std::string> kTexts[] = {
    {"name", &P::name, Needs},
    {"sn", &P::sn, Takes},
    {"image_replace_path", &P::image_replace_path, Needs},
    {"video_replace_path", &P::video_replace_path, Needs},
    {"format_id", &P::format_id},
    {"beaty_name", &P::beaty_name, Takes},
    {"beaty_template", &P::beaty_template, Takes},
    {"keyColor", &P::keyColor, Needs, "#00FF00"},
    {"backgroundImage", &P::backgroundImage, Takes},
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

/// Throws when the entry lacks what the service needs, or has something of another type there.
template <class T, std::size_t N>
void readForService(const json& entry, const Member<T> (&members)[N], VirtualCamParam& param) {
    for (const auto& member : members) {
        if (member.service == Ignores || (member.service == Takes && !entry.contains(member.name))) continue;
        const json& value = entry.at(member.name);
        if constexpr (std::is_same_v<T, std::int32_t>) {
            param.*member.field = integerOf(value);
        } else {
            value.get_to(param.*member.field);
        }
    }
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

VirtualCamParam ReadLastUsedParam(const std::filesystem::path& path) try {
    VirtualCamParam param;
    for (const json& entry : parsePatiently(path)) {
        readForService(entry, kFlags, param);
        readForService(entry, kNumbers, param);
        readForService(entry, kTexts, param);
        if (param.last_used) {
            LOG_I() << "Found last_used config, using these parameters";
            break;
        }
    }
    if (param.name.empty()) LOG_W() << "No valid config found in JSON file, using default values";
    return param;
} catch (const json::exception& error) {
    LOG_E() << "The parameter file is incomplete, using default values: " << error.what();
    return {};
}

}  // namespace korva::vcam

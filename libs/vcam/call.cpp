#include "vcam/call.h"

#include <algorithm>
#include <chrono>

#include <nlohmann/json.hpp>

#include "foundation/files.h"
#include "foundation/paths.h"

namespace korva::vcam {

namespace {

using FileClock = std::filesystem::file_time_type::clock;

std::filesystem::path file() {
    return WinPathUtil::GetAppDataDirectory() / "call.json";
}

}  // namespace

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(CameraId, name, sn)

void Call::hear(StoredCameras stored, bool shows) {
    if (stored.empty()) return;
    const auto& background = *std::ranges::max_element(stored, {}, &VirtualCamParam::background_chosen);
    if (background.background_chosen > heard) chooseBackground(backgroundOf(background));
    const auto& used = *std::ranges::max_element(stored, {}, &VirtualCamParam::camera_chosen);
    if (shows || (used.camera_chosen > heard && !awaited)) {
        camera = {.name = used.name, .sn = used.sn};
        if (awaited) awaited = camera;
        const Background own = backgroundOf(used, stored);
        if (own.hidesRoom()) chooseBackground(own);
    }
    heard = lastChoice(stored);
}

bool CallFile::isRecent() {
    constexpr std::chrono::seconds kPause{30};
    std::error_code missing;
    const auto last = last_write_time(file(), missing);
    return !missing && std::chrono::abs(FileClock::now() - last) < kPause;
}

std::optional<Call> CallFile::read(StoredCameras stored) try {
    if (!isRecent()) return std::nullopt;
    const auto content = nlohmann::json::parse(files::read(file()).value_or(""));
    Call call{.camera = content.at("camera"), .blur = content.at("blur"), .heard = content.at("heard")};
    if (content.contains("awaited")) call.awaited = content["awaited"].get<CameraId>();
    const bool hasChosen = std::ranges::any_of(
        stored, [&](const VirtualCamParam& entry) { return entry.camera_chosen > call.heard; });
    call.hear(stored, hasChosen);
    return call;
} catch (const nlohmann::json::exception&) {
    return std::nullopt;
}

void CallFile::keep(const Call& call) {
    constexpr std::chrono::seconds kBeat{1};
    const auto now = FileClock::now();
    if (kept_ != call) {
        nlohmann::json content{{"camera", call.camera}, {"blur", call.blur}, {"heard", call.heard}};
        if (call.awaited) content["awaited"] = *call.awaited;
        // Names in another encoding lose the bad bytes; the serial number counts.
        const auto form = nlohmann::json::error_handler_t::replace;
        if (!files::replace(file(), content.dump(-1, ' ', false, form))) return;
        kept_ = call;
    } else if (now - keptAt_ < kBeat) {
        return;
    }
    std::error_code ignored;
    last_write_time(file(), keptAt_ = now, ignored);
}

}  // namespace korva::vcam

#include "vcam/call.h"

#include <algorithm>
#include <chrono>
#include <filesystem>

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

Background Call::seen(const Background& own) const {
    return own.hidesRoom() || blur == 0 ? own : blurred(own, blur);
}

void Call::hear(StoredCameras stored, bool shows) {
    if (stored.empty()) return;
    const auto& background = *std::ranges::max_element(stored, {}, &VirtualCamParam::background_chosen);
    if (background.background_chosen > heard) chooseBackground(backgroundOf(background));
    const auto& used = *std::ranges::max_element(stored, {}, &VirtualCamParam::camera_chosen);
    const bool isNews = used.camera_chosen > heard;
    if (isNews && awaited && !shows) return;
    if (isNews) {
        camera = idOf(used);
        if (awaited) awaited = camera;
        const Background own = backgroundOf(used, stored);
        if (own.hidesRoom()) chooseBackground(own);
    }
    heard = lastChoice(stored);
}

std::int32_t lastChoice(StoredCameras stored) {
    std::int32_t last = 0;
    for (const VirtualCamParam& entry : stored)
        last = std::max({last, entry.camera_chosen, entry.background_chosen});
    return last;
}

std::optional<Call> CallFile::read() {
    constexpr std::chrono::seconds kPause{30};
    std::error_code missing;
    const auto last = last_write_time(file(), missing);
    if (missing || FileClock::now() - last > kPause) return std::nullopt;
    try {
        const auto stored = nlohmann::json::parse(files::read(file()).value_or(""));
        Call call{.camera = stored.at("camera"), .blur = stored.at("blur"), .heard = stored.at("heard")};
        if (stored.contains("awaited")) call.awaited = stored["awaited"].get<CameraId>();
        return call;
    } catch (const nlohmann::json::exception&) {
        return std::nullopt;
    }
}

void CallFile::keep(const Call& call) {
    std::error_code ignored;
    if (kept_ == call) return last_write_time(file(), FileClock::now(), ignored);
    nlohmann::json stored{{"camera", call.camera}, {"blur", call.blur}, {"heard", call.heard}};
    if (call.awaited) stored["awaited"] = *call.awaited;
    // Names in another encoding lose the bad bytes; the serial number counts.
    files::replace(file(), stored.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace));
    kept_ = call;
}

}  // namespace korva::vcam

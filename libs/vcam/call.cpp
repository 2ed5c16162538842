/*
 * Keeps the state of a video call and a copy of it on disk. begin() and end() move between the
 * states, choose() and hear() take in the user's choices, and see() and follow() decide whether
 * others must wait for a certain camera. CallFile stores the camera, blur, choice number and
 * awaited camera as JSON, and the file's modification time serves as the sign that others are
 * still there.
 */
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

void Call::begin(const CameraId& shown, const Background& background, std::int32_t lastChoice,
                 bool isCertain) {
    // A certain begin turns Supposed into Running but keeps the camera and blur it had. An
    // uncertain one changes neither Running nor Over.
    const bool isNew = state == State::None || (state == State::Over && isCertain);
    if (isNew) *this = {.camera = shown, .blur = hidingStrength(background), .heard = lastChoice};
    if (isNew || isCertain) state = isCertain ? State::Running : State::Supposed;
}

void Call::end(const CameraId& shown) {
    if (state == State::Supposed) *this = {};
    // Naming the members drops `awaited` and `seen`. `heard` stays, so that hear() still tells new
    // choices from old ones.
    if (state == State::Running)
        *this = {.state = State::Over, .camera = shown, .blur = blur, .heard = heard};
}

void Call::choose(const CameraId& chosen, const Background& own) {
    // A choice ends what is left of the last call, and the check below then returns.
    if (state == State::Over) *this = {};
    if (state == State::None) return;
    camera = chosen;
    if (awaited) awaited = chosen;
    seen.reset();
    // A camera with a bare room doesn't lower the blur; only the overload for a background can set
    // it to 0.
    if (own.hidesRoom()) choose(own);
}

void Call::choose(const Background& background) {
    if (state != State::None) blur = hidingStrength(background);
}

void Call::see(const CameraId& shown, bool isLit, bool byOthers) {
    if (state == State::None || state == State::Over) return;
    if (isLit) {
        awaited.reset();
        if (byOthers) seen = shown;
        return;
    }
    // One that only stands in, and was dark from its first picture on, hides nobody.
    const bool hides = isSame(shown, camera) || (seen && isSame(shown, *seen));
    // The first camera that went dark stays awaited; a second dark one doesn't take its place.
    if (byOthers && hides && !awaited) awaited = shown;
}

bool Call::follow(std::span<const CameraId> present) {
    const auto isThere = [&](const CameraId& one) {
        return std::ranges::any_of(present, [&](const CameraId& camera) { return isSame(camera, one); });
    };
    if (state == State::Over && !isThere(camera)) *this = {};
    return !awaited || isThere(*awaited);
}

void Call::hear(StoredCameras stored, bool shows) {
    // max_element() below would return the end of an empty list, which must not be dereferenced.
    if (state == State::None || stored.empty()) return;
    const auto& background = *std::ranges::max_element(stored, {}, &VirtualCamParam::background_chosen);
    if (background.background_chosen > heard) choose(backgroundOf(background));
    const auto& used = *std::ranges::max_element(stored, {}, &VirtualCamParam::camera_chosen);
    const CameraId usedLast{.name = used.name, .sn = used.sn};
    if (shows) {
        choose(usedLast, backgroundOf(used, stored));
    } else if (used.camera_chosen > heard && !awaited) {
        camera = usedLast;
    }
    // Comes last, since both comparisons above need the old number. With 5 heard, a background
    // numbered 7 and a camera numbered 6 both count, and 7 is kept.
    heard = lastChoice(stored);
}

CameraId Call::due() const {
    // A supposed call holds on to no camera of its own, only to an awaited one.
    const bool keeps = state == State::Running || state == State::Over;
    return awaited.value_or(keeps ? camera : CameraId());
}

bool CallFile::isRecent() {
    constexpr std::chrono::seconds kPause{30};
    std::error_code missing;
    const auto last = last_write_time(file(), missing);
    // The absolute value also rejects a time more than 30 seconds ahead, as after the clock was
    // set back.
    return !missing && std::chrono::abs(FileClock::now() - last) < kPause;
}

// An empty or damaged file, or one without a needed key, ends in the handler below and counts as
// no call.
std::optional<Call> CallFile::read(StoredCameras stored) try {
    if (!isRecent()) return std::nullopt;
    const auto content = nlohmann::json::parse(files::read(file()).value_or(""));
    Call call{.state = Call::State::Running,
              .camera = content.at("camera"),
              .blur = content.at("blur"),
              .heard = content.at("heard")};
    if (content.contains("awaited")) call.awaited = content["awaited"].get<CameraId>();
    // Has to be worked out before hear(), which overwrites `heard`.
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
        // When writing fails, kept_ stays as it was, so the next keep() tries again.
        if (!files::replace(file(), content.dump(-1, ' ', false, form))) return;
        kept_ = call;
    } else if (now - keptAt_ < kBeat) {
        return;
    }
    std::error_code ignored;
    // An unchanged call only gets a new time, at most once a second, which is well within the 30
    // seconds that isRecent() allows.
    last_write_time(file(), keptAt_ = now, ignored);
}

}  // namespace korva::vcam

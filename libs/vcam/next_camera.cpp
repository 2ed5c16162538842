/*
 * Answers questions about the user's choices from the stored entries: which camera was used last,
 * what is behind him there, and which camera comes next. Choices carry rising numbers, so the
 * largest is the latest and 0 means never chosen.
 */
#include "vcam/next_camera.h"

#include <algorithm>

namespace korva::vcam {

// A camera without a serial number matches each one of its name, so two cameras with different
// numbers can both be the same as a third.
bool isSame(const CameraId& one, const CameraId& other) {
    return one.sn.empty() || other.sn.empty() ? one.name == other.name : one.sn == other.sn;
}

VirtualCamParam entryOf(const CameraId& camera, StoredCameras stored) {
    const auto found = std::ranges::find_if(stored, [&](const VirtualCamParam& entry) {
        return isSame({.name = entry.name, .sn = entry.sn}, camera);
    });
    if (found != stored.end()) return *found;
    VirtualCamParam fresh{.name = camera.name, .sn = camera.sn};
    if (std::ranges::any_of(stored, &VirtualCamParam::isLost)) hideRoom(fresh);
    return fresh;
}

std::int32_t lastChoice(StoredCameras stored) {
    std::int32_t last = 0;
    for (const VirtualCamParam& entry : stored)
        last = std::max({last, entry.camera_chosen, entry.background_chosen});
    return last;
}

CameraId lastUsed(StoredCameras stored) {
    const auto last = std::ranges::max_element(stored, {}, &VirtualCamParam::camera_chosen);
    if (last == stored.end() || last->camera_chosen == 0) return {};
    return {.name = last->name, .sn = last->sn};
}

Background backgroundOf(const VirtualCamParam& camera, StoredCameras stored) {
    // Entries without a chosen background, or that don't feed the virtual camera, count as 0, so
    // they can't pass on a blur.
    const auto use = [](const VirtualCamParam& one) {
        return one.background_chosen > 0 && feedsVirtualCamera(one) ? one.camera_chosen : 0;
    };
    const Background own = backgroundOf(camera);
    const auto before = std::ranges::max_element(stored, {}, use);
    if (camera.background_chosen > 0 || before == stored.end() || use(*before) == 0) return own;
    // If the last one was blurred with 90, a bare room here becomes a standard blur of 90, while a
    // picture here stays.
    return hidden(own, hidingStrength(backgroundOf(*before)));
}

std::tuple<std::ptrdiff_t, std::int32_t, std::string, std::string> turnOf(const CameraId& camera,
                                                                          StoredCameras stored,
                                                                          std::span<const CameraId> kept) {
    // A camera that isn't in `kept` gets the list's length and so comes after all that are. With A
    // kept, B chosen at 7 and C at 3, the turns begin with (0, …), (1, -7) and (1, -3): A, B, C.
    const auto place = std::ranges::find_if(kept, [&](const CameraId& one) { return isSame(one, camera); });
    // The serial numbers decide between those that were never used: each program lists them in another order.
    return {place - kept.begin(), -entryOf(camera, stored).camera_chosen, camera.sn, camera.name};
}

}  // namespace korva::vcam

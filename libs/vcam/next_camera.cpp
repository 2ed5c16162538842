#include "vcam/next_camera.h"

#include <algorithm>
#include <tuple>

namespace korva::vcam {

bool isSame(const CameraId& one, const CameraId& other) {
    return one.sn.empty() || other.sn.empty() ? one.name == other.name : one.sn == other.sn;
}

CameraId idOf(const VirtualCamParam& stored) {
    return {.name = stored.name, .sn = stored.sn};
}

VirtualCamParam entryOf(const CameraId& camera, StoredCameras stored) {
    const auto found = std::ranges::find_if(
        stored, [&](const VirtualCamParam& entry) { return isSame(idOf(entry), camera); });
    if (found != stored.end()) return *found;
    VirtualCamParam fresh{.name = camera.name, .sn = camera.sn};
    if (std::ranges::any_of(stored, &VirtualCamParam::isLost)) hideRoom(fresh);
    return fresh;
}

Background backgroundOf(const VirtualCamParam& camera, StoredCameras stored) {
    const Background own = backgroundOf(camera);
    if (camera.background_chosen > 0) return own;
    const VirtualCamParam* before = nullptr;
    for (const VirtualCamParam& other : stored) {
        const bool isLater = !before || other.camera_chosen > before->camera_chosen;
        if (other.background_chosen > 0 && isLater) before = &other;
    }
    const std::int32_t strength = before ? hidingStrength(backgroundOf(*before)) : 0;
    return strength > 0 ? blurred(own, strength) : own;
}

CameraId lastUsed(StoredCameras stored) {
    const auto last = std::ranges::max_element(stored, {}, &VirtualCamParam::camera_chosen);
    return last == stored.end() || last->camera_chosen == 0 ? CameraId() : idOf(*last);
}

std::size_t nextCamera(std::span<const CameraId> present, StoredCameras stored,
                       std::span<const CameraId> kept) {
    for (const CameraId& camera : kept) {
        const auto found =
            std::ranges::find_if(present, [&](const auto& one) { return isSame(one, camera); });
        if (found != present.end()) return found - present.begin();
    }
    // The serial numbers decide between those that were never used: each program lists them in another order.
    const auto next = std::ranges::min_element(present, {}, [&](const CameraId& camera) {
        return std::tuple(-entryOf(camera, stored).camera_chosen, camera.sn, camera.name);
    });
    return next - present.begin();
}

}  // namespace korva::vcam

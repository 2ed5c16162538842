#include "vcam/virtual_camera_mode.h"

#include <algorithm>
#include <cmath>

namespace korva::vcam {

namespace {

constexpr VirtualCameraMode kModes[] = {
    {3840, 2160, 30}, {3840, 2160, 25}, {3840, 2160, 24}, {1920, 1080, 30}, {1920, 1080, 25},
    {1920, 1080, 24}, {1920, 1440, 30}, {1920, 1440, 25}, {1920, 1440, 24}, {1280, 720, 30},
    {1280, 720, 25},  {1280, 720, 24},  {1280, 960, 30},  {1280, 960, 25},  {1280, 960, 24},
    {2176, 3840, 30}, {2176, 3840, 25}, {2176, 3840, 24}, {1088, 1920, 30}, {1088, 1920, 25},
    {1088, 1920, 24}, {1080, 1920, 30}, {1080, 1920, 25}, {1080, 1920, 24}, {960, 540, 30},
    {960, 540, 25},   {960, 540, 24},   {720, 540, 30},   {720, 540, 25},   {720, 540, 24},
    {640, 480, 30},   {640, 480, 25},  // This size has no third rate.
    {640, 360, 30},   {640, 360, 25},   {640, 360, 24},   {736, 1280, 30},  {736, 1280, 25},
    {736, 1280, 24},  {540, 960, 30},   {540, 960, 25},   {540, 960, 24},   {360, 640, 30},
    {360, 640, 25},   {360, 640, 24},
};
static_assert(std::size(kModes) == 44);

}  // namespace

std::span<const VirtualCameraMode> GetVirtualCameraModes() {
    return kModes;
}

bool GetVirtualCameraModeByIndex(int index, int& width, int& height, float& framerate) {
    if (index < 0 || index >= static_cast<int>(std::size(kModes))) return false;
    width = kModes[index].width;
    height = kModes[index].height;
    framerate = kModes[index].framerate;
    return true;
}

int FindVirtualCameraModeIndex(int width, int height, float framerate) {
    const auto* mode = std::ranges::find_if(kModes, [&](const VirtualCameraMode& candidate) {
        return candidate.width == width && candidate.height == height &&
               std::fabs(candidate.framerate - framerate) <= 1.0f;
    });
    return mode == std::end(kModes) ? -1 : static_cast<int>(mode - kModes);
}

}  // namespace korva::vcam

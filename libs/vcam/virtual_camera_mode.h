#pragma once

#include <cstdint>
#include <span>

namespace korva::vcam {

/// The name under which video applications list the virtual camera.
inline constexpr const char* kVirtualCameraName = "Korvel Virtual Camera";

inline constexpr std::uint32_t kFourccYuy2 = 'Y' | 'U' << 8 | 'Y' << 16 | '2' << 24;

/// A picture that the virtual camera offers. The programs name a mode to each other by its place in the
/// table.
struct VirtualCameraMode {
    std::int32_t width = 0;
    std::int32_t height = 0;
    float framerate = 0;
    std::uint32_t fourcc = kFourccYuy2;
};

std::span<const VirtualCameraMode> GetVirtualCameraModes();
/// False, with nothing written, for an index outside the table.
bool GetVirtualCameraModeByIndex(int index, int& width, int& height, float& framerate);
/// The first mode of exactly this size whose rate differs by at most 1, or -1.
int FindVirtualCameraModeIndex(int width, int height, float framerate);

}  // namespace korva::vcam

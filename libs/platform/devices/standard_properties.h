#pragma once

#include <cstddef>

#include "platform/devices/video_input.h"

/// Standard properties of a camera that VideoInput has no calls for. Their values travel in a record, behind
/// a copy of the request that asks for them.
namespace platform::standard_property {

inline constexpr Guid kCameraControlSet = guid("{C6E13370-30AC-11D0-A18C-00A0C9118956}");
inline constexpr Guid kVideoProcessingSet = guid("{C6E13360-30AC-11D0-A18C-00A0C9118956}");

inline constexpr PropertyAddress kPanRelative{kCameraControlSet, 10};
inline constexpr PropertyAddress kTiltRelative{kCameraControlSet, 11};
inline constexpr PropertyAddress kPowerLineFrequency{kVideoProcessingSet, 13};

inline constexpr std::size_t kLength = 40;
inline constexpr std::size_t kFirstValueAt = 24;
inline constexpr std::size_t kFlagsAt = 28;
inline constexpr std::size_t kCapabilitiesAt = 32;
inline constexpr std::size_t kSecondValueAt = 36;

}  // namespace platform::standard_property

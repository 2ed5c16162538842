#pragma once

/// A device type is the number of a microphone array's geometry. These are the groups that several rules
/// name.
namespace vexa::asp {

[[nodiscard]] constexpr bool hasTwoMicrophones(int deviceType) {
    return deviceType == 3 || deviceType == 10;
}

[[nodiscard]] constexpr bool hasThreeMicrophones(int deviceType) {
    return deviceType == 4 || deviceType == 5 || deviceType == 8;
}

}  // namespace vexa::asp

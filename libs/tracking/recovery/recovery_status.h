#pragma once

/// What the tests for people around a person return.
namespace vexa::status {

inline constexpr int kNobodyAround = 30;     ///< No detection lies around the target.
inline constexpr int kTargetNotFound = 35;   ///< No detection is the target.
inline constexpr int kPersonOcclusion = 36;  ///< Another person hides the target.
inline constexpr int kPersonNear = 37;       ///< Another person is close to the target without hiding it.

}  // namespace vexa::status

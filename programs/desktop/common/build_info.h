#pragma once

/// Fixed texts of this build.
namespace Webcam::build {

inline constexpr char kName[] = "OstrelZeruzezera";
inline constexpr char kShortVersion[] = "2.2.5";
inline constexpr char kProductVersion[] = "OstrelZeruzezera 2.2.5";
inline constexpr char kVersionLine[] = "Version: 2.2.5";
inline constexpr char kBuildNumber[] = "14";
inline constexpr char kIdentity[] = "OstrelZeruzezera 2.2.5.14";  ///< By which a start knows another version.
inline constexpr char kChannel[] = "local_test";
inline constexpr char kTraffic[] = "alpha";
/// "Commit: " and the source revision.
extern const char kCommitLine[];

}  // namespace Webcam::build

#pragma once

#include <QString>

/// Fixed texts of this build.
namespace Webcam::build {

inline constexpr char kName[] = "OstrelZeruzezera";
inline constexpr char kShortVersion[] = "2.2.5";
inline constexpr char kProductVersion[] = "OstrelZeruzezera 2.2.5";
inline constexpr char kVersionLine[] = "Version: 2.2.5";
inline constexpr char kBuildNumber[] = "14";
inline constexpr char kChannel[] = "local_test";
inline constexpr char kTraffic[] = "alpha";
/// "Commit: " and the source revision.
extern const char kCommitLine[];

/// Differs from version to version, so that a start knows whether another one ran before.
[[nodiscard]] inline QString identity() {
    return QString("%1.%2").arg(kProductVersion, kBuildNumber);
}

}  // namespace Webcam::build

#pragma once

/// Starting and ending VcamFeeder, which shows the virtual camera to applications that load no source
/// filters.
namespace korva::vcam::feeder {

/// The name by which the one running feeder is found. It ends at any message.
inline constexpr const char* kInstanceName = "KorvelVcamFeeder";

inline constexpr const char* kWhatToInstall =
    "other applications see the virtual camera only with v4l2loopback-dkms, loaded under its name; the "
    "README tells how";

/// Does nothing more where it runs already.
void start();
/// Starts it now, in the place of one that runs, and whenever the user signs in.
void install();
/// Returns when it has ended.
void uninstall();

}  // namespace korva::vcam::feeder

#pragma once

namespace korva::vcam {

/// Each lets the system's registration tool run on the source filter's libraries, tells the console what it
/// does, and returns when the tool has ended. Whoever wants to know whether it worked looks for the device.
void InstallFilter();
void UninstallFilter();

}  // namespace korva::vcam

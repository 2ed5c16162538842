#pragma once

namespace Webcam {

/// The whole run of the desktop program; returns its exit code.
int runDesktopProgram(int argc, char* argv[]);

}  // namespace Webcam

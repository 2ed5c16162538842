#pragma once

namespace Webcam {

/// The whole run of the desktop program, or of the worker that it starts to probe video hardware; returns the
/// exit code.
int runDesktopProgram(int argc, char* argv[]);

}  // namespace Webcam

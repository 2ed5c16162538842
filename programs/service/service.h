#pragma once

#include "service/stages/effects.h"

namespace korva::vcam {

/// The service from its command line to its end: what main() does once it knows that it is the only one. The
/// arguments are the picture's width, height and rate, without a program name before them. Returns the exit
/// code.
int RunService(int count, char** arguments, PipelineEffects effects);

}  // namespace korva::vcam

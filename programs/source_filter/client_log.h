#pragma once

#include <string>

namespace korva::vcam {

/// The name of the application that has loaded this library, without its ending and with "_" for each blank.
std::string GetHostProcessName();

/// Opens the application's log file of today, in the place of the one that is open.
void InitClientLog();

}  // namespace korva::vcam

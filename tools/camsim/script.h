#pragma once

#include <string>
#include <vector>

struct CameraParts;

struct ScriptResult {
    bool done = true;
    std::string output;
};

/// What the command line asks of a camera, and changes on it: a verb of the usage text, then its arguments.
[[nodiscard]] ScriptResult runScript(CameraParts& camera, const std::vector<std::string>& words);

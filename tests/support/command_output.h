#pragma once

#include <cstdio>
#include <filesystem>
#include <string>

/// What a command of the shell prints, its errors too.
inline std::string commandOutput(const std::string& command) {
    std::string output;
    FILE* const pipe = popen((command + " 2>&1").c_str(), "r");
    for (int letter = 0; pipe && (letter = std::fgetc(pipe)) != EOF;)
        output += static_cast<char>(letter);
    if (pipe) pclose(pipe);
    return output;
}

/// The innermost calls of each thread in a crash dump, as a developer's debugger shows them.
inline std::string backtracesIn(const std::filesystem::path& dump) {
    return commandOutput(
        "lldb --no-lldbinit --batch -O 'settings set target.preload-symbols false' --core '" + dump.string() +
        "' -o 'thread backtrace --count 64 all'");
}

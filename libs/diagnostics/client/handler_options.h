#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "platform/system/process_snapshot.h"

namespace crashpad {

/// The command line of crashpad_handler.
struct HandlerOptions {
    std::filesystem::path database;
    std::filesystem::path metricsDir;  ///< Where the handler keeps its own log; may be empty.
    std::string url;                   ///< Without one nothing is uploaded.
    platform::crash::Annotations annotations;
    std::string pipeName;  ///< By which processes attach to the handler.
    bool rateLimit = true;

    static constexpr char kUsage[] =
        "usage: crashpad_handler --database=FOLDER --pipe-name=NAME [--metrics-dir=FOLDER] [--url=URL]\n"
        "                        [--annotation=KEY=VALUE]... [--no-rate-limit]\n";

    [[nodiscard]] std::vector<std::string> toArguments() const;
    /// Nothing for a command line that isn't as the usage says.
    [[nodiscard]] static std::optional<HandlerOptions> fromArguments(
        const std::vector<std::string>& arguments);
};

}  // namespace crashpad

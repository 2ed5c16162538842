#pragma once

#include <span>
#include <string>

#include "camctl/camera.h"

namespace camctl {

using Words = std::span<const std::string>;

/// One word of the command line. To add one, write it here and into the table in main.cpp.
struct Command {
    const char* name;
    const char* usage;
    std::size_t fewest;  ///< Words that follow.
    std::size_t most;
    Result (*run)(Camera& camera, Words words);
};

Result getControls(Camera& camera, Words words);
Result setControl(Camera& camera, Words words);
Result sendRaw(Camera& camera, Words words);
Result upgradeFirmware(Camera& camera, Words words);
Result fetchLogs(Camera& camera, Words words);
Result record(Camera& camera, Words words);
Result takePhoto(Camera& camera, Words words);

}  // namespace camctl

/*
 * Names the log of a host application after its program file and opens it below the application
 * data directory, one file for each application and day.
 */
#include "source_filter/client_log.h"

#include <algorithm>
#include <chrono>

#include "foundation/log.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "platform/system/clock.h"
#include "platform/system/process.h"

namespace korva::vcam {

std::string GetHostProcessName() {
    std::string name = text::toUtf8(platform::ownProgramFile().stem());
    std::ranges::replace(name, ' ', '_');
    return name;
}

void InitClientLog() {
    const std::filesystem::path folder =
        WinPathUtil::GetAppDataDirectory() / "log" / "virtual_camera" / "client";
    WinPathUtil::EnsurePathExists(folder);
    const std::tm today = platform::clock::localTime(std::chrono::system_clock::now());
    // tm_year counts from 1900 and tm_mon from 0, so 124 and 2 become 2024 and 03; the file is
    // then named like client_my_app_2024_03_05_.log.
    const std::string name = qelog::StringPrintf("client_%s_%4d_%02d_%02d_.log", GetHostProcessName().c_str(),
                                                 today.tm_year + 1900, today.tm_mon + 1, today.tm_mday);
    qelog::OpenLogFile(text::toUtf8(folder / text::pathFromUtf8(name)), true);
}

}  // namespace korva::vcam

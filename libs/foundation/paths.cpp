#include "foundation/paths.h"

#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/system/folders.h"

namespace fs = std::filesystem;

namespace WinPathUtil {

fs::path GetAppDataDirectory() {
    return platform::folders::localAppData() / "Korvel" / "OstrelZeruzezera";
}
fs::path GetLogDirectory() {
    return GetAppDataDirectory() / "log" / "virtual_camera" / "service";
}
fs::path GetCrashDumpDirectory() {
    return GetAppDataDirectory() / "service_crashes";
}
fs::path GetModelCacheDirectory() {
    return GetAppDataDirectory() / "cache" / "ai_model_cache";
}
fs::path GetTestDirectory() {
    fs::path folder = GetAppDataDirectory() / "test";
    EnsurePathExists(folder);
    return folder;
}

fs::path GetExecDirectory() {
    fs::path folder = platform::folders::program();
    if (folder.empty()) LOG_E() << "Get file directory failed! ";
    return folder;
}

fs::path GetPlaceholderImagePath(bool landscape) {
    return GetExecDirectory() / "Resources" / "placeholder" /
           (landscape ? "placeholder.png" : "v_placeholder.png");
}

bool EnsurePathExists(const fs::path& folder) {
    std::error_code error;
    if (folder.empty() || fs::exists(folder, error)) return true;
    if (!EnsurePathExists(folder.parent_path())) return false;
    fs::create_directory(folder, error);  // No error when somebody else has just made it.
    if (error) LOG_E() << "Failed to create directory: " << text::toUtf8(folder);
    return !error;
}

}  // namespace WinPathUtil

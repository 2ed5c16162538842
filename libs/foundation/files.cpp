#include "foundation/files.h"

#include <fstream>

#include "platform/system/folders.h"
#include "platform/system/process.h"

namespace files {

namespace fs = std::filesystem;

fs::path appData() { return platform::folders::localAppData() / "Korvel" / "OstrelZeruzezera"; }

bool replace(const fs::path& file, std::string_view content) {
    std::error_code error;
    fs::create_directories(file.parent_path(), error);
    // Two programs may write the same file at the same time.
    fs::path beside = file;
    beside += ".new" + std::to_string(platform::ownProcessId());
    std::ofstream stream(beside, std::ios::binary | std::ios::trunc);
    stream.write(content.data(), static_cast<std::streamsize>(content.size()));
    stream.close();
    if (stream) fs::rename(beside, file, error);
    if (stream && !error) return true;
    fs::remove(beside, error);
    return false;
}

}  // namespace files

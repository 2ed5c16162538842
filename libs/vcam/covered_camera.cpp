/*
 * Stores one camera as a small text file, with the name on the first line and the serial number
 * after it. The file's modification time is its age, so storing the same camera again starts the
 * half day anew.
 */
#include "vcam/covered_camera.h"

#include <chrono>
#include <filesystem>

#include "foundation/files.h"
#include "foundation/paths.h"

namespace korva::vcam {

namespace {

std::filesystem::path file() {
    return WinPathUtil::GetAppDataDirectory() / "covered_camera.txt";
}

}  // namespace

std::optional<CoveredCamera> ReadCoveredCamera() {
    constexpr std::chrono::hours kHalfADay{12};
    std::error_code missing;
    const auto stored = last_write_time(file(), missing);
    if (missing || std::filesystem::file_time_type::clock::now() - stored > kHalfADay) return std::nullopt;
    const std::string lines = files::read(file()).value_or("");
    const auto end = lines.find('\n');
    // Without a line break the file is not a whole record; an empty serial number after one is
    // accepted.
    if (end == std::string::npos) return std::nullopt;
    return CoveredCamera{.name = lines.substr(0, end), .sn = lines.substr(end + 1)};
}

void StoreCoveredCamera(const CoveredCamera& camera) {
    files::replace(file(), camera.name + '\n' + camera.sn);
}

void ForgetCoveredCamera() {
    std::error_code missing;
    remove(file(), missing);
}

}  // namespace korva::vcam

/*
 * Keeps small JSON files: it chooses their folder, reads them, and replaces them by way of a
 * second file.
 */
#include "platform/linux/system/kept_file.h"

#include <fstream>
#include <iostream>

#include "platform/system/folders.h"
#include "platform/system/simulated_pc.h"

namespace platform {

std::filesystem::path keptFile(const char* name) {
    return (simulatedPcIsNamed() ? simulatedPc() : folders::localAppData() / "Korvel") / name;
}

std::optional<Json> readJson(const std::filesystem::path& file) {
    std::error_code missing;
    // A null Json says that there is no file yet; std::nullopt is left for a file whose content
    // can't be parsed.
    if (!std::filesystem::exists(file, missing)) return Json();
    try {
        return Json::parse(std::ifstream(file));
    } catch (const Json::exception& error) {
        std::cerr << file.string() << " is ignored: " << error.what() << '\n';
        return std::nullopt;
    }
}

bool writeJson(const std::filesystem::path& file, const Json& content) {
    // In the same folder, so that the rename stays within one file system and readers see the old
    // or the new file whole.
    const std::filesystem::path beside = file.string() + ".new";
    std::error_code error;
    std::filesystem::create_directories(file.parent_path(), error);
    std::ofstream stream(beside);
    // Text that isn't valid UTF-8 gets replacement characters instead of throwing.
    stream << content.dump(4, ' ', false, Json::error_handler_t::replace) << '\n';
    stream.close();
    if (stream) std::filesystem::rename(beside, file, error);
    return stream && !error;
}

}  // namespace platform

/*
 * Keeps each setting as a file named by its key. Nothing is held in memory, so a running server
 * sees at its next read what another process has set.
 */
#include "cloudsim/store.h"

#include <regex>

#include "foundation/files.h"
#include "platform/system/simulated_pc.h"

namespace store {
namespace {

std::filesystem::path settingFile(const std::string& key) {
    return folder() / "settings" / key;
}

}  // namespace

std::filesystem::path folder() {
    return std::filesystem::absolute(platform::simulatedPc()) / "cloud";
}

std::filesystem::path requestsFile() {
    return folder() / "requests" / "list.jsonl";
}

std::optional<std::string> setting(const std::string& key) {
    return files::read(settingFile(key));
}

bool set(const std::string& key, const std::string& value) {
    // The key becomes a file name, so slashes and a leading dot are refused: "firmware.note"
    // passes, "../note" doesn't.
    if (!std::regex_match(key, std::regex(R"(\w[\w.]*)"))) return false;
    if (!value.empty()) return files::replace(settingFile(key), value);
    std::error_code error;
    // Taking away a setting that isn't there counts as success, since remove() reports no error
    // for it.
    std::filesystem::remove(settingFile(key), error);
    return !error;
}

bool replaceForUserOnly(const std::filesystem::path& file, std::string_view content) {
    using std::filesystem::perms;
    std::error_code error;
    if (!files::replace(file, content)) return false;
    std::filesystem::permissions(file, perms::owner_read | perms::owner_write, error);
    return !error;
}

}  // namespace store

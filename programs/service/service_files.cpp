#include "service/service_files.h"

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <vector>

#include "foundation/log.h"
#include "foundation/paths.h"
#include "platform/system/clock.h"

namespace korva::vcam {

namespace fs = std::filesystem;

namespace {

constexpr std::size_t kMostDumps = 10;
constexpr std::uintmax_t kMostBytes = std::uintmax_t{1} << 30;

struct Dump {
    fs::path file;
    fs::file_time_type time;
    std::uintmax_t size;
};

std::vector<Dump> listDumps(const fs::path& folder) {
    std::vector<Dump> dumps;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        std::error_code unreadable;
        if (entry->path().extension() != ".dmp" || !entry->is_regular_file(unreadable)) continue;
        const auto time = entry->last_write_time(unreadable);
        if (unreadable) continue;
        const auto size = entry->file_size(unreadable);
        if (!unreadable) dumps.push_back({entry->path(), time, size});
    }
    return dumps;
}

}  // namespace

fs::path PrepareLogFile() {
    const fs::path folder = WinPathUtil::GetLogDirectory();
    WinPathUtil::EnsurePathExists(folder);
    const std::tm day = platform::clock::localTime(std::chrono::system_clock::now());
    return folder /
           qelog::StringPrintf("service_%4d_%02d_%02d.log", day.tm_year + 1900, day.tm_mon + 1, day.tm_mday);
}

fs::path PrepareCrashFolder() {
    const fs::path folder = WinPathUtil::GetCrashDumpDirectory();
    WinPathUtil::EnsurePathExists(folder);
    auto dumps = listDumps(folder);
    std::ranges::sort(dumps, std::greater(), &Dump::time);
    std::uintmax_t total = 0;
    for (std::size_t i = 0; i < dumps.size(); ++i) {
        total += dumps[i].size;  // Also of those that go: all that is older than the limit goes too.
        std::error_code ignored;
        if (i >= kMostDumps || total > kMostBytes) fs::remove(dumps[i].file, ignored);
    }
    return folder;
}

}  // namespace korva::vcam

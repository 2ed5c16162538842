#include "service/service_files.h"

#include <fstream>
#include <set>

#include <gtest/gtest.h>

#include "support/scratch_pc.h"

using namespace korva::vcam;
namespace fs = std::filesystem;

namespace {

/// Makes a dump of this size that was written so many hours ago.
void makeDump(const std::string& name, int hoursAgo, std::uintmax_t size = 1) {
    const fs::path file = PrepareCrashFolder() / name;
    std::ofstream{file};
    fs::resize_file(file, size);
    fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::hours(hoursAgo));
}

std::set<std::string> leftDumps() {
    std::set<std::string> names;
    for (const auto& entry : fs::directory_iterator(PrepareCrashFolder()))
        names.insert(entry.path().filename());
    return names;
}

TEST(CrashFolder, KeepsTheTenNewestDumps) {
    const ScratchPc pc;
    for (int i = 10; i < 22; ++i)
        makeDump(std::to_string(i) + ".dmp", i);
    makeDump("old.DMP", 100);
    fs::create_directory(PrepareCrashFolder() / "folder.dmp");
    EXPECT_EQ(leftDumps(),
              (std::set<std::string>{"10.dmp", "11.dmp", "12.dmp", "13.dmp", "14.dmp", "15.dmp", "16.dmp",
                                     "17.dmp", "18.dmp", "19.dmp", "old.DMP", "folder.dmp"}));
}

TEST(CrashFolder, KeepsOneGibibyte) {
    const ScratchPc pc;
    makeDump("small.dmp", 3, 1 << 20);
    makeDump("large.dmp", 2, 400 << 20);
    makeDump("newest.dmp", 1, 700 << 20);
    EXPECT_EQ(leftDumps(), std::set<std::string>{"newest.dmp"});
}

}  // namespace

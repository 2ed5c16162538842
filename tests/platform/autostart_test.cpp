/*
 * Adds an autostart entry whose program path holds awkward characters, compares the whole file,
 * then removes it.
 */
#include "platform/system/autostart.h"

#include <sstream>

#include <gtest/gtest.h>

#include "support/scratch_pc.h"

namespace {

TEST(Autostart, EntryNamesItsProgramSoThatDesktopsPassItOverOnceThatIsGone) {
    const ScratchPc pc;
    ASSERT_TRUE(platform::autostart::add("Camera", R"(/a b/50%\c"d")"));
    const std::filesystem::path file = pc.home() / ".config/autostart/Camera.desktop";
    std::ostringstream entry;
    entry << std::ifstream(file).rdbuf();
    // Exec doubles the percent sign and turns one backslash into four, while TryExec only doubles
    // the backslash.
    EXPECT_EQ(entry.str(), R"([Desktop Entry]
Type=Application
Name=Camera
TryExec=/a b/50%\\c"d"
Exec="/a b/50%%\\\\c\\"d\\""
)");
    platform::autostart::remove("Camera");
    EXPECT_FALSE(std::filesystem::exists(file));
}

}  // namespace

/*
 * Checks the file helpers, the product's folder paths and the text conversions, the first two
 * against a real file system. Each FilesTest gets its own ScratchPc, and folder_ is the directory
 * where the tests put their files, folders and links. pc_ has to stay declared before folder_,
 * whose initialiser asks it for the path.
 */
#include "foundation/files.h"

#include <gtest/gtest.h>

#include "foundation/paths.h"
#include "foundation/text.h"
#include "support/full_disk.h"
#include "support/scratch_pc.h"

namespace fs = std::filesystem;

namespace {

class FilesTest : public testing::Test {
protected:
    ScratchPc pc_;
    fs::path folder_ = pc_.folder();
};

TEST_F(FilesTest, ReplacesAFileWholeOrNotAtAll) {
    const fs::path file = folder_ / "Einstellungen für \"Zoë\" 摄像头.json";
    EXPECT_FALSE(files::read(file));
    EXPECT_TRUE(files::replace(file, "first"));
    // The explicit length 3 keeps the zero byte and the "b"; a plain literal would end at "a" and
    // could not show content cut at a zero.
    EXPECT_TRUE(files::replace(file, std::string("a\0b", 3)));
    EXPECT_EQ(files::read(file), std::string("a\0b", 3));

    fs::create_directories(folder_ / "folder/inside");
    EXPECT_FALSE(files::replace(folder_ / "folder", "x")) << "a folder in the file's place";
    EXPECT_FALSE(files::replace(file / "below", "x")) << "a file in the folder's place";
    EXPECT_FALSE(files::read(folder_ / "folder"));
    EXPECT_FALSE(files::read("/proc/self/mem")) << "it opens, but fails like a broken disk";
    EXPECT_TRUE(fs::exists(folder_ / "folder/inside"));
    for (const auto& entry : fs::directory_iterator(folder_))
        EXPECT_NE(entry.path().extension(), ".new") << entry;
}

TEST_F(FilesTest, FullDiskLosesNothing) {
    const fs::path file = folder_ / "settings";
    ASSERT_TRUE(files::replace(file, "kept"));
    {
        const FullDisk disk;
        EXPECT_FALSE(files::replace(file, "new"));
    }
    EXPECT_EQ(files::read(file), "kept");
    EXPECT_EQ(std::distance(begin(fs::directory_iterator(folder_)), {}), 3) << "home, pc and the file";
}

TEST_F(FilesTest, ClearsAFolderWithoutFollowingLinks) {
    pc_.write("outside/precious", "x");
    pc_.write("cleared/inner/deep/file", "x");
    pc_.write("cleared/.hidden", "x");
    // Both links lead out of the cleared folder, one to a folder and one to a file. Clearing has
    // to remove the links themselves; outside/precious, checked further down, shows whether it
    // went through them.
    fs::create_symlink(folder_ / "outside", folder_ / "cleared/inner/link");
    fs::create_symlink(folder_ / "outside/precious", folder_ / "cleared/link");
    EXPECT_TRUE(files::clearFolder(folder_ / "cleared"));
    EXPECT_TRUE(fs::is_empty(folder_ / "cleared"));

    fs::create_symlink(folder_ / "outside", folder_ / "link");
    EXPECT_FALSE(files::clearFolder(folder_ / "link"));
    EXPECT_TRUE(fs::exists(folder_ / "outside/precious"));
    EXPECT_FALSE(files::clearFolder(folder_ / "missing"));
}

TEST_F(FilesTest, FoldersOfTheProduct) {
    const fs::path product = pc_.home() / ".local/share/Korvel/OstrelZeruzezera";
    EXPECT_EQ(WinPathUtil::GetLogDirectory(), product / "log/virtual_camera/service");
    EXPECT_FALSE(fs::exists(product));
    EXPECT_TRUE(fs::is_directory(WinPathUtil::GetTestDirectory()));

    pc_.write("file", "x");
    EXPECT_TRUE(WinPathUtil::EnsurePathExists(folder_ / "file"));
    EXPECT_FALSE(WinPathUtil::EnsurePathExists(folder_ / "file/below/deeper"));
    EXPECT_TRUE(WinPathUtil::EnsurePathExists((folder_ / "a/b/").string()));
    EXPECT_TRUE(fs::is_directory(folder_ / "a/b"));
}

TEST(TextTest, ConvertsOnlyValidText) {
    EXPECT_EQ(text::utf8ToUtf16("aü摄😀"), u"aü摄😀");
    EXPECT_EQ(text::utf8ToUtf16(""), u"");
    // In order: a lone continuation byte, a lead byte with nothing after it, overlong forms of "/"
    // in two and three bytes, the surrogate U+D800, U+110000 just past the last code point, a byte
    // that UTF-8 never uses, and a lead byte followed by a plain letter.
    for (const char* wrong :
         {"\x80", "\xC3", "\xC0\xAF", "\xE0\x80\xAF", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\xFF", "a\xC3z"}) {
        EXPECT_FALSE(text::utf8ToUtf16(wrong)) << testing::PrintToString(wrong);
    }
    EXPECT_EQ(text::lowerCase("NVIDIA Ü"), "nvidia Ü");
}

}  // namespace

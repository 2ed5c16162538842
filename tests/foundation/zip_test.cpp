/*
 * Packs and unpacks archives in a ScratchPc and compares the results with Python's zipfile. The
 * tests share one archive path, a.zip, which ZipDirectory or a Python script writes and unpack
 * reads. They need python3 on the path. The refusal cases check the returned status and also what
 * is left on disk.
 */
#include "foundation/zip/zip.h"

#include <gmock/gmock.h>

#include "foundation/files.h"
#include "support/named_pipe.h"
#include "support/scratch_pc.h"

namespace fs = std::filesystem;

namespace {

/// Python's zipfile is the other party: it reads what we pack, and packs what we must refuse.
class ZipTest : public testing::Test {
protected:
    /// Runs lines in which `z` is the archive, and returns what they print.
    std::string python(const char* mode, const std::string& lines) {
        // The lines go into the with block behind a single space, so they have to form one Python
        // line; several statements are joined with semicolons.
        pc_.write("script.py", "import zipfile\nwith zipfile.ZipFile('a.zip', '" + std::string(mode) +
                                   "') as z:\n " + lines);
        const std::string command = "cd " + root_.string() + " && python3 -X utf8 script.py > printed";
        EXPECT_EQ(std::system(command.c_str()), 0);
        return files::read(root_ / "printed").value_or("");
    }

    ScratchPc pc_;
    fs::path root_ = pc_.folder();
    fs::path archive_ = root_ / "a.zip";
    // Neither level exists at first, so the mere presence of "deep" shows that unpacking has begun
    // to write.
    fs::path out_ = root_ / "deep/out";
};

TEST_F(ZipTest, PacksATreeThatOthersRead) {
    pc_.write("logs/日志.log", std::string(8192, 'x'));
    pc_.write("logs/sub/old.log", "old");
    pc_.write("secret/key", "key");
    // This sets the time to 1970, before 1980, the earliest year a zip entry can hold. The
    // expected False for old.log shows that such a file is still packed.
    fs::last_write_time(root_ / "logs/sub/old.log",
                        std::chrono::file_clock::from_sys(std::chrono::sys_seconds()));
    fs::create_directory(root_ / "logs/empty");
    // Links and the pipe must appear as entries of size 0. The 3 bytes of secret/key must not turn
    // up through either link, and reading the pipe could wait forever for a writer.
    fs::create_directory_symlink(root_ / "secret", root_ / "logs/linked");
    fs::create_symlink(root_ / "secret/key", root_ / "logs/key");
    makeNamedPipe(root_ / "logs/pipe");

    ASSERT_TRUE(zip::ZipDirectory(root_ / "logs/", archive_));
    EXPECT_EQ(python("r",
                     "for e in sorted(z.infolist(), key=lambda e: e.filename): print(e.filename, "
                     "len(z.read(e)), e.date_time[0] > 1980, e.flag_bits & 0x800, e.compress_type)"),
              "empty/ 0 False 2048 8\nkey 0 True 2048 8\nlinked/ 0 False 2048 8\npipe 0 False 2048 8\n"
              "sub/ 0 False 2048 8\nsub/old.log 3 False 2048 8\n日志.log 8192 True 2048 8\n");

    ASSERT_TRUE(zip::unpack(archive_, out_));
    EXPECT_EQ(files::read(out_ / "日志.log"), std::string(8192, 'x'));
    EXPECT_TRUE(fs::is_directory(out_ / "empty"));
}

TEST_F(ZipTest, TellsWhenItCouldNotPackAll) {
    pc_.write("logs/a.log", "a");
    EXPECT_FALSE(zip::ZipDirectory(root_ / "logs", root_ / "missing/a.zip"));
    // /dev/full opens normally but fails each write with "no space left", so the error appears
    // only while the archive is being written.
    EXPECT_FALSE(zip::ZipDirectory(root_ / "logs", "/dev/full"));
    std::stop_source stop;
    stop.request_stop();
    EXPECT_FALSE(zip::ZipDirectory(root_ / "logs", archive_, stop.get_token()));
    EXPECT_TRUE(zip::ZipDirectory(root_ / "missing", archive_));
    EXPECT_EQ(python("r", "print(z.namelist())"), "[]\n");
}

TEST_F(ZipTest, UnpacksWithoutTheTopFolder) {
    // "top/b/../d" stays inside the target and lands at d, so ".." alone is no reason to refuse.
    // "e" lies outside the top folder and keeps its name.
    python("w", "for n in ['top/', 'top/a', 'top/b/', 'top/b/c', 'top/b/../d', 'e']: z.writestr(n, n)");
    ASSERT_TRUE(zip::unpack(archive_, out_, {.withoutTopFolder = true}));
    EXPECT_EQ(files::read(out_ / "a"), "top/a");
    EXPECT_EQ(files::read(out_ / "b/c"), "top/b/c");
    EXPECT_EQ(files::read(out_ / "d"), "top/b/../d");
    EXPECT_EQ(files::read(out_ / "e"), "e");
}

TEST_F(ZipTest, WritesNothingOfAnArchiveThatIsUnsafe) {
    using enum zip::UnpackStatus;
    // Each archive begins with a good entry, which must not be written either. Names are judged
    // after "top/" is dropped: "top//tmp/x" becomes the absolute "/tmp/x". Mode 0o120777 marks a
    // symbolic link. In the last case 4 bytes of "good" and 997 of "large" make 1001, one over the
    // limit, though the data is compressed.
    const std::pair<const char*, zip::UnpackStatus> cases[] = {
        {"z.writestr('top/../x', 'x')", UnsafeEntry},
        {"z.writestr('top/a/../../x', 'x')", UnsafeEntry},
        {R"(z.writestr('top\\..\\x', 'x'))", UnsafeEntry},
        {"z.writestr('top//tmp/x', 'x')", UnsafeEntry},
        {"z.writestr('top/C:/x', 'x')", UnsafeEntry},
        {"e = zipfile.ZipInfo('top/link'); e.external_attr = 0o120777 << 16; z.writestr(e, '..')",
         UnsafeEntry},
        {"z.writestr('top/large', 'x' * 997, 8)", TooLarge},
    };
    for (const auto& [lines, status] : cases) {
        python("w", std::string("z.writestr('top/good', 'good'); ") + lines);
        EXPECT_EQ(zip::unpack(archive_, out_, {.withoutTopFolder = true, .mostBytes = 1000}).status, status)
            << lines;
        EXPECT_FALSE(fs::exists(root_ / "deep")) << lines;
    }
}

TEST_F(ZipTest, KeepsTheOldFileWhenAnEntryIsDamaged) {
    python("w", "z.writestr('a', 'content')");
    // Python's zipfile stores entries uncompressed by default, so the text can be found in the
    // archive. Changing one letter leaves the structure intact but no longer fits the stored
    // checksum.
    std::string bytes = files::read(archive_).value();
    bytes[bytes.find("content")] = 'C';
    pc_.write("a.zip", bytes);
    pc_.write("deep/out/a", "old");
    const zip::UnpackResult result = zip::unpack(archive_, out_);
    EXPECT_EQ(result.status, zip::UnpackStatus::EntryFailed);
    EXPECT_EQ(result.entry, "a");
    EXPECT_EQ(files::read(out_ / "a"), "old");

    pc_.write("a.zip", "no archive");
    EXPECT_EQ(zip::unpack(archive_, out_).status, zip::UnpackStatus::NoEntries);
}

}  // namespace

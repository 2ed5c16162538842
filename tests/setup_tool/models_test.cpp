/*
 * Runs the setup program as a child process on a pretended set of graphics cards and checks what
 * it prints, the benchmark file and the model caches it leaves. Each test gets its own copy of the
 * program, so models, picture or library can be removed or damaged without harm to the build.
 * withCards must come before run, since the program finds its cards in the facts file. With
 * {bokehTest} it runs the benchmark alone; without arguments it warms the caches up.
 */
#include <set>

#include <gmock/gmock.h>

#include "effects/system_contex.h"
#include "foundation/files.h"
#include "platform/system/process.h"
#include "support/networks.h"
#include "support/scratch_pc.h"

using namespace std::chrono_literals;
using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;
using testing::UnorderedElementsAre;
namespace fs = std::filesystem;

namespace {

constexpr const char* kNvidia = R"({"description": "NVIDIA card"})";
constexpr const char* kRadeon = R"({"description": "Radeon™ card"})";
constexpr const char* kArc = R"({"description": "Intel Arc card"})";
constexpr const char* kGoodForBlur = R"({"name": "card", "major": 7, "minor": 5})";

// Compared as exact text, so spaces and the order of the keys count.
constexpr const char* kNothingMeasured = R"({
    "cards": [
        "Radeon™ card"
    ],
    "restult": {
        "1080": {
            "fps": 0
        },
        "4k": {
            "fps": 0
        }
    }
})";

/// A copy of the program with its files, so that a test can take some away.
class SetupTool : public testing::Test {
protected:
    SetupTool() {
        const fs::path built = WinPathUtil::GetExecDirectory();
        // Copying a folder creates just its last part, so Resources has to exist before
        // Resources/test is copied.
        fs::create_directories(installed / "Resources");
        fs::copy(built / "InstallVcam", installed);
        // A link can be made even if its target doesn't exist; exists then gives false for it,
        // which the test of missing files relies on.
        fs::create_symlink(built / "libonnxruntime.so.1", installed / "libonnxruntime.so.1");
        for (const char* folder : {"models", "Resources/test"})
            fs::copy(built / folder, installed / folder);
    }

    void withCards(const std::string& adapters, const std::string& cudaDevices = "") {
        pc.write("pc/facts.json",
                 R"({"graphicsAdapters": [)" + adapters + R"(], "cudaDevices": [)" + cudaDevices + "]}");
    }

    /// Gives what it has printed.
    std::string run(const std::vector<std::string>& arguments) {
        // ASSERT leaves only the lambda, so after a failure run still returns what was printed.
        // The exit code is expected to be 1 for every run here.
        return outputOf([&] {
            auto process =
                platform::ChildProcess::start({.program = installed / "InstallVcam", .arguments = arguments});
            int exitCode = 0;
            ASSERT_TRUE(process);
            ASSERT_EQ(process->wait(100s, exitCode), platform::ProcessWait::Exited);
            EXPECT_EQ(exitCode, 1);
        });
    }

    static std::string result() {
        return files::read(Util::SystemContex::bokehTestFile()).value_or("no file");
    }
    static std::set<std::string> caches() {
        std::set<std::string> names;
        for (const auto& entry : fs::directory_iterator(WinPathUtil::GetModelCacheDirectory()))
            names.insert(entry.path().filename());
        return names;
    }

    ScratchPc pc;
    fs::path installed = pc.folder() / "program";
    fs::path picture = installed / "Resources/test/bokeh_test.jpg";
};

TEST_F(SetupTool, TheBenchmarkWritesTheRatesThatItTells) {
    withCards("");
    const std::string console = run({"{bokehTest}"});
    const auto told = [&](const std::string& words) {
        const std::size_t place = console.find(words);
        // stoi stops at the first character after the number. -1 marks words that weren't printed
        // and can't match a rate in the file.
        return place == std::string::npos ? -1 : std::stoi(console.substr(place + words.size()));
    };
    const int at4k = told("test 4k finisned, fps:  ");
    // From 15 fps at 4k on, the 1080p rate is taken over from it: 20 gives 20 for both. Below
    // that, 1080p has a printed rate of its own.
    const int at1080p = at4k >= 15 ? at4k : told("test 1080p finisned, fps:  ");
    EXPECT_THAT(console, HasSubstr("RunBlur : "));
    // The newline after each rate keeps 1 from matching the start of 12.
    EXPECT_THAT(result(), AllOf(HasSubstr(R"("cards": [],)"),
                                ContainsRegex(R"("4k": \{\s+"fps": )" + std::to_string(at4k) + "\n"),
                                ContainsRegex(R"("1080": \{\s+"fps": )" + std::to_string(at1080p) + "\n")));
}

TEST_F(SetupTool, TheBenchmarkWritesZerosWhenAFileIsMissingOrDamaged) {
    withCards(kRadeon);
    for (const fs::path& file : {picture, installed / "models/rvm_person_2.99G_1f06617c_fp16.op12.kornx",
                                 installed / "models/dpt_vits2_8.98G_325f4edd_op14_fp16.kornx",
                                 installed / "models/keys.json", installed / "libonnxruntime.so.1"}) {
        if (!fs::exists(file)) continue;  // The library may be the system's.
        fs::rename(file, pc.folder() / "aside");
        // The first round runs with the file gone, the second with zeros in its place.
        for (const bool damaged : {false, true}) {
            if (damaged) files::replace(file, std::string(5000, '\0'));
            // Without this, the result of the round before could pass for a new one.
            fs::remove(Util::SystemContex::bokehTestFile());
            EXPECT_THAT(run({"{bokehTest}"}), Not(HasSubstr("RunBlur")));
            EXPECT_EQ(result(), kNothingMeasured) << file;
        }
        // The rename also replaces the damaged file, so the next round starts with one fault only.
        fs::rename(pc.folder() / "aside", file);
    }
}

TEST_F(SetupTool, TheBenchmarkLeavesAQualifiedMachineAlone) {
    withCards(kNvidia, kGoodForBlur);
    // The old text shows whether the program has written the file: a qualified machine must leave
    // it as it is.
    files::replace(Util::SystemContex::bokehTestFile(), "old");
    EXPECT_THAT(run({"{bokehTest}"}), HasSubstr("bokeh has been support\n"));
    EXPECT_EQ(result(), "old");
}

TEST_F(SetupTool, TheWarmUpLeavesTheCachesOfThisMachinesModels) {
    const char* const probe = "cl_cache_4eadeda7_GpuMode68";
    const char* const portrait = "cl_cache_2df8ffa1_GpuMode68";
    withCards(kNvidia, kGoodForBlur);
    EXPECT_THAT(run({}), HasSubstr("selected gpu_mode_=68, use_cpu=0"));
    EXPECT_THAT(caches(), UnorderedElementsAre(probe, portrait, "cl_cache_db991139_GpuMode68",
                                               "cl_cache_0ab28862_GpuMode68", "cl_cache_1f06617c_GpuMode2",
                                               "cl_cache_325f4edd_GpuMode2"));

    withCards(kNvidia + std::string(",") + kRadeon, kGoodForBlur);
    run({});
    // The caches of the first run must be gone too: with a second card, four of the six names are
    // no longer wanted. Neither run has done a benchmark, so there is no result yet.
    EXPECT_THAT(caches(), UnorderedElementsAre(probe, portrait));
    EXPECT_EQ(result(), "no file");

    withCards(kArc);
    fs::remove(picture);  // So that the benchmark is over at once.
    run({});
    // On this card the caches have other names, and the earlier ones are removed again. The
    // benchmark does run here and names the card in its file, even without the picture.
    EXPECT_THAT(caches(), UnorderedElementsAre("rvm_4eadeda7.ort_cache", "rvm_2df8ffa1.ort_cache",
                                               "rvm_rvm_person_2.99G_1f06617c_fp16.op12.ort_cache",
                                               "dpt_dpt_vits2_8.98G_325f4edd_op14_fp16.ort_cache"));
    EXPECT_THAT(result(), HasSubstr("Intel Arc card"));
}

TEST_F(SetupTool, TheWarmUpTakesTheProcessorWhenAProbeFailsAndFollowsNoLink) {
    withCards(kNvidia + std::string(",") + kRadeon, kGoodForBlur);
    // Without this model the probe can't succeed, and the program has to fall back to the
    // processor.
    fs::remove(installed / "models/4eadeda7.kor");
    pc.write("documents/letter", "dear");
    fs::create_directories(WinPathUtil::GetModelCacheDirectory() / "folder");
    // Emptying the cache must remove the folder and the link in it but not go through the link, or
    // the letter would be deleted.
    fs::create_directory_symlink(pc.folder() / "documents",
                                 WinPathUtil::GetModelCacheDirectory() / "folder/link");

    EXPECT_THAT(
        run({}),
        AllOf(HasSubstr("use_cpu=1"),
              HasSubstr("debug version: 2df8ffa1, engine type: 1, aspect ratio type: 1, compute device: 0")));
    EXPECT_THAT(caches(), UnorderedElementsAre());
    EXPECT_TRUE(fs::exists(pc.folder() / "documents/letter"));
}

}  // namespace

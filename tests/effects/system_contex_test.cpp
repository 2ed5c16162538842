/*
 * Checks which effects a PC is allowed, judged by simulated hardware facts and by the file of a
 * blur benchmark. The hardware answers are remembered for the life of a process, so each simulated
 * PC is asked in a child process, which returns its four answers as an exit code.
 */
#include "effects/system_contex.h"

#include <gtest/gtest.h>

#include "support/scratch_pc.h"

using namespace Util::SystemContex;

namespace {

/// Blur, blur at 4K, chroma key, chroma key at 4K as binary digits.
int answers() {
    // For example, 0b1011 stands for blur and both kinds of chroma key, but no blur at 4K.
    return IsSupportBokeh() * 8 + IsSupport4kBokeh() * 4 + IsSupportChromaKey() * 2 + IsSupport4KChromaKey();
}

struct Pc {
    const char* what;
    std::string facts;
    int answers;
};

std::string pcWith(const std::string& adapters, const std::string& cudaDevices, bool laptop = false) {
    return R"({"graphicsAdapters": [)" + adapters + R"(], "cudaDevices": [)" + cudaDevices +
           R"(], "hasBattery": )" + (laptop ? "true" : "false") + "}";
}

TEST(SystemContexDeathTest, DecidesByTheGraphicsHardware) {
    const std::string card60 = R"({"name": "A", "major": 6, "minor": 0})";
    const std::string card61 = R"({"name": "A", "major": 6, "minor": 1})";
    const std::string card70 = R"({"name": "A", "major": 7, "minor": 0})";
    const std::string card75 = R"({"name": "A", "major": 7, "minor": 5})";
    const std::string card86 = R"({"name": "A", "major": 8, "minor": 6})";
    const std::string card89 = R"({"name": "A Laptop GPU", "major": 8, "minor": 9})";
    const std::string nvidia = R"({"description": "NVIDIA card"})";
    // The text contains a closing bracket followed by a quote, which would end a plain raw string;
    // the longer delimiter prevents that.
    const std::string black = R"==({"description": "INTEL(R) Arc(TM) 130T GPU (16GB)"})==";
    // On battery the 8.6 card loses only blur at 4K, while the 8.9 card keeps it. Devices below
    // 7.5 are passed over if a better one follows: 7.0 before 8.9 gives all four answers, but 7.5
    // before 8.9 already decides and gives no blur at 4K.
    const Pc pcs[] = {
        {"desktop, 8.6", pcWith(nvidia, card86), 0b1111},
        {"battery, 8.6", pcWith(nvidia, card86, true), 0b1011},
        {"laptop, 8.9", pcWith(nvidia, card89, true), 0b1111},
        {"the first device of 7.5 or more decides", pcWith(nvidia, card70 + "," + card89), 0b1111},
        {"also when a better one follows", pcWith(nvidia, card75 + "," + card89), 0b1011},
        {"6.0", pcWith(nvidia, card60), 0b0000},
        {"6.1", pcWith(nvidia, card61), 0b1011},
        {"NVIDIA without a driver", pcWith(nvidia, ""), 0b0000},
        {"no adapter known", R"({"graphicsAdapters": "unknown"})", 0b0011},
        {"black-listed card alone", pcWith(black, ""), 0b0000},
        {"black-listed card beside a good one", pcWith(nvidia + "," + black, card86), 0b1100},
    };
    const ScratchPc scratch;
    for (const Pc& pc : pcs) {
        // Has to be written before the child starts, which reads it on its first question.
        scratch.write("pc/facts.json", pc.facts);
        // The hardware is asked once per process, so each PC has one.
        EXPECT_EXIT(std::_Exit(answers()), testing::ExitedWithCode(pc.answers), "") << pc.what;
    }
}

TEST(SystemContexTest, ReadsTheBlurBenchmark) {
    const ScratchPc scratch;
    const auto file = scratch.folder() / "bokeh_test.json";
    // The tens digit stands for 1080 and the last digit for 4K, so 10 means blur at 1080 only.
    const auto result = [&](const std::string& content) {
        scratch.write("bokeh_test.json", content);
        const auto found = GetBokenSupportInfoFromBokehTestJsonFile(file);
        return found.support1080 * 10 + found.support4k;
    };
    // Asked before the first write, so the file doesn't exist yet.
    EXPECT_EQ(GetBokenSupportInfoFromBokehTestJsonFile(file).support1080, false);
    EXPECT_EQ(result(R"({"restult": {"1080": {"fps": 14}, "4k": {"fps": 15}}})"), 11);
    // An empty 4K entry costs only the 4K answer. Without the entry, as two cases below, even 60
    // frames at 1080 give 0.
    EXPECT_EQ(result(R"({"restult": {"1080": {"fps": 15.2}, "4k": {}}})"), 10);
    EXPECT_EQ(result(R"({"restult": {"1080": {"fps": 14.9}, "4k": {"fps": true}}})"), 0);
    EXPECT_EQ(result(R"({"restult": {"1080": {"fps": 60}}})"), 0);
    // A number given as text voids the 4K answer too, although that one is a proper 60.
    EXPECT_EQ(result(R"({"restult": {"1080": {"fps": "60"}, "4k": {"fps": 60}}})"), 0);
    EXPECT_EQ(result(R"({"restult": {"1080")"), 0);
    // The file still holds the JSON that was cut off, so no names come from it.
    EXPECT_TRUE(GetGPUNameListFromBokehTestJsonFile(file).empty());
    scratch.write("bokeh_test.json", R"({"cards": ["A", "B"]})");
    EXPECT_EQ(GetGPUNameListFromBokehTestJsonFile(file), (std::vector<std::string>{"A", "B"}));
}

}  // namespace

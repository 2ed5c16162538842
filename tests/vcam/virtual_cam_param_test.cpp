#include "vcam/virtual_cam_param.h"

#include <fstream>

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

#include "support/scratch_pc.h"

using namespace korva::vcam;
using nlohmann::json;

namespace {

class VirtualCamParamTest : public testing::Test {
protected:
    void store(const json& document) { std::ofstream(file) << document; }

    /// A complete entry with some members changed.
    json entry(const json& changes = json::object()) const {
        const VirtualCamParam param;
        const auto path = pc.home() / "entry.json";
        EXPECT_TRUE(WriteVirtualCamParams(path, {&param, 1}));
        json entry = json::parse(std::ifstream(path)).at(0);
        entry.update(changes);
        return entry;
    }

    ScratchPc pc;
    std::filesystem::path file = pc.folder() / "params.json";
};

TEST_F(VirtualCamParamTest, SurvivesTheFile) {
    VirtualCamParam first;
    first.name = "@device:pnp:\\\\?\\usb#vid_2e1a&pid_4c04#é";
    first.sn = "SN1";
    first.blur_radius_gpu = 33;
    first.last_used = true;
    VirtualCamParam second;
    second.sn = "SN2";
    second.keyColor = "#0000ff";
    const std::vector params{first, second};
    ASSERT_TRUE(WriteVirtualCamParams(file, params));
    EXPECT_EQ(ReadVirtualCamParams(file), params);
}

TEST_F(VirtualCamParamTest, FillsWhatIsMissingOrOfAnotherType) {
    store(json::array({{{"sn", "A"}, {"similarity", "much"}, {"enable_bokeh", 1}, {"spill", 2.5}}, 7}));
    const auto params = ReadVirtualCamParams(file);
    ASSERT_TRUE(params);
    ASSERT_EQ(params->size(), 2u);
    const VirtualCamParam& param = params->front();
    EXPECT_EQ(param.sn, "A");
    EXPECT_EQ(param.blur_radius_pro, 0);  // Not a new entry's 75.
    EXPECT_EQ(param.similarity, 77);
    EXPECT_EQ(param.spill, 10);
    EXPECT_EQ(param.keyColor, "#00FF00");

    store(json::object());
    EXPECT_TRUE(ReadVirtualCamParams(file)->empty());
    std::ofstream(file) << "[{";
    EXPECT_FALSE(ReadVirtualCamParams(file));
    EXPECT_FALSE(ReadVirtualCamParams(pc.folder() / "none"));
}

TEST_F(VirtualCamParamTest, KeepsTheOldFileWhenItCantBeWritten) {
    std::filesystem::create_directories(file / "in the way");
    const VirtualCamParam param;
    EXPECT_FALSE(WriteVirtualCamParams(file, {&param, 1}));
    const auto entries = std::distance(std::filesystem::directory_iterator(pc.folder()), {});
    EXPECT_EQ(entries, 3);  // home, pc and the folder in the way.
}

TEST_F(VirtualCamParamTest, WritesIntoTheOldFileWhereNoSecondOneFitsBesideIt) {
    file = pc.folder() / std::string(250, 'n');  // As long as a name can be.
    std::ofstream(file) << std::string(10'000, ' ');
    const VirtualCamParam param{.sn = "SN1", .enable_bokeh = true};
    EXPECT_TRUE(WriteVirtualCamParams(file, {&param, 1}));
    EXPECT_EQ(ReadVirtualCamParams(file), std::vector{param});
}

TEST_F(VirtualCamParamTest, GivesTheEntryUsedLast) {
    store({entry({{"name", "one"}, {"sn", "SN1"}, {"blur_radius", 1}}),
           entry({{"name", "two"},
                  {"last_used", true},
                  {"blur_mode", 1},
                  {"blur_radius_gpu", 2},
                  {"similarity", 80.9},
                  {"smoothness", 1e300},
                  {"spill", true}}),
           entry({{"name", "three"}})});
    const VirtualCamParam param = ReadLastUsedParam(file);
    EXPECT_EQ(param.name, "two");
    EXPECT_EQ(param.blur_radius_gpu, 2);
    EXPECT_EQ(param.similarity, 80);
    EXPECT_EQ(param.smoothness, INT32_MAX);
    EXPECT_EQ(param.spill, 1);

    store({entry({{"name", "one"}}), entry({{"name", "two"}, {"blur_mode", 7}, {"blur_radius_pro", 3}})});
    EXPECT_EQ(ReadLastUsedParam(file).name, "two");
    EXPECT_EQ(backgroundOf(ReadLastUsedParam(file)).strength, 3);
}

TEST_F(VirtualCamParamTest, KnowsNoOtherBlurThanTheThree) {
    for (const auto& [stored, mode] : {std::pair(-1, 2), {0, 0}, {1, 1}, {2, 2}, {3, 2}, {INT32_MAX, 2}}) {
        store(json::array({entry({{"name", "one"}, {"blur_mode", stored}})}));
        EXPECT_EQ(ReadVirtualCamParams(file)->front().blur_mode, mode) << stored;
        EXPECT_EQ(ReadLastUsedParam(file).blur_mode, mode) << stored;
    }
}

TEST_F(VirtualCamParamTest, HasInitialValuesWithoutAnEntry) {
    for (const char* content : {"[]", "null"}) {
        std::ofstream(file) << content;
        EXPECT_EQ(ReadLastUsedParam(file), VirtualCamParam()) << content;
        EXPECT_FALSE(IsDamaged(file)) << content;
    }
    EXPECT_EQ(ReadLastUsedParam(pc.folder() / "none"), VirtualCamParam());
    EXPECT_FALSE(IsDamaged(pc.folder() / "none"));
}

TEST_F(VirtualCamParamTest, HidesTheRoomWhereWhatTheUserHadChosenIsLost) {
    json incomplete = entry({{"sn", "A"}});
    incomplete.erase("keyColor");
    const std::string cases[] = {"",
                                 std::string(100, '\0'),
                                 "[{\"last_used\": tr",
                                 "[1e999]",
                                 "5",
                                 json::array({incomplete}).dump(),
                                 json::array({entry({{"enable_backgroup_replace", 1}})}).dump()};
    for (const std::string& content : cases) {
        std::ofstream(file) << content;
        EXPECT_TRUE(IsDamaged(file)) << content;
        const Background background = backgroundOf(ReadLastUsedParam(file));
        EXPECT_TRUE(background.hidesRoom()) << content;
        EXPECT_EQ(background.strength, VirtualCamParam().blur_radius) << content;
        for (const auto& param : ReadVirtualCamParams(file).value_or(std::vector<VirtualCamParam>()))
            EXPECT_EQ(backgroundOf(param), background) << content;
    }
    store({incomplete, entry({{"sn", "B"}, {"last_used", true}})});
    EXPECT_FALSE(backgroundOf(ReadLastUsedParam(file)).hidesRoom()) << "another camera's";
}

}  // namespace

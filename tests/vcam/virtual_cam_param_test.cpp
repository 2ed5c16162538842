#include "vcam/virtual_cam_param.h"

#include <fstream>

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

#include "support/scratch_pc.h"
#include "vcam/next_camera.h"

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
    first.camera_chosen = 1;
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

TEST_F(VirtualCamParamTest, GivesTheServiceAllEntries) {
    store({entry({{"name", "one"}, {"sn", "SN1"}, {"blur_radius", 1}}),
           entry({{"name", "two"},
                  {"blur_mode", 1},
                  {"blur_radius_gpu", 2},
                  {"similarity", 80.9},
                  {"smoothness", 1e300},
                  {"spill", true}}),
           entry({{"name", "three"}})});
    const VirtualCamParam param = ReadStoredCameras(file).at(1);
    EXPECT_EQ(param.blur_radius_gpu, 2);
    EXPECT_EQ(param.similarity, 80);
    EXPECT_EQ(param.smoothness, INT32_MAX);
    EXPECT_EQ(param.spill, 1);

    EXPECT_EQ(lastUsed(ReadStoredCameras(file)).name, "three") << "the last one where none is marked";
}

TEST_F(VirtualCamParamTest, UnderstandsFilesFromBeforeChoicesWereCounted) {
    json blurred = entry({{"name", "one"}, {"last_used", true}, {"enable_bokeh", true}});
    json bare = entry({{"name", "two"}});
    for (json* old : {&blurred, &bare})
        old->erase("camera_chosen"), old->erase("background_chosen");
    store({blurred, bare});
    for (const auto& params : {*ReadVirtualCamParams(file), ReadStoredCameras(file)}) {
        EXPECT_EQ(lastUsed(params).name, "one");
        EXPECT_GT(params[0].background_chosen, 0);
        EXPECT_EQ(params[1].background_chosen, 0) << "he may never have thought of it";
    }
    // The other way, for older programs.
    const VirtualCamParam params[] = {{.camera_chosen = 2}, {.camera_chosen = 5}, {}};
    ASSERT_TRUE(WriteVirtualCamParams(file, params));
    const json written = json::parse(std::ifstream(file));
    for (std::size_t place = 0; place < std::size(params); ++place)
        EXPECT_EQ(written[place]["last_used"], place == 1);
}

TEST_F(VirtualCamParamTest, KnowsNoOtherBlurThanTheThree) {
    for (const auto& [stored, mode] : {std::pair(-1, 2), {0, 0}, {1, 1}, {2, 2}, {3, 2}, {INT32_MAX, 2}}) {
        store(json::array({entry({{"name", "one"}, {"blur_mode", stored}})}));
        EXPECT_EQ(ReadVirtualCamParams(file)->front().blur_mode, mode) << stored;
        EXPECT_EQ(ReadStoredCameras(file).front().blur_mode, mode) << stored;
    }
}

TEST_F(VirtualCamParamTest, IsWholeWithoutAnEntry) {
    for (const char* content : {"[]", "null"}) {
        std::ofstream(file) << content;
        EXPECT_TRUE(ReadStoredCameras(file).empty()) << content;
        EXPECT_FALSE(IsDamaged(file)) << content;
    }
    EXPECT_TRUE(ReadStoredCameras(pc.folder() / "none").empty());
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
        const Background background = backgroundOf(entryOf({"any", "SN"}, ReadStoredCameras(file)));
        EXPECT_TRUE(background.hidesRoom()) << content;
        EXPECT_EQ(background.strength, kUsualBlur) << content;
        for (const auto& param : ReadVirtualCamParams(file).value_or(std::vector<VirtualCamParam>()))
            EXPECT_EQ(hidingStrength(backgroundOf(param)), kUsualBlur) << content;
    }
    store({incomplete, entry({{"sn", "B"}, {"background_chosen", 1}})});
    EXPECT_FALSE(backgroundOf(entryOf({"", "B"}, ReadStoredCameras(file))).hidesRoom()) << "another camera's";
}

}  // namespace

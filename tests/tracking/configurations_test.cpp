#include <map>
#include <set>

#include <gmock/gmock.h>

#include "support/networks.h"
#include "tracking/configurations/config.h"
#include "tracking/configurations/custom_config.h"
#include "tracking/configurations/models/families.h"
#include "tracking/configurations/task_table.h"
#include "vision/common/log.h"

using namespace vexa;
using namespace vexa::mmdet;
using namespace testing;
using enum MMDetectionTask;

namespace {

constexpr int kLastTask = 39;

struct Version {
    MMDetectionTask task;  ///< The first that uses its family.
    std::string id;
};

std::vector<Version> allVersions() {
    std::vector<Version> versions;
    std::set<const models::Family*> seen;
    for (int number = 0; number <= kLastTask; ++number) {
        const TaskRow* task = findTask(MMDetectionTask{number});
        if (!task || !seen.insert(&task->family).second) continue;
        for (const models::Row& row :
             task->family.rows.first(task->family.multiHead ? 1 : task->family.rows.size())) {
            for (const char* id : row.ids)
                versions.push_back({task->task, id});
        }
    }
    return versions;
}

const MMDetectionModelInfo& infoOf(const MMDetectionConfig& config) {
    return config.description->GetDescription();
}

std::string linesOf(MMDetectionTask task, int aspectRatio, const std::string& version) {
    return outputOf([&] { const MMDetectionConfig config(task, aspectRatio, version); });
}

void expectNoModel(const MMDetectionConfig& config) {
    EXPECT_EQ(config.version, "");
    EXPECT_THAT(infoOf(config).input_shapes, IsEmpty());
    EXPECT_EQ(config.head_param.head_type, HeadType::None);
    EXPECT_THAT(config.multi_head_params, IsEmpty());
}

TEST(Models, NoVersionIsLostOrDoubled) {
    std::map<MMDetectionTask, std::set<std::string>> families;
    std::set<std::string> ids;
    for (const auto& [task, id] : allVersions()) {
        EXPECT_TRUE(families[task].insert(id).second) << id;
        ids.insert(id);
    }
    EXPECT_EQ(families.size(), 34U);
    EXPECT_EQ(allVersions().size(), 203U);
    EXPECT_EQ(ids.size(), 201U);
}

TEST(Models, EachVersionFetchesWhatItsHeadReadsOnEachLevel) {
    for (const auto& [task, id] : allVersions()) {
        if (task == kMultiDetPersonHeadFace) continue;
        SCOPED_TRACE(id);
        const MMDetectionConfig config(task, 99, id);
        ASSERT_EQ(config.version, id);
        const MMDetectionModelInfo& info = infoOf(config);
        const HeadParam& head = config.head_param;
        const std::size_t levels = head.strides.size();
        const auto levelsFor = [&](std::set<HeadType> types) {
            return types.contains(head.head_type) ? levels : 0;
        };
        using enum HeadType;
        Names read;
        for (const auto& [group, size] : {std::pair{info.cls_names, levels},
                                          {info.reg_names, levels},
                                          {info.obj_names, levelsFor({KYOLOXHead, KYOLOv5Head})},
                                          {info.kpt_names, levelsFor({KRetinaFaceHead, KYOLOv8KptHead})},
                                          {info.attr_names, levelsFor({KFoveaAttrHead})}}) {
            EXPECT_THAT(group, SizeIs(size));
            read.insert(read.end(), group.begin(), group.end());
        }
        EXPECT_THAT(info.output_names, UnorderedElementsAreArray(read));
        EXPECT_THAT(info.output_shapes, AnyOf(IsEmpty(), SizeIs(read.size())));
        EXPECT_THAT(head.centers, AnyOf(IsEmpty(), SizeIs(levels)));
        EXPECT_EQ(head.base_sizes.size() % levels, 0U);
    }
}

TEST(MMDetectionConfig, EachTaskWithEachCodeHasAModelOrSaysWhyNot) {
    int described = 0;
    for (int number = -1; number <= kLastTask + 1; ++number) {
        for (int code = -1; code <= 5; ++code) {
            SCOPED_TRACE(Message() << "task " << number << ", code " << code);
            std::optional<MMDetectionConfig> config;
            const std::string lines = outputOf([&] { config.emplace(MMDetectionTask{number}, code, ""); });
            const bool isTask = number >= 0 && number <= kLastTask && number != 7;
            EXPECT_EQ(config->labels.size() + config->multi_labels.size() > 0, isTask);
            EXPECT_EQ(infoOf(*config).name, "RetinaNet");
            if (lines.empty()) {
                ++described;
                EXPECT_THAT(config->version, SizeIs(8));
                EXPECT_THAT(infoOf(*config).input_shapes, SizeIs(1));
                continue;
            }
            expectNoModel(*config);
            EXPECT_THAT(lines,
                        ContainsRegex(isTask ? "nvalid aspect ratio\n.*invalid version number"
                                             : " config.cpp:.*invalid task: " + std::to_string(number)));
        }
    }
    EXPECT_EQ(described, 39 + 3);  // One code for each task, and four for kPersonCarDog.
}

TEST(MMDetectionConfig, TakesOnlyAWholeIdOfItsOwnFamily) {
    for (const std::string id : {"48FBDAE7", "48fbdae", "48fbdae7 ", "38428800", "09ea63e2"}) {
        EXPECT_THAT(linesOf(kPerson, 0, id),
                    ContainsRegex("E person_model_config.h:.*invalid version number: " + id + "\n"));
        expectNoModel(MMDetectionConfig(kPerson, 0, id));
    }
    EXPECT_EQ(infoOf({kPerson, 0, "384288"}).output_shapes.at(3), (std::vector{1, 51, 48, 36}));
    EXPECT_EQ(infoOf({kFace, 0, "384288"}).output_shapes.at(3), (std::vector{1, 204, 48, 36}));
}

TEST(MMDetectionConfig, LogsInItsFamilysWordsAndByTheVerbosity) {
    EXPECT_THAT(linesOf(kCoco, 0, "other"), HasSubstr("invalid version number\n"));
    EXPECT_THAT(linesOf(kPet2Cls, 1, ""), HasSubstr("Invalid aspect ratio\n"));
    SetLogLevel(0);
    EXPECT_EQ(linesOf(kCar, 1, "") + linesOf(MMDetectionTask{7}, 0, ""), "");
    SetLogLevel(5);
    EXPECT_THAT(linesOf(kCar, 0, ""), HasSubstr("model version: 09ea63e2\n"));
    SetLogLevel(3);
}

TEST(MMDetectionConfig, HasItsTasksSettingsAlsoWithoutAModel) {
    const MMDetectionConfig board(kWhiteBoard, 0, "other");
    EXPECT_EQ(board.post_process.score_threshold, 0.001f);
    EXPECT_EQ(board.mnn_config.precision, util::MNNPrecision::Low);
    EXPECT_THAT(*board.GetLabels(), ElementsAre("whiteboard"));
    const MMDetectionConfig face(kFaceNormalPrecision, 0, "");
    EXPECT_EQ(face.post_process.score_threshold, 0.05f);
    EXPECT_EQ(face.mnn_config.precision, util::MNNPrecision::Normal);
}

TEST(MMDetectionConfig, RoundsGridsUpAndPutsTheHeightFirst) {
    const MMDetectionConfig config(kFaceAmbarella, 0, "38bab52a");
    EXPECT_EQ(infoOf(config).input_shapes, (Shapes{{1, 3, 180, 320}}));
    EXPECT_EQ(infoOf(config).output_shapes, (Shapes{{1, 10, 23, 40},
                                                    {1, 10, 12, 20},
                                                    {1, 10, 6, 10},
                                                    {1, 20, 23, 40},
                                                    {1, 20, 12, 20},
                                                    {1, 20, 6, 10}}));
}

TEST(MMDetectionConfig, DescribesEachOfSeveralHeads) {
    const MMDetectionConfig config(kMultiDetPersonHeadFace, 0, "");
    const MMDetectionModelInfo& info = infoOf(config);
    EXPECT_THAT(*config.GetMultiHeadParams(),
                AllOf(SizeIs(2), Each(Field(&HeadParam::head_type, HeadType::KMultiYOLOXHead))));
    EXPECT_EQ(config.GetHeadParam()->head_type, HeadType::None);
    EXPECT_THAT(info.multi_reg_names, ElementsAre(Contains("det_1_1"), Contains("det_2_1")));
    EXPECT_THAT(info.output_shapes, SizeIs(18));
    EXPECT_THAT(info.output_names, IsEmpty());
    EXPECT_THAT(info.level_map, IsEmpty());
    EXPECT_THAT(*config.GetMultiLabels(1), ElementsAre("head"));
    EXPECT_THAT(*config.GetMultiLabels(2), IsEmpty());
    EXPECT_THAT(*config.GetMultiLabels(-1), IsEmpty());
}

TEST(CustomConfig, LeavesWhatAVersionDoesNotName) {
    MMDetectionModelInfo info;
    HeadParam head;
    const auto set = [&](const models::Family& family, const char* id) {
        ASSERT_EQ(CustomConfig(family, 0, id).SetParam(info, head), 0) << id;
    };
    set(models::kFaceModelConfig, "384288");
    const Names fetched = info.output_names;
    set(models::kPet2ClsModelConfig, "520b8331");
    set(models::kFaceMediumModelConfig, "19cc80af");
    set(models::kPersonPetModelConfig, "a94fbe94");
    EXPECT_EQ(info.pad_value, 114);
    EXPECT_FALSE(info.keep_ratio);
    EXPECT_EQ(info.output_names, fetched);
    EXPECT_THAT(info.level_map, IsEmpty());
    EXPECT_THAT(head.centers, SizeIs(3));

    set(models::kSculptureModelConfig, "323a4d2c");
    EXPECT_THAT(head.centers, IsEmpty());
    EXPECT_THAT(info.obj_names, SizeIs(3));
    set(models::kCocoModelConfig, "a8d06303");
    EXPECT_THAT(info.obj_names, IsEmpty());
    EXPECT_THAT(info.output_shapes, IsEmpty());
    set(models::kFaceMediumModelConfig, "b1ff29ec");
    EXPECT_EQ(head.num_classes, 81);
}

TEST(CustomConfig, KeepsTheDescriptionWhenAFillFails) {
    MMDetectionModelDescription description;
    HeadParam head;
    CustomConfig car(models::kCarModelConfig, 0, "");
    ASSERT_EQ(car.Fill(description, head), 0);
    EXPECT_EQ(car.version, "09ea63e2");

    EXPECT_EQ(CustomConfig(models::kPersonPetModelConfig, 0, "3fc52900").Fill(description, head), -1);
    CustomConfig several(models::kMultiDetPersonHeadFaceModelConfig, 0, "");
    EXPECT_EQ(outputOf([&] { EXPECT_EQ(several.Fill(description, head), -1); }), "");
    EXPECT_EQ(description.GetDescription().input_shapes, (Shapes{{1, 3, 352, 352}}));
    EXPECT_EQ(head.head_type, HeadType::KAnchorHeadB);

    std::vector<HeadParam> heads(1);
    EXPECT_EQ(several.MultiFill(description, heads), 0);
    EXPECT_THAT(heads, SizeIs(3));
}

TEST(MMDetectionModelDescription, DerivesTheLevelsAlwaysAndTheOutputsIfThereAreNone) {
    MMDetectionModelInfo info;
    info.kpt_names = {"k"};
    info.attr_names = {"a"};
    info.Set({"img"}, {}, {}, {"c0", "c1"}, {"r"}, {"o"}, {}, {}, {1, 0});
    EXPECT_THAT(info.output_names, ElementsAre("c0", "c1", "r", "o", "k", "a"));
    EXPECT_THAT(info.level_map, ElementsAre(1, 0));

    info.output_names = {"r", "c0"};
    MMDetectionModelDescription description;
    description.SetInfo(info);
    description.SetInfo(description.GetDescription());
    EXPECT_THAT(description.GetDescription().output_names, ElementsAre("r", "c0"));
    EXPECT_THAT(description.GetDescription().level_map, ElementsAre(0, 1, 0, 1));
}

}  // namespace

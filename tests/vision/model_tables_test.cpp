/*
 * Checks the tables that list model files per platform, and the lookups built on them. JSON text
 * fills a form, an interact object finds ids and file names, and a check compares a model path
 * with the entry for its id and engine. The last test covers the log lines of the model
 * registration. Complaints go to the log while the calls return empty values, 0 or a status, so
 * many checks capture the output as well.
 */
#include <gmock/gmock.h>

#include "support/networks.h"
#include "vision/common/log.h"
#include "vision/models/model_interact.h"
#include "vision/models/model_watch_dog.h"

using namespace vexa;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

TEST(ModelForm, LaterEntriesOverwriteOnlyWhatTheyName) {
    const std::string table = R"({"model_config": [
        {"id": 900, "mnn_model": {"model": "a.kor", "memory": 5}, "coreml_model": {"model": "a.mlmodelc"},
         "snpe_model": {"model": "a.kordsp", "memory": 6}, "json_info": {"model_dir_coreml": "bundle"}},
        {"id": 900, "mnn_model": {"compatible_model": "b.kor"}, "snpe_model": {"model": "b.kordsp"}}]})";
    ModelForm form;
    // Both maps are filled from the same text, and each keeps only the blocks of its own platform.
    form.SetAndroidMap(table);
    form.SetIOSMap(table);

    const ModelInfo android = form.GetAndroidModelInfo(900);
    // The second entry names only the compatible model, so the first file and its memory of 5
    // survive. Joining the strings checks two fields at once.
    EXPECT_EQ(android.mnn_model.model + android.mnn_model.compatible_model, "a.korb.kor");
    EXPECT_EQ(android.mnn_model.memory, 5);
    EXPECT_EQ(android.snpe_model.memory, 0) << "a new SNPE file starts its block afresh";
    EXPECT_EQ(android.coreml_model.model + android.model_dir_coreml, "");
    const ModelInfo ios = form.GetIOSModelInfo(900);
    EXPECT_EQ(ios.coreml_model.model + ios.model_dir_coreml + ios.snpe_model.model, "a.mlmodelcbundle");
}

TEST(ModelForm, KeepsWhatCameBeforeAFault) {
    const std::pair<const char*, const char*> faults[] = {
        {"no JSON", "read json error"},
        {"{}", "can not find model_config in json file"},
        {R"({"model_config": [{"id": "text"}]})", "read json error"},
        {R"({"model_config": [{"id": 901, "mnn_model": {"model": "a"}}, {}, {"id": 902, "mnn_model": {"model": "b"}}]})",
         "can not find model id"}};
    // One form takes all the faulty texts in turn, so a failed read must not spoil the next. In
    // the last text 901 is stored, the entry without an id ends the reading, and 902 is never
    // reached.
    ModelForm form;
    for (const auto& fault : faults)
        EXPECT_THAT(outputOf([&] { form.SetDektoMap(fault.first); }), HasSubstr(fault.second));
    EXPECT_EQ(form.GetDektoModelInfo(901).mnn_model.model, "a");
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(form.GetDektoModelInfo(902).mnn_model.model, ""); }),
                HasSubstr("fail to find model id in map_dekto"));
}

TEST(ModelInteract, LooksForANameInItsOwnTableAndThoseBehindIt) {
    const ModelInteract android(ModelPlatform::Android);
    const ModelInteract desktop(ModelPlatform::Dekto);
    const std::string androidFile = android.GetModelInfo(3).snpe_model.model;
    EXPECT_EQ(android.GetModelIDFromName(androidFile), 3);
    // This name is found although the query goes to Android, whereas the desktop table doesn't
    // know the Android file and answers 0.
    EXPECT_EQ(android.GetModelIDFromName("reid_b35491f9.kor"), 101);
    EXPECT_EQ(desktop.GetModelIDFromName(androidFile), 0);
    EXPECT_EQ(ModelInteract(ModelPlatform::IOS).GetModelInfo(500).json_file_coreml, "cfg.json");
}

TEST(Check, AcceptsOnlyTheListedFile) {
    const ModelInteract desktop(ModelPlatform::Dekto);
    EXPECT_EQ(Check("models/reid_b35491f9.kor", 101, EngineType::MNN, desktop), 0);
    EXPECT_EQ(Check("models/reid_b35491f9.kor", 102, EngineType::MNN, desktop), 500);
    EXPECT_EQ(Check("models/reid_b35491f9.kor", 101, EngineType::CoreML, desktop), 500);
    // Only a forward slash separates folders, so here the whole text counts as the file name and
    // matches nothing.
    EXPECT_EQ(Check("models\\reid_b35491f9.kor", 101, EngineType::MNN, desktop), 500);
    EXPECT_EQ(Check("models/", 101, EngineType::MNN, desktop), 500) << "no name is not the empty second name";
    EXPECT_EQ(Check("a.kor", 101, EngineType::OnnxRuntime, desktop), 201);
    EXPECT_EQ(Check("", 101, EngineType::OnnxRuntime, desktop), 500);
    // Without a table as the last argument, the check depends on a platform having been set
    // beforehand.
    EXPECT_THAT(outputOf([] { EXPECT_EQ(Check("reid_b35491f9.kor", 101, EngineType::MNN), 500); }),
                HasSubstr("haven't set platform"));
}

TEST(ModelWatchDog, LogsComingAndGoing) {
    // The registration is a temporary, so it comes and goes within the statement. 42 is no real
    // address and can serve only as a key.
    const auto comeAndGo = [] { util::ModelWatchDog::Registration(reinterpret_cast<void*>(42), "a\\b.kor"); };
    EXPECT_THAT(outputOf(comeAndGo),
                AllOf(HasSubstr("RegisterModel [42: 0_a\\b.kor]"), HasSubstr("UnregisterModel [42]")));
    SetLogLevel(2);
    EXPECT_THAT(outputOf(comeAndGo), AllOf(HasSubstr("wrong platfrom name"), Not(HasSubstr("egisterModel"))));
    // The level outlasts this test, so it must not stay at 2 for whatever runs next.
    SetLogLevel(3);
}

}  // namespace

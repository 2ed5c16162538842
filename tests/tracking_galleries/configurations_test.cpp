/*
 * Checks that tracker configurations take their model names from the table of the platform they
 * are made for. A ModelInteract supplies the table, and the configuration picks entries by number
 * and sets the engine that fits. Without a platform the names stay empty.
 */
#include <gmock/gmock.h>

#include "support/networks.h"
#include "tracking/controllers/head/orq_head_tracker_config.h"
#include "tracking/controllers/pet/long_term_pet_tracker_config.h"

namespace vexa {
namespace {

using testing::HasSubstr;

TEST(TrackerConfigurations, NameThePlatformsModels) {
    const ModelInteract android(ModelPlatform::Android);
    const ModelInteract ios(ModelPlatform::IOS);
    const OrqHeadTrackerConfig head(ConfigPlatform::Android, android);
    EXPECT_EQ(head.detector_model, android.GetModelInfo(18).mnn_model.model);
    EXPECT_EQ(head.head_detector_model, android.GetModelInfo(19).mnn_model.model);
    EXPECT_EQ(head.roi_reid, android.GetModelInfo(115).mnn_model.model);
    const OrqHeadTrackerConfig iosHead(ConfigPlatform::IOS, ios);
    EXPECT_EQ(iosHead.head_detector_model, ios.GetModelInfo(19).coreml_model.model);
    EXPECT_EQ(iosHead.head_engine, EngineType::CoreML);
    EXPECT_EQ(iosHead.detector_model, "ios_18.mlmodelc");
    EXPECT_EQ(iosHead.roi_reid, ios.GetModelInfo(115).mnn_model.model);
    // These entries have no CoreML model. Number 115 is the one used for roi_reid, so that has to
    // run on MNN even on iOS, where the head detector uses CoreML.
    for (const int mnnOnly : {112, 113, 114, 115})
        EXPECT_EQ(ios.GetModelInfo(mnnOnly).coreml_model.model, "") << mnnOnly;
    EXPECT_EQ(iosHead.roi_reid_engine, EngineType::MNN);

    const LongTermPetTrackerConfig pet(ConfigPlatform::Android, android);
    EXPECT_EQ(pet.pet_detector_model, android.GetModelInfo(83).mnn_model.model);
    EXPECT_EQ(pet.light_pet_detector_model, android.GetModelInfo(96).mnn_model.model);
    // The f matters: tuples compare exactly, and 0.2 as a double isn't equal to 0.2f.
    EXPECT_EQ(std::tuple(pet.detect_interval, pet.max_history, pet.track_iou_threshold),
              std::tuple(6, 3, 0.2f));
    const LongTermPetTrackerConfig iosPet(ConfigPlatform::IOS, ios);
    EXPECT_EQ(std::tuple(iosPet.detect_interval, iosPet.max_history, iosPet.track_iou_threshold),
              std::tuple(5, 5, 0.3f));
}

TEST(TrackerConfigurations, HaveNoModelsWithoutThePlatformsTable) {
    OrqHeadTrackerConfig head(ConfigPlatform::None);
    // The configuration is made inside the lambda so that its message is caught, but assigned to a
    // variable outside, whose fields are checked afterwards.
    EXPECT_THAT(
        outputOf([&] { head = OrqHeadTrackerConfig(); }),
        HasSubstr("failed to create tracker config on android, platform error, current platform: -1"));
    EXPECT_EQ(head.detector_model, "");
    EXPECT_EQ(head.roi_reid_task_type, "tiny");
}

}  // namespace
}  // namespace vexa

/*
 * Runs the depth model on a portrait and checks the distances, then provokes the ways in which a
 * context can fail to be ready. Errors come back as a status, as a code from Estimate, as an empty
 * result or as an exception, depending on the step and the engine.
 */
#include <gmock/gmock.h>

#include "effects/models/model_creation.h"
#include "support/networks.h"
#include "support/scratch_pc.h"

using namespace vexa;
using namespace vexa::depth_anything;

namespace {

TEST(Depth, ThePersonIsNearestAndTheWallFarthest) {
    const ScratchPc pc;
    // Both engines have to give the same depths within the tolerance.
    for (const EngineType engine : {EngineType::MNN, EngineType::OnnxRuntime}) {
        const auto context = CreateDepthContext({.version = kDepthModel, .engine = engine});
        ASSERT_TRUE(context);
        cv::Mat depth;
        EXPECT_EQ(context->Estimate({}, depth), 2);
        ASSERT_EQ(context->Estimate(asI420(portrait(), {1920, 1080}), depth), 0);
        ASSERT_EQ(depth.size(), cv::Size(308, 168));
        // Smaller values are nearer: the face at 0.5, the floor at 2.0 and the wall at 4.4.
        EXPECT_NEAR(meanOver(depth, kPortraitFace), 0.5, 0.05);
        EXPECT_NEAR(meanOver(depth, kPortraitFlag), 4.4, 0.05);
        // Row before column: 167 is the last of the 168 rows.
        EXPECT_NEAR(depth.at<float>(167, 300), 2.0, 0.05) << "the floor";
    }
}

TEST(Depth, AContextThatIsNotReadySaysWhy) {
    const ScratchPc pc;
    const DepthAnythingConfig config(kAspectRatio, ImageFormat::Bgr, kDepthModel);
    const std::string file = shippedModel("325f4edd.kor");
    EXPECT_EQ(DepthAnythingContext(file, config, EngineType{3}).GetStatus(), 140);
    EXPECT_EQ(DepthAnythingContext(file, config, EngineType::TensorRT).GetStatus(), 107);
    // The same missing file gives a status with one engine and an exception with the other.
    EXPECT_EQ(DepthAnythingContext("missing", config, EngineType::MNN).GetStatus(), 1);
    EXPECT_THROW(DepthAnythingContext("missing", config, EngineType::OnnxRuntime), std::runtime_error);
    EXPECT_FALSE(CreateDepthContext({.version = "1c694174", .engine = EngineType::OnnxRuntime}))
        << "no such file";

    cv::Mat depth;
    // These contexts are created without complaint from the call itself; the error appears when an
    // image is estimated.
    DepthAnythingContext noVersion(file, {1, ImageFormat::Bgr, ""}, EngineType::MNN);
    EXPECT_EQ(noVersion.Estimate(portrait(), depth), 0x000B000D);
    DepthAnythingContext otherSize(file, {kAspectRatio, ImageFormat::Bgr, ""}, EngineType::MNN);
    EXPECT_EQ(otherSize.Estimate(portrait(), depth), 109);
    // Neither failed call may have written to the output.
    EXPECT_TRUE(depth.empty());
}

}  // namespace

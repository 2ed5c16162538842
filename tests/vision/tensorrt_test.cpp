#include <gmock/gmock.h>

#include "support/tensorrt/stand_in.h"
#include "tiny_models.h"
#include "vision/matting/rvm_context.h"
#include "vision/tensorrt/tensorrt_pipeline.h"

using namespace vexa;
using namespace vexa::trt;
using stand_in::state;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

namespace {

TEST(WithoutTensorRT, FallsBackAndNeverLooksInTheCurrentFolder) {
    inFreshProcess([] {
        fs::current_path(WinPathUtil::GetExecDirectory() / "test_vision_files");
        TensorRTPipeline pipeline("model.enc", nullptr, {});
        EXPECT_THAT(outputOf([&] { EXPECT_EQ(pipeline.Build(), 107); }),
                    AllOf(HasSubstr("Fail to load TensorRT lib"),
                          HasSubstr("in dir: " + WinPathUtil::GetExecDirectory().string()),
                          HasSubstr("Failed to init TensorRT warpper, fallback ....")));
        EXPECT_EQ(pipeline.Execute(), 106);

        // This wrapper is told to look in the current folder, but the failed attempt above has
        // already decided for the process.
        const TensorRTWrapper later(fs::current_path());
        Logger logger(ILogger::Severity::Warning);
        EXPECT_EQ(later.GetStatus(), 107) << "a process tries once";
        EXPECT_EQ(later.CreateInferBuilder(logger), nullptr);
    });
}

TEST(TensorRTLogger, PrintsUpToItsThreshold) {
    Logger logger(ILogger::Severity::Warning);
    EXPECT_EQ(outputOf([&] {
                  logger.log(ILogger::Severity::Info, "unseen");
                  logger.log(ILogger::Severity::Error, "seen");
              }),
              "[TRT Error] seen\n");
}

class TensorRT : public TinyModels {
protected:
    TensorRT() {
        // The state is shared by the whole process, so failures, limits and counters of an earlier
        // test must go first.
        state = {};
        fs::copy_file(model("sum"), sum);
        pc.write("doubler", stand_in::kDoubler);
    }
    // Runs after the test body, whose pipelines are gone by then, so a block still allocated here
    // was never released.
    ~TensorRT() override { EXPECT_EQ(state.allocatedBytes, 0U); }

    // The pipeline is a temporary, so two calls have only the files on disk in common.
    int build(const TensorRTConfig& config = {}) {
        return TensorRTPipeline(sum, sumDescription(), config).Build();
    }
    TensorRTPipeline doubler() {
        return {pc.folder() / "doubler",
                described({.input_shapes = {{1, 3, 4, 4}},
                           .output_shapes = {{1, 3, 4, 4}},
                           .input_names = {"in"},
                           .output_names = {"out"}}),
                {.dynamic_shape = true}};
    }

    TensorRTWrapper standIn{folder()};  // The first wrapper chooses the libraries for all.
    // Two dots in the name: only the last extension may be replaced, which makes m.v1_fp32.trt and
    // not m_fp32.trt.
    fs::path sum = pc.folder() / "m.v1.kor";
    fs::path engineFile = pc.folder() / "m.v1_fp32.trt";
    fs::path runtimeCache = pc.folder() / "m.v1_fp32.trt_runtime_cache";
};

TEST_F(TensorRT, BuildsOnceAndThenLoadsItsCaches) {
    ASSERT_EQ(build(), 0);
    ASSERT_EQ(build(), 0);
    EXPECT_EQ(state.builds, 1);
    EXPECT_TRUE(state.runtimeCacheRestored);
    EXPECT_EQ(TensorRTPipeline(engineFile, sumDescription(), {.engine_path_given = true}).Build(), 0);
    EXPECT_EQ(TensorRTPipeline(runtimeCache, sumDescription(), {.engine_path_given = true}).Build(), 114);

    // Ten bytes are no engine any more, so the pipeline has to build again, and it writes a new
    // file.
    fs::resize_file(engineFile, 10);
    EXPECT_EQ(build(), 0);
    EXPECT_EQ(state.builds, 2);
    // An engine file without its runtime cache isn't rebuilt but ends in an error. That is why the
    // next test wants neither file written when the cache can't be serialized.
    fs::remove(runtimeCache);
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(build(), 1); }), HasSubstr("Create engine failed"));

    ASSERT_EQ(build({.use_fp16 = true, .cache_dir = pc.home()}), 0);
    EXPECT_TRUE(fs::exists(pc.home() / "m.v1_fp16.trt"));
}

TEST_F(TensorRT, WritesNoEngineFileWithoutItsRuntimeCache) {
    state.failing = {"serialize"};
    EXPECT_EQ(build(), 0);
    EXPECT_FALSE(fs::exists(engineFile));
    EXPECT_EQ(build(), 0);
}

TEST_F(TensorRT, EachStepOfTheBuildHasItsCode) {
    const std::pair<const char*, int> steps[] = {{"createBuilder", 100},
                                                 {"createConfig", 101},
                                                 {"createNetwork", 102},
                                                 {"createParser", 103},
                                                 {"createNonBlockingStream", 104},
                                                 {"buildSerialized", 104},
                                                 {"createRuntime", 104},
                                                 {"deserialize", 104},
                                                 {"parse", 105},
                                                 {"createContext", 106},
                                                 {"setDimensions", 115},
                                                 {"addProfile", 117},
                                                 {"isValid", 117}};
    for (const auto& [call, status] : steps) {
        // Replaces the whole set, so just one call fails in each round.
        state.failing = {call};
        EXPECT_EQ(doubler().Build(), status) << call;
    }
    // Also drops the flags gathered in the loop, which would otherwise mix with those compared
    // below.
    state = {};
    EXPECT_EQ(build({.dla_core = 0}), 110);
    state.dlaCores = 1;
    EXPECT_EQ(build({.dla_core = 0}), 0);
    EXPECT_THAT(state.flags, ElementsAre(0, 3, 10, 11, 12));

    EXPECT_EQ(TensorRTPipeline(sum, nullptr, {}).Build(), 100);
    EXPECT_EQ(TensorRTPipeline(sum, described({.output_names = {"sum"}}), {}).Build(), 100);
    EXPECT_EQ(TensorRTPipeline(sum, described({.input_names = {"a"}}), {}).Build(), 109);
    // A tensor of 12 floats takes 48 bytes, so two buffers fit into 100 and the third is refused.
    state.deviceBytes = 100;
    EXPECT_EQ(build(), 111);
}

TEST_F(TensorRT, AModelsOwnPipelineCanStepIntoTheBuild) {
    struct Own : TensorRTPipeline {
        using TensorRTPipeline::TensorRTPipeline;
        // Any result but 0 ends Build at once and is returned unchanged, which is why no build is
        // counted for 42.
        int PrepareBuild() override { return refusal; }
        int ConstructNetwork(NetworkDefinition& network) override {
            // The base class has to go first: it parses the model, and an output can be unmarked
            // only in a network that has it.
            if (const int result = TensorRTPipeline::ConstructNetwork(network)) return result;
            if (const NetworkTensor* output = UnmarkOutput(network, "sum")) unmarked = output->name();
            EXPECT_TRUE(network.outputs().empty());
            return 0;
        }
        int refusal = 42;
        std::string unmarked;
    } pipeline(sum, sumDescription(), {});
    EXPECT_EQ(pipeline.Build(), 42);
    EXPECT_EQ(state.builds, 0);
    pipeline.refusal = 0;
    EXPECT_EQ(pipeline.Build(), 0);
    EXPECT_EQ(pipeline.unmarked, "old_sum");
}

TEST_F(TensorRT, CopiesOnlyWhatItIsAskedTo) {
    TensorRTPipeline pipeline(sum, sumDescription(), {});
    ASSERT_EQ(pipeline.Build(), 0);
    TensorBuffer output;
    ASSERT_EQ(pipeline.GetOutputTensorData("sum", output), 0);
    EXPECT_THAT(output.dims, ElementsAre(1, 3, 2, 2));
    // Reads through output.data anew at each call, so it shows what the host buffer holds at that
    // moment.
    const auto last = [&] { return floatsAt(output.data, 12).back(); };

    ASSERT_EQ(pipeline.SetInputTensorData(counting(), "a"), 0);
    ASSERT_EQ(pipeline.SetInputTensorData(counting(100), "b"), 0);
    ASSERT_EQ(pipeline.RunSession(), 0);
    EXPECT_EQ(last(), 122);
    // Writes the sum into b on the device only. The next run uploads just a, so its last value is
    // 11 + 122 = 133. If b were uploaded again from the host, it would be 122.
    ASSERT_EQ(pipeline.CopyDeviceTensor("sum", "b"), 0);
    ASSERT_EQ(pipeline.ExecuteSingle("a", "sum"), 0);
    EXPECT_EQ(last(), 133);
    ASSERT_EQ(pipeline.UploadInputTensorData(counting(), "b"), 0);
    // The device now computes 11 + 11 = 22 for the sum, but only negative is fetched, so the host
    // still shows 133. GetOutputDeviceData below then brings over the 22.
    ASSERT_EQ(pipeline.ExecuteSingle("a", "negative"), 0);
    EXPECT_EQ(last(), 133);
    ASSERT_EQ(pipeline.GetOutputDeviceData("sum", output), 0);
    EXPECT_EQ(last(), 22);

    state.failing = {"execute"};
    EXPECT_EQ(pipeline.Execute(), 107);
    state.failing = {"copy"};
    EXPECT_EQ(pipeline.Execute(), 113);
}

TEST_F(TensorRT, RefusesWhatWouldLeaveItsBuffers) {
    TensorRTPipeline pipeline(sum, sumDescription(), {});
    EXPECT_EQ(pipeline.UploadInputTensorData(counting(), "a"), 7) << "not built";
    ASSERT_EQ(pipeline.Build(), 0);
    TensorBuffer output;
    EXPECT_EQ(pipeline.SetInputTensorData(cv::Mat(1, 13, CV_32F), "a"), 109);
    EXPECT_EQ(pipeline.SetInputTensorData(cv::Mat(1, 12, CV_8U), "a"), 109);
    EXPECT_EQ(pipeline.ExecuteSingle("a", "c"), 8);
    // Both names are on the wrong side here: a is no output and sum is no input. The answer is the
    // code for an unknown input.
    EXPECT_EQ(pipeline.CopyDeviceTensor("a", "sum"), 7);
    EXPECT_EQ(pipeline.GetOutputTensorData("a", output), 8);

    // Describes 12 values where the model's tensors have four. The build accepts this, so the size
    // must be checked again at each access, in either precision.
    const auto tooLarge = described({.input_shapes = {{1, 3, 2, 2}},
                                     .output_shapes = {{1, 3, 2, 2}},
                                     .input_names = {"a"},
                                     .output_names = {"copy"}});
    for (const bool useHalves : {false, true}) {
        TensorRTPipeline half(model("half"), tooLarge, {.use_fp16 = useHalves, .cache_dir = pc.home()});
        ASSERT_EQ(half.Build(), 0);
        EXPECT_EQ(half.SetInputTensorData(counting(), "a"), 109);
        EXPECT_EQ(half.GetOutputTensorData("copy", output), 109);
    }
}

TEST_F(TensorRT, BuffersFollowADynamicShapeAndOnlyGrow) {
    TensorRTPipeline pipeline = doubler();
    ASSERT_EQ(pipeline.Build(), 0);
    // Eight rows of six pixels in three channels make 144 values, more than the 4 x 4 of the
    // description. The buffers grow to that size here.
    ASSERT_EQ(pipeline.SetInputTensorData(cv::Mat::zeros(8, 6, CV_32FC3), "in"), 0);
    const int allocations = state.allocations;
    ASSERT_EQ(pipeline.SetInputTensorData(counting(), "in"), 0);
    ASSERT_EQ(pipeline.Execute(), 0);
    TensorBuffer output;
    ASSERT_EQ(pipeline.GetOutputTensorData("out", output), 0);
    EXPECT_THAT(output.dims, ElementsAre(1, 3, 2, 2));
    EXPECT_EQ(floatsAt(output.data, 12).back(), 22);
    // Again 144 values, only in another shape, so the buffers are large enough and no allocation
    // is added.
    ASSERT_EQ(pipeline.SetInputShape({1, 3, 6, 8}, "in"), 0);
    EXPECT_EQ(state.allocations, allocations);

    EXPECT_EQ(pipeline.SetInputShape({1, 3, 1, 1920}, "in"), 0);
    // One more than the largest side in the profile, so the context turns the shape down.
    EXPECT_EQ(pipeline.SetInputShape({1, 3, 1, 1921}, "in"), 115);
    // No byte is left to allocate. The last shape took 3 * 1920 = 5760 values and the next needs
    // 30000, so growing fails. Execute then has to refuse instead of running on buffers that are
    // too small.
    state.deviceBytes = state.allocatedBytes;
    EXPECT_EQ(pipeline.SetInputShape({1, 3, 100, 100}, "in"), 111);
    EXPECT_EQ(pipeline.Execute(), 113);
    state.deviceBytes *= 2;
    state.failing = {"selectProfile"};
    EXPECT_EQ(pipeline.SetInputShape({1, 3, 2, 2}, "in"), 116);
}

TEST_F(TensorRT, MattesLikeTheOtherEnginesOverSeveralFrames) {
    ModelDencrypt::GetInstance()->SetEncryptEnabled(1);
    rvm::RvmConfig config(rvm::kAspectRatio, ImageFormat::Bgr, "1f06617c");
    config.trt_config = {.use_fp16 = true, .cache_dir = pc.home()};
    rvm::RvmContext mnn(shippedModel("1f06617c.kor"), config, EngineType::MNN);
    rvm::RvmContext tensorRT(shippedModel("rvm_person_2.99G_1f06617c_fp16.op12.enc"), config,
                             EngineType::TensorRT);

    SegmentationResult expected, result;
    // Each frame is moved by one pixel, so the picture must be at least 502 wide. From the second
    // frame on, the comparison also covers what the contexts carry over from the frame before.
    for (const int left : {0, 1, 2}) {
        const cv::Mat frame = portrait()(cv::Rect(left, 0, 500, 288));
        ASSERT_EQ(mnn.Segment(frame, &expected), 0);
        ASSERT_EQ(tensorRT.Segment(frame, &result), 0);
        // NORM_INF takes the largest difference at a single pixel, so one stray spot is enough to
        // fail.
        EXPECT_LT(cv::norm(result.mask, expected.mask, cv::NORM_INF), 0.06) << "half precision";
    }
    // The result still holds the third matte, so only the status can tell the caller that this
    // frame gave none.
    EXPECT_NE(tensorRT.Segment(cv::Mat::zeros(9, 9, CV_8U), &result), 0)
        << "not the last frame's matte again";
}

}  // namespace

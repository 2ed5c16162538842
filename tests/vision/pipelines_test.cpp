/*
 * Runs small models through MNNPipeline and OrtPipeline and pins down the numbers they yield, the
 * status codes they answer with and some of the lines they log. A test builds a pipeline from a
 * model, puts matrices into named input tensors, runs the session and reads the output tensors.
 * The suites Mnn and OnnxRuntime are two names for one fixture class. The device tests describe a
 * graphics card in a scratch folder and read the choice of device from the log.
 */
#include <gmock/gmock.h>

#include "foundation/files.h"
#include "tiny_models.h"
#include "vision/inference/mnn_pipeline.h"
#include "vision/inference/ort_pipeline.h"

using namespace vexa;
using namespace vexa::util;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
namespace fs = std::filesystem;

namespace {

constexpr auto kPlanar = DimensionType::NCHW;

std::vector<float> valuesOf(const Tensor* tensor) {
    return {tensor->data<float>(), tensor->data<float>() + tensor->memory.size() / sizeof(float)};
}

cv::Mat single(float value) {
    return {1, 1, CV_32F, value};
}

using Mnn = TinyModels;

TEST_F(Mnn, TensorsStayInPlaceAndInputsKeepTheirValues) {
    MNNPipeline pipeline(model("sum"), sumDescription(), {});
    // Fetched before the first run and read after each of the two, so the pipeline has to keep the
    // tensor at this address and renew its values there.
    const Tensor* sum = pipeline.GetOutputTensor("sum");
    EXPECT_EQ(pipeline.GetOutputTensor("default"), sum);
    EXPECT_EQ(pipeline.GetInputTensor("default"), pipeline.GetInputTensors().at("a"));
    EXPECT_EQ(pipeline.GetOutputTensor("a"), nullptr);

    ASSERT_EQ(pipeline.SetInputTensorData(counting(), "a", kPlanar), 0);
    ASSERT_EQ(pipeline.RunSession(), 0);
    EXPECT_THAT(valuesOf(sum), ElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11));
    // Interleaved pixels are sorted into planes: of 100 to 111 the first plane gets 100, 103, 106,
    // 109. Input a isn't set again and still holds 0 to 11, so the sums begin with 100 + 0, 103 +
    // 1, 106 + 2 and 109 + 3.
    ASSERT_EQ(pipeline.SetInputTensorData(counting(100), "b", DimensionType::NHWC), 0);
    ASSERT_EQ(pipeline.RunSession(), 0);
    EXPECT_THAT(valuesOf(sum), ElementsAre(100, 104, 108, 112, 105, 109, 113, 117, 110, 114, 118, 122));
}

TEST_F(Mnn, TakesChannelsInGroupsOfFour) {
    MNNPipeline pipeline(model("sum"), sumDescription(), {});
    EXPECT_EQ(pipeline.SetInputTensorData(counting(), "a", DimensionType::NC4HW4), 109) << "not filled up";
    // This layout pads three channels to four, so four pixels take 16 values, here with -1 as
    // filler. The planar tensor has to come out without the fillers, its first plane being 0, 1,
    // 2, 3.
    const cv::Mat packed = (cv::Mat_<float>(1, 16) << 0, 4, 8, -1, 1, 5, 9, -1, 2, 6, 10, -1, 3, 7, 11, -1);
    ASSERT_EQ(pipeline.SetInputTensorData(packed, "a", DimensionType::NC4HW4), 0);
    EXPECT_THAT(valuesOf(pipeline.GetInputTensor("a")), ElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11));
}

TEST_F(Mnn, AnOutputThatIsFedBackStaysTheInputsValue) {
    MNNPipeline pipeline(model("sum"), sumDescription(), {});
    ASSERT_EQ(pipeline.SetInputTensorData(counting(), "a", kPlanar), 0);
    EXPECT_EQ(pipeline.feedBack("sum", "b"), 109) << "no run yet";
    // The last value of a is 11 and b starts with zeros, so the last sum is 11, then 22, then 33,
    // and 33 stays in b.
    for (int run = 0; run < 3; ++run) {
        ASSERT_EQ(pipeline.RunSession(), 0);
        ASSERT_EQ(pipeline.feedBack("sum", "b"), 0);
    }
    EXPECT_EQ(pipeline.feedBack("sum", "a"), 109) << "two inputs can't have one memory";
    EXPECT_EQ(pipeline.feedBack("c", "a"), 8);
    // Nothing is fed back here, so both runs add 11 to the 33 in b. If b followed the output's
    // live memory, the second run would give 55.
    for (int run = 0; run < 2; ++run) {
        ASSERT_EQ(pipeline.RunSession(), 0);
        EXPECT_EQ(valuesOf(pipeline.GetOutputTensor("sum")).back(), 44);
    }
}

TEST_F(Mnn, RefusesInputsThatDontFit) {
    MNNPipeline pipeline(model("sum"), sumDescription(), {});
    EXPECT_EQ(pipeline.SetInputTensorData({}, "A", kPlanar), 7);
    EXPECT_EQ(pipeline.SetInputTensorData({}, "a", kPlanar), 2);
    EXPECT_EQ(pipeline.SetInputTensorData(cv::Mat(1, 13, CV_32F), "a", kPlanar), 109);
    // These 48 bytes are as many as the tensor's 12 floats, so the element type alone is what gets
    // refused.
    EXPECT_EQ(pipeline.SetInputTensorData(cv::Mat(1, 48, CV_8U), "a", kPlanar), 5);
    EXPECT_EQ(MNNPipeline(model("sum"), described({}), {}).SetInputTensorData(counting(), "a", kPlanar), 7);

    MNNPipeline lookup(model("lookup"), described({.input_names = {"index"}}), {});
    ASSERT_EQ(lookup.SetInputTensorData(single(9), "index", kPlanar), 0);
    EXPECT_EQ(lookup.RunSession(), 25);
}

TEST_F(Mnn, AFailedPipelineAnswersWithItsStatus) {
    pc.write("noise", "no model");
    const std::tuple<std::string, const char*, int> failures[] = {{pc.folder() / "missing", "a", 20},
                                                                  {pc.folder() / "noise", "a", 20},
                                                                  {model("open"), "a", 21},
                                                                  {model("half"), "a", 21},
                                                                  {model("sum"), "c", 23}};
    for (const auto& [file, input, status] : failures) {
        MNNPipeline pipeline(file, described({.input_names = {input}}), {});
        EXPECT_EQ(pipeline.GetStatus(), status) << file;
        EXPECT_EQ(pipeline.RunSession(), status);
        EXPECT_EQ(pipeline.SetInputTensorData(counting(), input, kPlanar), status);
        EXPECT_EQ(pipeline.RunImageProcess(counting(), input), status);
        EXPECT_EQ(pipeline.GetInputTensor("default"), nullptr);
        EXPECT_TRUE(pipeline.GetOutputTensors().empty());
    }
    ModelDencrypt::GetInstance()->SetEncryptEnabled(1);
    // With encryption on, the same file fails with another code. The pipeline is a temporary, so
    // its status is read from the log.
    EXPECT_THAT(outputOf([&] { MNNPipeline(pc.folder() / "noise", sumDescription(), {}); }),
                HasSubstr("err_code: 200"));
}

TEST_F(Mnn, ConvertsImagesPixelForPixel) {
    const float mean[] = {1, 2, 3}, normal[] = {1, 10, 100};
    const cv::Mat wide =
        (cv::Mat_<cv::Vec4b>(1, 3) << cv::Vec4b(4, 4, 4, 0), cv::Vec4b(7, 6, 5, 0), cv::Vec4b());
    MNNPipeline pipeline(model("sum"), sumDescription(), {});
    EXPECT_EQ(pipeline.RunImageProcess({}, "c"), 2);
    EXPECT_EQ(pipeline.RunImageProcess(wide, "a"), 26);
    EXPECT_EQ(pipeline.CreateImageProcess(mean, normal, "YUV", "RGB", "BILINEAR"), 3);
    EXPECT_EQ(pipeline.CreateImageProcess(mean, normal, "BGRA", "RGB", "bilinear"), 6);
    ASSERT_EQ(pipeline.CreateImageProcess(mean, normal, "BGRA", "RGB", "BILINEAR"), 0);

    EXPECT_EQ(pipeline.RunImageProcess(wide, "c"), 7);
    EXPECT_EQ(pipeline.RunImageProcess(cv::Mat(2, 2, CV_8UC3), "a"), 26);
    ASSERT_EQ(pipeline.RunImageProcess(wide, "a"), 0);
    // The image isn't scaled: its third, black pixel is cut off and its only row serves for both
    // rows of the tensor. Mean and factor apply after the change to RGB: red 4 and 5 give 3 and 4,
    // green 4 and 6 give (4 - 2) * 10 = 20 and 40, blue 4 and 7 give (4 - 3) * 100 = 100 and 400.
    EXPECT_THAT(valuesOf(pipeline.GetInputTensor("a")),
                ElementsAre(3, 4, 3, 4, 20, 40, 20, 40, 100, 400, 100, 400));
}

TEST_F(Mnn, KeepsACacheForOpenCLAndNeverTrustsAWrongOne) {
    const fs::path cache = pc.folder() / "cache";
    // Runs a fresh pipeline and returns the name of its first output, which tells the models
    // apart: negative for sum, entry for lookup. A failed run gives an empty string. The pipeline
    // is destroyed on return, before the caller looks at the cache file.
    const auto anOutput = [&](const std::string& name, MNNForwardType type = MNNForwardType::OpenCL) {
        MNNPipeline pipeline(model(name), described({}), {.forward_type = type, .cache_file = cache});
        return pipeline.RunSession() == 0 ? pipeline.GetOutputTensors().begin()->first : "";
    };
    EXPECT_EQ(anOutput("sum", MNNForwardType::Cpu), "negative");
    EXPECT_FALSE(fs::exists(cache));

    EXPECT_EQ(anOutput("sum"), "negative");
    const std::string good = files::read(cache).value();
    const auto longAgo = fs::last_write_time(cache) - std::chrono::hours(1);
    fs::last_write_time(cache, longAgo);
    EXPECT_EQ(anOutput("sum"), "negative");
    EXPECT_EQ(fs::last_write_time(cache), longAgo) << "it was used, not made anew";

    // With the last five bytes missing the pipeline must still run, and it must write the file at
    // its full length again.
    pc.write("cache", good.substr(0, good.size() - 5));
    EXPECT_EQ(anOutput("sum"), "negative");
    EXPECT_EQ(files::read(cache)->size(), good.size());
    EXPECT_EQ(anOutput("lookup"), "entry") << "another model's cache";

    const MNNConfig nowhere{.forward_type = MNNForwardType::OpenCL, .cache_file = cache / "under a file"};
    EXPECT_EQ(MNNPipeline(model("sum"), described({}), nowhere).GetStatus(), 0);
}

TEST_F(Mnn, PipelinesOnASharedRuntimeStartNoThreads) {
    const auto threads = [] { return std::distance(fs::directory_iterator("/proc/self/task"), {}); };
    MNNConfig low{.precision = MNNPrecision::Low};
    MNNConfig high{.forward_type = MNNForwardType{9}, .precision = MNNPrecision::High};
    // Built before the threads are counted, so that those a pipeline with its own runtime brings
    // along are already in the number.
    const MNNPipeline alone(model("sum"), sumDescription(), low);
    const auto before = threads();
    ASSERT_EQ(CreateSharedRuntime(std::array{&low, &high}), 0);
    MNNPipeline sharing(model("sum"), sumDescription(), high);
    EXPECT_EQ(sharing.RunSession(), 0);
    EXPECT_LE(threads(), before);
    EXPECT_EQ(low.shared_runtime, high.shared_runtime);
}

using OnnxRuntime = TinyModels;

TEST_F(OnnxRuntime, AnswersUnknownNamesWithTheFirstTensor) {
    OrtPipeline pipeline(model("sum"), nullptr, {});
    EXPECT_TRUE(pipeline.GetOutputTensorData("sum")->memory.empty());
    ASSERT_EQ(pipeline.SetInputTensorData(counting(1), "a"), 0);
    ASSERT_EQ(pipeline.RunSession(), 0);
    EXPECT_EQ(valuesOf(pipeline.GetOutputTensorData("negative")).back(), -12);
    EXPECT_EQ(pipeline.GetOutputTensorData("default")->name, "sum");
    EXPECT_EQ(pipeline.GetInputTensorData("c")->name, "a");
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(pipeline.GetOutputTensorData("c")->name, "sum"); }),
                HasSubstr("can not find output_name: c"));
}

TEST_F(OnnxRuntime, TakesOnlyImagesOfTheTensorsPrecisionAndSize) {
    OrtPipeline pipeline(model("sum"), nullptr, {});
    EXPECT_EQ(pipeline.SetInputTensorData({}, "c"), 7);
    EXPECT_EQ(pipeline.SetInputTensorData({}, "a"), 2);
    EXPECT_EQ(pipeline.SetInputTensorData(cv::Mat(1, 12, CV_8U), "a"), 5);
    // 24 halves fill the same 48 bytes as 12 floats, so a check of the size alone would let them
    // pass.
    EXPECT_EQ(pipeline.SetInputTensorData(cv::Mat(1, 24, CV_16F), "a"), 2005);
    EXPECT_EQ(pipeline.SetInputTensorData(cv::Mat(1, 13, CV_32F), "a"), 109);

    cv::Mat halves;
    counting().reshape(1, 2).convertTo(halves, CV_16F);
    OrtPipeline half(model("half"), nullptr, {});
    // Two columns of a 2 x 6 matrix hold 1, 2 and 7, 8, which don't lie side by side in memory.
    // They must be copied row by row: the fourth value is then 8, while a straight copy would give
    // 4.
    ASSERT_EQ(half.SetInputTensorData(halves.colRange(1, 3), "a"), 0);
    ASSERT_EQ(half.RunSession(), 0);
    EXPECT_EQ(static_cast<float>(half.GetOutputTensorData("copy")->data<half_float::half>()[3]), 8);
}

TEST_F(OnnxRuntime, AFailedRunLeavesTheLastOutputs) {
    OrtPipeline pipeline(model("lookup"), nullptr, {});
    ASSERT_EQ(pipeline.SetInputTensorData(cv::Mat(1, 4, CV_32F, 5.0), "table"), 0);
    ASSERT_EQ(pipeline.RunSession(), 0);
    // The table has four entries, so index 9 is accepted as a value and fails only in the run.
    ASSERT_EQ(pipeline.SetInputTensorData(single(9), "index"), 0);
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(pipeline.RunSession(), 2003); }),
                HasSubstr("ONNXRuntime inference failed: "));
    EXPECT_THAT(valuesOf(pipeline.GetOutputTensorData("entry")), ElementsAre(5));
}

TEST_F(OnnxRuntime, ThrowsForABadModelAndLeavesTheWatchdog) {
    // An object whose constructor throws gets no destructor call, so the model must be
    // unregistered on the way out of the constructor.
    for (const std::string& file : {model("open"), model("missing")}) {
        EXPECT_THAT(outputOf([&] { EXPECT_THROW(OrtPipeline(file, nullptr, {}), std::exception); }),
                    HasSubstr("UnregisterModel"));
    }
    ModelDencrypt::GetInstance()->SetEncryptEnabled(1);
    // With encryption on, a missing model no longer throws but leaves a status. There is then no
    // first tensor to fall back on, so the getter gives null.
    OrtPipeline missing(model("missing"), nullptr, {});
    EXPECT_EQ(missing.RunSession(), 1);
    EXPECT_EQ(missing.GetInputTensorData("default"), nullptr);
}

class OnnxRuntimeDevice : public testing::Test {
protected:
    // Returns the log of a pipeline started on a machine whose only adapter has this much memory.
    // The facts file must exist before the pipeline is built. The shift is done in int, so the
    // size has to stay below 2048: 512 becomes 536870912 bytes.
    static std::string startOnCardWith(int mebibytes) {
        const ScratchPc pc;
        pc.write("pc/facts.json", R"({"graphicsAdapters": [{"description": "Card", "dedicatedBytes": )" +
                                      std::to_string(mebibytes << 20) + "}]}");
        return outputOf([] {
            EXPECT_EQ(OrtPipeline(shippedModel("4eadeda7.kornx"), nullptr, {.gpu_id = 0}).RunSession(), 0);
        });
    }
};

TEST_F(OnnxRuntimeDevice, IsTheProcessorBelow512MiB) {
    inFreshProcess([] {
        EXPECT_THAT(startOnCardWith(511),
                    AllOf(HasSubstr("GPU adapter [0]: Card, DedicatedVideoMemory: 511MB"),
                          HasSubstr("No discrete GPU detected"), HasSubstr("actual device = 0\n"),
                          Not(HasSubstr("DirectML"))));
    });
}

TEST_F(OnnxRuntimeDevice, GoesOnWithoutDirectML) {
    inFreshProcess([] {
        // One mebibyte more than above makes the card count as discrete. DirectML then fails to
        // start, yet the helper still expects its run to return 0.
        EXPECT_THAT(startOnCardWith(512),
                    AllOf(HasSubstr("actual device = 1\n"), HasSubstr("use gpu_id: 0"),
                          HasSubstr("DirectML初始化失败: Failed to get DirectML Execution Provider API")));
    });
}

}  // namespace

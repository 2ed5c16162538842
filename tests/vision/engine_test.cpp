/*
 * Runs one shipped matting network through the two inference pipelines and through ONNX Runtime
 * directly, and compares the mattes pixel by pixel. Further tests pan a window over a photograph
 * with a whole matting context and look at what surrounds the result: two engines running at once,
 * heap growth, loaded libraries and files left behind. The pan differs by engine, so a mix-up
 * between two contexts would show in the pixels.
 */
#include <future>

#include <gmock/gmock.h>
#include <malloc.h>
#include <onnxruntime_cxx_api.h>

#include "foundation/files.h"
#include "support/networks.h"
#include "support/scratch_pc.h"
#include "vision/inference/mnn_pipeline.h"
#include "vision/inference/ort_pipeline.h"
#include "vision/matting/rvm_context.h"
#include "vision/models/model_dencrypt.h"
#include "vision/tensors/util_functions.h"

using namespace vexa;
using testing::HasSubstr;
using testing::Not;
namespace fs = std::filesystem;

namespace {

const rvm::RvmConfig kMatting(rvm::kAspectRatio, ImageFormat::Bgr, "4eadeda7");

cv::Mat matteOf(const Tensor* output) {
    // The matrix only wraps the tensor's floats, so the clone is what outlives the pipeline. The
    // extents are fixed to the 256x144 network used here.
    return cv::Mat(144, 256, CV_32F, output->data<float>()).clone();
}

/// With nothing of ours between the model and ONNX Runtime, which a pipeline must have loaded before.
cv::Mat bareMatte(cv::Mat input) {
    std::vector<std::uint8_t> model;
    EXPECT_EQ(loadModel(shippedModel("4eadeda7.kor"), model), 0);
    const Ort::Env environment;
    Ort::Session session(environment, model.data(), model.size(), Ort::SessionOptions());
    const auto memory = Ort::MemoryInfo::CreateCpu(OrtArenaAllocator, OrtMemTypeDefault);
    // One buffer of zeros stands for every recurrent input, as for a first frame. The tensors use
    // this memory without copying it, so it must hold as many floats as the largest of them and
    // stay alive until the run is over.
    std::vector<float> zeros(16 * 72 * 128);
    std::vector<Ort::Value> inputs;
    for (const auto& extents : kMatting.model_description->GetDescription().input_shapes) {
        const Shape shape(extents.begin(), extents.end());
        // The description lists the image first. Only that input gets real data.
        inputs.push_back(Ort::Value::CreateTensor(memory, inputs.empty() ? input.ptr<float>() : zeros.data(),
                                                  volumeOf(shape), shape.data(), shape.size()));
    }
    // Five inputs and then the output, so names + 5 points at "pha". The order has to match the
    // input shapes above.
    const char* const names[] = {"src", "r1i", "r2i", "r3i", "r4i", "pha"};
    auto outputs = session.Run({}, names, inputs.data(), 5, names + 5, 1);
    return cv::Mat(144, 256, CV_32F, outputs[0].GetTensorMutableData<float>()).clone();
}

TEST(Engine, BothPipelinesGiveTheValuesOfABareRun) {
    const ScratchPc pc;
    const auto& record = kMatting.model_description->GetDescription();
    cv::Mat input;
    ASSERT_EQ(util::PrepareInputTensor(portrait(), {256, 144}, input,
                                       {.mean = record.mean, .normal = record.norm, .swap = true}),
              0);

    // Both pipelines are built again in the second round, in the same scratch folder, so that they
    // start from the files the first round left.
    for (const char* round : {"making the caches", "from the caches"}) {
        util::MNNPipeline mnn(
            shippedModel("4eadeda7.kor"), kMatting.model_description,
            {.forward_type = util::MNNForwardType::OpenCL, .cache_file = pc.folder() / "cache"});
        util::OrtPipeline ort(shippedModel("4eadeda7.kornx"), nullptr,
                              {.cache_name = "rvm", .cache_dir = pc.folder()});
        ASSERT_EQ(mnn.SetInputTensorData(input, "src", DimensionType::NCHW), 0);
        ASSERT_EQ(ort.SetInputTensorData(input, "src"), 0);
        ASSERT_EQ(mnn.RunSession(), 0);
        ASSERT_EQ(ort.RunSession(), 0);

        const cv::Mat bare = bareMatte(input);
        // Without this, three empty mattes would agree and the test would prove nothing.
        ASSERT_GT(cv::mean(bare)[0], 0.1);
        EXPECT_LE(cv::norm(matteOf(mnn.GetOutputTensor("pha")), bare, cv::NORM_INF), 1e-5) << round;
        EXPECT_LE(cv::norm(matteOf(ort.GetOutputTensorData("pha")), bare, cv::NORM_INF), 1e-5) << round;
    }
}

/// The last matte of a pan over the photograph.
cv::Mat lastMatte(
    EngineType engine, int frames, const std::function<void(int)>& afterFrame = [](int) {}) {
    rvm::RvmContext context(shippedModel("4eadeda7.kor"), kMatting, engine);
    const cv::Mat photograph = portrait();
    SegmentationResult result;
    for (int frame = 0; frame < frames; ++frame) {
        // The engine's number sets the speed of the pan, which gives each engine its own pictures.
        // The offset stays below 100, so the window of 400 columns ends before column 500 of the
        // photograph's 512.
        const int step = static_cast<int>(engine);
        EXPECT_EQ(context.Segment(photograph(cv::Rect(frame * step % 100, 0, 400, 288)), &result), 0);
        afterFrame(frame);
    }
    return result.mask;
}

TEST(Engine, TwoNetworksOnTwoThreadsGiveWhatTheyGiveAlone) {
    const ScratchPc pc;
    auto first = std::async(std::launch::async, [] { return lastMatte(EngineType::MNN, 20); });
    const cv::Mat second = lastMatte(EngineType::OnnxRuntime, 20);
    // Both runs must be over before either is repeated alone, or the repeats would not be alone.
    const cv::Mat firstTogether = first.get();
    EXPECT_EQ(cv::norm(firstTogether, lastMatte(EngineType::MNN, 20)), 0);
    EXPECT_EQ(cv::norm(second, lastMatte(EngineType::OnnxRuntime, 20)), 0);
    EXPECT_GT(cv::norm(firstTogether, second), 1);
}

TEST(Engine, MemoryStaysFlatOverFramesAndNetworks) {
    const ScratchPc pc;
    // Heap blocks in use plus blocks that malloc mapped separately; large buffers such as mattes
    // can be in the second part.
    const auto heldBytes = [] { return static_cast<long>(mallinfo2().uordblks + mallinfo2().hblkhd); };
    // A matte takes 256 * 144 * 4 = 147456 bytes, so a single lost one already fails.
    constexpr long kSlack = 100'000;  // Less than one matte.
    for (const EngineType engine : {EngineType::MNN, EngineType::OnnxRuntime}) {
        std::vector<long> held(40);
        // The vector has its full size beforehand, so noting a figure allocates nothing. Frame 5
        // is the baseline, which leaves the first frames room for buffers that are made once and
        // kept.
        lastMatte(engine, 40, [&](int frame) { held[frame] = heldBytes(); });
        EXPECT_LT(held.back() - held[5], kSlack);

        // Taken after the long run, so that what the engine allocates once per process isn't
        // counted against the four short-lived networks.
        const long before = heldBytes();
        for (int network = 0; network < 4; ++network)
            lastMatte(engine, 1);
        EXPECT_LT(heldBytes() - before, kSlack);
    }
}

TEST(Engine, IsLoadedOnlyWhenNeededAndLeavesNoTrace) {
    // Earlier tests in this process may have mapped the library already, which would spoil the
    // first check. Note that a run with MNN is expected to map ONNX Runtime as well.
    inFreshProcess([] {
        const ScratchPc pc;
        const auto loaded = [] { return files::read("/proc/self/maps").value(); };
        EXPECT_THAT(loaded(), Not(HasSubstr("libonnxruntime")));
        lastMatte(EngineType::MNN, 3);
        EXPECT_THAT(loaded(), HasSubstr("libonnxruntime"));
        for (const auto& entry : fs::recursive_directory_iterator(pc.home()))
            ADD_FAILURE() << entry.path();
    });
}

}  // namespace

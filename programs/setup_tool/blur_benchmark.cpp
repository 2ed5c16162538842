#include "setup_tool/blur_benchmark.h"

#include <iostream>
#include <optional>

#include <opencv2/imgproc.hpp>
#include <turbojpeg.h>

#include "effects/blur/bokeh_wrapper.h"
#include "effects/models/model_creation.h"
#include "effects/system_contex.h"
#include "foundation/files.h"
#include "foundation/log.h"
#include "foundation/paths.h"
#include "foundation/stopwatch.h"
#include "foundation/text.h"
#include "setup_tool/gpu_info.h"
#include "vision/models/model_dencrypt.h"

namespace korva::vcam {
namespace {

using namespace std::chrono_literals;
using vexa::bokeh::BlurMode;
using zurn::bokeh_blur::BokehWrapper;

constexpr int kRadius = 8;
constexpr auto kPauseAfterFrame = 10ms;

/// One size's measurement, and its words on the console.
struct Trial {
    cv::Size size;
    std::chrono::milliseconds duration;
    bool convertsBack;  ///< Whether each blurred frame is also turned into BGR.
    const char* beginning;
    const char* eachFrame;
    const char* end;
};
const Trial k4k{.size = {3840, 2160},
                .duration = 3s,
                .convertsBack = true,
                .beginning = "bokeh init ok, begin test 4k ",
                .eachFrame = "RunBlur : ",
                .end = "test 4k finisned, fps:  "};
const Trial k1080p{.size = {1920, 1080},
                   .duration = 2s,
                   .convertsBack = false,
                   .beginning = "bokeh init ok, begin test 1080P ",
                   .eachFrame = "RunBlurt : ",
                   .end = "test 1080p finisned, fps:  "};

struct Rates {
    int at4k = 0;
    int at1080p = 0;
};

/// Empty when it can't be read. OpenCV's decoders would slow down every start of this program, which the
/// service waits for.
cv::Mat readJpeg(const std::filesystem::path& path) {
    const std::string file = files::read(path).value_or("");
    const auto* bytes = reinterpret_cast<const unsigned char*>(file.data());
    const std::unique_ptr<void, int (*)(tjhandle)> decoder(tjInitDecompress(), tjDestroy);
    int width = 0, height = 0, sampling = 0, colours = 0;
    if (!decoder ||
        tjDecompressHeader3(decoder.get(), bytes, file.size(), &width, &height, &sampling, &colours) != 0)
        return {};
    cv::Mat picture(height, width, CV_8UC3);
    if (tjDecompress2(decoder.get(), bytes, file.size(), picture.data, width, 0, height, TJPF_BGR, 0) != 0)
        return {};
    return picture;
}

bool openBlur(BokehWrapper& blur, bool hasAmdGpu) {
    const GpuInfo gpu = parseGPUInfo();
    vexa::ModelDencrypt::GetInstance()->SetEncryptEnabled(1);
    const vexa::ModelChoice matting{.version = vexa::kDepthModeMatting,
                                    .engine = vexa::EngineType::OnnxRuntime,
                                    .gpuMode = vexa::kGpuModeBufferHeavy};
    LOG_I() << vexa::settingsLine(matting) << ", is_amd_gpu: " << hasAmdGpu;
    const auto segmentor = vexa::CreateRvmContext(matting);

    std::cout << "create depth segmentor " << std::endl;
    const auto estimator = vexa::CreateDepthContext(
        {.version = vexa::kDepthModel,
         .engine = vexa::EngineType::OnnxRuntime,
         .gpuMode = gpu.is_amd_gpu ? vexa::kGpuModeBufferWide : vexa::kGpuModeHeavy});
    std::cout << "create depth estimator" << std::endl;

    const vexa::bokeh::BokehConfig config{.weighting = vexa::bokeh::Weighting::Highlight,
                                          .blur_mode = BlurMode::Depth};
    return segmentor && estimator && blur.CreateBokehContext(config, segmentor, estimator) == 0;
}

/// False when the blur fails: that it did so quickly must not count as speed.
bool blurOneFrame(BokehWrapper& blur, const cv::Mat& frame, const Trial& trial) {
    const cv::Mat input = frame.clone();
    cv::Mat output;
    const Stopwatch watch;
    if (const int code = blur.Process(input, output, kRadius)) {
        LOG_E() << "the blur failed, error code: " << code;
        return false;
    }
    std::cout << trial.eachFrame << watch.milliseconds() << std::endl;
    platform::clock::sleep(kPauseAfterFrame);
    if (trial.convertsBack) cv::cvtColor(output, output, cv::COLOR_YUV2BGR_I420);
    return true;
}

/// Gives the picture the trial's size.
std::optional<int> framesPerSecond(BokehWrapper& blur, cv::Mat& picture, const Trial& trial) {
    cv::resize(picture, picture, trial.size);
    if (const qorm::Status status = blur.InitBlur(picture.cols, picture.rows, true, BlurMode::Depth);
        !status.ok()) {
        std::cout << "failed to init blur: " << status.ToString() << std::flush;
        return std::nullopt;
    }
    std::cout << trial.beginning << std::endl;
    cv::Mat frame;
    cv::cvtColor(picture, frame, cv::COLOR_BGR2YUV_I420);

    const Stopwatch watch;
    int frames = 0;
    for (; frames == 0 || watch.elapsed() < trial.duration; ++frames) {
        if (!blurOneFrame(blur, frame, trial)) return std::nullopt;
    }
    const auto rate = static_cast<int>(frames * 1000 / watch.milliseconds());
    std::cout << trial.end << rate << std::endl;
    return rate;
}

Rates measure(bool hasAmdGpu) try {
    BokehWrapper blur;
    if (!openBlur(blur, hasAmdGpu)) {
        std::cout << "failed to open bokeh" << std::endl;
        return {};
    }
    const std::filesystem::path file =
        WinPathUtil::GetExecDirectory() / "Resources" / "test" / "bokeh_test.jpg";
    cv::Mat picture = readJpeg(file);
    if (picture.empty()) {
        LOG_E() << "can't read the test picture " << text::toUtf8(file);
        return {};
    }
    std::cout << "open bokeh warpper " << std::endl;
    const auto at4k = framesPerSecond(blur, picture, k4k);
    if (!at4k) return {};
    if (*at4k >= Util::SystemContex::kMinimumBokehFps) return {*at4k, *at4k};
    return {*at4k, framesPerSecond(blur, picture, k1080p).value_or(0)};
} catch (const std::exception& error) {
    LOG_E() << "the blur failed: " << error.what();
    return {};
}

}  // namespace

void AMDBokehTest() {
    const bool hasAmdGpu = Util::SystemContex::HasAmdGPU();
    if (Util::SystemContex::IsSupportBokeh()) {
        std::cout << "bokeh has been support" << std::endl;
        return;
    }
    cv::setNumThreads(0);  // As in the service, whose speed is what counts.
    const Rates rates = measure(hasAmdGpu);
    Util::SystemContex::WriteBokehTestResult(rates.at4k, rates.at1080p);
}

}  // namespace korva::vcam

/*
 * Measures the green screen effect: the processor time for one picture against FFmpeg's filters,
 * the time for an automatic pick of the key, and the rate of the whole service with a camera that
 * shows a green scene. The first three benchmarks key or examine the same studio picture, which is
 * made once. The service part needs the background file and the camera's scene in place before the
 * service starts.
 */
#include <iostream>

#include <benchmark/benchmark.h>
#include <opencv2/imgcodecs.hpp>

#include "chroma_key/studio.h"
#include "effects/chroma_key/tuning/key_finder.h"
#include "foundation/log.h"
#include "foundation/stopwatch.h"
#include "measuring.h"
#include "service/effects/chroma_key_effect.h"
#include "service/running_service.h"
#include "service/stages/shared_fx_context.h"
#include "support/camsim.h"
#include "support/ffmpeg_tool.h"
#include "support/scratch_pc.h"

using namespace korva::vcam;
using namespace std::chrono_literals;

namespace {

const cv::Size kSize(1920, 1080);
constexpr int kPictures = 30;

/// One without a graphics card.
const ScratchPc& pc() {
    qelog::SetLowestLevel(qelog::Level::Error);
    static const ScratchPc pc;
    pc.write("pc/facts.json", R"({"graphicsAdapters": []})");
    return pc;
}

const cv::Mat& picture() {
    static const cv::Mat picture = studio::figureBefore(studio::kScreen, kSize);
    return picture;
}

std::string backgroundFile() {
    const std::string file = (pc().folder() / "background.jpg").string();
    cv::imwrite(file, studio::halves(kSize, studio::kBlue, studio::kSkin));
    return file;
}

// One picture from I420 to I420, in processor time.

void ourKeyer(benchmark::State& state) {
    CameraConfig config;
    config.background.file = backgroundFile();
    SharedFxContext context;
    ChromaKeyEffect effect;
    PipelineFrame camera{
        .frame = FrameUtil::NewAVFrameWithBuffer(kSize.width, kSize.height, AV_PIX_FMT_YUV420P),
        .config = config};
    const auto key = [&] {
        // Works on a copy, so that `camera` keeps its own frame even when the effect puts another
        // one into `frame`.
        PipelineFrame frame = camera;
        return effect.Apply(context, frame) == IEffect::Result::Keep;
    };
    // Fills the camera's frame and then keys it once untimed, which finds a failure and keeps
    // first-use set-up out of the figures.
    if (!context.StoreI420(camera, studio::i420Of(picture())) || !key())
        return state.SkipWithError("no picture");
    for (auto _ : state) {
        const double start = processorTime();
        for (int count = 0; count < kPictures; ++count)
            key();
        state.SetIterationTime((processorTime() - start) / kPictures);
    }
}

/// A run that keys one picture is taken from a longer one, so that starting and reading don't count.
void ffmpegsKeyer(benchmark::State& state) {
    const cv::Mat i420 = studio::i420Of(picture());
    pc().write("picture.yuv", std::string(i420.ptr<char>(), i420.total()));
    // Raw video has no header, so the format and size must be spelled out. FFmpeg takes 1920 *
    // 1080 * 3 / 2 = 3,110,400 bytes as one picture.
    const std::string input =
        "-f rawvideo -pix_fmt yuv420p -s 1920x1080 -i '" + (pc().folder() / "picture.yuv").string() + "' ";
    // The file is read twice, once as the person and once as what lies behind. Both loop their
    // single picture without end, so the number of output frames is what stops the run.
    const auto run = [&](int pictures) {
        const double start = processorTimeOfChildren();
        madeByFfmpeg(
            pc().folder() / "nothing",
            input + input +
                "-filter_complex_threads 1 -filter_complex '[0]loop=-1:1,chromakey=0x00B140:0.15:0.09,"
                "despill=green[person];[1]loop=-1:1[behind];[behind][person]overlay' -f null -frames:v " +
                std::to_string(pictures));
        return processorTimeOfChildren() - start;
    };
    // If starting took 0.2 s and a picture 0.01 s, the runs would cost 0.51 s and 0.21 s. The
    // difference of 0.30 s over 30 pictures gives back 0.01 s.
    for (auto _ : state)
        state.SetIterationTime((run(kPictures + 1) - run(1)) / kPictures);
    state.SetLabel("1");
}

BENCHMARK(ourKeyer)->Name("cost of keying a 1080p picture: ours")->UseManualTime()->Iterations(1);
BENCHMARK(ffmpegsKeyer)
    ->Name("cost of keying a 1080p picture: FFmpeg's chromakey, despill and overlay")
    ->UseManualTime()
    ->Iterations(1);

/// The first pick, which also loads the network, with the half second for which the effect is paused before
/// it.
void automaticPick(benchmark::State& state) {
    // Added to the measured time instead of being waited for.
    constexpr double kPause = 0.5;
    pc();
    cv::Mat bgr;
    cv::cvtColor(picture(), bgr, cv::COLOR_BGRA2BGR);
    // Without a buffer std::cout drops what is written to it. The old buffer is kept so that it
    // can be put back after the loop.
    std::streambuf* const output = std::cout.rdbuf(nullptr);  // The tuner talks there.
    for (auto _ : state) {
        const Stopwatch watch;
        if (!zurn::bokeh_blur::KeyFinder().find({.picture = bgr, .hasPerson = true}))
            state.SkipWithError("no key");
        state.SetIterationTime(kPause + watch.milliseconds() / 1000);
    }
    // Setting a buffer also clears the error state that the missing one caused, so later output
    // appears again.
    std::cout.rdbuf(output);
}

BENCHMARK(automaticPick)->Name("automatic pick of the key: ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(limit, pick, 3)->Name("automatic pick of the key: 3 s")->UseManualTime()->Iterations(1);

double keyedPicturesASecond() {
    const std::string background = backgroundFile();
    const Camsim camera;
    // Set before the service starts, so that the pictures it gets show the green scene from the
    // beginning.
    Camsim::tell({"set", camera.serial(), "scene=green"});
    RunningService service;
    service.beat();
    if (!eventually([] { return RunningService::status().opened(); })) return 0;
    RunningService::control(USE_CHROMA_KEY, CHROMA_KEY_BACKGROUD_IMAGE, background);
    // A rate is taken only once the service reports the keyer as its effect; otherwise plain
    // pictures would be counted. A timeout gives 0.
    if (!eventually([] { return RunningService::status().type() == USE_CHROMA_KEY; })) return 0;
    std::this_thread::sleep_for(1s);
    return RunningService::picturesASecond(5s);
}

void wholeService(benchmark::State& state) {
    static const double rate = keyedPicturesASecond();  // Once for all repetitions.
    measurePictures(state, rate);
}

BENCHMARK(wholeService)->Name("time between keyed 1080p pictures: ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(limit, rate, kLongestTimeBetweenPictures)
    ->Name("time between keyed 1080p pictures: 30 a second")
    ->UseManualTime()
    ->Iterations(1);

}  // namespace

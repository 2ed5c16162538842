/*
 * Measures what drawing three layers costs per picture, against FFmpeg's overlay filter, and how
 * many pictures the running service delivers with blur and the same layers. One Scene, made on
 * first use, supplies the video, logo and caption to all of them. The compositor is measured in
 * processor time of this process, FFmpeg in that of its finished child processes, and the service
 * by its rate of pictures.
 */
#include <thread>

#include <benchmark/benchmark.h>
#include <opencv2/imgcodecs.hpp>
#include <opencv2/imgproc.hpp>

#include "foundation/log.h"
#include "measuring.h"
#include "media/frame_util.h"
#include "service/overlay/overlay_compositor.h"
#include "service/running_service.h"
#include "service_overlay/stored_scene.h"
#include "support/camsim.h"
#include "support/ffmpeg_tool.h"
#include "support/scratch_pc.h"

/// Three layers over a 1080p picture: a video that is scaled, a logo with transparency, and a caption.
namespace {

using namespace korva::vcam;
using namespace std::chrono_literals;

const cv::Size kSize(1920, 1080);
constexpr int kPictures = 90;

struct Scene {
    Scene() {
        qelog::SetLowestLevel(qelog::Level::Error);
        cv::setNumThreads(0);  // As in the service.
        pc.write("pc/facts.json", R"({"graphicsAdapters": []})");
        // Four seconds at 30 pictures a second give 120 pictures, more than the 91 that a
        // measurement needs at most.
        madeByFfmpeg(video, "-f lavfi -i testsrc2=size=1280x720:rate=30:duration=4");
        // Zeros are fully transparent. The disc itself has an alpha of 200 and smoothed edges, so
        // it has to be blended and can't just be copied.
        cv::Mat disc = cv::Mat::zeros(400, 400, CV_8UC4);
        cv::circle(disc, {200, 200}, 190, {40, 160, 240, 200}, cv::FILLED, cv::LINE_AA);
        cv::imwrite(logo, disc);

        OverlayLayerSettings words{.content = "Quarterly results 季度业绩",
                                   .font_path = ResolveOverlayFontPath("Roboto-Regular.ttf"),
                                   .font_size = 96};
        const cv::Mat drawn =
            media::FontCache().Get(words.font_path, 96)->draw(words.content, {.bold = true}, {});
        // FFmpeg gets the caption as a finished picture, so its side lays the text over the video
        // but doesn't render it.
        cv::imwrite(caption, drawn);
        add(VIDEO, {.content = video}, {1200, 60, 640, 360});
        add(IMAGE, {.content = logo}, {60, 60, 400, 400});
        add(TEXT, words, {{100, 880}, drawn.size()});
    }

    void add(OverlayType type, OverlayLayerSettings layer, cv::Rect box) {
        const cv::Rect2f area = box;
        const cv::Size2f whole = kSize;
        // Both are the index in the list, so layers stack in the order in which they are added:
        // the video lowest, the caption on top.
        layer.id = layer.z_index = static_cast<int>(layers.size());
        layer.type = type;
        layer.width = area.width / whole.width;
        layer.height = area.height / whole.height;
        // Positions are centres and sizes are shares of the picture. The video's box of 640 by 360
        // at (1200, 60) gets a width and height of 0.333, x = 0.625 + 0.167 = 0.792 and y = 0.056
        // + 0.167 = 0.222.
        layer.x = area.x / whole.width + layer.width / 2;
        layer.y = area.y / whole.height + layer.height / 2;
        layers.push_back(layer);
    }

    ScratchPc pc;
    std::string video = pc.folder() / "video.mp4";
    std::string logo = pc.folder() / "logo.png";
    std::string caption = pc.folder() / "caption.png";  ///< For FFmpeg.
    std::vector<OverlayLayerSettings> layers;
};

const Scene& scene() {
    static const Scene made;
    return made;
}

// Processor time for one picture, with the video's decoding and without what is done only once.

void ourLayers(benchmark::State& state) {
    const auto picture = FrameUtil::NewAVFrameWithBuffer(kSize.width, kSize.height, AV_PIX_FMT_YUV420P);
    std::fill_n(picture->buf[0]->data, picture->buf[0]->size, 128);
    OverlayCompositor compositor;
    PipelineFrame frame;
    frame.config.overlayEnabled = true;
    frame.config.overlayLayers = scene().layers;
    // Sets the same source picture before each call. The time is in whole milliseconds and starts
    // at 1: pictures 0, 1, 2 and 90 come at 1, 34, 67 and 3001.
    const auto draw = [&](int number, std::chrono::milliseconds timeForDecoder) {
        frame.frame = picture;
        compositor.Process(frame, number * 1000 / 30 + 1);
        std::this_thread::sleep_for(timeForDecoder);
    };
    // Loading and the start of decoding happen here, before the clock is read. The long pause
    // gives the decoder time to get its first pictures ready.
    draw(0, 300ms);
    draw(0, 0ms);
    for (auto _ : state) {
        const double start = processorTime();
        for (int number = 1; number <= kPictures; ++number)
            draw(number, 5ms);
        state.SetIterationTime((processorTime() - start) / kPictures);
    }
}

double timeOfFfmpeg(int pictures) {
    const double start = processorTimeOfChildren();
    // The positions and the scaled size repeat the boxes in Scene, so both must change together or
    // the two sides draw different pictures. Decoding and filtering are held to one thread each.
    madeByFfmpeg(scene().pc.folder() / "nothing",
                 "-f lavfi -i color=size=1920x1080:rate=30 -threads 1 -i " + scene().video + " -i " +
                     scene().logo + " -i " + scene().caption +
                     " -filter_complex_threads 1 -filter_complex '[1]scale=640:360:flags=bilinear[v];"
                     "[0][v]overlay=1200:60[a];[a][2]overlay=60:60[b];[b][3]overlay=100:880' -frames:v " +
                     std::to_string(pictures) + " -f null");
    return processorTimeOfChildren() - start;
}

void ffmpegLayers(benchmark::State& state) {
    for (auto _ : state)
        state.SetIterationTime((timeOfFfmpeg(kPictures + 1) - timeOfFfmpeg(1)) / kPictures);
    state.SetLabel("1");
}

BENCHMARK(ourLayers)->Name("cost of three layers at 1080p: ours")->UseManualTime()->Iterations(1);
BENCHMARK(ffmpegLayers)
    ->Name("cost of three layers at 1080p: FFmpeg's overlay")
    ->UseManualTime()
    ->Iterations(1);

/// Of the real service; 0 when it doesn't get so far.
double picturesASecondWithBlur() {
    const auto& layers = scene().layers;
    const Camsim camera;
    // The layers are stored for this camera before the service starts, so it can find them from
    // the beginning.
    if (!storeScene(camera.serial(), layers)) return 0;
    RunningService service;
    service.beat();
    RunningService::control(USE_BACKGROUND_BLUR, ADJUST_BLUR_RADIUS, "100");
    // Waits until the service itself reports blur and all three layers, as a rate taken earlier
    // would cover less work.
    const bool working = eventually([] {
        const CameraStatus status = RunningService::status();
        return status.type() == USE_BACKGROUND_BLUR && status.overlay_status_size() == 3;
    });
    // Lets the rate settle after the switch before the six seconds of counting begin.
    std::this_thread::sleep_for(2s);
    return working ? RunningService::picturesASecond(6s) : 0;
}

void withBlur(benchmark::State& state) {
    // Static, so the slow measurement runs only once, even if the benchmark is entered again. A
    // rate of 0 makes measurePictures() report an error instead of dividing by it.
    static const double rate = picturesASecondWithBlur();
    measurePictures(state, rate);
}

BENCHMARK(withBlur)->Name("time between pictures with blur and layers: ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(limit, rate, kLongestTimeBetweenPictures)
    ->Name("time between pictures with blur and layers: 30 a second")
    ->UseManualTime()
    ->Iterations(1);

}  // namespace

/*
 * Measures the service side of the virtual camera: writing pictures into the shared block, the way
 * from a JPEG to that block, handing pictures with overlays to the effect stages, and a control
 * sent to the running service. Most have a simpler counterpart, such as memcpy, decoding alone or
 * a socket ping, to be compared with. The scratch PC, the sink and the service are function
 * statics, built at first use and shared by later benchmarks, and each of these functions calls
 * pc() first because the rest is built upon it.
 */
#include <cstring>
#include <semaphore>
#include <thread>

#include <benchmark/benchmark.h>
#include <opencv2/imgcodecs.hpp>
#include <sys/socket.h>
#include <unistd.h>

extern "C" {
#include <libavutil/frame.h>
}

#include "foundation/log.h"
#include "measuring.h"
#include "media/frame_util.h"
#include "media/mjpeg_decoder.h"
#include "service/running_service.h"
#include "service/session/frame_sink.h"
#include "service/stages/effect_pipeline.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"
#include "uvc/camera_list.h"
#include "vcam/frame_block.h"
#include "vcam/virtual_cam_param.h"

using namespace korva::vcam;

namespace {

const ScratchPc& pc() {
    qelog::SetLowestLevel(qelog::Level::Error);
    // One for the whole process. Being built before the other statics, it is also destroyed after
    // them.
    static const ScratchPc pc;
    return pc;
}

// A decoded picture on its way into the shared block.

FrameSink& sink() {
    pc();
    static FrameSink sink;
    // Tried once; later calls only read the result. Without a sink no figure would mean anything,
    // hence the abort.
    static const bool ready = sink.InitMutex() && sink.Init({1920, 1080, 30});
    if (!ready) std::abort();
    return sink;
}

void writeFrame(benchmark::State& state) {
    const int width = static_cast<int>(state.range(0));
    // 1920 gives 1080, and 3840 gives 2160.
    const int height = width * 9 / 16;
    const auto frame = FrameUtil::NewAVFrameWithBuffer(width, height, AV_PIX_FMT_YUVJ420P, 32);
    std::memset(frame->buf[0]->data, 99, frame->buf[0]->size);
    const auto write = [&] {
        if (!sink().Write(*frame, width == 3840 ? 0 : 3)) state.SkipWithError("not written");
    };
    write();  // The first picture also pays for the block.
    measureProcessorTime(state, write);
}

void copyFrame(benchmark::State& state) {
    // Two bytes for each pixel: 4,147,200 bytes at a width of 1920 and 16,588,800 at 3840.
    const std::size_t size = state.range(0) * (state.range(0) * 9 / 16) * 2;
    const std::vector<std::byte> frame(size, std::byte{99});
    // Creates the block that the next line opens by its name.
    sink();
    auto block = platform::SharedMemory::open(frame_block::kName, frame_block::kSize);
    std::memset(block->bytes().data(), 0, size);  // The first touch of a page takes longer.
    state.SetLabel("1.5");
    measureProcessorTime(state, [&] {
        std::memcpy(block->bytes().data(), frame.data(), size);
        benchmark::ClobberMemory();
    });
}

void atBothWidths(benchmark::internal::Benchmark* row) {
    row->UseManualTime()->ArgName("width")->Arg(1920)->Arg(3840);
}

BENCHMARK(writeFrame)->Name("picture into the shared block: ours")->Apply(atBothWidths);
BENCHMARK(copyFrame)->Name("picture into the shared block: memcpy")->Apply(atBothWidths);

// The whole road of a camera's picture, without effects.

std::vector<unsigned char> jpeg() {
    // A grid of 240 by 135 random colours, each of which becomes a square of 8 by 8 pixels below.
    // The pixel in row 17 and column 9 takes its colour from row 2, column 1.
    cv::Mat noise(1080 / 8, 1920 / 8, CV_8UC3);
    cv::randu(noise, 0, 255);
    cv::Mat picture(1080, 1920, CV_8UC3);
    for (int y = 0; y < picture.rows; ++y) {
        for (int x = 0; x < picture.cols; ++x)
            picture.at<cv::Vec3b>(y, x) = noise.at<cv::Vec3b>(y / 8, x / 8);
    }
    std::vector<unsigned char> file;
    cv::imencode(".jpg", picture, file, {cv::IMWRITE_JPEG_QUALITY, 85});
    return file;
}

/// Sends samples through the decoder, each when the one before has reached its end, and measures what that
/// costs all threads together.
void decode(benchmark::State& state, const std::function<void(std::shared_ptr<AVFrame>)>& onFrame,
            std::binary_semaphore& arrived) {
    pc();
    const auto sample = jpeg();
    platform::VideoStreamConfig config;
    config.width = 1920;
    config.height = 1080;
    media::MjpegDecoder decoder(config, {onFrame});
    const auto send = [&] {
        // The semaphore lets one sample through at a time: the next is posted only after onFrame,
        // or something it set going, has released it. A sample that never led to a release would
        // make this wait for ever.
        decoder.post(std::as_bytes(std::span(sample)), 0, 0);
        arrived.acquire();
    };
    for (int i = 0; i < 10; ++i)
        send();  // The first pictures also pay for their memory.
    measureProcessorTime(state, send);
}

void wholeRoad(benchmark::State& state) {
    sink();
    // Declared before the pipeline, as is algFps, so that both outlive it: its callback uses the
    // semaphore and it is given a reference to the counter.
    std::binary_semaphore arrived(0);
    std::atomic<int> algFps;
    EffectPipeline pipeline(
        {},
        [&](const AVFrame& picture, int mode) {
            const bool written = sink().Write(picture, mode);
            // Released whether or not the write succeeded, since decode() waits for it in either
            // case.
            arrived.release();
            return written;
        },
        algFps);
    pipeline.StartPipeline();
    pipeline.SetResolutionIndex(3);
    decode(
        state,
        [&](std::shared_ptr<AVFrame> frame) {
            // The decoder's callback only wraps the picture and passes it on. The release comes
            // later, from the pipeline's own callback, so the measured time covers the stages and
            // the write too.
            auto record = std::make_shared<PipelineFrame>();
            record->frame = std::move(frame);
            pipeline.SubmitFrame(std::move(record));
        },
        arrived);
}

void decodingAlone(benchmark::State& state) {
    std::binary_semaphore arrived(0);
    // Released as soon as the picture is decoded, so nothing after the decoder is included.
    decode(
        state, [&](const auto&) { arrived.release(); }, arrived);
    state.SetLabel("1.1");
}

BENCHMARK(wholeRoad)->Name("cost of 1080p from JPEG into the block: ours")->UseManualTime();
BENCHMARK(decodingAlone)->Name("cost of 1080p from JPEG into the block: decoding alone")->UseManualTime();

// Handing a picture with many overlays to the stages.

void submit(benchmark::State& state) {
    std::atomic<int> algFps;
    // The callback does nothing with the picture, which leaves the handing over as the work of
    // interest.
    EffectPipeline pipeline(
        {}, [](const AVFrame&, int) { return true; }, algFps);
    pipeline.StartPipeline();
    CameraConfig config;
    OverlayLayerSettings layer;
    layer.content = "C:/Users/somebody/Pictures/overlays/a picture of usual name.png";
    layer.font_path = "C:/Program Files/Korvel/Resources/font/OpenSans-Regular.ttf";
    config.overlayLayers.assign(20, layer);
    const auto picture = FrameUtil::NewAVFrameWithBuffer(64, 32, AV_PIX_FMT_YUV420P);
    std::mutex lock;
    for (auto _ : state) {
        // A new record for each picture, since the pipeline takes it over. The picture itself is
        // shared by all of them and not copied.
        auto record = std::make_shared<PipelineFrame>();
        record->frame = picture;
        {
            // Nobody else takes this lock, so it costs what an uncontended one does. Copying the
            // configuration with its 20 layers and their strings is part of the measured time.
            std::lock_guard guard(lock);
            record->config = config;
        }
        pipeline.SubmitFrame(std::move(record));
    }
}

BENCHMARK(submit)->Name("picture with 20 overlays to the stages: ours")->UseRealTime();
BENCHMARK_CAPTURE(limit, submit, 20e-6)
    ->Name("picture with 20 overlays to the stages: 20 us")
    ->UseManualTime();

// One control to the running service: a connection, a request, its reply.

/// The service with a camera that streams, for all repetitions.
void needService() {
    pc();
    static const Camsim camera;
    // The parameter file has to be written before the service is constructed, which is why both
    // happen in this one initialiser. The camera must exist even earlier, as its display name is
    // looked up for the file; at() throws if the list is empty.
    static RunningService service = [] {
        std::vector<uvc::UVCCameraInfo> cameras;
        bool ignored = false;
        uvc::GetCameraList(cameras, ignored);
        VirtualCamParam param;
        param.name = cameras.at(0).display_name;
        param.camera_chosen = 1;
        WriteVirtualCamParams(VirtualCamParamsFile(), {&param, 1});
        return RunningService();
    }();
    // One beat, then a wait until the status says that the camera is open. It is done once, and a
    // failure ends the program, since controls to a service without its camera would measure
    // something else.
    static const bool opened = [] {
        service.beat();
        return eventually([] { return RunningService::status().opened(); });
    }();
    if (!opened) std::abort();
}

void control(benchmark::State& state) {
    needService();
    for (auto _ : state) {
        if (RunningService::control(USE_CHROMA_KEY, CHROMA_KEY_SPILL, "20") != CODE_SUCCESS) {
            return state.SkipWithError("refused");
        }
    }
}

void socketPing(benchmark::State& state) {
    int ends[2];
    // This socket type keeps the bounds of messages, so one read returns one whole message and no
    // loop is needed to collect its parts.
    if (socketpair(AF_UNIX, SOCK_SEQPACKET, 0, ends) != 0) return state.SkipWithError("no sockets");
    // The thread gets its own copy of the descriptor and closes it itself when it leaves the loop.
    const std::jthread echo([socket = ends[1]] {
        char message[64];
        // A read of 0 means that the other end was closed, and it ends the loop.
        while (const ssize_t size = read(socket, message, sizeof message)) {
            if (size < 0 || write(socket, message, size) != size) break;
        }
        close(socket);
    });
    char message[64] = {};
    for (auto _ : state) {
        if (write(ends[0], message, sizeof message) < 0 || read(ends[0], message, sizeof message) < 0) break;
    }
    // Must come before the function returns: the destructor of the jthread joins, and the echo
    // would otherwise sit in read() for ever.
    close(ends[0]);
}

BENCHMARK(control)->Name("control to the service: ours")->UseRealTime();
BENCHMARK_CAPTURE(limit, control, 1e-3)->Name("control to the service: 1 ms")->UseManualTime();
BENCHMARK(socketPing)->Name("control to the service: bare socket ping")->UseRealTime();

}  // namespace

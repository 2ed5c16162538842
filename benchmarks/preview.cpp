/*
 * Times two legs of a picture's way: from the encoded sample through decoding to the GUI thread,
 * and then the GUI thread's handling of a finished frame. A simulated camera feeds both, and a
 * desk built on first use holds the application and the services that they need. The first leg is
 * set against plain decoding with libjpeg-turbo plus 2 ms, the second against a fixed 0.2 ms.
 */
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QTest>
#include <array>
#include <future>

#include <benchmark/benchmark.h>
#include <turbojpeg.h>

extern "C" {
#include <libavcodec/packet.h>
#include <libavutil/frame.h>
}

#include "desktop/camera/camera_korva.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/kor_translator.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/preview/video_frames.h"
#include "foundation/log.h"
#include "measuring.h"
#include "platform/devices/video_stream.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"
#include "uvc/camera_list.h"

/// The way of a camera's picture through the program.
namespace {

using namespace Webcam;
using Sample = std::shared_ptr<AVPacket>;

/// A PC with a camera.
struct Desk {
    Desk() { qelog::SetLowestLevel(qelog::Level::Error); }

    CaptureParams picture() const {
        // at() throws if no camera is listed, so the simulated one has to be there by now.
        const auto device = platform::listVideoStreamDevices().at(0);
        return {.deviceName = device.name, .devicePath = device.path};
    }

    ScratchPc pc;
    // QGuiApplication keeps references to argc and argv, so they are members and are declared
    // before it. The arrays have room for the closing zero: "offscreen" takes 9 + 1 characters.
    int argc = 3;
    char name[6] = "bench";
    char option[10] = "-platform";
    char platform[10] = "offscreen";
    char* argv[4] = {name, option, platform, nullptr};
    QGuiApplication application{argc, argv};
    AppSettings settings;
    EventTracker events;
    KorTranslator translator;
    Camsim cameras;
};

Desk& desk() {
    // Built at the first call, which has to come from the thread that runs the benchmarks, as that
    // becomes the GUI thread.
    static Desk desk;
    return desk;
}

/// From the sample that is about to be decoded to the frame in the hands of the GUI thread.
void showSample(benchmark::State& state) {
    Previewer previewer({.wantedFrom = [] { return 0; }, .backlogged = {}});
    QElapsedTimer clock;
    // Atomic because the thread that emits the sample writes it and the GUI thread reads it.
    std::atomic<qint64> begun = 0;
    qint64 shown = 0;
    clock.start();
    // The direct connection runs the lambda in the emitting thread, at the moment of the signal. A
    // queued one would set the start only when the GUI thread got round to it.
    QObject::connect(
        &previewer, &Previewer::videoPacketProduced, &previewer, [&] { begun = clock.nsecsElapsed(); },
        Qt::DirectConnection);
    // Without a connection type, a signal from another thread is queued to the previewer's thread,
    // so the wait in the event queue is part of the time.
    QObject::connect(&previewer, &Previewer::updateVideoFrame, &previewer,
                     [&] { shown = clock.nsecsElapsed() - begun; });
    previewer.startCapture(desk().picture());
    for (auto _ : state) {
        // Cleared first, so that a frame shown before this iteration doesn't end it.
        shown = 0;
        while (shown == 0 && !clock.hasExpired(60'000))
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        state.SetIterationTime(static_cast<double>(shown) / 1e9);
    }
}

Sample takeSample() {
    Previewer previewer({.wantedFrom = [] { return 0; }, .backlogged = {}});
    std::promise<Sample> first;
    // Direct, since the GUI thread blocks in get() below and would not deliver a queued signal. A
    // promise takes one value and throws at a second, hence the flag for later samples.
    QObject::connect(
        &previewer, &Previewer::videoPacketProduced, &previewer,
        [&, taken = false](const Sample& sample) mutable {
            if (!std::exchange(taken, true)) first.set_value(sample);
        },
        Qt::DirectConnection);
    previewer.startCapture(desk().picture());
    return first.get_future().get();
}

void decodeAnd2Ms(benchmark::State& state) {
    // Static, because the function may be called several times while the number of iterations is
    // being found; one sample serves them all.
    static const Sample sample = takeSample();
    const tjhandle jpeg = tjInitDecompress();
    QElapsedTimer clock;
    state.SetLabel("1");
    for (auto _ : state) {
        clock.start();
        // Getting the frame's memory is timed along with the decoding.
        const auto frame = newShowableFrame(1920, 1080, AV_PIX_FMT_YUVJ420P);
        tjDecompressToYUVPlanes(jpeg, sample->data, static_cast<unsigned long>(sample->size), frame->data,
                                1920, frame->linesize, 1080, 0);
        state.SetIterationTime(static_cast<double>(clock.nsecsElapsed()) / 1e9 + 0.002);
    }
    tjDestroy(jpeg);
}

BENCHMARK(showSample)->Name("sample to GUI thread 1080p: ours")->UseManualTime();
BENCHMARK(decodeAnd2Ms)->Name("sample to GUI thread 1080p: decoding + 2 ms")->UseManualTime();

/// Everything that the GUI thread does for a frame, but for drawing it.
void handleFrame(benchmark::State& state) {
    std::vector<uvc::UVCCameraInfo> found;
    bool hasVirtual = false;
    // Called for its effect: the simulated camera has to exist before the list is read.
    desk();
    uvc::GetCameraList(found, hasVirtual);
    const auto camera = std::make_shared<CameraKorva>(found.at(0));
    camera->Init();
    VirtualCamParams records;
    // Declared before the previewer, so that it outlives the previewer that draws into it.
    QVideoSink sink;
    const AudioZeruzezera microphones({.hasActive = [] { return false; }, .isMicrophoneValid = {}});
    CameraPreviewer previewer(records, microphones);
    previewer.setVideoSurface(&sink);
    previewer.setCamera(camera);
    if (!QTest::qWaitFor([&] { return sink.videoFrame().isValid(); }, 10000))
        state.SkipWithError("no picture");
    // A sink ignores the frame that it holds already, so two take turns.
    const QVideoFrame first = sink.videoFrame();
    if (!QTest::qWaitFor([&] { return sink.videoFrame() != first; }, 10000))
        state.SkipWithError("one picture");
    const std::array frames{first, sink.videoFrame()};
    benchmark::IterationCount shown = 0;
    QObject::connect(&sink, &QVideoSink::videoFrameChanged, &sink, [&shown] { ++shown; });
    std::size_t turn = 0;
    for (auto _ : state) {
        // As the decoder's thread hands it over: through the event queue.
        Previewer& source = previewer.stream();
        // A queued call is posted even within one thread. sendPostedEvents then delivers what is
        // waiting for this object, and leaves the events of others in the queue.
        QMetaObject::invokeMethod(
            &source, [&] { emit source.updateVideoFrame(frames[turn++ % 2]); }, Qt::QueuedConnection);
        QCoreApplication::sendPostedEvents(&source);
    }
    // Tests for too few and not for an exact number, as nothing here stops the live camera, which
    // may add frames.
    if (shown < state.iterations()) state.SkipWithError("the sink dropped frames");
}

BENCHMARK(handleFrame)->Name("frame on the GUI thread: ours")->UseRealTime();
BENCHMARK_CAPTURE(limit, , 0.0002)->Name("frame on the GUI thread: 0.2 ms")->UseManualTime()->Iterations(10);

}  // namespace

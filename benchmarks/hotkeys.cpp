#include <QEventLoop>
#include <QTimer>
#include <chrono>

#include <benchmark/benchmark.h>

#include "desktop/app/program.h"
#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "foundation/log.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"
#include "support/x_screen.h"
#include "uvc/uvc_camera_extend.h"

/// From a key on the X server until the camera has taken the command to turn, beside that command alone with
/// a millisecond added. Both come after a pause, as a user's keys do.
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

/// Longer than the time in which fast inputs share one command.
constexpr auto kPause = 110ms;
constexpr int kPresses = 5;

void run(std::chrono::milliseconds time) {
    QEventLoop loop;
    QTimer::singleShot(time, Qt::PreciseTimer, &loop, &QEventLoop::quit);
    loop.exec();
}

struct Desk {
    Desk() {
        qelog::SetLowestLevel(qelog::Level::Error);
        program.settings.setEnableGlobalHotkey(true);
        program.cameras.onRefreshingCameras();
        while (!program.cameras.camera())
            run(10ms);
    }

    ScratchPc pc;
    XScreen screen;
    Camsim camsim;
    int argc = 3;
    char words[3][10] = {"bench", "-platform", "offscreen"};
    char* argv[4] = {words[0], words[1], words[2], nullptr};
    Webcam::WebcamApplication application{argc, argv};
    Webcam::AppSettings settings;
    Webcam::Program program{application, settings};
};

void keyToCommand(benchmark::State& state) {
    Desk desk;
    Webcam::CameraKorva& camera = *desk.program.cameras.camera();
    QEventLoop untilTaken;
    Clock::time_point taken;
    // The monitor works in order, so this follows the camera's answer.
    QObject::connect(&camera.ptz(), &Webcam::PanTiltZoom::turned, &untilTaken, [&] {
        camera.monitor().post([&] {
            taken = Clock::now();
            QMetaObject::invokeMethod(&untilTaken, &QEventLoop::quit, Qt::QueuedConnection);
        });
    });
    desk.screen.down("Alt_L");
    for (auto _ : state) {
        run(kPause);
        const Clock::time_point pressed = Clock::now();
        desk.screen.down("Up");
        untilTaken.exec();
        state.SetIterationTime(std::chrono::duration<double>(taken - pressed).count());
        desk.screen.up("Up");
    }
}

void commandAlone(benchmark::State& state) {
    Desk desk;
    uvc::UVCCameraExtendZeruzezera& vendor = *desk.program.cameras.camera()->link().vendor;
    for (auto _ : state) {
        run(kPause);
        const Clock::time_point sent = Clock::now();
        if (!vendor.SetPanTiltSpeed({1, 0}, {1, 0})) state.SkipWithError("the camera doesn't answer");
        state.SetIterationTime(std::chrono::duration<double>(Clock::now() - sent + 1ms).count());
    }
    state.SetLabel("1");
}

BENCHMARK(keyToCommand)->Name("key press to command: ours")->UseManualTime()->Iterations(kPresses);
BENCHMARK(commandAlone)
    ->Name("key press to command: one round trip and 1 ms")
    ->UseManualTime()
    ->Iterations(kPresses);

}  // namespace

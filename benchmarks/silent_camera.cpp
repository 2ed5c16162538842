/*
 * Measures how long an event loop stands still while a camera that no longer answers is asked for
 * many things at once. Each round builds a desk with a simulated camera, makes its controls hang,
 * and only then sends the requests, so that they meet silence. A 1 ms timer in the same loop
 * records the gaps. The second benchmark times a single mode query to such a camera, as a figure
 * to hold the first against.
 */
#include <QEventLoop>
#include <QTimer>
#include <chrono>

#include <benchmark/benchmark.h>

#include "camera_desk.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/settings/camera_settings.h"

/// The longest time for which the window would stand still while the user works with a camera that has just
/// ceased to answer.
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr char kResetStepByStep[] = "4c04::v2.5.6.8_build6";

void silence(const CameraDesk& desk) {
    std::vector<std::string> words{"set", desk.camsim.serial()};
    for (const char* control :
         {"A", "B", "C", "brightness", "white_balance", "power_line", "zoom", "roll", "focus"})
        words.push_back("hang." + std::string(control) + "=1");
    Camsim::tell(words);
}

/// All in one turn of the event loop, which is the worst case.
void useEverything(Webcam::CameraKorva& camera) {
    camera.setMirrorChecked(true);
    camera.setHdrChecked(true);
    camera.setAntiFlash(2);
    camera.settings().set(Webcam::CameraSetting::Brightness, 0.9);
    camera.whiteBoardClicked(Webcam::CameraKorva::App);
    camera.setZoom(2);
    camera.resetImageSettings();
    camera.resetCameraSettings();
}

void longestStall(benchmark::State& state) {
    for (auto _ : state) {
        const CameraDesk desk(kResetStepByStep);
        silence(desk);
        Clock::duration longest{};
        Clock::time_point last = Clock::now();
        QEventLoop loop;
        QTimer tick;
        tick.callOnTimeout([&] {
            const Clock::time_point now = Clock::now();
            // The exchange returns the previous tick and stores this one. Ticks at 1, 2 and 32 ms
            // make the longest gap 30 ms.
            longest = std::max(longest, now - std::exchange(last, now));
            if (!desk.camera->reset().running()) loop.quit();
        });
        tick.start(1ms);
        // Runs before the loop does, so no tick can come meanwhile. The first gap therefore
        // includes whatever these calls block, counted from where last was set.
        useEverything(*desk.camera);
        loop.exec();
        state.SetIterationTime(std::chrono::duration<double>(longest).count());
    }
}

void oneTimeOut(benchmark::State& state) {
    const CameraDesk desk(kResetStepByStep);
    silence(desk);
    for (auto _ : state)
        if (desk.camera->link().readMode()) state.SkipWithError("the camera answers");
    state.SetLabel("1.05");
}

BENCHMARK(longestStall)->Name("longest stall with a silent camera: ours")->UseManualTime()->Iterations(1);
BENCHMARK(oneTimeOut)->Name("longest stall with a silent camera: one time-out")->UseRealTime()->Iterations(1);

}  // namespace

/*
 * Runs the program against simulated cameras that delay each answer, and measures what the user
 * notices of it. One group looks for the longest idle wait of the GUI thread over a series of
 * actions, another for the time until the newest value of a drag has reached the camera. The rest
 * check results rather than speed: whether presets arrive whole despite faults, and whether fifty
 * actions leave the same settings as with a quick camera. Rows made with limit stand beside the
 * measured ones as the figures to compare with.
 */
#include <algorithm>
#include <chrono>
#include <fstream>
#include <future>

#include <benchmark/benchmark.h>

#include "application.h"
#include "desktop_window/controls_fixture.h"
#include "foundation/log.h"
#include "longest_frame.h"

/// The window with cameras that take 50 ms for each request, as some real ones do, one request after the
/// other.
namespace {

using namespace std::chrono_literals;
using namespace Webcam;
using Clock = std::chrono::steady_clock;

constexpr double kAnswer = 0.05;
constexpr const char* kSlow = "delay=50";

double seconds(Clock::duration time) {
    return std::chrono::duration<double>(time).count();
}

struct SlowCameras : ControlledProgram {
    explicit SlowCameras(std::vector<std::string> cameras = {"--camera", "4c06"})
        : ControlledProgram(std::move(cameras)) {
        // The base is complete by now, which the loop below needs: the serial numbers come from
        // the program's own camera list.
        qelog::SetLowestLevel(qelog::Level::Error);
        for (const CameraKorva* camera : (*this)->cameras.cameraList())
            Camsim::tell({"set", camera->serialNum().toStdString(), kSlow});
    }
    /// Returns at once, since camsim's own time is no wait of the program.
    void changeItself(const std::string& change) {
        // The future has to be kept. One that comes from std::async waits for its task when it is
        // destroyed, so dropping it here would turn this into a blocking call.
        telling_ = std::async(std::launch::async, [this, change] { set(change); });
    }

private:
    // Destroyed before the base class, and its destructor waits for a task still running, so set()
    // never works on a program that is already gone.
    std::future<void> telling_;
};

/// How long this thread has waited for a processor that others had, in seconds.
double timeInQueue() {
    // The kernel gives nanoseconds here: first the time on a processor, then the time spent
    // runnable in the queue. If the file can't be read, both stay 0 and queueing counts as
    // waiting.
    std::ifstream nanoseconds("/proc/thread-self/schedstat");
    double worked = 0;
    double waited = 0;
    nanoseconds >> worked >> waited;
    return waited * 1e-9;
}

/// The longest that the GUI thread stands still, from the action until things have settled. Neither its own
/// work counts nor that of a busy machine.
double longestWait(const std::function<void()>& action) {
    // A clock that advances only while the thread sleeps or blocks. If 120 ms pass, of which the
    // thread worked 15 and queued for 5, it moves on by 100 ms.
    const auto idleTime = [] {
        return seconds(Clock::now().time_since_epoch()) - processorTime(CLOCK_THREAD_CPUTIME_ID) -
               timeInQueue();
    };
    return longestStep(idleTime, action, 1500ms);
}

/// What a user does, one after the other.
const std::pair<const char*, void (*)(SlowCameras&)> kActions[] = {
    {"mirror", [](SlowCameras& app) { app.camera().setMirrorChecked(true); }},
    {"HDR on", [](SlowCameras& app) { app->controls.picture().setHdrChecked(true); }},
    {"HDR off", [](SlowCameras& app) { app->controls.picture().setHdrChecked(false); }},
    {"auto exposure off", [](SlowCameras& app) { app->controls.picture().setAutoExposure(false); }},
    {"auto exposure on", [](SlowCameras& app) { app->controls.picture().setAutoExposure(true); }},
    {"a filter", [](SlowCameras& app) { app->controls.picture().filters().useFilter(5); }},
    {"the curve",
     [](SlowCameras& app) {
         app->controls.curve().ApplyExposureCurve({{0, 1}, {0.5, 0.25}, {1, 0}});
     }},
    {"add a preset", [](SlowCameras& app) { app->controls.presets().add(); }},
    {"desk view", [](SlowCameras& app) { app.camera().deskViewClicked(CameraKorva::App); }},
    {"use a preset", [](SlowCameras& app) { app->controls.presets().use(0); }},
    {"pause areas", [](SlowCameras& app) { app->areas.forbiddenAreas().setEnterSettingPage(true); }},
    {"leave them", [](SlowCameras& app) { app->areas.forbiddenAreas().setEnterSettingPage(false); }},
    {"a change in the camera", [](SlowCameras& app) { app.changeItself("brightness=70"); }},
    {"presets changed in the camera", [](SlowCameras& app) { app.changeItself("C28=01"); }},
    {"the other camera", [](SlowCameras& app) { app->cameras.setCameraIdx(1); }},
    {"reset", [](SlowCameras& app) { app.camera().resetImageSettings(); }},
};

void longestWaitOfAll(benchmark::State& state) {
    needApplication();
    for (auto _ : state) {
        // The second camera is there for the action that switches to index 1.
        SlowCameras app({"--camera", "4c06", "--camera", "4c04"});
        // Gives the start a second to finish, so that its requests don't count towards the first
        // action.
        runFor(1s);
        double longest = 0;
        // The actions share one program and build on each other, so their order matters: HDR is
        // switched on before it is switched off, and the pause areas are entered before they are
        // left.
        for (const auto& [name, action] : kActions) {
            const double wait = longestWait([&, act = action] { act(app); });
            // Has to come before longest is raised, or the comparison could never hold. With waits
            // of 40, 90 and 60 ms the label ends up naming the second action.
            if (wait > longest) state.SetLabel(name);
            longest = std::max(longest, wait);
        }
        state.SetIterationTime(longest);
    }
}

/// Drags a control for a second, and measures from its last step until the camera has the newest value.
void lastValueOfADrag(benchmark::State& state, void (*drag)(SlowCameras&, double place),
                      const char* command) {
    needApplication();
    for (auto _ : state) {
        SlowCameras app;
        // Sets the scale for dragCurve, whose coordinates are meant for an axis 100 high.
        app->controls.curve().updateCoordinateAxisSize(100, 100);
        const Clock::time_point start = Clock::now();
        // The place follows the clock and not a count of steps: 250 ms after the start it is 0.25.
        // If a step blocks, the drag has fewer steps but still lasts about a second.
        for (double place = 0; place < 1; place = seconds(Clock::now() - start)) {
            drag(app, place);
            runFor(16ms);
        }
        // The loop ends without passing 1, so the final value is sent here, exactly.
        drag(app, 1);
        const Clock::time_point released = Clock::now();
        Clock::time_point last = released;
        // Looks every 5 ms until the list of writes has stayed the same for 500 ms. Only a change
        // moves last, so the quiet end isn't measured: changes seen 60 and 110 ms after the
        // release give 0.11 s. The list starts out empty, so writes found at the first look count
        // as a change too.
        for (QStringList sent; Clock::now() - last < 500ms; runFor(5ms)) {
            const QStringList now = app.writes(command);
            if (std::exchange(sent, now) != now) last = Clock::now();
        }
        // Still equal only if no look found a write.
        if (last == released) return state.SkipWithError("the camera got no value");
        state.SetIterationTime(seconds(last - released));
    }
}

void dragBrightness(SlowCameras& app, double place) {
    app->controls.picture().setBrightness(place);
}

void dragCurve(SlowCameras& app, double place) {
    // The point moves from y = 100 at the start of the drag to y = 50 at its end.
    app->controls.curve().controlPointMoved(0, 0, static_cast<float>(100 - 50 * place));
    // The exact comparison works because the last call of the drag passes a literal 1 and the
    // earlier ones stay below it.
    if (place == 1) app->controls.curve().finishMove();  // As the canvas does when the button is released.
}

/// Presets of two modes are used in turn while something is wrong with the camera.
void wholePresets(benchmark::State& state, const std::vector<std::string>& faults) {
    constexpr int kPresets = 8;
    constexpr int kDeskView = 6;
    needApplication();
    for (auto _ : state) {
        ControlledProgram app;
        // Even presets belong to mode 6 and odd ones to mode 0, so each preset used asks for a
        // change of mode as well.
        const auto modeOf = [](int i) { return i % 2 == 0 ? kDeskView : 0; };
        std::vector<int> ids;
        for (int i = 0; i < kPresets; ++i) {
            // One click a round has to lead from one mode to the other, beginning with mode 6 for
            // preset 0. The wait below fails the benchmark if it doesn't.
            app.camera().deskViewClicked(CameraKorva::App);
            // Each preset gets a brightness of its own, 0.1 to 0.8, by which it is recognised
            // later.
            app->controls.picture().setBrightness((i + 1) / 10.0);
            // Both the camera and the program must have arrived in the mode before the preset is
            // added, or it could keep the mode of the round before.
            if (!eventually(
                    [&] { return app.number("mode") == modeOf(i) && app.camera().videoMode() == modeOf(i); }))
                return state.SkipWithError("the camera didn't change its mode");
            ids.push_back(app.addPreset());
        }
        int whole = 0;
        for (int i = 0; i < kPresets; ++i) {
            // The faults take turns. With five of them, preset 5 gets the first one again; with a
            // single one, it is set anew before each preset.
            app.set(faults[i % faults.size()]);
            app->controls.presets().use(ids[i]);
            runFor(3s);
            const int brightness = app.state()["controls"]["brightness"]["value"].toInt();
            // Counts 1 only when brightness and mode are both right. The camera counts brightness
            // up to 100, so preset 2, saved with 0.3, must show 30.
            whole += brightness == (i + 1) * 10 && app.number("mode") == modeOf(i);
        }
        // Also keeps the division below from having a zero divisor.
        if (whole == 0) return state.SkipWithError("no preset came whole");
        // The presets tried for each one that came whole: 8 of 8 give 1, and 4 of 8 give 2.
        state.SetIterationTime(double(kPresets) / whole);
    }
}

/// All that the camera keeps after the same 50 actions, one each 100 ms.
QJsonObject settingsAfterActions(const char* delay) {
    ControlledProgram app;
    // Set before the first action, so that all fifty meet the same delay.
    app.set(delay);
    ImageParamZeruzezera& picture = app->controls.picture();
    for (int i = 0; i < 50; ++i) {
        // Turns of the same case are six apart, which changes i % 4 by two, so the switches
        // alternate: auto exposure goes on at 1, off at 7 and on again at 13. A change that got
        // lost or came out of order can thus show in the final state.
        switch (i % 6) {
            case 0:
                picture.setBrightness(i / 50.0);
                break;
            case 1:
                picture.setAutoExposure(i % 4 == 1);
                break;
            case 2:
                app.camera().setMirrorChecked(i % 4 == 2);
                break;
            case 3:
                picture.filters().useFilter(i % 8);
                break;
            case 4:
                picture.setHdrChecked(i % 4 == 0);
                break;
            default:
                picture.setSaturation(1 - i / 50.0);
        }
        runFor(100ms);
    }
    // Leaves time for requests still waiting behind the delayed answers.
    runFor(3s);
    const QJsonDocument state = app.state();
    QJsonObject units = state["units"].toObject();
    // Would differ between two runs that are otherwise equal.
    units.remove("B7");  // A time of day.
    return {{"controls", state["controls"]}, {"units", units}};
}

void settingsAfterFiftyActions(benchmark::State& state) {
    needApplication();
    for (auto _ : state) {
        const bool same = settingsAfterActions("delay=0") == settingsAfterActions(kSlow);
        if (!same) state.SkipWithError("the camera has other settings than one that answers at once");
        // There is no time to tell here. A fixed 1 matches the row of the limit, and a difference
        // is reported as an error instead.
        state.SetIterationTime(1);
    }
}

void once(benchmark::internal::Benchmark* row) {
    row->UseManualTime()->Iterations(1);
}

/// For what comes out the same each time, and takes long.
void onceInAll(benchmark::internal::Benchmark* row) {
    // A number of repetitions set here takes precedence over the one from the command line.
    row->UseManualTime()->Iterations(1)->Repetitions(1);
}

// A request of the monitor may be on the cable already.
BENCHMARK(longestWaitOfAll)->Name("longest wait for a slow camera: ours")->Apply(once);
BENCHMARK_CAPTURE(limit, wait, 2 * kAnswer)->Name("longest wait for a slow camera: two answers")->Apply(once);
BENCHMARK_CAPTURE(lastValueOfADrag, brightness, dragBrightness, "brightness")
    ->Name("newest brightness after a drag, slow camera: ours")
    ->Apply(once);
// Four answers of 0.05 s make 0.2 s.
BENCHMARK_CAPTURE(limit, brightness, 4 * kAnswer)
    ->Name("newest brightness after a drag, slow camera: four answers")
    ->Apply(once);
BENCHMARK_CAPTURE(lastValueOfADrag, curve, dragCurve, "A16")
    ->Name("newest tone curve after a drag, slow camera: ours")
    ->Apply(once);
// Eight answers of 0.05 s make 0.4 s.
BENCHMARK_CAPTURE(limit, curve, 8 * kAnswer)
    ->Name("newest tone curve after a drag, slow camera: eight answers")
    ->Apply(once);
BENCHMARK_CAPTURE(wholePresets, refusing, {"settling=500"})
    ->Name("tries for a whole preset while the camera refuses: ours")
    ->Apply(onceInAll);
BENCHMARK_CAPTURE(limit, presets, 1)
    ->Name("tries for a whole preset while the camera refuses: one")
    ->Apply(onceInAll);
BENCHMARK_CAPTURE(wholePresets, late,
                  {"late.A2=1000", "late.C27=1000", "late.B4=1000", "late.B22=1000", "late.A16=1000"})
    ->Name("tries for a whole preset while one answer is late: ours")
    ->Apply(onceInAll);
BENCHMARK_CAPTURE(limit, late, 1)
    ->Name("tries for a whole preset while one answer is late: one")
    ->Apply(onceInAll);
BENCHMARK(settingsAfterFiftyActions)->Name("settings after 50 actions, slow camera: ours")->Apply(onceInAll);
BENCHMARK_CAPTURE(limit, actions, 1)
    ->Name("settings after 50 actions, slow camera: as with a quick one")
    ->Apply(onceInAll);

}  // namespace

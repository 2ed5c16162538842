/*
 * Measures the processor time that reporting a usage event takes on the GUI thread. Both
 * benchmarks pass their event to one template, which starts the program with a simulated cloud,
 * times only the report itself and lets the event loop run between two reports. At the end it
 * looks for requests at the cloud, so a run that sent nothing ends as an error rather than as a
 * good time.
 */
#include <benchmark/benchmark.h>

#include "application.h"
#include "desktop/app/program_events.h"
#include "desktop/camera/device/camera_reports.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop_updates/program_with_cloud.h"
#include "foundation/log.h"
#include "measuring.h"

/// What usage events cost the GUI thread of the whole program, while the client sends them to cloudsim.
namespace {

constexpr int kEvents = 300;

template <class Report>
void measure(benchmark::State& state, Report report) {
    needApplication();
    qelog::SetLowestLevel(qelog::Level::Error);
    ProgramWithCloud app({});
    app.camera().settings().set(Webcam::CameraSetting::AutoExposure, 0);
    for (auto _ : state) {
        // The clock of this thread alone: neither waiting nor the work of other threads is
        // counted.
        const double before = processorTime(CLOCK_THREAD_CPUTIME_ID);
        report(app);
        state.SetIterationTime(processorTime(CLOCK_THREAD_CPUTIME_ID) - before);
        // Pending events are handled here, outside the measured time. With 300 iterations the
        // waits alone take at least three seconds.
        QTest::qWait(10);
    }
    if (!eventually([] { return !Cloudsim::requests("events").empty(); }))
        state.SkipWithError("nothing was sent");
}

void largestEvent(benchmark::State& state) {
    measure(state, [](RunningProgram& app) { emit app.camera().reports().connected(); });
}

void closingEvent(benchmark::State& state) {
    measure(state, [](RunningProgram& app) { Webcam::ReportCloseApp(app->cameras, "others"); });
}

BENCHMARK(largestEvent)->Name("largest usage event: ours")->UseManualTime()->Iterations(kEvents);
BENCHMARK_CAPTURE(limit, , 0.001)->Name("largest usage event: 1 ms")->UseManualTime()->Iterations(kEvents);
BENCHMARK(closingEvent)->Name("usage event with the PC's facts: ours")->UseManualTime()->Iterations(kEvents);
BENCHMARK_CAPTURE(limit, , 0.001)
    ->Name("usage event with the PC's facts: 1 ms")
    ->UseManualTime()
    ->Iterations(kEvents);

}  // namespace

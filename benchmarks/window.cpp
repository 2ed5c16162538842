#include <benchmark/benchmark.h>

#include "application.h"
#include "longest_frame.h"
#include "support/running_program.h"

using namespace std::chrono_literals;

namespace {

/// The slowest of all; each is opened for the first time.
void openingPopups(benchmark::State& state) {
    needApplication();
    for (auto _ : state) {
        RunningProgram app;
        runFor(1s);
        double slowest = 0;
        for (QObject* popup : app.all("LazyPopup")) {
            const double frame =
                longestFrame([&] { QMetaObject::invokeMethod(popup, "setShown", Q_ARG(QVariant, true)); });
            slowest = std::max(slowest, frame);
            QMetaObject::invokeMethod(popup, "close");
        }
        state.SetIterationTime(slowest);
    }
}

void openingPages(benchmark::State& state) {
    needApplication();
    for (auto _ : state) {
        RunningProgram app;
        app.evaluate("Views.softwareSettings.open()");
        runFor(1s);
        QQuickItem& pane = app.item("SettingLeftPane");
        double slowest = 0;
        for (const QVariant& page : pane.property("pages").toList())
            slowest =
                std::max(slowest, longestFrame([&] { pane.setProperty("path", page.toMap()["file"]); }));
        state.SetIterationTime(slowest);
    }
}

void idleSecond(benchmark::State& state) {
    needApplication();
    RunningProgram app({.cameras = {}});
    runFor(3s);
    for (auto _ : state) {
        const double before = processorTime();
        runFor(3s);  // One look for cameras falls into it.
        state.SetIterationTime((processorTime() - before) / 3);
    }
}

void once(benchmark::internal::Benchmark* row) {
    row->UseManualTime()->Iterations(1);
}

BENCHMARK(openingPopups)->Name("longest frame as a pop-up opens: ours")->Apply(once);
BENCHMARK_CAPTURE(limit, popups, 0.05)->Name("longest frame as a pop-up opens: limit")->Apply(once);
BENCHMARK(openingPages)->Name("longest frame as a page opens: ours")->Apply(once);
BENCHMARK_CAPTURE(limit, pages, 0.05)->Name("longest frame as a page opens: limit")->Apply(once);
BENCHMARK(idleSecond)->Name("processor time of a second without a camera: ours")->Apply(once);
BENCHMARK_CAPTURE(limit, idle, 0.001)
    ->Name("processor time of a second without a camera: limit")
    ->Apply(once);

}  // namespace

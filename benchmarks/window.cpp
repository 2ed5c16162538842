#include <ctime>

#include <benchmark/benchmark.h>

#include "support/running_program.h"

using namespace std::chrono_literals;
using Seconds = std::chrono::duration<double>;

namespace {

void needApplication() {
    static int count = 1;
    static char name[] = "bench_window";
    static char* arguments[] = {name, nullptr};
    if (qApp) return;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    new Webcam::WebcamApplication(count, arguments);  // Lives as long as the process.
}

void runFor(std::chrono::milliseconds time) {
    QEventLoop loop;
    QTimer::singleShot(time, &loop, &QEventLoop::quit);
    loop.exec();
}

/// Processor time, so that the figure holds on a busy machine too.
Seconds timeUsed(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

/// The longest that the GUI thread works without a break, from the action until things have settled. It
/// includes drawing the frame, here without a graphics card.
Seconds longestFrame(const std::function<void()>& action) {
    Seconds longest{};
    Seconds last = timeUsed(CLOCK_THREAD_CPUTIME_ID);
    QTimer beat;
    QObject::connect(&beat, &QTimer::timeout, [&] {
        const Seconds now = timeUsed(CLOCK_THREAD_CPUTIME_ID);
        longest = std::max(longest, now - std::exchange(last, now));
    });
    beat.start(1ms);
    action();
    runFor(200ms);
    return longest;
}

/// The slowest of all; each is opened for the first time.
void openingPopups(benchmark::State& state) {
    needApplication();
    for (auto _ : state) {
        RunningProgram app;
        runFor(1s);
        Seconds slowest{};
        for (QObject* popup : app.all("LazyPopup")) {
            const Seconds frame =
                longestFrame([&] { QMetaObject::invokeMethod(popup, "setShown", Q_ARG(QVariant, true)); });
            qDebug() << popup->property("item") << frame.count() * 1000;  // DEBUG
            slowest = std::max(slowest, frame);
            QMetaObject::invokeMethod(popup, "close");
        }
        state.SetIterationTime(slowest.count());
    }
}

void openingPages(benchmark::State& state) {
    needApplication();
    for (auto _ : state) {
        RunningProgram app;
        app.evaluate("Views.softwareSettings.open()");
        runFor(1s);
        QQuickItem& pane = app.item("SettingLeftPane");
        Seconds slowest{};
        for (const QVariant& page : pane.property("pages").toList())
            slowest =
                std::max(slowest, longestFrame([&] { pane.setProperty("path", page.toMap()["file"]); }));
        state.SetIterationTime(slowest.count());
    }
}

void idleSecond(benchmark::State& state) {
    needApplication();
    RunningProgram app({.cameras = {}});
    runFor(3s);
    for (auto _ : state) {
        const Seconds before = timeUsed(CLOCK_PROCESS_CPUTIME_ID);
        runFor(3s);  // One look for cameras falls into it.
        state.SetIterationTime((timeUsed(CLOCK_PROCESS_CPUTIME_ID) - before).count() / 3);
    }
}

void limit(benchmark::State& state, Seconds time) {
    state.SetLabel("1");
    for (auto _ : state)
        state.SetIterationTime(time.count());
}

void once(benchmark::internal::Benchmark* row) {
    row->UseManualTime()->Iterations(1);
}

BENCHMARK(openingPopups)->Name("longest frame as a pop-up opens: ours")->Apply(once);
BENCHMARK_CAPTURE(limit, popups, 50ms)->Name("longest frame as a pop-up opens: limit")->Apply(once);
BENCHMARK(openingPages)->Name("longest frame as a page opens: ours")->Apply(once);
BENCHMARK_CAPTURE(limit, pages, 50ms)->Name("longest frame as a page opens: limit")->Apply(once);
BENCHMARK(idleSecond)->Name("processor time of a second without a camera: ours")->Apply(once);
BENCHMARK_CAPTURE(limit, idle, 1ms)->Name("processor time of a second without a camera: limit")->Apply(once);

}  // namespace

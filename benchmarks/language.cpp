#include <QApplication>
#include <QEventLoop>
#include <QQuickView>
#include <QTemporaryFile>
#include <chrono>
#include <thread>

#include <benchmark/benchmark.h>

#include "gallery/stage.h"
#include "support/scratch_pc.h"

namespace {

constexpr char kPage[] = R"(
import QtQuick
import KorTS 1.0
Grid {
    width: 1320
    height: 724
    columns: 20
    Repeater { model: 1000; Text { text: TS.korTr("pop_cancel") } }
})";

/// A page with as many texts as all preferences have, from the user's choice, which is written to disk, to
/// the next frame.
void changeLanguage(benchmark::State& state) {
    const ScratchPc pc;
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    // Everything up to what a graphics card is given to draw, and at once.
    setenv("QT_QUICK_BACKEND", "rhi", 1);
    setenv("QSG_RHI_BACKEND", "null", 1);
    setenv("QT_QPA_UPDATE_IDLE_TIME", "0", 1);
    int count = 1;
    char name[] = "bench_language";
    char* arguments[] = {name, nullptr};
    const QApplication application(count, arguments);
    Stage stage;
    QTemporaryFile page;
    if (!page.open() || page.write(kPage) < 0 || !page.flush())
        return state.SkipWithError("no room for the page");
    QQuickView view(QUrl::fromLocalFile(page.fileName()));
    QEventLoop untilNextFrame;
    QObject::connect(&view, &QQuickWindow::frameSwapped, &untilNextFrame, &QEventLoop::quit);
    view.show();
    untilNextFrame.exec();
    bool chinese = false;
    for (auto _ : state) {
        const auto begin = std::chrono::steady_clock::now();
        stage.settings.setCurLanguage((chinese = !chinese) ? "Chinese-Simplified" : "English");
        stage.translator.onChangeLanguage(stage.settings.curLanguage());
        untilNextFrame.exec();
        state.SetIterationTime(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
    }
}
BENCHMARK(changeLanguage)->Name("1000 texts in another language: ours")->UseManualTime();

void frame(benchmark::State& state) {
    for (auto _ : state)
        std::this_thread::sleep_for(std::chrono::microseconds(16667));
    state.SetLabel("1");
}
BENCHMARK(frame)->Name("1000 texts in another language: one frame on the screen")->UseRealTime();

}  // namespace

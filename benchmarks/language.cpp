#include <QApplication>
#include <QQuickView>
#include <QTemporaryFile>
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

/// A page with as many texts as all preferences have, from the user's choice to the picture of the next
/// frame.
void changeLanguage(benchmark::State& state) {
    const ScratchPc pc;
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    setenv("QT_QUICK_BACKEND", "software", 1);
    int count = 1;
    char name[] = "bench_language";
    char* arguments[] = {name, nullptr};
    const QApplication application(count, arguments);
    Stage stage;
    QTemporaryFile page;
    if (!page.open() || page.write(kPage) < 0 || !page.flush())
        return state.SkipWithError("no room for the page");
    QQuickView view(QUrl::fromLocalFile(page.fileName()));
    view.show();
    view.grabWindow();
    bool chinese = false;
    for (auto _ : state) {
        stage.translator.onChangeLanguage((chinese = !chinese) ? "Chinese-Simplified" : "English");
        benchmark::DoNotOptimize(view.grabWindow());
    }
}
BENCHMARK(changeLanguage)->Name("1000 texts in another language: ours")->UseRealTime();

void frame(benchmark::State& state) {
    for (auto _ : state)
        std::this_thread::sleep_for(std::chrono::microseconds(16667));
    state.SetLabel("1");
}
BENCHMARK(frame)->Name("1000 texts in another language: one frame on the screen")->UseRealTime();

}  // namespace

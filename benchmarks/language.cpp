#include <QApplication>
#include <QEventLoop>
#include <QQuickItem>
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
    id: page
    property string word
    width: 1320
    height: 724
    columns: 20
    Repeater { model: 1000; Text { text: %1 } }
})";

enum class Way {
    Translator,  ///< From the user's choice, which is written to disk.
    PlainWords,  ///< The same words as a property of the page: what Qt needs to lay them out.
};

/// A page with as many texts as all preferences have, all of them in view, until the next frame.
void changeLanguage(benchmark::State& state, Way way) {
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
    const QString text = way == Way::Translator ? "TS.korTr('pop_cancel')" : "page.word";
    if (!page.open() || page.write(QString(kPage).arg(text).toUtf8()) < 0 || !page.flush())
        return state.SkipWithError("no room for the page");
    QQuickView view(QUrl::fromLocalFile(page.fileName()));
    QEventLoop untilNextFrame;
    QObject::connect(&view, &QQuickWindow::frameSwapped, &untilNextFrame, &QEventLoop::quit);
    view.show();
    untilNextFrame.exec();
    bool chinese = false;
    for (auto _ : state) {
        const auto begin = std::chrono::steady_clock::now();
        chinese = !chinese;
        if (way == Way::Translator) {
            stage.settings.setCurLanguage(chinese ? "Chinese-Simplified" : "English");
            stage.translator.onChangeLanguage(stage.settings.curLanguage());
        } else {
            view.rootObject()->setProperty("word", chinese ? "取消" : "Cancel");
        }
        untilNextFrame.exec();
        state.SetIterationTime(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
    }
}
BENCHMARK_CAPTURE(changeLanguage, ours, Way::Translator)
    ->Name("1000 texts in another language: ours")
    ->UseManualTime();
BENCHMARK_CAPTURE(changeLanguage, qt, Way::PlainWords)
    ->Name("1000 texts in another language: Qt alone")
    ->UseManualTime();

void frame(benchmark::State& state) {
    for (auto _ : state)
        std::this_thread::sleep_for(std::chrono::microseconds(16667));
    state.SetLabel("1");
}
BENCHMARK(frame)->Name("1000 texts in another language: one frame on the screen")->UseRealTime();

}  // namespace

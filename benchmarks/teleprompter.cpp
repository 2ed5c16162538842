#include <QTextLayout>

#include <benchmark/benchmark.h>

#include "application.h"
#include "desktop_window/teleprompter_views.h"
#include "foundation/log.h"
#include "longest_frame.h"

using namespace std::chrono_literals;

/// The teleprompter with scripts as long as they may be. All times are processor time of the GUI thread.
namespace {

constexpr int kLongest = Webcam::TeleprompterScript::kMaxChars;
constexpr double kFrame = 1.0 / 60;
constexpr double kWidth = 286;

void prepare() {
    needApplication();
    qelog::SetLowestLevel(qelog::Level::Error);
}

QFont font() {
    QFont font("Noto Sans");
    font.setPixelSize(32);
    return font;
}

void layOut(benchmark::State& state) {
    prepare();
    Webcam::TeleprompterTextLayout layout;
    layout.setFont(font().family(), font().pixelSize());
    layout.setText(speech(kLongest));
    int step = 1;
    for (auto _ : state)
        layout.setWidth(kWidth + (step = -step));
}

/// Paragraph by paragraph, which is the faster way for it, and with the metrics by which Qt Quick draws.
void bareLayout(benchmark::State& state) {
    prepare();
    const QStringList paragraphs = speech(kLongest).split('\n');
    const QFont shared = font();
    QTextOption option;
    option.setUseDesignMetrics(true);
    for (auto _ : state) {
        for (const QString& paragraph : paragraphs) {
            QTextLayout layout(paragraph, shared);
            layout.setTextOption(option);
            layout.beginLayout();
            for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine())
                line.setLineWidth(kWidth);
            layout.endLayout();
        }
    }
    state.SetLabel("1.5");
}

/// What a frame costs before it is drawn, at the fastest speed and in the middle of the script.
void scrollStep(benchmark::State& state) {
    prepare();
    ProgramWithScripts app;
    QQuickItem& text = app.prompt(speech(kLongest));
    double position = app.layout().totalHeight() / 2;
    const double step = Webcam::TeleprompterSettings::kFastest * app.layout().lineHeight() * kFrame;
    for (auto _ : state) {
        const double before = processorTime(CLOCK_THREAD_CPUTIME_ID);
        text.setProperty("position", position += step);
        for (QQuickItem* label : text.childItems())
            label->ensurePolished();
        state.SetIterationTime(processorTime(CLOCK_THREAD_CPUTIME_ID) - before);
    }
}

/// From a key in the editor until the file is written, while the player shows the same script.
void editAndSave(benchmark::State& state) {
    prepare();
    ProgramWithScripts app;
    app->previewer.closePreview(true);  // Its frames would count too.
    const QString text = speech(kLongest - 100);
    for (int count = 1; count < 100; ++count)
        app.store().createScript({}, QString::number(count) + text);
    app.prompt(text);
    app.click("editScript");
    app.item("scriptText").setProperty("cursorPosition", kLongest / 2);
    runFor(1s);
    for (auto _ : state)
        state.SetIterationTime(longestFrame([&] { app.type("x"); }, 1200ms));
    if (app.store().currentScript()->content.size() != text.size() + state.iterations())
        state.SkipWithError("the keys didn't reach the script");
}

BENCHMARK(layOut)->Name("layout of a script: ours");
BENCHMARK(bareLayout)->Name("layout of a script: bare QTextLayout");
BENCHMARK(scrollStep)->Name("step of scrolling a script: ours")->UseManualTime()->Iterations(600);
BENCHMARK_CAPTURE(limit, step, 0.002)
    ->Name("step of scrolling a script: 2 ms")
    ->UseManualTime()
    ->Iterations(600);
BENCHMARK(editAndSave)
    ->Name("longest frame as one of 100 scripts is edited and saved: ours")
    ->UseManualTime()
    ->Iterations(3);
BENCHMARK_CAPTURE(limit, edit, kFrame)
    ->Name("longest frame as one of 100 scripts is edited and saved: a frame")
    ->UseManualTime()
    ->Iterations(3);

}  // namespace

#include <benchmark/benchmark.h>

#include "foundation/log.h"
#include "measuring.h"
#include "support/running_program.h"
#include "support/virtual_camera.h"

/// What one step of the dragged blur slider costs the GUI thread: the mouse event, the views' bindings,
/// saving the parameter file and queueing the command, while the real service blurs the preview.
namespace {

struct Desk {
    Desk() {
        qelog::SetLowestLevel(qelog::Level::Error);
        std::ignore = eventually([this] { return app->virtualCamera.hasVirtualCamera(); });
        app.click("Effects");
        app.click("blurTile");
        app.click("FirstBacngroundVirPop/Got it");
        std::ignore = eventually([this] { return app->previewer.previewing() && serviceRuns(); });
    }
    ~Desk() {
        app->previewer.closePreviewByUser();
        std::ignore = eventually([] { return !serviceRuns(); });
    }

    RunningProgram app;
};

Desk* desk = nullptr;

void dragSlider(benchmark::State& state) {
    RunningProgram& app = desk->app;
    const QQuickItem& slider = app.item("blurSlider/CustomSlider");
    QPoint pointer = slider.mapToScene(slider.boundingRect().center()).toPoint();
    QTest::mousePress(&app.window(), Qt::LeftButton, {}, pointer);
    pointer.rx() -= 20;  // A pointer at the place of the press doesn't count as dragged.
    int direction = 1;
    for (auto _ : state) {
        const int before = app->virtualCamera.blurRadius();
        pointer.rx() += 40 * std::exchange(direction, -direction);
        QMouseEvent move(QEvent::MouseMove, pointer, app.window().mapToGlobal(pointer), Qt::NoButton,
                         Qt::LeftButton, {});
        const auto start = std::chrono::steady_clock::now();
        QCoreApplication::sendEvent(&app.window(), &move);
        state.SetIterationTime(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        if (app->virtualCamera.blurRadius() == before) state.SkipWithError("the slider doesn't move");
        QTest::qWait(8);  // As a mouse reports.
    }
    QTest::mouseRelease(&app.window(), Qt::LeftButton, {}, pointer);
}

BENCHMARK(dragSlider)->Name("dragged slider on the GUI thread: ours")->UseManualTime()->Iterations(50);
BENCHMARK_CAPTURE(limit, , 0.002)
    ->Name("dragged slider on the GUI thread: 2 ms")
    ->UseManualTime()
    ->Iterations(10);

}  // namespace

int main(int argc, char* argv[]) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    benchmark::Initialize(&argc, argv);
    const Webcam::WebcamApplication application(argc, argv);
    Desk running;
    desk = &running;
    benchmark::RunSpecifiedBenchmarks();
}

#include <QElapsedTimer>

#include <benchmark/benchmark.h>

#include "application.h"
#include "desktop_window/controls_fixture.h"
#include "foundation/log.h"
#include "measuring.h"

/// A point of the tone curve is dragged in the real window.
namespace {

QQuickItem* lineIn(const QQuickItem& canvas) {
    const QList<QQuickItem*> parts = canvas.childItems();
    return *std::ranges::find_if(parts,
                                 [](const QQuickItem* part) { return part->inherits("QQuickCanvasItem"); });
}

/// All that one move can cost the GUI thread: the new line, its drawing, and what otherwise comes only every
/// 30 ms, the table for the camera and the file.
void movePoint(benchmark::State& state) {
    needApplication();
    qelog::SetLowestLevel(qelog::Level::Error);
    ControlledProgram app;
    app.scrollTo("CurveCanvas");
    QQuickItem* const line = lineIn(app.item("CurveCanvas"));
    app.hold("CurveCanvas");
    const QPointF middle = line->mapToScene(line->boundingRect().center());
    int step = 20;
    for (auto _ : state) {
        const QPointF place = middle + QPointF(0, step = -step);
        QMouseEvent move(QEvent::MouseMove, place, app.window().mapToGlobal(place), {}, Qt::LeftButton, {});
        QElapsedTimer clock;
        clock.start();
        QCoreApplication::sendEvent(&app.window(), &move);
        QMetaObject::invokeMethod(line, "paint", Q_ARG(QRect, {}));
        app->controls.curve().finishMove();
        state.SetIterationTime(static_cast<double>(clock.nsecsElapsed()) / 1e9);
    }
    app.release();
    if (app.writes("A16").size() < state.iterations()) state.SkipWithError("the point didn't move");
}

BENCHMARK(movePoint)->Name("move of a curve point: ours")->UseManualTime()->Iterations(300);
BENCHMARK_CAPTURE(limit, , 0.004)->Name("move of a curve point: 4 ms")->UseManualTime()->Iterations(300);

}  // namespace

/*
 * Runs the whole program offscreen with a virtual camera and drags a magenta square over the
 * canvas with simulated mouse events. One iteration moves the pointer once, then watches the
 * preview's new frames until the pixel at the target turns magenta, and reports the time between.
 * main builds the application, then the desk, and hands the desk to the benchmark through a global
 * pointer before the run starts.
 */
#include <QSignalSpy>

#include <benchmark/benchmark.h>
#include <opencv2/core.hpp>

#include "desktop/preview/video_frames.h"
#include "foundation/log.h"
#include "measuring.h"
#include "support/running_program.h"
#include "support/virtual_camera.h"

/// How long it takes from a move of the mouse that holds an overlay until the preview's picture, which the
/// real service makes at 1080p, has the overlay in its new place.
namespace {

using Clock = std::chrono::steady_clock;

struct Desk {
    Desk() {
        qelog::SetLowestLevel(qelog::Level::Error);
        std::ignore = eventually([this] { return app->virtualCamera.hasVirtualCamera(); });
        QImage logo(200, 200, QImage::Format_RGB32);
        logo.fill(Qt::magenta);
        const QString file = QString::fromStdString(app.pc().folder() / "logo.png");
        logo.save(file);
        app->overlays.controller.addImageOverlayToCanvas(file, 0.5, 0.5, 0, 0);
        std::ignore = eventually([this] { return showsLogoAt(0.5); });
    }
    ~Desk() {
        app->previewer.closePreviewByUser();
        std::ignore = eventually([] { return !serviceRuns(); });
    }

    // Judges by one pixel in the middle row: x = 0.3 of a picture 1920 wide is column 576. Magenta
    // has the same bytes in RGB and BGR order. x must stay below 1, or the column lies outside the
    // picture.
    bool showsLogoAt(double x) {
        const cv::Mat picture = Webcam::convertQVideoFrameToMat(app->previewer.stream().latestFrame());
        if (picture.empty()) return false;
        const auto pixel = picture.at<cv::Vec3b>(picture.rows / 2, static_cast<int>(x * picture.cols));
        return pixel[0] > 200 && pixel[1] < 60 && pixel[2] > 200;
    }
    /// When the first picture with the logo there came; nothing if none does.
    std::optional<Clock::time_point> arrivalAt(double x) {
        QSignalSpy frames(&app->previewer, &Webcam::CameraPreviewer::updateVideoFrame);
        while (frames.size() < 60 && frames.wait()) {
            // Taken before the picture is converted and looked at, so that the check isn't
            // counted.
            const Clock::time_point came = Clock::now();
            if (showsLogoAt(x)) return came;
        }
        return std::nullopt;
    }

    RunningProgram app{{.prepare = [](const ScratchPc&, Webcam::AppSettings& settings) {
        settings.setDragGuideDisabled();
    }}};
};

Desk* desk = nullptr;

void dragOverlay(benchmark::State& state) {
    RunningProgram& app = desk->app;
    const QQuickItem& picture = app.item("pictureContent");
    const auto pointerAt = [&](double x) {
        return picture.mapToScene({x * picture.width(), picture.height() / 2}).toPoint();
    };
    // Set up before the press, so that a write in the middle of the drag is counted too.
    const QSignalSpy writes(&app->overlays.controller, &Webcam::OverlayZeruzezera::sceneSaved);
    QTest::mousePress(&app.window(), Qt::LeftButton, {}, pointerAt(0.5));
    int step = 0;
    for (auto _ : state) {
        QTest::qWait(++step % 34);  // The mouse moves at any moment between two pictures.
        // Odd steps go to 0.7 and even ones to 0.3, so the target differs from the place before;
        // the first move starts from 0.5.
        const double x = step % 2 == 0 ? 0.3 : 0.7;
        const Clock::time_point moved = Clock::now();
        QTest::mouseMove(&app.window(), pointerAt(x));
        const auto arrival = desk->arrivalAt(x);
        if (!arrival) return state.SkipWithError("the overlay doesn't move");
        state.SetIterationTime(std::chrono::duration<double>(*arrival - moved).count());
    }
    QTest::mouseRelease(&app.window(), Qt::LeftButton, {}, pointerAt(0.5));
    if (writes.size() != 1) state.SkipWithError("the scene file was not written once");
}

// Steps 1 to 33 wait that many milliseconds and step 34 waits none, so 34 iterations try each wait
// from 0 to 33 once.
BENCHMARK(dragOverlay)->Name("dragged overlay to the picture: ours")->UseManualTime()->Iterations(34);
BENCHMARK_CAPTURE(limit, , 0.1)
    ->Name("dragged overlay to the picture: 100 ms")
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

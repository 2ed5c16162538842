/*
 * Compares three pixels of the real screen with the colours that the simulated camera is told to
 * send. The test fills the scene with blue, waits for each source of the preview in turn, and
 * reads the screen until the colours fit or the patience ends. It passes from the camera to the
 * virtual camera, through a restart during the call, and back to the camera.
 */
#include <QProcess>
#include <QScreen>

#include "camsim/frame_code.h"
#include "support/fresh_process.h"
#include "support/running_program.h"
#include "support/tool_process.h"
#include "support/video_call.h"

namespace {

/// Of the white and the black square in the corner of the camera's picture, and of its middle, which is blue.
const std::array kColors{QColor(241, 241, 241), QColor(14, 14, 14), QColor(32, 96, 192)};

// The order is that of kColors, since the two arrays are compared pair by pair. With cells of 20
// the points are (10, 10), (30, 10) and the picture's middle.
std::array<QColor, 3> colorsOnScreen(const RunningProgram& app) {
    const QQuickItem& picture = app.item("pictureContent");
    const double side = frame_code::cellSide(int(picture.width()), int(picture.height()));
    const QImage screen = app.window().screen()->grabWindow(0).toImage();
    const auto colorAt = [&](QPointF place) {
        return screen.pixelColor(picture.mapToGlobal(place).toPoint());
    };
    return {colorAt({0.5 * side, 0.5 * side}), colorAt({1.5 * side, 0.5 * side}),
            colorAt(picture.boundingRect().center())};
}

bool isLike(const QColor& one, const QColor& other) {
    // The limit holds for each channel by itself: for a red of 241, 236 still passes and 235 does
    // not.
    constexpr int kTolerance = 5;
    return std::abs(one.red() - other.red()) <= kTolerance &&
           std::abs(one.green() - other.green()) <= kTolerance &&
           std::abs(one.blue() - other.blue()) <= kTolerance;
}

void expectTrueColors(const RunningProgram& app, const char* when) {
    // Kept outside the lambda so that a failure prints the colours of the last attempt.
    std::array<QColor, 3> seen;
    const auto areTrue = [&] {
        seen = colorsOnScreen(app);
        return std::ranges::equal(seen, kColors, isLike);
    };
    EXPECT_TRUE(eventually(areTrue)) << when << ": " << seen[0].name().toStdString()
                                     << seen[1].name().toStdString() << seen[2].name().toStdString();
}

/// The camera's pictures have another range of colours than the virtual camera's.
TEST(TrueColors, AreOnTheScreenBeforeACallInItAndAfterIt) {
    QProcess screen;
    if (QGuiApplication::platformName() == "offscreen") {  // There the window is drawn without its picture.
        // Xvfb picks a free display itself and writes its number to standard output, so "99" and a
        // line break become ":99".
        screen.start("Xvfb", {"-displayfd", "1", "-screen", "0", "1440x900x24", "-nolisten", "tcp"});
        ASSERT_TRUE(screen.waitForReadyRead(kPatience));
        qputenv("DISPLAY", ":" + screen.readLine().trimmed());
        qputenv("QT_QPA_PLATFORM", "xcb");
        qputenv("QSG_RENDER_LOOP", "basic");  // Mesa's software driver crashes when two threads draw.
    }
    // Qt chooses its platform when the application object is created, so the variables set above
    // need a new process.
    inFreshProcess([] {
        RunningProgram app;
        const std::filesystem::path blue = app.pc().folder() / "blue.png";
        QImage picture(160, 90, QImage::Format_RGB32);
        picture.fill(kColors[2]);
        ASSERT_TRUE(picture.save(QString::fromStdString(blue)));
        Camsim::tell({"set", app.serial(), "scene=" + blue.string()});
        const auto showsPictureOf = [&](bool virtualCamera) {
            return eventually(
                [&] { return app->previewer.isVirtual() == virtualCamera && app->previewer.previewing(); });
        };

        ASSERT_TRUE(showsPictureOf(false));
        expectTrueColors(app, "before a call");
        ToolProcess host("vcamhost", {"open", "1280x720@30", "--seconds", "100"});
        ASSERT_TRUE(showsPictureOf(true));
        expectTrueColors(app, "in it");
        app.restart();
        ASSERT_TRUE(showsPictureOf(true));
        expectTrueColors(app, "in a program that starts in it");
        host.end(SIGKILL);
        ASSERT_TRUE(showsPictureOf(false));
        expectTrueColors(app, "after it");
        endPreview(app);
    });
    screen.terminate();
    screen.waitForFinished(kPatience);
}

}  // namespace

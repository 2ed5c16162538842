/*
 * Edits text, picture and video overlays in the program's own window and checks both the stored
 * overlay data and the picture that another application gets from the virtual camera. Before each
 * test the fixture waits for camera and preview, chooses a 1280 by 720 format and switches
 * overlays on. Overlays to be measured are magenta, so their edges can be found in the received
 * picture, while lettersOf and inPicture work out where they should be. Frames and rows are named
 * by overlay id, which counts from 1 in the order of adding.
 */
#include <QInputMethodEvent>
#include <QPainter>

#include <opencv2/imgproc.hpp>

#include "controls_fixture.h"
#include "media/text/font_cache.h"
#include "support/ffmpeg_tool.h"
#include "support/tool_process.h"
#include "support/video_call.h"

using namespace Webcam;

namespace {

/// Where the letters of a text lie when its box is `frame`: a line has room above and below them.
QRectF lettersOf(const OverlayItemData& text, const QRectF& frame) {
    // Draws the text again with the same font, size and style, finds the box around its ink and
    // scales that from the drawn image to the frame.
    media::FontCache fonts;
    const cv::Mat drawn =
        fonts.Get(text.fontPath.toStdString(), text.wholeFontSize())
            ->draw(text.content.toStdString(), media::TextStyle::fromOverlayFontStyle(text.fontStyle), {});
    cv::Mat alpha;
    cv::extractChannel(drawn, alpha, 3);
    // Pixels that are at most about half opaque are left out, so soft edges don't widen the box.
    const cv::Rect ink = cv::boundingRect(alpha > 127);
    return QTransform::fromScale(frame.width() / drawn.cols, frame.height() / drawn.rows)
        .mapRect(QRectF(ink.x, ink.y, ink.width, ink.height))
        .translated(frame.topLeft());
}

/// A new user's program, in which overlays have just been switched on.
class OverlayWindow : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(
            eventually([&] { return app->virtualCamera.hasVirtualCamera() && app->previewer.previewing(); }));
        // inPicture counts with a width of 1280, and overlays aren't available in 4K, so the tests
        // start from a known format.
        chooseFormat("1280x720P30");
        app.click("View");
        app.click("Overlays");
        app.click("overlaySwitch");
        app.click("FirstBacngroundVirPop/Got it");
        ASSERT_TRUE(app.shows("overlayEditor"));
    }
    void TearDown() override { endPreview(app); }

    OverlayZeruzezera& overlays() { return app->overlays.controller; }
    // Returns a copy, so a test can keep it and compare it with a later state. The id must exist,
    // as value() is called unchecked.
    OverlayItemData overlay(int id) { return overlays().viewModel()->itemById(id).value(); }
    void chooseFormat(const QString& name) {
        // A switch that is still under way has to end before the next format is chosen.
        ASSERT_TRUE(eventually([&] { return !app->previewer.resolutionSwitching(); }));
        app->previewer.setCurFormat(name);
    }
    void addText() {
        app.click("addOverlay");
        app.click("addMenu/Text");
    }
    void chooseInMenu(const QString& row, const QString& entry) {
        app.hover(row);
        app.click(row + "/more");
        app.click("OverlayLayerMenu/" + entry);
    }
    /// All four edges of what is magenta in an application's picture come to lie within 2 pixels of these.
    void expectMagentaAt(const QRectF& expected) {
        // Kept outside the lambda, so that a failure can print the last rectangle that was
        // measured.
        QRectF seen;
        const auto largestError = [&] {
            return std::max({std::abs(seen.left() - expected.left()), std::abs(seen.top() - expected.top()),
                             std::abs(seen.right() - expected.right()),
                             std::abs(seen.bottom() - expected.bottom())});
        };
        EXPECT_TRUE(eventually([&] {
            seen = magentaIn(seenByAnApplication(app));
            return largestError() <= 2;
        })) << QDebug::toString(seen).toStdString()
            << " for " << QDebug::toString(expected).toStdString();
    }
    /// Where a view on the preview lies in an application's picture.
    QRectF inPicture(const QString& view) {
        const QQuickItem& picture = app.item("pictureContent");
        const QQuickItem& item = app.item(view);
        // Turns preview units into picture pixels: a preview 640 wide gives a factor of 2. One
        // factor serves both directions, as preview and picture have the same shape.
        const double scale = 1280 / picture.width();
        return QTransform::fromScale(scale, scale).mapRect(item.mapRectToItem(&picture, item.boundingRect()));
    }

    ControlledProgram app;
};

TEST_F(OverlayWindow, ATextIsTypedStyledAndMovedAndAnApplicationSeesItInItsFrame) {
    app.click("addOverlay");
    app.press(Qt::Key_Tab);
    app.press(Qt::Key_Return);
    app.item("overlayText");
    app.type("Hi ");
    QInputMethodEvent chinese;
    // Comes as committed text from an input method, the way Chinese is entered, and not as key
    // presses. It has to join what the keys typed.
    chinese.setCommitString("你好");
    QCoreApplication::sendEvent(&app.item("overlayText"), &chinese);
    EXPECT_EQ(overlay(1).content, "Hi 你好");
    app.click("fontButton");
    app.click("fontList/Poppins-Bold");
    app.click("OverlayTextToolbar/Style");
    app.click("Underline");
    app.click("OverlayTextToolbar/Color");
    EXPECT_TRUE(app.hides("Underline"));
    app.click("#FF6B8A");
    EXPECT_EQ(overlay(1).fontColor, "#FF6B8A");
    app.screenshot("overlay_text");
    app.press(Qt::Key_Escape);
    // Back to magenta, the colour that the measurement at the end looks for.
    app->overlays.editor.applyStyle({{"textColor", "#FF00FF"}});

    const QSizeF box = app.item("overlayFrame1").size();
    // Dragging the corner of a text changes its font size, not just its box. The tolerance of 1
    // allows for the drag being rounded to whole pixels.
    app.drag("overlayHandles/bottomRight", QPointF(box.width() / 2, box.height() / 2).toPoint());
    EXPECT_NEAR(overlay(1).fontSize, 72, 1);
    const float x = overlay(1).x;
    app.drag("overlayFrame1", {100, 60});
    // Positions are stored as fractions of the picture, so 100 pixels count as 100 divided by the
    // width of the preview.
    EXPECT_NEAR(overlay(1).x - x, 100 / app.item("pictureContent").width(), 0.0001);
    expectMagentaAt(lettersOf(overlay(1), inPicture("overlayFrame1")));

    const OverlayItemData before = overlay(1);
    app.restart();
    EXPECT_TRUE(app.shows("overlayFrame1"));
    EXPECT_EQ(overlay(1), before);
}

TEST_F(OverlayWindow, APictureIsTurnedMirroredAndFittedAndTheWheelZoomsOnlyWithoutASelection) {
    QImage logo(200, 200, QImage::Format_ARGB32);
    logo.fill(Qt::transparent);
    // Only the left half is filled, so turning and mirroring can be told apart by where the
    // magenta ends up.
    QPainter(&logo).fillRect(0, 0, 100, 200, Qt::magenta);
    const QString file = QString::fromStdString(app.pc().folder() / "logo.png");
    ASSERT_TRUE(logo.save(file));
    overlays().addImageOverlayToCanvas(file, 0.5, 0.5, 0, 0);

    // The distance from the centre of the frame to the handle. The drag below is the difference
    // between the handle's place turned by 88.5 degrees and its present one.
    const double arm = app.item("overlayFrame1").height() / 2 + 24;
    app.drag("overlayHandles/rotateHandle",
             (overlayUtils::rotated({0, arm}, 88.5) - QPointF(0, arm)).toPoint());
    // The drag ends at 88.5 degrees and snaps to the right angle near it.
    EXPECT_EQ(overlay(1).rotation, 90);
    const QRectF frame = inPicture("overlayFrame1");
    // A quarter turn clockwise brings the left half to the top, so the lower half of the frame is
    // cut off here.
    expectMagentaAt(frame.adjusted(0, 0, 0, -frame.height() / 2));

    app.click("OverlayMediaToolbar/Mirror");
    app.click("OverlayMediaToolbar/Fit to picture");
    app.turnWheel();
    // Fitted, the square is 720 wide and runs from 280 to 1000. Mirrored, its magenta half is the
    // right one, from 640 to 1000. That it stands upright shows that fitting has also undone the
    // turn.
    expectMagentaAt({640, 0, 360, 720});

    EXPECT_EQ(app.number("zoom"), 100);
    // With a selection the wheel left the zoom at 100; without one the same turn brings it to 110.
    overlays().selectOverlay(kNoOverlay);
    app.turnWheel();
    EXPECT_TRUE(eventually([&] { return app.number("zoom") == 110; }));

    ASSERT_TRUE(QFile::remove(file));
    app.restart();
    EXPECT_TRUE(app.shows("Overlays removed because their files were moved or deleted: 1"));
}

TEST_F(OverlayWindow, WhatIsSelectedIsDraggedByItsHandlesAndByItsPlaybackButton) {
    // Three frames are over almost at once, so the film soon stands paused at its end and shows
    // its playback button.
    const std::string film =
        madeByFfmpeg(app.pc().folder() / "a.mp4", "-f lavfi -i color=s=64x36 -frames:v 3 -c:v mpeg4");
    overlays().addVideoOverlayToCanvas(QString::fromStdString(film), 0.5, 0.5, 0, 0);
    ASSERT_TRUE(app.shows("overlayFrame1"));
    overlays().updateOverlaySize(1, 0.3F, 0.3F);
    ASSERT_TRUE(eventually([&] { return overlay(1).paused; })) << "it has ended";
    app.drag("playbackButton", {60, 40});
    EXPECT_NEAR(overlay(1).x - 0.5, 60 / app.item("pictureContent").width(), 0.001);
    EXPECT_TRUE(overlay(1).paused) << "a drag doesn't play it";
    app.click("playbackButton");
    EXPECT_FALSE(overlay(1).paused);

    addText();
    // The text now covers the whole picture and lies above the film. The handles of the selected
    // film must still take the drag, and the text must not change.
    overlays().updateOverlaySize(2, 1, 1);
    overlays().selectOverlay(1);
    const OverlayItemData above = overlay(2);
    app.screenshot("overlay_below_another");
    app.drag("overlayHandles/bottomRight", {40, 40});
    EXPECT_GT(overlay(1).width, 0.3F);
    EXPECT_EQ(overlay(2), above);
}

TEST_F(OverlayWindow, InACallOfAnotherShapeAFrameLiesOnWhatItMoves) {
    QImage logo(200, 100, QImage::Format_RGB32);
    logo.fill(Qt::magenta);
    const QString file = QString::fromStdString(app.pc().folder() / "logo.png");
    ASSERT_TRUE(logo.save(file));
    overlays().addImageOverlayToCanvas(file, 0.3F, 0.3F, 0, 0);
    app.item("overlayFrame1");
    app.turnPortraitVideoOn();
    chooseFormat("1088x1920P30");
    // The overlay was added at 0.3; its being at 0.5 shows that the change to the upright format
    // has placed it anew.
    ASSERT_TRUE(eventually([&] { return app->previewer.previewing() && overlay(1).x == 0.5; }));

    // The call asks for a wide picture while the preview stays upright, so the two differ in
    // shape. It would last 300 seconds and is killed when the test is done.
    ToolProcess call("vcamhost", {"open", "1280x720@30", "--seconds", "300"});
    ASSERT_TRUE(eventually(
        [&] { return app->previewer.previewing() && app->previewer.virtualPicture().format.width == 1280; }));
    app.drag("overlayFrame1", {100, 60});
    app.screenshot("overlay_upright_preview_in_call");
    expectMagentaAt(inPicture("overlayFrame1"));
    call.end(SIGKILL);
}

TEST_F(OverlayWindow, TheTextFieldShowsThePresetsText) {
    addText();
    app.item("overlayText");
    app.type("One");
    const int preset = app.addPreset();
    app.type(" more");
    EXPECT_EQ(overlay(1).content, "One more");
    app->controls.presets().use(preset);
    EXPECT_TRUE(eventually([&] { return overlay(1).content == "One"; }));
    // The field must have taken over the preset's text. If it still held its own, this would give
    // "One more!".
    app.type("!");
    EXPECT_EQ(overlay(1).content, "One!");
}

TEST_F(OverlayWindow, TheMenuOfNewOnesIsWholeOnASmallScreenAlsoTheFirstTime) {
    app.window().setPosition(QGuiApplication::screens().at(2)->geometry().topLeft());
    ASSERT_TRUE(eventually([&] { return app.window().height() < 500; }));
    app.click("addOverlay");
    const QQuickItem& lowest = app.item("addMenu/Video");
    EXPECT_LT(lowest.mapRectToScene(lowest.boundingRect()).bottom(), app.window().height());
}

TEST_F(OverlayWindow, TheToolbarStepsWhileHeldAndTakesAColourByItsNumber) {
    addText();
    app->overlays.editor.applyFontSize(100);
    const QPointF arrow = app.item("fontSize/up").mapToScene({});
    // Each click enlarges the text, yet the arrow has to stay put, or the next click of a user
    // would miss it.
    for (int step = 0; step < 12; ++step)
        app.click("fontSize/up");
    EXPECT_EQ(app.item("fontSize/up").mapToScene({}), arrow) << "the text has grown towards it";
    app.click("rotationInput/down");
    // One step down from 0 wraps around to 359.
    EXPECT_EQ(overlay(1).rotation, 359);
    app->overlays.editor.applyRotation(177);
    // Held, the button repeats: 178, 179, 180. After the release the value must stand still.
    app.hold("rotationInput/up");
    EXPECT_TRUE(eventually([&] { return overlay(1).rotation == 180; }));
    app.release();
    EXPECT_EQ(overlay(1).rotation, 180);

    app.click("OverlayTextToolbar/Color");
    app.click("More colors");
    QQuickItem& number = app.item("colorNumber");
    const auto enter = [&](const char* digits) {
        number.setProperty("text", digits);
        number.forceActiveFocus();
        QTest::keyClick(number.window(), Qt::Key_Return);
        return overlay(1).fontColor;
    };
    // Digits without a # are accepted and stored with it, in capitals. Five digits are no colour,
    // so the next try leaves the old one in place.
    EXPECT_EQ(enter("12ab34"), "#12AB34");
    EXPECT_EQ(enter("#65432"), "#12AB34");

    QQuickItem& wheel = app.item("colorWheel");
    // The button is pressed and not released, so the wheel disappears in the middle of a drag when
    // the selection goes. The text added afterwards must still be saved, which the restart shows.
    QTest::mousePress(wheel.window(), Qt::LeftButton, {}, wheel.mapToScene({120, 120}).toPoint());
    overlays().selectOverlay(kNoOverlay);
    EXPECT_TRUE(app.hides("colorWheel"));
    addText();
    app.restart();
    EXPECT_EQ(overlays().viewModel()->itemCount(), 2) << "nothing is saved after a held wheel went";
}

TEST_F(OverlayWindow, TheEmptyListSaysHowToFillIt) {
    EXPECT_TRUE(app.shows("Click + to add a text, picture or video"));
    app.click("overlaySwitch");
    EXPECT_TRUE(app.shows("Switch overlays on to add and edit them"));
    app.screenshot("overlays_off");
}

TEST_F(OverlayWindow, TheListOrdersRenamesLocksAndClears) {
    for (int i = 0; i < 3; ++i)
        addText();
    const OverlayViewModel& view = *overlays().viewModel();
    app.drag("overlayRow3", {0, 30});
    // Index 0 is the top row, where the newest overlay starts. Dropped 30 pixels lower it keeps
    // its place; 110 pixels bring it below the other two.
    EXPECT_EQ(view.layerIndexOf(3), 0) << "just below itself";
    app.drag("overlayRow3", {0, 110});
    EXPECT_EQ(view.layerIndexOf(3), 2);
    app.click("overlayRow2");
    EXPECT_EQ(view.selectedId(), 2);

    app.hover("overlayRow2");
    app.click("overlayRow2/more");
    // A second click on the same button closes the menu.
    app.click("overlayRow2/more");
    EXPECT_TRUE(app.hides("OverlayLayerMenu"));
    chooseInMenu("overlayRow2", "Rename");
    EXPECT_TRUE(app.hides("OverlayTextToolbar"));
    app.item("overlayName");
    app.type("  ");
    app.press(Qt::Key_Return);
    EXPECT_TRUE(app.shows("The name can't be empty"));
    // After the refusal the field is still open for typing. Spaces around the name are cut off
    // when it is accepted.
    app.type("Title ");
    app.press(Qt::Key_Return);
    EXPECT_EQ(overlay(2).name, "Title");

    app.hover("overlayRow2");
    app.click("overlayRow2/visibility");
    app.hover("Overlays");
    // The place is noted while the overlay is hidden and the pointer is elsewhere; showing the
    // overlay again must not shift the button.
    const QPointF eye = app.item("overlayRow2/visibility").mapToScene({});
    app.click("overlayRow2/visibility");
    EXPECT_TRUE(overlay(2).visible);
    EXPECT_EQ(app.item("overlayRow2/visibility").mapToScene({}), eye) << "it fled from the pointer";

    app.hover("overlayRow2");
    app.click("overlayRow2/lock");
    EXPECT_TRUE(app.hides("OverlayTextToolbar"));
    chooseInMenu("overlayRow1", "Delete");
    app.click("overlaySection/Delete all");
    app.click("QuestionPop/Delete all");
    // One of three was deleted before, so two are left, and the locked one is removed with them.
    EXPECT_TRUE(app.shows("Overlays removed: 2"));

    overlays().addImageOverlayToCanvas("missing.png", 0.5, 0.5, 0.1F, 0.1F);
    EXPECT_TRUE(app.shows("The file can't be read. Choose another picture or video."));
    chooseFormat("3840x2160P30");
    app.hover("Overlays");
    EXPECT_TRUE(app.shows("Overlays aren't available in 4K"));
    app.click("Overlays");
    EXPECT_TRUE(app.hides("addOverlay"));
}

}  // namespace

/*
 * Drives overlay gestures and the overlay editor with made-up pointer positions, and checks the
 * frames, toolbar positions and stored scenes that result. The gesture tests build an
 * OverlayGesture, feed it pointers with follow and read its frame back, so no program state is
 * involved. The editor tests press, drag and release on an overlay of the desk fixture, then look
 * at the model, the signals and the scene file. Drags reach the model with a delay, which is why
 * some checks wait.
 */
#include <QLineF>
#include <QSignalSpy>

#include "overlay_desk.h"

using namespace Webcam;
using namespace Webcam::overlayUtils;
using namespace std::chrono_literals;
using Kind = OverlayGesture::Kind;

namespace {

// With sides of 1000, a fraction of the picture reads directly as pixels: 0.5 is 500.
constexpr QSizeF kPicture(1000, 1000);

OverlayGesture grab(Kind kind, const Frame& frame, QPointF pointer, QSizeF largest = kPicture) {
    return OverlayGesture(
        {.kind = kind, .frame = frame, .pointer = pointer, .picture = kPicture, .largestFrame = largest});
}

TEST(OverlayGestures, AFrameStopsWhileEnoughOfItShowsToGrabItAgain) {
    OverlayGesture upright = grab(Kind::Move, {.box = {400, 400, 100, 50}}, {450, 420});
    // The pointer goes 1350 to the left, which would put the box at -950. It stops at -80, where
    // 20 of its 100 pixels still show.
    upright.follow({-900, 420}, {});
    EXPECT_EQ(upright.frame().box, QRectF(-80, 400, 100, 50));

    // Only its end reaches into the corner: a triangle of 400 square pixels is 20 deep.
    OverlayGesture turned = grab(Kind::Move, {.box = {400, 450, 200, 100}, .rotation = 135}, {500, 500});
    // At 135 degrees the frame's height lies along the picture's diagonal, so one long edge faces
    // the corner.
    turned.follow({-900, -900}, {});
    const QPointF centre = turned.frame().box.center();
    // The centre's distance from the corner along the diagonal, negative outside, plus half the
    // height of 100, is how deep the edge reaches in. A corner triangle of depth d has an area of
    // d * d, hence 20 for 400.
    EXPECT_NEAR(50 + (centre.x() + centre.y()) / std::sqrt(2), 20, 0.1);
}

TEST(OverlayGestures, ACornerKeepsTheShapeAndTheOppositeCorner) {
    const Frame frame{.box = {0, 0, 300, 100}};
    // The largest frame is a bound of its own: twice the picture lets the width grow to 2000,
    // beyond the picture's edge.
    for (const auto& [largest, width] : {std::pair(kPicture, 1000), {kPicture * 2, 2000}}) {
        OverlayGesture gesture = grab(Kind::Resize, frame, {300, 100}, largest);
        gesture.follow({9000, 9000}, {});
        EXPECT_EQ(gesture.frame().box, QRectF(0, 0, width, width / 3.0));
        gesture.follow({1, 1}, {});
        // The same gesture goes from the largest to the smallest size, 28 high, and 3 * 28 = 84
        // keeps the 3:1 shape.
        EXPECT_EQ(gesture.frame().box.size(), QSizeF(84, 28));
    }
    const Frame turned{.box = {400, 400, 200, 100}, .rotation = 30};
    // pointAt takes an offset from the centre along the frame's own turned axes, so half of 200 by
    // 100 reaches a corner.
    const QPointF fixed = turned.pointAt({-100, -50});
    const QPointF grabbed = turned.pointAt({100, 50});
    OverlayGesture gesture = grab(Kind::Resize, turned, grabbed);
    // One and a half times the diagonal makes the frame 300 by 150, so its fixed corner is now at
    // (-150, -75) from the new centre.
    gesture.follow(fixed + (grabbed - fixed) * 1.5, {});
    EXPECT_LT(QLineF(gesture.frame().pointAt({-150, -75}), fixed).length(), 0.001);
    // The pointer is mirrored through the fixed corner. The size is 200 by 100 again, but the
    // fixed corner is now the opposite one, at (100, 50).
    gesture.follow(fixed - (grabbed - fixed), {});
    EXPECT_LT(QLineF(gesture.frame().pointAt({100, 50}), fixed).length(), 0.001)
        << "it flips over the corner";
}

TEST(OverlayGestures, ARightAngleCatchesTheHandleOnceAndHoldsItAMoment) {
    OverlayGesture gesture = grab(Kind::Rotate, {.box = {400, 450, 200, 100}}, {500, 600});
    const struct {
        double pointer;
        std::chrono::milliseconds time;
        double shown;
    } steps[] = {{45, 0ms, 45},   {88, 10ms, 90},  {120, 200ms, 90}, {89, 220ms, 89},
                 {95, 230ms, 95}, {89, 240ms, 90}, {359, 500ms, 0}};
    // The gesture remembers its catch between steps, so their order counts. 88 is caught at 90 and
    // still held 190 ms later, even with the pointer at 120. At 220 ms the hold is over and 89
    // shows as it is; it catches again at 240 ms, after the pointer has been at 95. 359 is caught
    // at 0, across the full turn.
    for (const auto& step : steps) {
        gesture.follow(QPointF(500, 500) + rotated({0, 100}, step.pointer), OverlayGesture::Time(step.time));
        EXPECT_NEAR(gesture.frame().rotation, step.shown, 0.001) << step.time.count();
    }
}

TEST(OverlayGestures, TheToolbarGoesAboveElseBelowElseToTheTop) {
    const auto place = [](float x, float y, float height) {
        const OverlayItemData item{.x = x, .y = y, .width = 0.1F, .height = height};
        return placeToolbar({500, 80}, selectionExtent(item, kPicture), kPicture, {-100, 0, 1200, 1000})
            .toPoint();
    };
    // The item's x and y are its centre, so its top is at 450. The toolbar, 80 high, ends 14 above
    // that and is centred: 500 - 250 = 250.
    EXPECT_EQ(place(0.5, 0.5, 0.1F), QPoint(250, 450 - 14 - 80));
    // The top at 50 leaves no room for 14 + 80, so the toolbar goes below. Centred it would start
    // at -250; it is kept 16 inside the area's left edge at -100.
    EXPECT_EQ(place(0, 0.1F, 0.1F), QPoint(-84, 150 + 36 + 14));
    // An item as high as the picture leaves room neither above nor below. On the right, 1100 - 500
    // - 16 = 584.
    EXPECT_EQ(place(1, 0.5, 1), QPoint(584, 16));
}

using OverlayEditing = OverlayDesk;

TEST_F(OverlayEditing, ADragWritesTheFileOnceAndAClickIsNoEdit) {
    const int banner = addPicture({1920, 96});
    const OverlayItemData before = item(banner);
    overlays.selectOverlay(kNoOverlay);
    const QSignalSpy saved(&overlays, &OverlayZeruzezera::sceneSaved);
    const QSignalSpy mutated(&overlays, &OverlayZeruzezera::overlayMutated);
    testing::internal::CaptureStdout();
    editor.press(banner, OverlayEditor::Body, {480, 270});
    // The press was at the banner's centre, 0.5 * 960 = 480, so the pointer's x is also where the
    // centre must go.
    for (const int x : {500, 540, 580}) {
        editor.drag(QPointF(x, 270));
        EXPECT_TRUE(eventually([&] { return qRound(item(banner).x * 960) == x; }));
    }
    editor.release();
    const QStringList log = QString::fromStdString(testing::internal::GetCapturedStdout()).split('\n');
    EXPECT_EQ(log.filter("overlay").size(), 1) << log.join('\n').toStdString();
    EXPECT_TRUE(log.filter("logo.png").isEmpty());
    EXPECT_EQ(saved.size(), 1);
    EXPECT_NEAR(storedScene().items[0].x, 0.604, 0.001);
    EXPECT_EQ(item(banner).height, before.height) << "its frame is higher than it is";

    // The press is where the drag left the banner. No drag follows, so the one mutation counted is
    // still that of the drag.
    editor.press(banner, OverlayEditor::Body, {580, 270});
    editor.release();
    EXPECT_EQ(mutated.size(), 1);

    overlays.updateOverlayLocked(banner, true);
    editor.press(banner, OverlayEditor::Body, {580, 270});
    EXPECT_EQ(editor.heldId(), kNoOverlay);
}

TEST_F(OverlayEditing, AGestureEndsWithItsOverlayAndNeverReachesAnotherScene) {
    const int text = addText();
    editor.press(text, OverlayEditor::Body, {480, 270});
    editor.drag({580, 270});
    // Hiding the held overlay ends the gesture without a release, and the position reached so far,
    // 580 / 960 = 0.604, is still written.
    overlays.updateOverlayVisible(text, false);
    EXPECT_EQ(editor.heldId(), kNoOverlay);
    EXPECT_NEAR(storedScene().items[0].x, 0.604, 0.001);

    overlays.updateOverlayVisible(text, true);
    editor.press(text, OverlayEditor::Body, {580, 270});
    editor.drag({100, 270});
    cameras.setCameraIdx(1);
    EXPECT_EQ(editor.heldId(), kNoOverlay);
    addText();
    // A late write of the drag to 100 would put 0.104 here instead of the new text's 0.5.
    EXPECT_EQ(storedScene().items.at(0).x, 0.5);
}

TEST_F(OverlayEditing, TypingStopsAtTheLimitsOfLengthAndSize) {
    const int text = addText();
    const QSignalSpy notices(&editor, &OverlayEditor::limitReached);
    EXPECT_EQ(editor.applyText(QString(60, 'i')), QString(50, 'i'));
    // The emoji takes two UTF-16 units, which makes 51. It is dropped whole, since half a
    // surrogate pair is no character.
    EXPECT_EQ(editor.applyText(QString(49, 'i') + "😀"), QString(49, 'i'));
    EXPECT_EQ(notices.last(), QVariantList{"overlay_max_chars_reached"});

    EXPECT_EQ(editor.applyText(""), "");
    EXPECT_FLOAT_EQ(item(text).width, 0.025F);
    editor.applyFontSize(5000);
    EXPECT_EQ(editor.applyText("WW"), "WW");
    // A text that would grow too large is refused as a whole: the last one that fitted stays, and
    // so does its font size, limited to 1000.
    EXPECT_EQ(editor.applyText("WWWWWWWW"), "WW");
    EXPECT_EQ(notices.last(), QVariantList{"overlay_text_size_limit_reached"});
    EXPECT_EQ(item(text).content, "WW");
    EXPECT_EQ(item(text).fontSize, 1000);

    // A text that shrinks at the edge comes back into the picture.
    overlays.updateOverlayPosition(text, -0.3F, 0.5);
    editor.applyFontSize(48);
    // x is the centre, so this is the right edge: 20 pixels of the text show again.
    EXPECT_TRUE(eventually([&] { return qRound((item(text).x + item(text).width / 2) * 960) == 20; }));
}

}  // namespace

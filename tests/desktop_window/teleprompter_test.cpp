/*
 * Types, pastes, drops and clicks its way through the teleprompter's manager and player windows
 * and compares the screen with the store behind them. A test opens the manager, makes scripts
 * through the views or directly in the store, and may go on to the player with prompt(), which
 * creates a script and starts it. Script ids count up from 1 in the order of creation, and several
 * tests rely on that. Checks of saving restart the program or fill the disk, while checks of
 * playing follow the player's state and the position of the scrolling text.
 */
#include <QApplication>
#include <QClipboard>
#include <QCompleter>
#include <QLineEdit>
#include <QMimeData>
#include <QSignalSpy>

#include "platform/system/desktop_shell.h"
#include "support/full_disk.h"
#include "teleprompter_views.h"

using namespace Webcam;
using Player = TeleprompterZeruzezera;

namespace {

void paste(ProgramWithScripts& app, const QString& text) {
    // The text goes to whatever has the focus, so the caller must have put it in the right field
    // first.
    QGuiApplication::clipboard()->setText(text);
    app.press(Qt::Key_V, Qt::ControlModifier);
}

void drop(ProgramWithScripts& app, const std::vector<std::filesystem::path>& files) {
    QList<QUrl> urls;
    for (const std::filesystem::path& file : files)
        urls += QUrl::fromLocalFile(QString::fromStdString(file));
    QMimeData data;
    data.setUrls(urls);
    QWindow* const window = app.item("TeleprompterScriptEditor").window();
    // A window takes a drop only after a drag has entered it, so both events are sent, at the same
    // point. sendEvent returns when the event is handled, which is why the data may live on the
    // stack.
    QDragEnterEvent entering({540, 380}, Qt::CopyAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(window, &entering);
    QDropEvent dropping({540, 380}, Qt::CopyAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(window, &dropping);
}

/// Where a path is typed in Qt's own file dialog; null while none shows.
QLineEdit* fileNameField() {
    // The field is known by the object name it has in Qt's widget dialog; a dialog of the
    // operating system has no such child.
    for (const QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->inherits("QFileDialog"))
            return window->findChild<QLineEdit*>("fileNameEdit");
    return nullptr;
}

double positionOf(const QQuickItem& text) {
    return text.property("position").toDouble();
}

QString lineBeingRead(const QQuickItem& text) {
    // The line being read is the one text at full opacity, as the others are dimmed. If no line is
    // lit the result is empty, and a caller that waits simply looks again.
    for (const QQuickItem* label : text.childItems())
        if (label->isVisible() && label->opacity() == 1 && label->inherits("QQuickText"))
            return label->property("text").toString();
    return {};
}

TEST(TeleprompterManagerWindow, SavesEveryLetterToTheScriptItWasTypedFor) {
    ProgramWithScripts app;
    EXPECT_TRUE(app.shows("No scripts yet"));
    app.click("TeleprompterEmptyState/New script");
    app.type("one");
    // The new script takes over the open editor while "one" may still be unsaved. The letters
    // typed before must go to script 1 and those typed after to script 2.
    app.store().createScript({}, {});  // Before any timer, and with the focus still in the field.
    app.type("two");
    app.click("scriptTitle");
    app.press(Qt::Key_End);
    // 12 times 3 characters make 36, and with the 8 of "Script 2" the title has 44, within the
    // limit of 50.
    const QString markup = QString("<b>").repeated(12);
    app.type(markup);
    app.store().selectScript(1);
    EXPECT_EQ(app.item("scriptText").property("text"), "one");
    app.press(Qt::Key_End);
    app.type(" more");
    // After the restart the store holds only what was saved, so the contents below prove more than
    // a look at the fields would.
    app.restart();
    EXPECT_EQ(app.store().findScript(1)->content, "one more");
    EXPECT_EQ(app.store().findScript(2)->content, "two");
    EXPECT_EQ(app.store().findScript(2)->title, "Script 2" + markup);

    app.openManager();
    app.click("scriptTitle");
    app.press(Qt::Key_A, Qt::ControlModifier);
    // Blanks alone are no title, so the script must fall back to its default one.
    app.type("  ");
    app.press(Qt::Key_Return);
    EXPECT_EQ(app.item("scriptTitle").property("text"), "Script 1");

    app.hover("TeleprompterScriptList/Script 2" + markup);
    app.click("Delete script");
    const QQuickItem& question = app.item("Delete \"Script 2" + markup + "\"? This can't be undone.");
    EXPECT_GT(question.property("lineCount").toInt(), 1) << "a title is no markup, and shows whole";
    app.click("deleteScriptQuestion/Delete");
    EXPECT_FALSE(app.store().findScript(2));
    EXPECT_TRUE(app.store().findScript(1));
}

TEST(TeleprompterManagerWindow, StoresWhatIsTypedWithoutAPause) {
    ProgramWithScripts app;
    app.click("addScript");
    EXPECT_TRUE(eventually([&] {
        // Each try types another letter, so the typing never rests. A save that waited for a pause
        // and began its wait anew with every letter might never come.
        app.type("x");
        return !app.store().currentScript()->content.isEmpty();
    }));
}

TEST(TeleprompterManagerWindow, KeepsTitleAndTextWithinTheirLimits) {
    ProgramWithScripts app;
    // 99,997 characters leave room for 3 of the 6 that are pasted, so only "ABC" goes in at place
    // 5. The "x" typed after that finds the script full and must change nothing.
    const QString text = speech(99997);
    app.store().createScript({}, text);
    app.item("scriptText").setProperty("cursorPosition", 5);
    paste(app, "ABCDEF");
    EXPECT_TRUE(app.shows("A script holds up to 100,000 characters. The rest was left out."));
    app.type("x");
    app.click("scriptTitle");
    // Compared inside EXPECT_TRUE, since EXPECT_EQ would print both texts of 100,000 characters if
    // they differed.
    EXPECT_TRUE(app.store().currentScript()->content == QString(text).insert(5, "ABC"));

    paste(app, QString(60, 't'));
    EXPECT_TRUE(app.shows("A title holds up to 50 characters"));
    EXPECT_TRUE(eventually([&] { return app.store().currentScript()->title.size() == 50; }));
}

TEST(TeleprompterManagerWindow, ImportsTheFirstDroppedFileIntoAnEmptyScriptOnly) {
    ProgramWithScripts app;
    app.pc().write("first.txt", "first");
    app.pc().write("second.txt", "second");
    app.click("addScript");
    drop(app, {app.pc().home()});
    EXPECT_TRUE(app.shows("A folder can't be imported. Please choose a .txt file."));
    app.click("Got it");

    drop(app, {app.pc().folder() / "first.txt", app.pc().folder() / "second.txt"});
    EXPECT_TRUE(app.shows("The file is imported"));
    EXPECT_EQ(app.item("scriptText").property("text"), "first");
    EXPECT_EQ(app.item("scriptText").property("cursorPosition"), 0) << "a long text shows its beginning";
    // The script has text by now, so this drop must leave it as it is.
    drop(app, {app.pc().folder() / "second.txt"});
    EXPECT_EQ(app.item("scriptText").property("text"), "first");
}

TEST(TeleprompterManagerWindow, SaysWhatIsNotSavedAtOnceAndBeforeItCloses) {
    ProgramWithScripts app;
    for (int count = 0; count < 2; ++count)
        app.store().createScript({}, speech(90000));
    // Both scripts, 180,000 characters together, must be stored before the disk is filled. Then
    // the only thing that can't be saved is what is typed next.
    ASSERT_TRUE(app.store().flush());
    {
        const FullDisk full(150000);
        app.click("scriptText");
        app.type("new");
        EXPECT_TRUE(app.shows("scriptUnsaved"));
        // The question before leaving the program covers unsaved scripts too, although no
        // recording runs here.
        EXPECT_TRUE(app->shell.helper.appExitNeedsRecordingConfirm());
        app.item("teleprompterTitleRow").window()->close();  // As the taskbar does.
        // Cancel must leave the manager open, or the next click would find no button.
        app.click("unsavedScriptsQuestion/Cancel");
        app.click("closeTeleprompterManager");
        app.screenshot("unsaved", app.item("unsavedScriptsQuestion/Close").window());
        app.click("unsavedScriptsQuestion/Close");
        EXPECT_TRUE(app.hides("teleprompterTitleRow"));
        app.evaluate("Views.exitRecordingMain.open()");
        EXPECT_TRUE(app.shows("Changes to your scripts aren't saved"));
        app.screenshot("exit");
    }
    // The full disk ends with the block above, and from then on nothing may hold up the exit.
    EXPECT_FALSE(app->shell.helper.appExitNeedsRecordingConfirm());
}

TEST(TeleprompterManagerWindow, LeavesNothingOfTheFileDialogBehind) {
    ProgramWithScripts app;
    app.pc().write("typed.txt", "typed");
    app.click("addScript");
    app.click("Choose a file");
    ASSERT_TRUE(eventually(fileNameField));
    QTest::keyClicks(fileNameField(), QString::fromStdString(app.pc().folder() / "typed.txt"));
    // The dialog reads its folder in the background, so the first request may find no completions
    // yet. It is repeated until the list pops up.
    ASSERT_TRUE(eventually([] {
        fileNameField()->completer()->complete();
        return QApplication::activePopupWidget();
    }));
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Return);
    EXPECT_TRUE(app.shows("The file is imported"));
    ASSERT_FALSE(QApplication::activePopupWidget()) << "the completions would swallow the next click";

    app.click("addScript");
    app.click("Choose a file");
    ASSERT_TRUE(eventually(fileNameField));
    // Hiding the manager must take the open file dialog with it, though nobody has answered it.
    app.item("teleprompterTitleRow").window()->hide();
    EXPECT_TRUE(eventually([] { return !fileNameField(); }));
}

TEST(TeleprompterPlayerWindow, PlaysToTheEndAndThenFromTheCountdownAgain) {
    ProgramWithScripts app;
    app.store().setScrollSpeed(2.5);
    app.store().setCountdownSec(600);  // No machine is so slow that this ends before the keys are pressed.
    app.pc().write("pc/facts.json", R"({"protectedWindows": 1})");
    const QQuickItem& text = app.prompt("one line");
    EXPECT_TRUE(app.hides("teleprompterTitleRow"));
    EXPECT_EQ(platform::desktop::captureOf(text.window()->winId()), platform::desktop::Capture::Excluded);
    // The player stands 8 from the top and 8 from the right edge of a screen 1920 wide: its left
    // side is at 1920 - 330 - 8 = 1582.
    EXPECT_EQ(text.window()->geometry(), QRect(1920 - 330 - 8, 8, 330, 560));

    // Neither Space nor Down may do anything during the countdown, so the state and the position
    // stay as they were.
    app.press(Qt::Key_Space);
    app.press(Qt::Key_Space);
    app.press(Qt::Key_Down);
    EXPECT_EQ(app.player().playState(), Player::Countdown);
    EXPECT_EQ(positionOf(text), 0);

    app.store().setCountdownSec(1);
    app.player().start(app.player().activeScriptId());
    // Without the loop, the end of the text leads to a pause at the beginning and not to an idle
    // player.
    ASSERT_TRUE(eventually([&] { return app.player().playState() == Player::Paused; }));
    EXPECT_EQ(positionOf(text), 0);

    app.store().setLoopEnabled(true);
    const QSignalSpy states(&app.player(), &Player::playStateChanged);
    app.click("playScript");
    double last = 0;
    // exchange() gives the position of the look before and keeps the present one. The result is
    // true once the text has jumped back: 30 followed by 4 ends the wait, 4 followed by 30
    // doesn't.
    EXPECT_TRUE(eventually([&] { return std::exchange(last, positionOf(text)) > positionOf(text); }));
    EXPECT_EQ(app.player().playState(), Player::Playing);
    EXPECT_EQ(states.size(), 2) << "a countdown came first, and the loop changed nothing";
}

TEST(TeleprompterPlayerWindow, KeepsTheLineBeingRead) {
    ProgramWithScripts app;
    QQuickItem& text = app.prompt(speech(20000));
    app.press(Qt::Key_Down);
    EXPECT_DOUBLE_EQ(positionOf(text), app.layout().lineHeight());
    // Point 90 starts some 15,300 characters in, far from both ends of the text, so a change that
    // lost the place would show another paragraph.
    text.setProperty("position", app.layout().yOfPlace(double(speech(20000).indexOf("Point 90."))));
    const auto stays = [&](const char* through) {
        app.item("TeleprompterScrollingText");
        EXPECT_THAT(lineBeingRead(text).toStdString(), testing::HasSubstr("90.")) << through;
    };
    app.store().renameScript(1, "renamed");
    stays("a new title");
    // A longer speech begins with the whole of the shorter one, so Point 90 is still at the same
    // character.
    app.store().updateScriptContent(1, speech(30000), 0);
    stays("a longer text");
    app.drag("TeleprompterGuideLine", {0, 400});
    const QQuickItem& line = app.item("TeleprompterGuideLine");
    // The drag goes further than the line may, which is held at 80 percent of the height.
    EXPECT_EQ(line.property("lineY"), qRound(line.parentItem()->height() * 0.8));
    stays("a drag of the line");
    app.store().setFontSize(24);
    stays("another font");

    app.click("backToTop");
    EXPECT_EQ(positionOf(text), 0);
}

TEST(TeleprompterPlayerWindow, StrikesThroughNoWordWithItsReadingLine) {
    ProgramWithScripts app;
    app.store().setTextColor("#FFFFFF");
    QQuickItem& text = app.prompt("IIIIIIIIIIIIIIII");
    text.setProperty("position", 15);  // The line crosses the letters in their middle.
    const QQuickItem& line = app.item("TeleprompterGuideLine");
    const QImage picture = line.window()->grabWindow();
    const int y = qRound(line.mapToScene({0, line.height() / 2}).y());
    int lettersInFront = 0;
    // Counts the purely white pixels in the row through the middle of the reading line. If the
    // line were drawn over the 16 letters, they would have none there; more than 16 means more
    // than one for each letter on average.
    for (int x = 0; x < picture.width(); ++x)
        lettersInFront += picture.pixelColor(x, y) == QColor(Qt::white);
    EXPECT_GT(lettersInFront, 16);
}

TEST(TeleprompterPlayerWindow, ShowsTheEndOfATextThatGetsShorterWhileItIsPaused) {
    ProgramWithScripts app;
    const QQuickItem& text = app.prompt(speech(20000));
    // Puts the text at its very end. The short text that follows has no such position, so the
    // player must move back to its last line without being played.
    app.item("TeleprompterScrollingText").setProperty("position", text.property("maxPosition"));
    app.store().updateScriptContent(1, "one\ntwo\nthe last", 0);
    EXPECT_TRUE(eventually([&] { return lineBeingRead(text) == "the last"; }));
}

TEST(TeleprompterPlayerWindow, PausesWhileASheetOfSettingsIsOpen) {
    ProgramWithScripts app;
    app.store().setCountdownEnabled(false);
    app.prompt(speech(5000));
    app.click("playScript");
    // Made after the start, so opening the first sheet is the one change it should see. Going from
    // that sheet to the next must not start the text in between.
    const QSignalSpy states(&app.player(), &Player::playStateChanged);
    app.click("styleSettingsButton");
    app.click("textColors/#4CCCFF");
    app.click("playbackSettingsButton");
    app.click("Loop");
    EXPECT_EQ(states.size(), 1);
    EXPECT_EQ(app.store().settings().textColor, "#4CCCFF");
    EXPECT_TRUE(app.store().settings().loopEnabled);

    app.click("TeleprompterBackgroundSettings/Reset");
    EXPECT_FALSE(app.store().settings().loopEnabled);
    app.press(Qt::Key_Escape);
    EXPECT_TRUE(eventually([&] { return app.player().playState() == Player::Playing; }));
}

TEST(TeleprompterPlayerWindow, RemembersItsSizeAndLeadsBackToItsScript) {
    ProgramWithScripts app;
    QWindow* const window = app.prompt("text").window();
    const QRect chosen(2000, 10, 500, 600);
    // The place is on the second screen, which begins at 1920 and is 1093 wide, so maximizing must
    // fill that one and not the first.
    window->setGeometry(chosen);
    app.click("maximizePlayer");
    EXPECT_TRUE(eventually([&] { return window->geometry() == QRect(1920, 0, 1093, 614); }));
    app.click("editScript");
    EXPECT_TRUE(eventually([&] { return window->geometry() == chosen; }));

    // The new script is now the current one in the manager, so closing the player has to bring
    // back the script that was played.
    app.store().createScript("other", {});
    app.click("TopBarWin/Toolbar");
    app.click("closePlayer");
    EXPECT_EQ(app.item("scriptText").property("text"), "text");
    EXPECT_EQ(app.prompt("again").window()->geometry(), chosen);

    app.restart();
    app.openManager();
    // Only the size is compared here, not the place on the screen.
    EXPECT_EQ(app.prompt("after a restart").window()->size(), chosen.size());
}

TEST(TeleprompterPlayerWindow, ComesIntoViewForEachScriptThatIsStarted) {
    ProgramWithScripts app;
    const QWindow& window = *app.prompt("text").window();
    app.store().createScript("other", {});
    for (const int script : {1, 2}) {
        // At 2990 only a strip of 23 is left on the screen. Script 1 is the one already open and
        // script 2 a new one, and starting either has to bring the window back.
        app.item("TeleprompterScrollingText").window()->setPosition(2990, 10);  // The screens end at 3013.
        app.player().startPausedOrActivate(script);
        EXPECT_TRUE(eventually([&] { return window.geometry().right() < 3013; })) << script;
    }
}

TEST(TeleprompterManagerWindow, LeavesTheButtonsFreeThatEndARecording) {
    RunningProgram app;
    ASSERT_TRUE(eventually([&] { return app->previewer.previewing(); }));
    app.click("recordButton");
    const QQuickItem& bar = app.item("bottomBar");
    app.item("stopButton");
    app.click("teleprompterButton");
    const QWindow& manager = *app.item("teleprompterTitleRow").window();
    // Both are in screen coordinates: the manager has to end where the bar with the stop button
    // begins, or above it.
    EXPECT_LE(manager.geometry().bottom(), app.window().mapToGlobal(bar.mapToScene({})).y());
}

TEST(Teleprompter, GoesWithTheCamera) {
    ProgramWithScripts app;
    app.prompt("text");
    // Set low on purpose, so that a manager placed by the main window alone would hang over the
    // lower edge.
    app.window().setPosition(300, 900);
    app.click("editScript");
    const QWindow& manager = *app.item("teleprompterTitleRow").window();
    EXPECT_TRUE(manager.screen()->availableGeometry().contains(manager.geometry()))
        << "though the main window reaches beyond the screen";
    const auto hasCamera = [&] { return app->cameras.camera() != nullptr; };
    Camsim::tell({"unplug", app.serial()});
    ASSERT_TRUE(eventually(std::not_fn(hasCamera)));
    Camsim::tell({"plug", app.serial()});
    ASSERT_TRUE(eventually(hasCamera));
    EXPECT_EQ(app.player().playState(), Player::Paused) << "a cable may lose contact for a moment";
    // This time the camera doesn't come back, and both windows have to close. The first loss was
    // short, and the player had to outlast it.
    Camsim::tell({"unplug", app.serial()});
    EXPECT_TRUE(app.hides("teleprompterTitleRow"));
    EXPECT_TRUE(app.hides("TeleprompterScrollingText"));
    EXPECT_EQ(app.player().playState(), Player::Idle);
}

}  // namespace

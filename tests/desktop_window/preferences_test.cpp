/*
 * Opens the preferences of a running program, clicks or sets things there, and checks both the
 * settings behind them and the pages shown. Some tests go through the menu as a user does; others
 * call Views.softwareSettings from QML to reach a page or a moment that clicks would not hit
 * reliably. What the program does later, such as loading a page or following the desktop, is
 * polled with eventually or shows.
 */
#include <QApplication>
#include <QFileDialog>
#include <QMenu>
#include <QSignalSpy>
#include <QSystemTrayIcon>

#include "controls_fixture.h"

using namespace Webcam;

namespace {

void openPreferences(RunningProgram& app) {
    app.click("TopBarWin/Menu");
    app.click("DefSoftwareSettingList/Settings");
}

// The largest contentY is the content's height less the visible height: 900 of content in a page
// of 600 gives 300.
void scrollToEnd(QQuickItem& page) {
    page.setProperty("contentY", page.property("contentHeight").toDouble() - page.height());
}

TEST(Preferences, GeneralPageStoresWhatTheUserChooses) {
    RunningProgram app({.cameras = {}});
    openPreferences(app);
    EXPECT_TRUE(app->cameras.hasSecondaryPopup());
    app.click("recordFormat");
    app.click("DropDownEntry/avi");
    EXPECT_EQ(app->settings.recordFormat(), "avi");
    app.click("Convention/Keep the program running");
    EXPECT_EQ(app->settings.closeWindowType(), 0);

    scrollToEnd(app.item("Convention"));
    app.click("Convention/Light");
    EXPECT_TRUE(app.evaluate("KorUI.isLightMode").toBool());
    // Light was in force just before, so the change to dark can only be seen if System follows the
    // desktop's facts.
    app.click("Convention/System");
    app.pc().write("pc/facts.json", R"({"dark": true})");
    EXPECT_TRUE(eventually([&] { return !app.evaluate("KorUI.isLightMode").toBool(); }));
    EXPECT_EQ(app->settings.getUiColorMode(), UserInterface::AutoColor);

    app.item("Convention").setProperty("contentY", 0);
    app.click("language");
    app.click("DropDownEntry/简体中文");
    EXPECT_EQ(app->settings.curLanguage(), "Chinese-Simplified");
    EXPECT_TRUE(app.shows("SettingLeftPane/" + app->translator.translateText("set_subtitle_general")));
    EXPECT_FALSE(app.find("SettingLeftPane/General"));
    EXPECT_EQ(app.window().findChild<QSystemTrayIcon*>()->contextMenu()->actions().last()->text(),
              "退出程序");

    // The window must outlast Escape, because its close button is clicked next, by its Chinese
    // label now that the language has changed.
    app.press(Qt::Key_Escape);
    app.click("MoreSettings/关闭");
    EXPECT_TRUE(app.hides("MoreSettings"));
    EXPECT_FALSE(app->cameras.hasSecondaryPopup());
}

TEST(Preferences, WheelScrollsTheListOfLanguages) {
    RunningProgram app({.cameras = {}});
    openPreferences(app);
    app.click("language");
    const QQuickItem& entry = app.item("DropDownEntry/Deutsch");
    // Kept as a value because the entry itself moves once the list scrolls.
    const QPointF place = entry.mapToScene(entry.boundingRect().center());
    // An angle delta of -120 is one notch of a usual wheel, towards the user.
    QWheelEvent wheel(place, app.window().mapToGlobal(place), {}, {0, -120}, {}, {}, Qt::NoScrollPhase,
                      false);
    QCoreApplication::sendEvent(&app.window(), &wheel);
    // The entry's top is compared with its former centre, so half its height counts towards the
    // 40: an entry 30 high has to move up by more than 25.
    EXPECT_TRUE(eventually([&] { return entry.mapToScene({}).y() < place.y() - 40; }));
    EXPECT_EQ(app.item("Convention").property("contentY"), 0) << "the page under the list stays";
}

TEST(Preferences, FolderIsChosenFromTheOneInUse) {
    RunningProgram app({.cameras = {}});
    const QString photos = QString::fromStdString(app.pc().home() / "My photos");
    QDir().mkpath(photos);
    app->settings.setCapturePath(photos);
    openPreferences(app);
    app.click("capturePath");
    EXPECT_TRUE(eventually([&] {
        const auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeWindow());
        return dialog && dialog->directory() == photos;
    }));
    app.evaluate("Views.softwareSettings.close()");
}

TEST(Preferences, AudioPageGoesWithTheCameraThatHasOne) {
    // The first camera has an audio page and the second has none, so switching must fall back to
    // Convention, and asking for the audio page again must leave it there.
    RunningProgram app({.cameras = {"--camera", "4c06:A1", "--camera", "4c01:B1"}});
    app.evaluate("Views.softwareSettings.openAudioDirectionSetting()");
    EXPECT_TRUE(app.shows("AudioSettings"));
    app->cameras.setCameraIdx(1);
    EXPECT_TRUE(app.shows("Convention"));
    EXPECT_FALSE(app.find("SettingLeftPane/Audio"));
    app.evaluate("Views.softwareSettings.openAudioSetting()");
    EXPECT_TRUE(app.find("Convention"));
}

TEST(Preferences, PageThatIsLeftHalfMadeIsFinished) {
    RunningProgram app;
    app.evaluate("Views.softwareSettings.open()");
    QQuickItem& pane = app.item("SettingLeftPane");
    // Both paths are set without a return to the event loop, so the first page is still being made
    // when the second is asked for.
    pane.setProperty("path", "VideoSettings.qml");
    pane.setProperty("path", "Convention.qml");
    // An item without an "item" property yields an invalid QVariant and thus null, so siblings
    // that are no loaders don't count.
    const auto holdsPage = [](const QQuickItem* loader) {
        return loader->property("item").value<QObject*>() != nullptr;
    };
    EXPECT_TRUE(
        eventually([&] { return std::ranges::count_if(pane.parentItem()->childItems(), holdsPage) == 2; }));
}

TEST(Preferences, OpenAgainOnThePageWhereTheyWereClosedHalfMade) {
    RunningProgram app;
    app.evaluate("Views.softwareSettings.open()");
    app.item("SettingLeftPane").setProperty("path", "VideoSettings.qml");
    app.evaluate("Views.softwareSettings.close()");
    EXPECT_TRUE(app.hides("MoreSettings"));
    app.evaluate("Views.softwareSettings.open()");
    EXPECT_TRUE(app.shows("VideoSettings"));
}

TEST(Preferences, AboutPageTellsOfTheCameraAndResetsIt) {
    ControlledProgram app;
    openPreferences(app);
    app.click("SettingLeftPane/About");
    EXPECT_TRUE(app.shows("About/" + app.camera().displayName()));
    const bool reported = app->settings.enableReportData();
    app.click("About/KorMultiCheckBox");
    EXPECT_NE(app->settings.enableReportData(), reported);
    app.click("About/Open-source licenses");
    EXPECT_TRUE(app.desktopRequests().contains("open_source_notice.txt"));

    QSignalSpy resets(&app->cameras, &CameraZeruzezera::resetStarted);
    // The device info is refreshed between press and release; the button has to survive that, or
    // the click would be lost and no reset would start.
    app.hold("About/Reset");
    app->cameras.updateCameraDeviceInfo();  // As it happens soon after the page was chosen.
    app.release();
    app.click("ResetFactoryPop/Reset");
    EXPECT_EQ(resets.size(), 1);
    EXPECT_TRUE(app.hides("MoreSettings"));
}

}  // namespace

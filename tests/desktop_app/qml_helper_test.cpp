/*
 * Checks the helper that the QML pages call: its questions before quitting, its reports, the place
 * of the meeting button and its requests to the desktop. The fixture hands the helper a function
 * that returns work, so a test changes that member and the next call sees the new state. The last
 * test runs the helper script in a bare JavaScript engine, without any page.
 */
#include "desktop/shell/qml_helper.h"

#include <QFile>
#include <QJSEngine>
#include <QQuickItem>
#include <QQuickWindow>
#include <QSignalSpy>

#include <gtest/gtest.h>

#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/kor_translator.h"
#include "platform/system/desktop_shell.h"
#include "support/scratch_pc.h"

using namespace Webcam;

namespace {

class QmlHelperTest : public testing::Test {
protected:
    std::string desktopLog() const {
        std::ifstream log(pc.pc() / "desktop.log");
        return {std::istreambuf_iterator<char>(log), {}};
    }

    // Comes first, so that the scratch folders exist before the settings and the other members are
    // created.
    ScratchPc pc;
    AppSettings settings;
    KorTranslator translator;
    EventTracker events;
    RunningWork work;
    QmlHelper helper{[this] { return work; }};
};

// Running work has an order of rank: a recording comes before a meeting, and a meeting before
// unsaved scripts. Type 0 stands both for a recording and for nothing to confirm, so it has a
// meaning only together with the first answer. A preview alone needs no question.
TEST_F(QmlHelperTest, AsksBeforeWorkIsInterrupted) {
    const struct {
        RunningWork work;
        bool confirm;
        int type;
    } cases[] = {{{}, false, 0},
                 {{.preview = true}, false, 0},
                 {{.recording = true, .meetingState = 1}, true, 0},
                 {{.meetingState = 1}, true, 1},
                 {{.meetingState = 2, .meetingUploads = 1}, true, 2},
                 {{.meetingState = 3, .meetingUploads = 2}, true, 3},
                 {{.recording = true, .unsavedScripts = true}, true, 0},
                 {{.unsavedScripts = true}, true, 4},
                 {{.meetingState = 5}, false, 0}};
    for (const auto& [running, confirm, type] : cases) {
        work = running;
        EXPECT_EQ(helper.appExitNeedsRecordingConfirm(), confirm);
        EXPECT_EQ(helper.appExitRecordingConfirmType(), type);
    }
}

// Nothing is reported before the user agrees, and events from before are not sent later: the count
// is still 0 after the setting is switched on.
TEST_F(QmlHelperTest, ReportsOnlyWithTheUsersLeave) {
    QSignalSpy reported(&events, &EventTracker::reported);
    events.setFirmwareVersion("1.2");
    helper.reportGreenScreenSettingClickEvent();
    EXPECT_EQ(reported.count(), 0);
    settings.setEnableReportData(true);

    // A colour that is not fully opaque is not reported, and quitting without a preview has
    // nothing to tell either.
    helper.reportGreenScreenColorSelectEvent(QColor(0, 255, 0, 254));
    helper.quitApp("tray");
    EXPECT_EQ(reported.count(), 0);
    helper.reportGreenScreenColorSelectEvent(QColor(0, 0, 255));
    ASSERT_EQ(reported.count(), 1);
    EXPECT_EQ(reported[0][0], "greenscreen_color_select");
    EXPECT_EQ(reported[0][1].toMap(), (QVariantMap{{"color_type", "blue"},
                                                   {"rgb_value", "0,0,255"},
                                                   {"selection_method", "preset"},
                                                   {"camera_serial_number", ""},
                                                   {"camera_model", ""},
                                                   {"firmware_version", "1.2"}}));
    work.preview = true;
    helper.quitApp("tray");
    EXPECT_EQ(reported[1][0], "preview_off");
}

// The signal comes only when the rectangle really changes, so the repeated call adds nothing.
TEST_F(QmlHelperTest, PointsAtTheMeetingButton) {
    QQuickWindow window;
    QQuickItem button(window.contentItem());
    button.setPosition({100, 50});
    button.setSize({30, 20});
    QSignalSpy moved(&helper, &QmlHelper::aiRecordPositionChanged);
    helper.setAiRecordPosition(&button, 0, 0);
    helper.setAiRecordPosition(&button, 0, 0);
    EXPECT_EQ(moved.count(), 1);
    // A size of zero means the button's own size. The position lies 24 to the left of the button
    // and 24 above it: 100 - 24 = 76 and 50 - 24 = 26.
    EXPECT_EQ(helper.aiRecordPosition(), QRect(76, 26, 30, 20));
    helper.setAiRecordPosition(&button, 110, 84);
    EXPECT_EQ(helper.aiRecordPosition().size(), QSize(110, 84));
    helper.setAiRecordPosition(nullptr, 1, 1);
    // A window is a QObject but not an item, so it is ignored just like null.
    helper.setAiRecordPosition(&window, 1, 1);
    EXPECT_EQ(moved.count(), 2);
}

TEST_F(QmlHelperTest, AsksTheDesktop) {
    QWindow window;
    // The helper itself is no window, so the request is refused.
    EXPECT_FALSE(helper.setWindowCaptureProtected(&helper, true));
    // Tells the simulated desktop that it can protect windows, which must happen before the next
    // request.
    pc.write("pc/facts.json", R"({"protectedWindows": 1})");
    using namespace platform::desktop;
    EXPECT_TRUE(helper.setWindowCaptureProtected(&window, true));
    EXPECT_EQ(captureOf(window.winId()), Capture::Excluded);
    EXPECT_TRUE(helper.setWindowCaptureProtected(&window, false));
    EXPECT_EQ(captureOf(window.winId()), Capture::Allowed);
    helper.openLegalNotice();
    const std::string log = desktopLog();
    EXPECT_NE(log.find("/license/LegalNotice.txt"), std::string::npos) << log;
}

TEST(HelperScript, NamesKeysOfHotkeys) {
    QFile file(":/others/qml/helper.js");
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    QJSEngine engine;
    // The Qt object exists only within QML, so the script gets one with just the keys it needs.
    QJSValue qt = engine.newObject();
    const std::pair<const char*, int> keys[] = {{"Key_Left", Qt::Key_Left},   {"Key_Up", Qt::Key_Up},
                                                {"Key_Right", Qt::Key_Right}, {"Key_Down", Qt::Key_Down},
                                                {"Key_Minus", Qt::Key_Minus}, {"Key_Equal", Qt::Key_Equal},
                                                {"Key_Plus", Qt::Key_Plus}};
    for (const auto& [name, code] : keys)
        qt.setProperty(name, code);
    engine.globalObject().setProperty("Qt", qt);
    const QString script = QString::fromUtf8(file.readAll()).remove(".pragma library");
    ASSERT_FALSE(engine.evaluate(script).isError());

    // Shifted keys are named by the key beneath, so the parenthesis gives 9. The two hexadecimal
    // codes are characters typed with the Option key, and they give the letters they were typed
    // with. Keys without a name yield undefined, which toString turns into text.
    const std::pair<int, const char*> names[] = {
        {Qt::Key_ParenLeft, "9"},    {Qt::Key_Plus, "+"}, {Qt::Key_7, "7"}, {Qt::Key_K, "K"},
        {Qt::Key_Up, "Up"},          {0x207F, "N"},       {0x2211, "W"},    {Qt::Key_F1, "undefined"},
        {Qt::Key_Space, "undefined"}};
    for (const auto& [code, name] : names)
        EXPECT_EQ(engine.evaluate(QString("keyCode2String(%1)").arg(code)).toString().toStdString(), name)
            << code;
    // The first character has to add an empty string; undefined would show up in the joined text.
    EXPECT_EQ(
        engine.evaluate("optionCharToKey('\u00AA') + optionCharToKey('\u207F') + optionCharToKey('\u00E5')")
            .toString()
            .toStdString(),
        "NA");
}

}  // namespace

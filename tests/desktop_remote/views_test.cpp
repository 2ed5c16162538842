/*
 * Acts as the user at the PC and as the phone, to check the way from the remote button over the
 * shown code to a page in control, and back. Clicks and scan work on the program's own windows,
 * while a Browser or a bare RemotePage plays the phone; the outcome is read from the program, the
 * page or the simulated camera. Rewriting pc/facts.json changes the network and firewall that the
 * program finds, even while it runs. The steps of a test build on each other, since a second click
 * on the remote button closes the code again.
 */
#include <QClipboard>
#include <QSettings>
#include <QSignalSpy>
#include <QTcpServer>

#include "browser.h"
#include "desktop/remote/server/page_address.h"
#include "remote_fixture.h"

using namespace Webcam;

namespace {

// Writes out pending changes first, because the keys are counted in the file. The test compares
// two counts, so tokens that were there before don't matter.
qsizetype storedTokens(RunningProgram& app) {
    app->settings.sync();
    return QSettings(AppSettings::GetStartupIniFile(), QSettings::IniFormat)
        .allKeys()
        .filter("Token/")
        .size();
}

TEST(RemoteViews, AskBeforeTheyOpenTheFirewall) {
    // Also called in the middle of the test, to change the firewall's behavior under the running
    // program.
    const auto facts = [](const ScratchPc& pc, const std::string& firewall) {
        pc.write("pc/facts.json", R"({"networkAdapters": [{"name": "ethernet_0", "addresses": ["127.0.0.1"]}],
                                      "firewall": ")" +
                                      firewall + "\"}");
    };
    RunningProgram app({.prepare = [&](const ScratchPc& pc, AppSettings&) { facts(pc, "closed"); }});
    const auto tooltips = [&] { return app.all("CustomToolTip").size(); };
    // Tooltips are compared by number, as the program may have others from the start.
    const auto before = tooltips();
    app.hover("remoteButton");
    EXPECT_TRUE(eventually([&] { return tooltips() > before; }));
    app.click("remoteButton");
    EXPECT_TRUE(app.shows("FirewallAllowPop"));
    EXPECT_TRUE(eventually([&] { return tooltips() == before; })) << "it would lie over the question";
    app.screenshot("remote_firewall");
    app.click("FirewallAllowPop/Not now");
    EXPECT_FALSE(app.find("remoteCode"));
    // A refusal isn't final: the next click asks again.
    app.click("remoteButton");
    app.click("FirewallAllowPop/Allow");
    EXPECT_TRUE(scan(app).startsWith("http://127.0.0.1:"));
    // The first click closes the code and the second opens it again, this time without a question.
    app.click("remoteButton");
    app.click("remoteButton");
    EXPECT_TRUE(app.shows("remoteCode")) << "it has been opened";

    facts(app.pc(), "refuses");
    app->cameras.ShowToolbar();
    app.click("toolbarRemote");
    ASSERT_TRUE(app.shows("Allow"));
    // The question is open now, so hovering over a neighboring button must not bring up a tooltip.
    app.hover("toolbarMoreSettings");
    EXPECT_TRUE(std::ranges::none_of(app.all("KorTooltip"),
                                     [](QObject* tip) { return tip->property("visible").toBool(); }));
    app.click("Allow");
    EXPECT_TRUE(app.shows("sudo open-the-ports")) << "an administrator can still do it";
    app.screenshot("remote_command", app.item("remoteCode").window());
}

TEST(RemoteViews, WaitForANetworkAndSaySo) {
    const auto adapters = [](const ScratchPc& pc, const char* list) {
        pc.write("pc/facts.json", std::string(R"({"networkAdapters": )") + list + '}');
    };
    RunningProgram app({.prepare = [&](const ScratchPc& pc, AppSettings&) { adapters(pc, "[]"); }});
    // Taken from the translator, so that the test doesn't depend on the wording.
    const QString word = app->translator.translateText("remote_no_network");
    app.click("remoteButton");
    EXPECT_TRUE(app.shows("QRCodeDialog/" + word));
    app.screenshot("remote_no_network");
    // The network comes up while the dialog is open. The notice has to give way to a code without
    // another click.
    adapters(app.pc(), R"([{"name": "ethernet_0", "addresses": ["127.0.0.1"]}])");
    EXPECT_TRUE(app.hides("QRCodeDialog/" + word));
    EXPECT_TRUE(scan(app).startsWith("http://127.0.0.1:"));
}

TEST(RemoteViews, ShowOneNewTokenEachTimeAndDropThePhone) {
    RunningProgram app(withRemoteControl());
    // Getting an address stores a token too, so this has to come before the count.
    pageAddress(app);
    const qsizetype tokensBefore = storedTokens(app);
    app.click("remoteButton");
    const QString first = scan(app);
    app.click("QRCodeDialog/Copy link for a browser");
    EXPECT_EQ(QGuiApplication::clipboard()->text(), first);
    EXPECT_GT(app->settings.tokensLast(), std::chrono::hours(23)) << "for as long as it is shown";
    app.click("remoteButton");
    EXPECT_TRUE(app.hides("remoteCode"));
    // Closing the view shortens the token's life to ten minutes at most, but doesn't end it: the
    // page below still takes control with this first code.
    EXPECT_TRUE(eventually([&] { return app->settings.tokensLast() <= std::chrono::minutes(10); }));

    app->cameras.ShowToolbar();
    app.click("toolbarRemote");
    const QString second = scan(app);
    app.screenshot("remote_toolbar", app.item("remoteCode").window());
    EXPECT_NE(second, first);
    // Two codes were shown and each stored one token; copying the link added none.
    EXPECT_EQ(storedTokens(app), tokensBefore + 2);

    RemotePage page{QUrl(first)};
    page.takeControl();
    EXPECT_TRUE(app.hides("remoteCode"));
    EXPECT_TRUE(app.item("toolbarRemote").property("checked").toBool());
    app.click("toolbarRemote");
    app.click("Disconnect");
    EXPECT_EQ(page.next(&Response::hascontrolresponse).controlresponse().reason(),
              ControlResponse::ACTIVE_DISCONNECT);

    RemotePage gone(pageAddress(app));
    gone.takeControl();
    gone.socket.close();
    ASSERT_TRUE(eventually([&] { return !app->remote.webControl(); }));
    // Needs at least three screens, since at() doesn't allow an index beyond the end.
    const QRect smallest = QGuiApplication::screens().at(2)->geometry();
    // QRect's bottom() is the last row inside, hence the 1. On a screen from 0 to 719, a toolbar
    // 60 high is put at 660 and ends exactly at the edge, so the code has no room below it.
    app.toolbar().setPosition(smallest.left(), smallest.bottom() + 1 - app.toolbar().height());
    app.click("toolbarRemote");
    scan(app);
    EXPECT_FALSE(app.item("remoteCode").window()->geometry().intersects(app.toolbar().geometry()));
    app->cameras.ShowMainWindow();
    app.click("remoteButton");
    const QString third = scan(app);
    app.screenshot("remote_phone_may_return");
    // The page has left, but its token would let it return, so the dialog still offers to
    // disconnect. Afterwards that token is refused and the code shown is a new one.
    app.click("QRCodeDialog/Disconnect");
    EXPECT_TRUE(app.hides("QRCodeDialog/Disconnect"));
    EXPECT_FALSE(RemotePage(pageAddress(app)).askForControl(gone.token()).success()) << "without a new code";
    EXPECT_NE(scan(app), third);
    Camsim::tell({"unplug", app.serial()});
    EXPECT_TRUE(app.hides("remoteCode"));
}

/// Whether a button of the page is on.
QString isOn(const QString& button) {
    // The selector is put between single quotes and so may contain only double ones.
    return QString("document.querySelector('%1').ariaPressed === 'true'").arg(button);
}

TEST(RemoteViews, LetGoOfThePadWhenAnotherCameraComesUnderTheFinger) {
    RunningProgram app(withRemoteControl({"--camera", "4c06", "--camera", "4c04"}));
    Browser phone(app.pc().folder() / "browser",
                  pageAddress(app).toString().replace("language=English", "language=ar"),
                  {.width = 844, .height = 390, .dark = true});
    ASSERT_TRUE(phone.eventuallyTrue("document.querySelector('#camera')?.length === 2"));
    EXPECT_EQ(phone.evaluate("document.title"), "التحكم عن بُعد");
    phone.screenshot("remote_page_arabic");
    // Picks the other of two cameras; 1 minus the index works for just two. A script that sets
    // selectedIndex triggers no change event, so it is sent by hand. The last expression is the
    // result: the page shows the old camera until the program has switched. The old value is kept
    // on window for the next script.
    const QJsonValue waits = phone.evaluate(R"({
        window.before = camera.value;
        camera.selectedIndex = 1 - camera.selectedIndex;
        camera.dispatchEvent(new Event("change"));
        camera.value === before;
    })");
    EXPECT_TRUE(waits.toBool()) << "the user at the PC may refuse";
    EXPECT_TRUE(phone.eventuallyTrue("camera.value !== before"));
    phone.press("#pad", 0.7);
    ASSERT_TRUE(phone.eventuallyTrue("pad.classList.contains('held')"));
    // The finger is still down when the camera in use disappears. The pad must let go, or the hold
    // would go on to steer the remaining camera.
    Camsim::tell({"unplug", app.camera().serialNum().toStdString()});
    EXPECT_TRUE(phone.eventuallyTrue("camera.length === 1 && !pad.classList.contains('held')"));
}

TEST(RemoteViews, MoveAHostCamerasViewOneWayThoughTheAnswersAreLate) {
    RunningProgram app(withRemoteControl({"--camera", "4c05"}));
    Browser phone(app.pc().folder() / "browser", pageAddress(app).toString());
    ASSERT_TRUE(phone.eventuallyTrue("document.querySelector('main')?.hidden === false"));
    QList<int> way;  // In percent, since the camera's reports are less exact.
    // Rounding hides tiny steps back: 0.8312 and then 0.8309 are both 83.
    QObject::connect(&app->controls.ptz(), &PtzZeruzezera::hostPTZXChanged,
                     [&] { way += qRound(100 * app->controls.ptz().hostPTZX()); });
    phone.press("#pad", 0.97);
    EXPECT_TRUE(eventually([&] {
        // Blocks the thread in each round of the wait, so the program handles the page's messages
        // late and in bunches.
        QThread::msleep(300);  // The program is busy, or the network slow.
        // value() gives 0 for an index outside the list, so an empty list is no special case.
        return way.value(way.size() - 1) > 80;
    }));
    phone.release();
    // Equal neighbors are allowed, but a single step back fails.
    EXPECT_TRUE(std::ranges::is_sorted(way));

    Camsim::tell({"set", app.serial(), "privacy=1"});
    EXPECT_TRUE(phone.eventuallyTrue("notice.innerText.includes('Turn it off on the camera')"));
    // This privacy was set on the camera itself, so the page offers no button for it.
    EXPECT_TRUE(phone.evaluate("document.querySelector('#notice button').hidden").toBool());
    EXPECT_TRUE(phone.evaluate("document.elementFromPoint(40, 30) === camera").toBool())
        << "another one can be chosen";
}

TEST(RemoteViews, LeadARealBrowserToTheCamera) {
    RunningProgram app(withRemoteControl());
    pageAddress(app);
    app.click("remoteButton");
    const QString address = scan(app);
    app.screenshot("remote_code");
    Browser phone(app.pc().folder() / "browser", address);
    ASSERT_TRUE(phone.eventuallyTrue("document.querySelector('main')?.hidden === false"));
    EXPECT_TRUE(app.hides("remoteCode"));

    phone.tap("#zoom");
    EXPECT_TRUE(eventually([&] { return cameraState(app)["zoom"] == 250; }));
    // Before the third tap the slider goes back, as the late echo of the first one sets it.
    phone.evaluate(R"({
        const nearer = document.querySelector("[data-steps='1']");
        nearer.click();
        nearer.click();
        zoom.value = 260;
        nearer.click();
    })");
    // From 250 the first two taps lead to 270 in steps of 10. The slider is then put back to 260,
    // so a third tap that trusted it would end at 270 and not at 280.
    EXPECT_TRUE(eventually([&] { return cameraState(app)["zoom"] == 280; }));
    app->controls.picture().setBrightness(0.7);
    EXPECT_TRUE(phone.eventuallyTrue("brightness.value === '70'"));
    phone.press("#pad", 0.7);
    EXPECT_TRUE(eventually([&] { return turns(app); }));
    phone.release();
    EXPECT_TRUE(eventually([&] { return !turns(app) && cameraState(app)["yaw"].toInt() < 1800; }));
    phone.tap("#add");
    // naturalWidth is above 0 only once the picture has really loaded; an img element alone would
    // not prove that.
    EXPECT_TRUE(phone.eventuallyTrue("document.querySelector('#presets img')?.naturalWidth > 0"));
    phone.tap("[data-type=PARAM_BLUR_SWITCH]");
    // The program's state is checked first and then the button, which must follow it.
    EXPECT_TRUE(eventually([&] { return app->virtualCamera.isBlurred(); }));
    EXPECT_TRUE(phone.eventuallyTrue(isOn("[data-type=PARAM_BLUR_SWITCH]")));
    phone.tap("[data-type=PARAM_REPLACE_SWITCH]");
    EXPECT_TRUE(eventually([&] { return app->virtualCamera.isBackReplace(); }));
    EXPECT_TRUE(phone.eventuallyTrue(isOn("[data-type=PARAM_REPLACE_SWITCH]")));
    phone.screenshot("remote_page");
    phone.tap("#background button");
    EXPECT_TRUE(eventually([&] { return !app->virtualCamera.isBackReplace(); }));
    phone.tap("[data-mode=\"7\"]");
    EXPECT_TRUE(phone.eventuallyTrue(isOn("[data-mode=\"7\"]")));
    // A second tap on the active mode switches it off, which is mode 0.
    phone.tap("[data-mode=\"7\"]");
    EXPECT_TRUE(eventually([&] { return app.camera().videoMode() == 0; }));
    phone.tap(".more");
    phone.tap("[data-edit=DELETE]");
    phone.screenshot("remote_page_preset");
    // The first tap on DELETE leaves the button in place, and the preset is gone after the second.
    phone.tap("[data-edit=DELETE]");
    EXPECT_TRUE(phone.eventuallyTrue("!document.querySelector('.more')"));

    // Uses the same address and so the same token as the browser, which is allowed because both
    // come from one machine.
    RemotePage other{QUrl(address)};
    other.takeControl();
    EXPECT_TRUE(phone.eventuallyTrue("notice.innerText.includes('taken over')"));
    phone.screenshot("remote_page_replaced");
    phone.tap("#notice button");
    // The button in the notice takes control back, and the other page is told so.
    other.next(&Response::hasconnectionnotify);
    ASSERT_TRUE(phone.eventuallyTrue("notice.hidden"));
    app.click("remoteButton");
    app.item("remoteCode");
    app.screenshot("remote_controlled");
    app.click("QRCodeDialog/Disconnect");
    EXPECT_TRUE(phone.eventuallyTrue("notice.innerText.includes('disconnected')"));
}

TEST(RemoteViews, TellThePhoneThatTheProgramIsClosed) {
    QTcpServer usualPort;  // Another program on this machine would answer there afterwards.
    // Has to listen before the program starts, so that the program finds this port taken.
    usualPort.listen(QHostAddress::Any, kWebSocketPort);
    RunningProgram app(withRemoteControl());
    Browser phone(app.pc().folder() / "browser", pageAddress(app).toString());
    ASSERT_TRUE(phone.eventuallyTrue("notice.hidden"));
    // The check is handed to restart and not made after it, when the program would be running
    // again.
    app.restart([&] { EXPECT_TRUE(phone.eventuallyTrue("notice.innerText.includes('disconnected')")); });
}

}  // namespace

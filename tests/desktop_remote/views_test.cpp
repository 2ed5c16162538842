#include <QClipboard>
#include <QSignalSpy>

#include "browser.h"
#include "remote_fixture.h"
#include "support/cloudsim.h"

using namespace Webcam;

namespace {

qsizetype storedTokens(RunningProgram& app) {
    app->settings.sync();
    return QSettings(AppSettings::GetStartupIniFile(), QSettings::IniFormat)
        .allKeys()
        .filter("Token/")
        .size();
}

TEST(RemoteViews, AskForTheFirewallsRuleFirst) {
    RunningProgram app;
    const QSignalSpy restarts(&app->cameras, &CameraZeruzezera::restartRequested);
    const auto tooltips = [&] { return app.all("CustomToolTip").size(); };
    const auto before = tooltips();
    app.hover("remoteButton");
    EXPECT_TRUE(eventually([&] { return tooltips() > before; }));
    app.click("remoteButton");
    EXPECT_EQ(tooltips(), before) << "it would lie over the question";
    app.screenshot("remote_firewall");
    app.click("FirewallAllowPop/Not now");
    EXPECT_FALSE(app.find("remoteCode"));
    EXPECT_EQ(restarts.size(), 0);
    app.click("remoteButton");
    app.click("FirewallAllowPop/Allow and restart");
    app->cameras.ShowToolbar();
    app.click("toolbarRemote");
    ASSERT_TRUE(app.shows("Allow and restart"));
    app.hover("toolbarMoreSettings");
    EXPECT_TRUE(std::ranges::none_of(app.all("KorTooltip"),
                                     [](QObject* tip) { return tip->property("visible").toBool(); }));
    app.click("Allow and restart");
    EXPECT_EQ(restarts.size(), 2);
}

TEST(RemoteViews, ShowOneNewTokenEachTimeAndDropThePhone) {
    RunningProgram app(withRemoteControl());
    pageAddress(app);
    const qsizetype tokensBefore = storedTokens(app);
    app.click("remoteButton");
    const QString first = scan(app);
    app.click("QRCodeDialog/Copy link for a browser");
    EXPECT_EQ(QGuiApplication::clipboard()->text(), first);
    app.click("remoteButton");
    EXPECT_TRUE(app.hides("remoteCode"));

    app->cameras.ShowToolbar();
    app.click("toolbarRemote");
    const QString second = scan(app);
    app.screenshot("remote_toolbar", app.item("remoteCode").window());
    EXPECT_NE(second, first);
    EXPECT_EQ(storedTokens(app), tokensBefore + 2);

    RemotePage page{QUrl(first)};
    page.takeControl();
    EXPECT_TRUE(app.hides("remoteCode"));
    EXPECT_TRUE(app.item("toolbarRemote").property("checked").toBool());
    app.click("toolbarRemote");
    app.click("Disconnect");
    EXPECT_EQ(page.next(&Response::hascontrolresponse).controlresponse().reason(),
              ControlResponse::ACTIVE_DISCONNECT);

    app->cameras.ShowMainWindow();
    app.click("remoteButton");
    EXPECT_TRUE(app.shows("remoteCode"));
    Camsim::tell({"unplug", app.serial()});
    EXPECT_TRUE(app.hides("remoteCode"));
}

TEST(RemoteViews, LetGoOfThePadWhenAnotherCameraComesUnderTheFinger) {
    RunningProgram app(withRemoteControl({"--camera", "4c06", "--camera", "4c04"}));
    const Cloudsim cloud;
    Browser phone(app.pc().folder() / "browser", pageAddress(app).toString());
    ASSERT_TRUE(phone.eventuallyTrue("document.querySelector('#camera')?.length === 2"));
    phone.press("#pad", 0.7);
    ASSERT_TRUE(phone.eventuallyTrue("pad.classList.contains('held')"));
    Camsim::tell({"unplug", app.camera().serialNum().toStdString()});
    EXPECT_TRUE(phone.eventuallyTrue("camera.length === 1 && !pad.classList.contains('held')"));
}

TEST(RemoteViews, LeadARealBrowserToTheCamera) {
    RunningProgram app(withRemoteControl());
    const Cloudsim cloud;
    pageAddress(app);
    app.click("remoteButton");
    const QString address = scan(app);
    app.screenshot("remote_code");
    Browser phone(app.pc().folder() / "browser", address);
    ASSERT_TRUE(phone.eventuallyTrue("document.querySelector('main')?.hidden === false"));
    EXPECT_TRUE(app.hides("remoteCode"));

    phone.tap("#zoom");
    EXPECT_TRUE(eventually([&] { return cameraState(app)["zoom"] == 250; }));
    app->controls.picture().setBrightness(0.7);
    EXPECT_TRUE(phone.eventuallyTrue("brightness.value === '70'"));
    phone.press("#pad", 0.7);
    EXPECT_TRUE(eventually([&] { return turns(app); }));
    phone.release();
    EXPECT_TRUE(eventually([&] { return !turns(app) && cameraState(app)["yaw"].toInt() < 1800; }));
    phone.tap("#add");
    EXPECT_TRUE(phone.eventuallyTrue("document.querySelector('#presets img')?.naturalWidth > 0"));
    phone.screenshot("remote_page");
    phone.tap("[data-mode=\"7\"]");
    EXPECT_TRUE(
        phone.eventuallyTrue("document.querySelector('#modes [aria-pressed=true]').dataset.mode === '7'"));

    RemotePage other{QUrl(address)};
    other.takeControl();
    EXPECT_TRUE(phone.eventuallyTrue("notice.innerText.includes('taken over')"));
    phone.screenshot("remote_page_replaced");
    phone.tap("#notice button");
    other.next(&Response::hasconnectionnotify);
    ASSERT_TRUE(phone.eventuallyTrue("notice.hidden"));
    app.click("remoteButton");
    app.item("remoteCode");
    app.screenshot("remote_controlled");
    app.click("QRCodeDialog/Disconnect");
    EXPECT_TRUE(phone.eventuallyTrue("notice.innerText.includes('Disconnected')"));
}

}  // namespace

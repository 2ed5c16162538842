#include "desktop_meetings/meeting_program.h"
#include "platform/system/clock.h"

using namespace Webcam;

namespace {

void offerLogin(const ScratchPc& pc, AppSettings&) {
    pc.write("pc/services.ini", "[china]\nlogin=https://account\n[other]\nlogin=https://account\n");
}

/// The command line with which the browser starts the program.
QString callback(const QByteArray& claims) {
    const QByteArray token =
        "e30." + claims.toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals) + ".";
    return "/opt/programkorvel://login?secret=" + ("token=" + token).toBase64();
}

TEST(Account, TakesALoginOnlyWhileASignInIsPending) {
    RunningProgram app({.cameras = {}, .prepare = offerLogin});
    UserInformationViewModel& account = app->meetings.account;
    app->onOtherStart(callback(R"({"sub":"stranger"})"));
    EXPECT_EQ(app->settings.getPcToken(), "");

    account.goToWebLogin();
    {
        const platform::clock::Faster faster(60000);
        platform::clock::sleep(std::chrono::minutes(11));
        app->onOtherStart(callback(R"({"sub":"late"})"));
    }
    EXPECT_FALSE(account.enableLogin());

    account.goToWebLogin();
    app->onOtherStart(callback(R"({"sub":"expired","exp":1000})"));
    EXPECT_EQ(app->settings.getPcToken(), "");

    account.goToWebLogin();
    app->onOtherStart("/opt/program");
    app->onOtherStart(callback(R"({"sub":"ada"})"));
    app->onOtherStart(callback(R"({"sub":"stranger"})"));
    app.restart();
    EXPECT_EQ(app->meetings.account.userId(), "ada");
}

TEST(Account, SignsInAndOutInTheTitleBar) {
    MeetingProgram app({.prepare = offerLogin});
    app.click("TopBarWin/Sign in");
    app.click("MessageBoxBody/Sign in");
    EXPECT_EQ(app.desktopRequests(), "open https://account\n");
    app->onOtherStart(callback(R"({"sub":"ada"})"));
    EXPECT_EQ(app.events["user_login"]["user_id"], "ada");
    EXPECT_EQ(app.events["user_login"]["is_first_login"], "true");
    EXPECT_EQ(app.events["user_login"]["camera_serial_number"].toString().toStdString(), app.serial());

    app.record();
    app.click("My account");
    ASSERT_TRUE(app.shows("Signed in as ada"));
    app.click("Sign out");
    EXPECT_EQ(app->settings.getPcToken(), "");
    EXPECT_EQ(app.events["click_logout_while_recording"]["user_id"], "ada");
    EXPECT_TRUE(app.records()) << "a recording needs no account";

    app.click("TopBarWin/Sign in");
    EXPECT_EQ(app.desktopRequests().count("https://account"), 2) << "explained only the first time";
}

}  // namespace

/*
 * Drives sign-in as the browser and the user would. The prepared computer offers a login address,
 * goToWebLogin or the title bar makes a sign-in pending, and a second start of the program hands
 * over a token whose claims name the user. Results are read from the settings, the account model,
 * the reported events and the windows. Further tests raise boxes by emitting the models' signals
 * directly, so no service has to answer.
 */
#include "desktop_meetings/meeting_program.h"

using namespace Webcam;

namespace {

// Runs before the program starts. Both sections give the same address, so the tests don't depend
// on which of them the program reads.
void offerLogin(const ScratchPc& pc, AppSettings&) {
    pc.write("pc/services.ini", "[china]\nlogin=https://account\n[other]\nlogin=https://account\n");
}

/// The command line with which the browser starts the program.
QString callback(const QByteArray& claims) {
    // The token has three parts separated by dots. The claims are the middle one, in the URL form
    // of Base64 without padding, and the last part is empty.
    const QByteArray token =
        "e30." + claims.toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals) + ".";
    // The pair of name and token is encoded once more as a whole, so the program has to decode
    // twice to reach the claims.
    return "/opt/programkorvel://login?secret=" + ("token=" + token).toBase64();
}

TEST(Account, TakesALoginOnlyWhileASignInIsPending) {
    RunningProgram app({.cameras = {}, .prepare = offerLogin});
    UserInformationViewModel& account = app->meetings.account;
    app->onOtherStart(callback(R"({"sub":"stranger"})"));
    EXPECT_EQ(app->settings.getPcToken(), "");
    const QString notice = "Signing in didn't work. Please try again.";
    EXPECT_EQ(app.find(notice), nullptr);

    account.goToWebLogin();
    // This must follow goToWebLogin, which makes the sign-in pending; the time set here lies in
    // the past, so the answer comes too late.
    app->settings.setSignInUntil("2020-01-01T00:00:00Z");
    app->onOtherStart(callback(R"({"sub":"late"})"));
    EXPECT_FALSE(account.enableLogin());
    EXPECT_TRUE(app.shows(notice));

    account.goToWebLogin();
    // The claim "exp" counts seconds since 1970, so 1000 is long over. The sign-in itself is still
    // pending here, and the token alone is the reason for the refusal.
    app->onOtherStart(callback(R"({"sub":"expired","exp":1000})"));
    EXPECT_EQ(app->settings.getPcToken(), "");

    account.goToWebLogin();
    // A plain second start in between must not use up the pending sign-in. The answer for ada does
    // use it up, so the stranger who follows changes nothing, even after a restart.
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
    // The event still names ada although the token is already gone.
    EXPECT_EQ(app.events["click_logout_while_recording"]["user_id"], "ada");
    EXPECT_TRUE(app.records()) << "a recording needs no account";

    app.click("TopBarWin/Sign in");
    EXPECT_EQ(app.desktopRequests().count("https://account"), 2) << "explained only the first time";
}

TEST(Account, ShowsWhatAServiceWouldSay) {
    MeetingProgram app;
    AiRecordingViewModel& model = app.meetings().viewModel;
    const auto open = [&](const QString& name) { app.evaluate("Views." + name + ".open()"); };
    const auto fromToolbar = [&](auto signal) {
        // The signal is captured by value because the returned function outlives this call and its
        // parameter. The program and the model live as long as the test, so references to them
        // will do.
        return [&, signal] {
            app->cameras.ShowToolbar();
            emit(model.*signal)();
        };
    };
    const std::tuple<std::function<void()>, const char*, const char*> boxes[] = {
        {fromToolbar(&AiRecordingViewModel::aiRecordingVersionSlow), "This version is too old", "Got it"},
        {fromToolbar(&AiRecordingViewModel::aiRecordingNotMember), "This needs a membership", "Got it"},
        {fromToolbar(&AiRecordingViewModel::aiRecordingNotLogin), "Sign in to your account", "Cancel"},
        {[&] { emit model.networkUnavailableOnRecordingStop(); }, "There is no network", "Got it"},
        {[&] { emit app.meetings().account.claimBenefitsSuccess(); }, "The benefit is yours", "Got it"},
        {[&] { open("aiRecordingUploadLogoutPopup"); }, "Sign out during an upload?", "Sign out"},
        {[&] { open("remindOpenAutoSummaryPopup"); }, "Summarize meetings automatically?", "OK"},
    };
    for (const auto& [raise, title, button] : boxes) {
        raise();
        ASSERT_TRUE(app.shows(title)) << title;
        app.click(QString("MessageBoxBody/") + button);
        // A box has to be gone before the next is raised, since several have a button of the same
        // name.
        ASSERT_TRUE(app.hides(title)) << title;
    }
    // The OK of the last row has turned this on.
    EXPECT_TRUE(app->settings.enableAutoSummary());
}

TEST(Account, OffersABenefitOnceForEachCamera) {
    constexpr char kOffer[] = "Your camera comes with a benefit";
    MeetingProgram app({.prepare = offerLogin});
    UserInformationViewModel& account = app.meetings().account;
    account.goToWebLogin();
    app->onOtherStart(callback(R"({"sub":"ada"})"));
    account.setProperty("canGrant", true);
    app.screenshot("benefit");
    app.click("MessageBoxBody/Claim benefit");
    ASSERT_TRUE(app.shows("The benefit couldn't be claimed"));
    app.screenshot("benefit_failed");
    app.click("Got it");
    // The same signal again must not repeat the offer for a camera that has had it. The account's
    // own button, used next, still opens it.
    emit account.canGrantChanged();
    ASSERT_TRUE(app.hides(kOffer));

    app.click("My account");
    app.click("Claim benefit");
    ASSERT_TRUE(app.shows(kOffer));
    Camsim::tell({"unplug", app.serial()});
    ASSERT_TRUE(app.hides(kOffer));
    Camsim::tell({"plug", app.serial()});
    // The signal has to wait until the camera is back. Once plugged in again, the camera gets a
    // new offer.
    ASSERT_TRUE(eventually([&] { return app->cameras.camera() != nullptr; }));
    emit account.canGrantChanged();
    EXPECT_TRUE(app.shows(kOffer));
}

}  // namespace

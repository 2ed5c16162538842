/*
 * Checks what a simulated cloud offers: new versions of the program, firmware, and packages of
 * translated texts. The ProgramUpdate tests compare versions and times directly or run the program
 * and look at its windows, its requests and the addresses it hands to the desktop. The
 * UpdateRequests tests do without the program and join just settings, network manager and update
 * service, turning the answers that come by callback into results by waiting for them.
 */
#include <QSignalSpy>

#include "desktop/common/path_helper.h"
#include "desktop_updates/program_with_cloud.h"
#include "foundation/files.h"
#include "foundation/zip/zip.h"
#include "platform/system/clock.h"

using namespace std::chrono_literals;
using namespace Webcam;
using testing::HasSubstr;

namespace {

TEST(ProgramUpdate, ComparesVersionsByTheirNumbers) {
    // Parts are compared as numbers, so V2.10 is newer because 10 is more than 2, though as text
    // it would sort first. The build counts as a fourth part, and a further part makes a version
    // newer even when it is 0.
    for (const char* newer : {"2.3.0", "V2.10", "2.2.5.1103", "v2.2.5_build1102.0"})
        EXPECT_TRUE(IsNewerVersion(newer, "v2.2.5_build1102")) << newer;
    // A version without a build is older than the same one with it. In 2.2.4.9999 the third part
    // decides before the large fourth one is looked at, and text without a leading number is not
    // newer.
    for (const char* other : {"2.2.5", "v2.2.5_build1102", "2.2.4.9999", "", "x.9"})
        EXPECT_FALSE(IsNewerVersion(other, "v2.2.5_build1102")) << other;
}

TEST(ProgramUpdate, ChecksAgainEachMorning) {
    const QDate day(2030, 1, 15);
    EXPECT_EQ(untilDailyCheck({day, QTime(8, 59)}), 1min);
    // At nine sharp the wait is a whole day and not zero, or a check at that moment would be
    // followed at once by the next.
    EXPECT_EQ(untilDailyCheck({day, QTime(9, 0)}), 24h);
    EXPECT_EQ(untilDailyCheck({day, QTime(9, 0, 1)}), 24h - 1s);

    ProgramWithCloud app({}, {});
    // The first check has to be over before the server is switched, so that the two requests
    // differ in their server.
    ASSERT_TRUE(eventually([&] { return app->updates.client().state() == ClientUpgradeTask::NoNew; }));
    app->settings.setUseTestServer(true);
    {
        const platform::clock::Faster faster(1e6);
        app->updates.client().checkNewVersion();
    }
    ASSERT_TRUE(eventually([] { return Cloudsim::requests("program").size() == 2; }));
    EXPECT_EQ(Cloudsim::requests("program")[0]["test"], false);
    EXPECT_EQ(Cloudsim::requests("program")[1]["test"], true);
}

TEST(ProgramUpdate, AnImportantOneIsAnnouncedUntilItIsPutOffAndStaysOnTheAboutPage) {
    ProgramWithCloud app({"program=9. 0.0", "program.important=1", "program.note=<b>one\n\ntwo\nthree"});
    EXPECT_TRUE(app.shows("UpdateVersionInfoWin/New version: v9.0.0"));
    app.click("UpdateVersionInfoWin/Not now");
    app.restart();
    ASSERT_TRUE(app.shows("TopBarWin/redDot"));
    EXPECT_FALSE(app.find("UpdateVersionInfoWin"));

    app.openAbout();
    // The tag in the note is shown as plain text, its empty line is dropped, and the third line
    // stays hidden until "Show all" is clicked.
    EXPECT_TRUE(app.shows("About/<b>one\ntwo"));
    app.click("About/Show all");
    EXPECT_TRUE(app.shows("About/<b>one\ntwo\nthree"));
    app.click("About/Update now");
    app.scrollAndClick("User agreement");
    EXPECT_THAT(
        app.desktopRequests().toStdString(),
        AllOf(HasSubstr("/download/setup.exe\n"), HasSubstr("/support/supportcourse?post_id=20732\n")));

    // The offer is put off for a day, so 25 hours ago lies just beyond it and the window has to
    // come back.
    const QString longAgo = QDateTime::currentDateTime().addSecs(-25 * 3600).toString("yyyyMMdd-hhmmss");
    app->settings.sync();
    QSettings(AppSettings::GetStartupIniFile(), QSettings::IniFormat)
        .setValue("update/app_ignore_time", longAgo);
    app.restart();
    EXPECT_TRUE(app.shows("UpdateVersionInfoWin"));
}

TEST(ProgramUpdate, AForcedOneStopsTheHotkeysAndEndsTheProgramButOpensOnlyHttps) {
    ProgramWithCloud app({"program=9.0.0", "program.forced=1", "program.url=http://files.example/setup"});
    ASSERT_TRUE(app.shows("UpdateVersionInfoWin"));
    EXPECT_FALSE(app.find("Not now"));

    app->settings.setEnableGlobalHotkey(true);
    app->hotkeys.setHotkeyEnabled(0, true);
    QSignalSpy events(&app->events, &EventTracker::reported);
    // Tells by the reported events whether the hotkey did anything; the spy is cleared first so
    // that older events don't count.
    const auto hotkeyActs = [&] {
        events.clear();
        app->hotkeys.onHotkeyTriggered(app->hotkeys.hotkeyGroup().first()->id());
        return !events.isEmpty();
    };
    EXPECT_FALSE(hotkeyActs());
    // Lifting the block shows that the hotkey itself works, so its silence before came from the
    // forced update.
    app->hotkeys.setUpdateForced(false);
    EXPECT_TRUE(hotkeyActs());

    // Cuts the exit signal off from its receivers, so that the click doesn't end the test run. The
    // spy is created afterwards because this call would disconnect it too.
    QObject::disconnect(&app->engine, &QQmlEngine::exit, nullptr, nullptr);
    QSignalSpy exits(&app->engine, &QQmlEngine::exit);
    app.click("UpdateVersionInfoWin/Update now");
    EXPECT_EQ(exits.size(), 1);
    // The address on offer starts with http, so it isn't opened, although the program ends all the
    // same.
    EXPECT_EQ(app.desktopRequests(), "");
}

TEST(ProgramUpdate, WithoutAddressesThePagesSaySo) {
    RunningProgram app({.cameras = {}});
    app.click("TopBarWin/Menu");
    app.click("DefSoftwareSettingList/Help");
    app.click("NoticePop/Got it");
    app.evaluate("Views.softwareSettings.open()");
    app.click("SettingLeftPane/About");
    EXPECT_TRUE(app.shows(AppSettings::getVersion() + "\n" +
                          app->translator.translateText("no_update_service_set_up")));
    EXPECT_FALSE(app.find("Privacy policy"));
    EXPECT_EQ(app.desktopRequests(), "");
}

TEST(ProgramUpdate, AFailedCheckIsToldUntilOneSucceeds) {
    ProgramWithCloud app({"fail.program=503"}, {});
    // The state alone would not prove that a check was made and failed, so a request must have
    // been seen as well.
    ASSERT_TRUE(eventually([&] {
        return !Cloudsim::requests("program").empty() &&
               app->updates.client().state() == ClientUpgradeTask::None;
    }));
    app.openAbout();
    const QString told =
        AppSettings::getVersion() + "\n" + app->translator.translateText("update_check_failed");
    EXPECT_TRUE(app.shows(told));
    Cloudsim::set({"fail.program="});
    app->updates.client().checkNewVersion();
    ASSERT_TRUE(eventually([&] { return app->updates.client().state() == ClientUpgradeTask::NoNew; }));
    EXPECT_TRUE(app.hides(told));
}

class UpdateRequests : public testing::Test {
protected:
    VersionInfo checkFirmware(quint16 productId) {
        std::optional<VersionInfo> result;
        service_.CheckNewFirmware({"S", "v1", productId, "@device:pnp:simulated"}, web_,
                                  [&](const VersionInfo& info) { result = info; });
        // If no answer comes, the failure is recorded here and the caller gets an empty result
        // instead of reading an optional without a value.
        EXPECT_TRUE(eventually([&] { return result.has_value(); }));
        return result.value_or(VersionInfo{});
    }

    /// Returns when the package has been downloaded and dealt with.
    void updateTexts() {
        // Earlier calls in the same test have left requests behind, so only a higher count shows
        // that this download was asked for.
        const std::size_t before = Cloudsim::requests("download").size();
        auto update = std::make_unique<TranslationUpdate>(web_, service_);
        update->CheckTranslationUpdate();
        EXPECT_TRUE(eventually([&] {
            return Cloudsim::requests("download").size() > before &&
                   web_.findChildren<QNetworkReply*>().isEmpty();
        }));
        update.reset();  // It waits for the unpacking.
        QCoreApplication::processEvents();
    }

    ScratchPc pc_;
    AppSettings settings_;
    Cloudsim cloud_;
    NetWorkManager web_;
    // Takes web_ in its constructor, so it has to be declared after it.
    UpdateService service_{web_};
};

TEST_F(UpdateRequests, AskForTheModelAndTakeTheNoteInTheUsersLanguage) {
    Cloudsim::set({"firmware=v1.0.0.1_build1", "firmware.4c04=v4.0.0.1_build1", "firmware.note=English"});
    // The note exists only in English, which a user of Japanese gets instead; with Simplified
    // Chinese the English note must not be shown.
    settings_.setCurLanguage("ja");
    const VersionInfo offer = checkFirmware(0x4C04);
    EXPECT_EQ(offer.version, "v4.0.0.1_build1");
    EXPECT_EQ(offer.note, "English");
    settings_.setCurLanguage("Chinese-Simplified");
    EXPECT_NE(checkFirmware(0x1234).note, "English");
    const auto requests = Cloudsim::requests("firmware");
    EXPECT_EQ(requests.at(0)["path"], "/app/v1/common/upgrade/ostrelvzt2gimbal_firmware");
    EXPECT_EQ(requests.at(0)["headers"]["x-device-serial"], "S");
    // The product id 0x1234 has no path of its own, so the general one is asked for.
    EXPECT_EQ(requests.at(1)["path"], "/app/v1/common/upgrade/ostrel_firmware");

    for (const char* fault :
         {"reply.firmware={\"code\": 1}", "fail.firmware=503", "fail.firmware=cut", "certificate=wrong"}) {
        Cloudsim::set({"reply.firmware=", "fail.firmware=", fault});
        EXPECT_FALSE(checkFirmware(0x4C04).success) << fault;
    }
}

TEST_F(UpdateRequests, AProgramOnOfferKeepsItsAddressWhenTheNextCheckFails) {
    Cloudsim::set({"fail.program=503"});
    ClientUpgradeTask task(service_);
    // Plays a successful answer straight into the task, so that it has an address to lose when the
    // real check below meets the 503.
    task.CheckNewCallBack({.success = true, .version = "9.0.0", .download_url = "https://a/setup"});
    task.checkNewVersion();
    ASSERT_TRUE(eventually([&] { return task.state() == ClientUpgradeTask::None; }));
    EXPECT_EQ(task.downloadUrl(), "https://a/setup");
}

TEST_F(UpdateRequests, TextsAreInstalledOnlyFromAWholePackage) {
    pc_.write("package/top/en-US.json", R"({"Got it": "Aye"})");
    const std::filesystem::path package = pc_.folder() / "texts.zip";
    ASSERT_TRUE(zip::ZipDirectory(pc_.folder() / "package", package));
    // The same archive with an entry that leads out of the folder.
    std::string evil = *files::read(package);
    // Both names are nine characters long, so the sizes and offsets in the archive stay right. The
    // loop replaces every occurrence, because a zip file holds an entry's name both before its
    // data and in the directory at its end.
    for (std::size_t at = 0; (at = evil.find("top/en-US", at)) != std::string::npos;)
        evil.replace(at, 9, "top/../US");
    pc_.write("evil.zip", evil);
    pc_.write("garbage.zip", "no archive");
    const QDir folder(PathHelper::GetTranslationDir());

    // The last name is written nowhere, so the cloud has no such file to send.
    for (const char* file : {"evil.zip", "garbage.zip", "missing.zip"}) {
        SCOPED_TRACE(file);
        Cloudsim::set({"texts=2.1", "texts.file=" + (pc_.folder() / file).string()});
        updateTexts();
        EXPECT_EQ(settings_.getTranslationVersion(), "");
        EXPECT_TRUE(folder.isEmpty());
        // Without its top folder the altered entry would be ../US.json and land beside the folder
        // of texts.
        EXPECT_FALSE(folder.exists("../US.json"));
    }

    // The version 2.1 is still set from the loop, so only the file changes. The top folder of the
    // package is left out when its files are installed.
    Cloudsim::set({"texts.file=" + package.string()});
    updateTexts();
    EXPECT_EQ(settings_.getTranslationVersion(), "2.1");
    EXPECT_EQ(folder.entryList(QDir::Files), QStringList{"en-US.json"});
    KorTranslator texts;
    ASSERT_TRUE(texts.loadLanguage("English"));
    EXPECT_EQ(texts.translateText("Got it"), "Aye");
}

}  // namespace

/*
 * Operates the log pages of the running program through clicks and keys, with simulated cameras
 * and a simulated cloud behind them. A run takes the camera's logs by turning the camera into a
 * disk, packs them with the logs of the chosen day and uploads the archive. The tests check the
 * pages against what the cloud received and against the state of the cameras, which come back as
 * cameras after being unplugged and plugged in.
 */
#include <QClipboard>
#include <QGuiApplication>

#include "desktop/common/files.h"
#include "foundation/files.h"
#include "platform/system/clock.h"
#include "support/cloudsim.h"
#include "support/command_output.h"
#include "support/running_program.h"

using namespace Webcam;
using namespace testing;

namespace {

void openLogPage(const RunningProgram& app) {
    app.evaluate("Views.softwareSettings.open()");
    app.click("SettingLeftPane/Logs");
}

TEST(LogPages, TheUserUploadsAllThreeKindsOfLogs) {
    RunningProgram app({.cameras = {"--camera", "4c01"}});
    // Only the first upload to the storage fails, which brings up "Try again". The archive and the
    // credentials checked below are therefore those of request 1, not 0.
    const Cloudsim cloud({"fail.storage=503*1"});
    for (const char* log :
         {"2026_01_02/a.log", "2026_01_10/b.log", "virtual_camera/service/service_2026_01_02.log"})
        files::replace((Helper::GetLogDir() + '/' + log).toStdString(), "a line");
    openLogPage(app);
    QMetaObject::invokeMethod(&app.item("GetLog/description"), "linkActivated", Q_ARG(QString, "mail"));
    EXPECT_THAT(app.desktopRequests().toStdString(), HasSubstr("mailto:support@"));
    app.click("GetLog/Upload logs");
    // The form offers the later of the two days at first; clicking it opens the list with the
    // earlier one.
    app.click("UploadLog/2026-01-10");
    app.click("DropDownEntry/2026-01-02");
    app.click("problemDescription");
    app.type("no picture");
    // The field already holds the 10 characters of "no picture", so this paste would make 501. It
    // is refused as a whole, not cut to what would fit.
    QGuiApplication::clipboard()->setText(QString(491, 'x'));
    app.press(Qt::Key_V, Qt::ControlModifier);
    EXPECT_TRUE(app.shows("UploadLogForm") &&
                app.item("problemDescription").property("text") == "no picture");
    app.click("submitLogs");

    app.click("UploadLog/Try again");
    app.click("UploadLog/Copy the log ID");
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "LOG-100001");
    const std::string archive = Cloudsim::requests("storage").at(1)["file"];
    // The grep drops the entries of folders. b.log is missing because it belongs to the other day,
    // and the service log has lost its inner "service" folder.
    EXPECT_EQ(commandOutput("unzip -Z1 " + archive + " | grep -v '/$' | sort"),
              "client/a.log\nfw_log/COMMON.txt\nvirtual_camera/service_2026_01_02.log\n");
    EXPECT_THAT(Cloudsim::requests("credentials").at(1).value("body", ""), HasSubstr("no picture"));
    app.click("UploadLog/Close");
    EXPECT_TRUE(app.shows("NoticePop/Got it")) << "the camera is still a disk";
}

TEST(LogPages, CancellingBringsTheFormBackAndClosingCancels) {
    RunningProgram app({.cameras = {"--camera", "4c06", "--camera", "4c05"}});
    // No run can get past the credentials, so each one lasts until it is cancelled.
    const Cloudsim cloud({"fail.credentials=hang"});
    openLogPage(app);
    app.click("GetLog/Upload logs");
    app.click("submitLogs");
    // Each of the first two runs turns one camera into a disk, so the count goes to 1 here and to
    // 0 after the second submit.
    EXPECT_TRUE(eventually([&] { return app->cameras.cameraSize() == 1; }));
    app.click("UploadLog/Cancel");
    app.click("submitLogs");
    EXPECT_TRUE(eventually([&] { return app->cameras.cameraSize() == 0; }));
    app.click("UploadLog/Cancel");
    app.click("submitLogs");
    app.click("UploadLog/Close");
    app.click("NoticePop/Got it");
    // Both cameras were disks already when the third run began, so it had no camera to take logs
    // from.
    EXPECT_FALSE(app->logUploader.property("hasDeviceLog").toBool());
    EXPECT_TRUE(eventually([&] { return app->logUploader.errCode() == 4; }));

    // The ASSERT leaves only this lambda: a failure is recorded, but the test goes on.
    const auto plugInAgain = [&] {
        Camsim::tell({"unplug", app.serial()});
        Camsim::tell({"plug", app.serial()});
        ASSERT_TRUE(eventually([&] { return app->cameras.cameraSize() == 1; }));
    };
    plugInAgain();
    app.click("GetLog/Upload logs");
    app.click("submitLogs");
    EXPECT_TRUE(eventually([&] { return app->cameras.cameraSize() == 0; }));
    // With the camera back before the form is closed, there is nothing left to ask of the user, so
    // no notice may appear.
    plugInAgain();
    app.click("UploadLog/Close");
    EXPECT_FALSE(app.find("NoticePop")) << "the camera has its picture back";
}

TEST(LogPages, ACameraWhoseDiskNeverShowsFailsTheRunButNotTheNextTry) {
    RunningProgram app;
    const Cloudsim cloud;
    Camsim::tell({"set", app.serial(), "fail.A17=1"});
    openLogPage(app);
    app.click("GetLog/Upload logs");
    {
        // Shortens the wait for the disk. The block ends before the next try, which runs at normal
        // speed.
        const platform::clock::Faster faster(20);
        app.click("submitLogs");
        EXPECT_TRUE(eventually([&] { return app->logUploader.errCode() == 2; }));
    }
    // The progress stays at the step where the run gave up, unlike after a failed upload, which
    // sets it to 0.
    EXPECT_EQ(app->logUploader.progress(), 5);
    EXPECT_TRUE(app->logUploader.err().contains("disk didn't show up"));
    EXPECT_FALSE(app->logUploader.property("hasDeviceLog").toBool()) << "the camera has kept its picture";
    app.click("UploadLog/Try again");
    EXPECT_TRUE(app.shows("UploadLog/Copy the log ID"));
}

// No Cloudsim is created here, so the upload can't be submitted, and the user is left with the log
// folder and the camera's own disk.
TEST(LogPages, WithoutAServiceTheLogsAreStillToBeHad) {
    RunningProgram app;
    openLogPage(app);
    app.screenshot("logs");
    app.click("GetLog/Open the log folder");
    EXPECT_THAT(app.desktopRequests().toStdString(), HasSubstr("/log"));
    // Without a service the text must not contain a link.
    EXPECT_THAT(app.item("GetLog/description").property("text").toString().toStdString(),
                AllOf(HasSubstr("to customer service,"), Not(HasSubstr("href"))));

    app.click("GetLog/Upload logs");
    EXPECT_FALSE(app.item("submitLogs").isEnabled());
    app.screenshot("logs_without_service");
    app.click("UploadLog/Close");

    app.click("GetLog/Get the camera's logs");
    app.click("CameraLogPop/" + app->translator.translateText("pop_confirm"));
    // The simulated PC mounts the camera as drive E, a folder under disks.
    EXPECT_TRUE(eventually([&] { return std::filesystem::exists(app.pc().pc() / "disks/E/LOG"); }));
    EXPECT_TRUE(app.shows("NoticePop/The camera's logs are on the disk OSTREL 2 PRO, in the folder LOG"));
    Camsim::tell({"unplug", app.serial()});
    Camsim::tell({"plug", app.serial()});
    EXPECT_TRUE(app.hides("NoticePop"));
}

}  // namespace

/*
 * Runs the program against simulated cameras and a simulated cloud, and follows firmware from the
 * offer through the download into the camera. The usual path is to wait for FoundNew, download
 * until Downloaded and then install, either by clicks in the windows or by calls on the task.
 * QuickUpgrade shortens the waits for a camera that changes its mode. Results are read from the
 * windows, from the simulated camera's own state and from the requests that the cloud has seen.
 * The last test upgrades from a local file through the developer panel instead.
 */
#include <QSignalSpy>

#include "desktop/camera/device/camera_link.h"
#include "desktop_updates/program_with_cloud.h"
#include "foundation/files.h"
#include "foundation/log.h"
#include "platform/system/clock.h"

using namespace Webcam;
using Task = FirmwareUpgradeTask;
using testing::ElementsAre;

namespace {

const std::string kOld = "v3.3.0.0_build1";
const std::string kNew = "v3.3.0.1_build1";
const QString kPop = "FirmwareUpdateProgressPop/";
/// How much faster than a real one a camera changes its mode, and the program waits for that.
constexpr int kPace = 10;

// Asks the simulator anew on each call, so it can be used as a condition that is waited for.
nlohmann::json stateOf(const std::string& serial) {
    return nlohmann::json::parse(Camsim::tell({"state", serial}));
}

std::string md5Of(const QByteArray& content) {
    return QCryptographicHash::hash(content, QCryptographicHash::Md5).toHex().toStdString();
}

// Returns nothing both for an absent file and for one that can't be opened; a test takes the empty
// result as the sign that the program has removed the image.
QByteArray storedImage(quint16 productId) {
    QFile file(AppSettings::GetFirmwareFilePath(productId));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

[[nodiscard]] bool reaches(RunningProgram& app, Task::State state) {
    return eventually([&] { return app->updates.firmware().state() == state; });
}

// Keeps the order of the events but drops their properties and every name without the ending
// "_firmware", so clicks and other reports don't disturb the comparison.
std::vector<std::string> firmwareEvents(const QSignalSpy& reported) {
    std::vector<std::string> names;
    for (const QVariantList& event : reported)
        if (event[0].toString().endsWith("_firmware")) names.push_back(event[0].toString().toStdString());
    return names;
}

// Speeds up the camera and the program's own waits by the same factor, so that neither side gives
// up on the other too early. The member is built before the constructor's body runs, so the
// program is already fast when the camera is told. No destructor takes the camera's settings back,
// so they outlast the object.
class QuickUpgrade {
public:
    explicit QuickUpgrade(const std::string& serial) {
        Camsim::tell({"set", serial, "strict=1", "clock=" + std::to_string(kPace)});
    }

private:
    platform::clock::Faster faster_{kPace};
};

TEST(FirmwareUpdate, GoesFromTheRedDotIntoTheCamera) {
    // The limited rate makes the download last long enough for more than one progress signal,
    // which a check below needs.
    ProgramWithCloud app({"firmware=" + kNew, "rate.download=8000000"});
    Task& task = app->updates.firmware();
    QList<double> downloaded;
    QObject::connect(&task, &Task::downloadProgressChanged, [&] { downloaded += task.downloadProgress(); });
    QSignalSpy events(&app->events, &EventTracker::reported);
    ASSERT_TRUE(app.shows("TopBarWin/redDot"));
    app.openAbout();
    app.scrollAndClick("CameraCard/Update now");
    ASSERT_TRUE(app.shows(kPop + "Install"));
    EXPECT_GT(downloaded.size(), 1);
    EXPECT_TRUE(std::ranges::is_sorted(downloaded));
    // The hash is taken now because the stored image is deleted once the camera has been updated.
    const std::string image = md5Of(storedImage(0x4C06));
    {
        const QuickUpgrade quick(app.serial());
        app.click(kPop + "Install");
        ASSERT_TRUE(app.shows(kPop + "The firmware is updated"));
    }
    EXPECT_EQ(stateOf(app.serial())["image_md5"], image);
    // The camera leaves the list while it restarts, so its version is compared only after it has
    // come back.
    ASSERT_TRUE(eventually([&] { return app->cameras.camera() && task.curVersion().toStdString() == kNew; }));
    EXPECT_TRUE(app.hides("TopBarWin/redDot"));
    EXPECT_TRUE(storedImage(0x4C06).isEmpty());
    app.click(kPop + "Got it");

    // The last one is sent only if the camera is in the list again by then.
    std::vector<std::string> told = firmwareEvents(events);
    if (told.back() == "finish_update_firmware") told.pop_back();
    EXPECT_THAT(told,
                ElementsAre("start_download_firmware", "finish_download_firmware", "start_update_firmware"));
}

TEST(FirmwareUpdate, InstallsTheDriverThatThePcLacks) {
    ProgramWithCloud app({"firmware=" + kNew});
    Task& task = app->updates.firmware();
    ASSERT_TRUE(reaches(app, Task::FoundNew));
    task.downloadFirmware();
    app.evaluate("Views.upgradeWin.open()");
    ASSERT_TRUE(app.shows(kPop + "Install"));
    const std::string image = md5Of(storedImage(0x4C06));
    // Camera and program both run 40 times as fast here, which turns the two minutes of trying
    // into three seconds.
    Camsim::tell({"set", app.serial(), "driver=0", "clock=40"});
    const platform::clock::Faster faster(40);  // The driver is installed after two minutes of trying.
    app.click(kPop + "Install");
    ASSERT_TRUE(app.shows(kPop + "The firmware is updated"));
    EXPECT_EQ(stateOf(app.serial())["image_md5"], image);
    // The scratch PC has its driver store in a plain folder, so an installed driver shows up as a
    // file.
    EXPECT_TRUE(std::filesystem::exists(app.pc().pc() / "driver_store/Amba_SIMPLE_Class.inf"));
}

TEST(FirmwareUpdate, ADownloadThatFailsLeavesNothingToInstall) {
    ProgramWithCloud app({"firmware=" + kNew});
    ASSERT_TRUE(reaches(app, Task::FoundNew));
    for (const char* fault :
         {"firmware.damaged=1", "fail.download=cut", "fail.download=206", "certificate=wrong"}) {
        SCOPED_TRACE(fault);
        // The two empty values clear the fault of the round before, and the new fault comes last
        // so that it isn't cleared by them. The certificate needs no clearing in the loop because
        // it is the last fault; that is done after the loop.
        Cloudsim::set({"firmware.damaged=", "fail.download=", fault});
        app->updates.firmware().downloadFirmware();
        app.evaluate("Views.upgradeWin.open()");
        ASSERT_TRUE(app.shows(kPop + "The download failed"));
        EXPECT_FALSE(app->updates.firmware().checkFileValid());
        app.click(kPop + "Got it");
    }

    // An image that was damaged on the disk is refused too, and then downloaded anew.
    Cloudsim::set({"certificate="});
    app->updates.firmware().downloadFirmware();
    ASSERT_TRUE(reaches(app, Task::Downloaded));
    // The file is cut after the download was accepted, so the state still says Downloaded and only
    // another look at the file itself, at the time of the upgrade, can notice the damage.
    ASSERT_TRUE(QFile::resize(AppSettings::GetFirmwareFilePath(0x4C06), 1000));
    app->updates.firmware().upgradeFirmware();
    ASSERT_TRUE(reaches(app, Task::UpgradeFailed));
    // The refusal comes before the camera is told to change its mode, so it is still on the bus as
    // a camera.
    EXPECT_EQ(stateOf(app.serial())["bus"], "camera");

    // The camera is pulled out before all has arrived.
    Cloudsim::set({"fail.download=hang"});
    app->updates.firmware().downloadFirmware();
    EXPECT_EQ(app->updates.firmware().state(), Task::Downloading);
    app.evaluate("Views.upgradeWin.open()");
    ASSERT_TRUE(app.shows(kPop + "Cancel"));
    Camsim::tell({"unplug", app.serial()});
    EXPECT_TRUE(app.shows("The firmware's download has ended because the camera was unplugged"));
    EXPECT_TRUE(app.hides("FirmwareUpdateProgressPop"));
    app.screenshot("unplugged_during_download");
}

TEST(FirmwareUpdate, IsNeverInstalledByAClickThatWasToCancelIt) {
    ProgramWithCloud app({"firmware=" + kNew, "fail.download=hang"});
    ASSERT_TRUE(reaches(app, Task::FoundNew));
    // Starts a download, opens the window and returns the button's place in scene coordinates, so
    // that rectangles measured at different moments can be compared.
    const auto placeDuringDownload = [&](const char* button) {
        app->updates.firmware().downloadFirmware();
        app.evaluate("Views.upgradeWin.open()");
        const QQuickItem& item = app.item(kPop + button);
        return item.mapRectToScene(item.boundingRect());
    };
    const QRectF cancel = placeDuringDownload("Cancel");
    app.click(kPop + "Cancel");
    // The second download has to go through, or the window would not get to show Install.
    Cloudsim::set({"fail.download="});
    // If the places overlapped, a click aimed at Cancel just as the download ends would start the
    // installation.
    EXPECT_FALSE(placeDuringDownload("Install").intersects(cancel));
}

TEST(FirmwareUpdate, AnImportantOneWaitsForTheQuestionAboutUsageDataAndTheGuide) {
    ProgramWithCloud app({"firmware=" + kNew, "firmware.important=1"}, {"--camera", "4c06"}, true);
    ASSERT_TRUE(app.shows("CollectUserDataPop"));
    ASSERT_TRUE(reaches(app, Task::FoundNew));
    // The offer is known by now, so it is the open question alone that holds its window back;
    // after the answer the guide does the same.
    EXPECT_FALSE(app.find("UpdateVersionInfoWin"));
    app.click("CollectUserDataPop/Agree");
    EXPECT_TRUE(app.shows("OpenBeginGuide"));
    EXPECT_FALSE(app.find("UpdateVersionInfoWin"));
    app.click("OpenBeginGuide/Close");  // One that the user hasn't ended is offered again.
    app.click("UpdateVersionInfoWin/Not now");
    ASSERT_TRUE(app.hides("UpdateVersionInfoWin"));

    // Closing the guide brought up the offer the first time. Going through it once more shows that
    // the offer stays away after "Not now".
    app.evaluate("Views.beginnerGuide.open()");
    ASSERT_TRUE(app.shows("OpenBeginGuide"));
    app.evaluate("Views.beginnerGuide.close()");
    ASSERT_TRUE(app.hides("OpenBeginGuide"));
    // A window that must not appear can't be waited for, so the program gets a tenth of a second
    // in which it could wrongly open it.
    QTest::qWait(100);
    EXPECT_FALSE(app.find("UpdateVersionInfoWin")) << "it was put off for a day";
}

TEST(FirmwareUpdate, AnImportantOneInstallsItselfUnlessItsDownloadWasCancelled) {
    ProgramWithCloud app({"firmware=" + kNew, "firmware.important=1", "fail.download=hang"});
    Task& task = app->updates.firmware();
    app.click("UpdateVersionInfoWin/Update now");
    // The request must have reached the cloud first, or the click would cancel a download that has
    // not really begun.
    ASSERT_TRUE(eventually([] { return Cloudsim::requests("download").size() == 1; }));
    app.click(kPop + "Cancel");
    EXPECT_EQ(task.state(), Task::FoundNew);
    // Replies are children of the network manager, so an empty list shows that the transfer itself
    // has ended and not just the state changed.
    EXPECT_TRUE(eventually([&] { return app->web.findChildren<QNetworkReply*>().isEmpty(); }));

    Cloudsim::set({"fail.download="});
    task.checkNew();
    app.click("UpdateVersionInfoWin/Not now");
    // After "Not now" another check still finds the version but no longer opens the window.
    task.checkNew();
    ASSERT_TRUE(reaches(app, Task::FoundNew));
    EXPECT_FALSE(app.find("UpdateVersionInfoWin"));

    const QuickUpgrade quick(app.serial());
    // Only the download is asked for and nobody clicks Install: an important version goes on into
    // the camera by itself, now that its download isn't cancelled.
    task.downloadFirmware();
    EXPECT_TRUE(eventually([&] { return stateOf(app.serial())["firmware"] == kNew; }));
}

TEST(FirmwareUpdate, APulledPlugIsToldAndTheNextTryWorks) {
    ProgramWithCloud app({"firmware=" + kNew});
    Task& task = app->updates.firmware();
    ASSERT_TRUE(reaches(app, Task::FoundNew));
    task.downloadFirmware();
    app.evaluate("Views.upgradeWin.open()");
    ASSERT_TRUE(reaches(app, Task::Downloaded));
    {
        const QuickUpgrade quick(app.serial());
        // The delay stretches the upload, so that there is time to disturb it and to pull the plug
        // while it runs.
        Camsim::tell({"set", app.serial(), "delay.usb_out=500"});
        app.click(kPop + "Install");
        ASSERT_TRUE(reaches(app, Task::Uploading));
        task.downloadFirmware();
        task.upgradeFirmware();
        EXPECT_EQ(task.state(), Task::Uploading) << "nothing disturbs an upgrade";
        Camsim::tell({"unplug", app.serial()});
        ASSERT_TRUE(app.shows(kPop + "The update failed"));
        EXPECT_EQ(app->settings.firmwareSentTo(), "") << "the next start would ask for the camera once more";
    }
    // The program must have noticed the loss before the plug goes back in, or the return would not
    // count as a new arrival.
    ASSERT_TRUE(eventually([&] { return !app->cameras.camera(); }));
    Camsim::tell({"set", app.serial(), "delay.usb_out=0"});
    Camsim::tell({"plug", app.serial()});
    EXPECT_TRUE(app.hides("FirmwareUpdateProgressPop"));
    // The image outlives the failed upgrade, so the task returns to Downloaded and not to
    // FoundNew. The single download request counted at the end confirms that the second try used
    // the same file.
    ASSERT_TRUE(reaches(app, Task::Downloaded));
    EXPECT_EQ(stateOf(app.serial())["firmware"], kOld);

    // The first speed-up ended with its block, so the second try needs its own.
    const QuickUpgrade quick(app.serial());
    task.upgradeFirmware();
    EXPECT_TRUE(eventually([&] { return stateOf(app.serial())["firmware"] == kNew; }));
    EXPECT_EQ(Cloudsim::requests("download").size(), 1);
}

TEST(FirmwareUpdate, ACameraThatWasLeftWhenTheProgramEndedComesBackWithTheNextStart) {
    ProgramWithCloud app({"firmware=" + kNew});
    ASSERT_TRUE(reaches(app, Task::FoundNew));
    app->updates.firmware().downloadFirmware();
    ASSERT_TRUE(reaches(app, Task::Downloaded));
    const QuickUpgrade quick(app.serial());
    // With this fault the camera does change its mode but doesn't get through the upgrade, so it
    // is left on the vendor bus when the program ends.
    Camsim::tell({"set", app.serial(), "fail.usb4=1"});
    app->updates.firmware().upgradeFirmware();
    app->updates.installer()
        .waitUntilSent();  // No event loop runs meanwhile, so nobody hears of the failure.
    ASSERT_EQ(stateOf(app.serial())["bus"], "vendor");

    Camsim::tell({"set", app.serial(), "fail.usb4=0"});
    // The settings still name the camera that the firmware was sent to, since the failure was not
    // heard of. The new start can therefore offer the update again, although the device is not on
    // the bus as a camera.
    app.restart();
    app.click("UpdateVersionInfoWin/Update now");
    app.click(kPop + "Install");
    EXPECT_TRUE(app.shows(kPop + "The firmware is updated"));
    EXPECT_EQ(app->settings.firmwareSentTo(), "");
}

TEST(FirmwareUpdate, TheProgramsEndCanWaitUntilTheCameraHasItsImage) {
    ProgramWithCloud app({"firmware=" + kNew});
    Task& task = app->updates.firmware();
    ASSERT_TRUE(reaches(app, Task::FoundNew));
    task.downloadFirmware();
    ASSERT_TRUE(reaches(app, Task::Downloaded));
    const std::string image = md5Of(storedImage(0x4C06));
    const QuickUpgrade quick(app.serial());
    task.upgradeFirmware();
    app->updates.installer().waitUntilSent();  // No event loop runs meanwhile.
    // Looks at the key in the startup file itself, because that is where the next start finds out
    // whether a camera was left behind.
    EXPECT_EQ(QSettings(AppSettings::GetStartupIniFile(), QSettings::IniFormat)
                  .value("update/firmware_sent_to")
                  .toString(),
              "")
        << "the next start needn't look for the camera";
    EXPECT_EQ(stateOf(app.serial())["image_md5"], image);
    // The installer counts as busy until the event loop runs again and its end can be handled,
    // which happens during this wait.
    EXPECT_TRUE(eventually([&] { return !app->updates.installer().busy(); }));
}

TEST(FirmwareUpdate, EachOfTwoModelsGetsItsOwnImage) {
    ProgramWithCloud app({"firmware.4c03=" + kNew, "firmware.4c06=v3.4.0.0_build1"},
                         {"--camera", "4c03", "--camera", "4c06"});
    ASSERT_TRUE(eventually([&] { return app->cameras.cameraSize() == 2; }));
    Task& task = app->updates.firmware();
    ASSERT_TRUE(reaches(app, Task::FoundNew));
    // With two cameras the index is 0 or 1, so 1 minus the active index is the other one.
    const auto other = app->cameras.GetCameraByIndex(1 - app->cameras.cameraIdx());
    const quint16 activeModel = app.camera().link().productId;
    const quint16 otherModel = other->link().productId;
    // The simulated image carries its model as text, in lower-case hexadecimal: 0x4C03 gives " for
    // 4c03".
    const auto nameOf = [](quint16 model) { return " for " + QByteArray::number(model, 16); };

    // The answer for the other camera comes last.
    QSignalSpy answers(&task, &Task::enableNewVersion);
    app.openAbout();
    ASSERT_TRUE(eventually([&] { return !answers.isEmpty(); }));
    // The newest answer belongs to the other camera, yet the download must fetch the image of the
    // active one.
    task.downloadFirmware();
    ASSERT_TRUE(reaches(app, Task::Downloaded));
    EXPECT_TRUE(storedImage(activeModel).contains(nameOf(activeModel)));

    app.scrollAndClick(other->displayName());
    app.click("About/CameraCard/Update now");
    ASSERT_TRUE(app.shows(kPop + "Install"));
    EXPECT_TRUE(app.find(kPop + other->displayName())) << "the window behind it shows the active camera";
    const QByteArray image = storedImage(otherModel);
    EXPECT_TRUE(image.contains(nameOf(otherModel)));
    const std::string serial = other->serialNum().toStdString();
    const QuickUpgrade quick(serial);
    const QSignalSpy events(&app->events, &EventTracker::reported);
    const QSignalSpy notices(&app->cameras, &CameraZeruzezera::showToast);
    const QSignalSpy lost(&app->microphones, &AudioZeruzezera::audioInputLostDuringRecording);
    // Tries one place after another until the selected microphone's id contains the serial of the
    // camera to be upgraded. The upgrade then takes away the very microphone in use, which the
    // checks on the lost signal and the notices rely on.
    for (int place = 0; app->microphones.selectedDevice().id.find(serial) == std::string::npos; ++place)
        app->microphones.setAudioDeviceIndex(place);
    app.click(kPop + "Install");
    ASSERT_TRUE(app.shows(kPop + "The firmware is updated"));
    EXPECT_EQ(lost.size(), 1);
    EXPECT_EQ(notices.size(), 0) << "the microphone comes back by itself";
    EXPECT_EQ(stateOf(serial)["image_md5"], md5Of(image));
    EXPECT_THAT(firmwareEvents(events), ElementsAre("start_update_firmware", "finish_update_firmware"));
    // The active camera has received no image, so the upgrade went only to the one whose card was
    // clicked.
    EXPECT_EQ(stateOf(app.camera().serialNum().toStdString())["image_md5"], "");
}

TEST(FirmwareUpdate, WhatSimulatedServicesOfferIsKeptFromRealCameras) {
    ProgramWithCloud app({"firmware=" + kNew});
    // Stays without a value until the callback runs, so that no answer yet can be told from an
    // answer without success.
    std::optional<VersionInfo> answer;
    UpdateService service(app->web);
    QObject receiver;
    service.CheckNewFirmware(
        {.product_id = 0x4C06, .display_name = "usb#vid_2e1a&pid_4c06&mi_00#1-1&0&0&0000#"}, receiver,
        [&](const VersionInfo& result) { answer = result; });
    ASSERT_TRUE(eventually([&] { return answer.has_value(); }));
    EXPECT_FALSE(answer->success);
    EXPECT_TRUE(answer->download_url.isEmpty());

    // The image stays on the disk, and the maker's real service may offer the same version one day.
    Task& task = app->updates.firmware();
    ASSERT_TRUE(reaches(app, Task::FoundNew));
    task.downloadFirmware();
    ASSERT_TRUE(reaches(app, Task::Downloaded));
    // The reply now names the same version as the stored image but gives nothing else. A check
    // that compared versions alone would accept the file, which must not happen here.
    Cloudsim::set({R"(reply.firmware={"data":{"appVersion":{"version":")" + kNew + R"("}}})"});
    task.checkNew();
    EXPECT_TRUE(reaches(app, Task::FoundNew));
    EXPECT_FALSE(task.checkFileValid());
}

TEST(DeveloperPanel, SwitchesSettingsAndUpgradesOnlyFromAWholeFile) {
    RunningProgram app({.prepare = [](const ScratchPc&, AppSettings& settings) {
        // Writes out what the settings still hold before a second QSettings object changes the
        // same file. All this happens before the program starts, so it finds the panel enabled.
        settings.sync();
        QSettings(AppSettings::GetStartupIniFile(), QSettings::IniFormat).setValue("enable_develop", true);
    }});
    app.click("TopBarWin/Menu");
    app.click("DefSoftwareSettingList/Developer panel");
    app.click("切换测试服务器环境/CustomSwitch");
    EXPECT_TRUE(app->settings.getUseTestServer());
    EXPECT_TRUE(app.shows("developPage/50 ms")) << "the delay of the audio's alignment";
    app->develop.setShowTrackingRectInApp(true);
    EXPECT_THAT(Camsim::tell({"commands", app.serial()}), testing::HasSubstr("A8 02"));
    app->develop.setShowTrackingRectInApp(false);

    // Two people, parted by a semicolon and with four numbers each, which is why two rectangles
    // are expected.
    Camsim::tell({"set", app.serial(), "people=0.1,0.2,0.2,0.4;0.6,0.2,0.2,0.4"});
    app->develop.setShowAlgoDetectTrackingRect(true);
    EXPECT_TRUE(eventually([&] { return app.camera().drawRects().size() == 2; }));
    app->develop.setShowAlgoDetectTrackingRect(false);
    EXPECT_TRUE(eventually([&] { return app.camera().drawRects().isEmpty(); }));
    app.click("显示调试UI/CustomSwitch");
    EXPECT_TRUE(app.shows("debugInfo"));
    const std::string log = app.pc().folder() / "log";
    qelog::OpenLogFile(log, false);
    app.click("打印帧率/CustomSwitch");
    // While the file can't be read yet, the empty text simply doesn't contain the words and the
    // wait goes on.
    EXPECT_TRUE(
        eventually([&] { return files::read(log).value_or("").find("frames a second") != log.npos; }));

    const QByteArray content(100'000, 'f');
    // A whole file ends with the 16 raw bytes of the MD5 of all that precedes them, here 100000
    // bytes of content and 100016 in total.
    const QByteArray image = content + QCryptographicHash::hash(content, QCryptographicHash::Md5);
    app.pc().write("whole.bin", image.toStdString());
    // One more byte in front leaves the hash at the end unchanged, but it no longer fits what
    // stands before it.
    app.pc().write("damaged.bin", "x" + image.toStdString());
    QQuickItem& page = app.item("developPage");
    // Scrolls to the very end, which is the content's height less the visible height, so that the
    // Update button can be clicked.
    page.setProperty("contentY", page.property("contentHeight").toDouble() - page.height());
    const auto upgradeFrom = [&](const char* file) {
        app.item("firmwarePath")
            .setProperty("text", QUrl::fromLocalFile((app.pc().folder() / file).c_str()).toString());
        app.click("developPage/Update");
    };
    upgradeFrom("damaged.bin");
    app.item("Update failed").window()->close();
    // The damaged file was turned down before the camera was told to change its mode.
    EXPECT_EQ(stateOf(app.serial())["bus"], "camera");

    const QuickUpgrade quick(app.serial());
    upgradeFrom("whole.bin");
    EXPECT_TRUE(app.shows("The firmware was updated"));
    // The hash covers the whole file with its 16 trailing bytes, so the camera was sent the file
    // unaltered.
    EXPECT_EQ(stateOf(app.serial())["image_md5"], md5Of(image));

    // The camera has to be back in the list after its upgrade before it can be sent into storage
    // mode.
    ASSERT_TRUE(eventually([&] { return app->cameras.camera() != nullptr; }));
    app->develop.enterStorageMode();
    EXPECT_TRUE(eventually([&] { return stateOf(app.serial())["bus"] == "disk"; }));
}

}  // namespace

/*
 * These tests run the list of cameras against several simulated ones and check which camera is
 * active as they come, go, restart, fail or fall silent. The simulator is started first, then
 * lookFor() begins the search and waits until the expected number is listed. After that, plugging
 * reaches the list through the system's notices, as in the program. The camera used last is kept
 * in the records, so a test that depends on it stores it before the search. Resets and the rows
 * for the views are covered too.
 */
#include <QElapsedTimer>
#include <QSignalSpy>
#include <QTest>
#include <functional>
#include <memory>
#include <thread>

#include <gtest/gtest.h>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_reports.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/settings/virtual_cam_params.h"
#include "platform/devices/device_events.h"
#include "support/camsim.h"
#include "support/patience.h"
#include "support/scratch_pc.h"

using namespace Webcam;

namespace {

/// The cameras as the program has them, with the system's notices of plugging.
class ConnectedCameras : public testing::Test {
protected:
    // The search goes on after the call returns, so this waits for exactly this number of cameras.
    // A camera that is still being read doesn't count.
    void lookFor(int count) {
        cameras.onRefreshingCameras();
        ASSERT_TRUE(eventually([&] { return cameras.cameraSize() == count; }));
    }
    QStringList serials() const {
        QStringList all;
        for (const CameraKorva* camera : cameras.cameraList())
            all.append(camera->serialNum());
        return all;
    }
    // Stores the serial as if an earlier run had used it, so it has to come before lookFor().
    void haveUsed(const QString& serial) { records.SetLastUsed(*records.GetParam({}, serial)); }
    // Empty while no camera is active, so the tests can ask at any moment.
    QString activeSerial() const { return cameras.camera() ? cameras.camera()->serialNum() : QString(); }

    // Members are built in this order and destroyed in reverse. The scratch PC is there before the
    // settings and records are made, and the watch ends before the list that it calls.
    const ScratchPc pc;
    AppSettings settings;
    EventTracker events;
    VirtualCamParams records;
    CameraZeruzezera cameras{records};
    // The notice is only queued here. onDeviceChanged then runs from the event loop on the list's
    // own thread, wherever the notice came from.
    std::unique_ptr<platform::DeviceWatch> watch = platform::DeviceWatch::create([this] {
        QMetaObject::invokeMethod(&cameras, &CameraZeruzezera::onDeviceChanged, Qt::QueuedConnection);
    });
};

TEST_F(ConnectedCameras, HaveAnActiveOneAndAnotherWhileItIsAway) {
    const Camsim camsim({"--camera", "4c06:B001", "--camera", "4c04:A001"});
    settings.setHotkeyDeviceName(1, "Desk");
    // A view asks for cameras as soon as it hears of them.
    QObject::connect(&cameras, &CameraZeruzezera::cameraListChanged, &cameras,
                     [this] { EXPECT_EQ(cameras.GetCameraByIndex(0).get(), cameras.cameraList().value(0)); });
    QSignalSpy switched(&cameras, &CameraZeruzezera::cameraChanged);
    lookFor(2);
    // The list is sorted by serial: B001 was named first at the start, yet A001 has place 0.
    EXPECT_EQ(serials(), QStringList({"A001", "B001"}));
    EXPECT_EQ(activeSerial(), "A001");
    EXPECT_EQ(cameras.cameraIdx(), 0);
    EXPECT_EQ(cameras.GetCameraBySerial("B001")->displayName(), "Desk");
    // Kept only to be compared later, which shows that the same object is still in the list.
    const CameraKorva* const second = cameras.cameraList()[1];

    QElapsedTimer clock;
    clock.start();
    Camsim::tell({"unplug", "A001"});
    ASSERT_TRUE(eventually([&] { return activeSerial() == "B001"; }));
    RecordProperty("milliseconds_to_the_next_camera", static_cast<int>(clock.elapsed()));
    // B001 has moved up from place 1 to place 0.
    EXPECT_EQ(cameras.cameraIdx(), 0);
    EXPECT_NE(cameras.camera()->displayName(), "Desk") << "the name belongs to the place";

    Camsim::tell({"plug", "A001"});
    ASSERT_TRUE(eventually([&] { return cameras.cameraSize() == 2; }));
    EXPECT_EQ(serials(), QStringList({"A001", "B001"}));
    EXPECT_EQ(cameras.cameraList()[1], second) << "neither replaced nor read again";
    EXPECT_EQ(cameras.cameraIdx(), 0);
    // To A001 at the start, to B001 while A001 was away, and back to A001.
    EXPECT_EQ(switched.count(), 3);

    // With two cameras there is no place 2, so the choice is ignored.
    cameras.setCameraIdx(2);
    EXPECT_EQ(activeSerial(), "A001");
    cameras.setCameraIdx(1);
    EXPECT_EQ(activeSerial(), "B001");

    for (const char* serial : {"A001", "B001"})
        Camsim::tell({"unplug", serial});
    ASSERT_TRUE(eventually([&] { return !cameras.camera(); }));
    EXPECT_EQ(cameras.cameraIdx(), -1);
}

// A camera that the user has chosen comes back as soon as it is plugged in, unless another one has
// been kept or a call is using one. The steps build on each other, so their order matters.
TEST_F(ConnectedCameras, GoOnWithTheOneThatWasUsedLast) {
    const Camsim camsim({"--camera", "4c06:A001", "--camera", "4c04:B001", "--camera", "4c05:C001"});
    lookFor(3);
    cameras.setCameraIdx(1);

    // The records are written in the background. The second set below reads the same file, so it
    // has to be complete.
    records.awaitFile();
    VirtualCamParams stored;
    // A second list with its own records plays the next start of the program, while the first one
    // goes on.
    CameraZeruzezera nextStart(stored);
    QString expected;
    QObject::connect(&nextStart, &CameraZeruzezera::cameraExpected, &nextStart,
                     [&](const CameraLink& camera) { expected = camera.serial; });
    nextStart.onRefreshingCameras();
    ASSERT_TRUE(eventually([&] { return nextStart.camera(); }));
    EXPECT_EQ(nextStart.camera()->serialNum(), "B001");
    EXPECT_EQ(expected, "B001") << "its picture would be opened, and closed again";

    // Waits until the list has followed, so that each step begins from a known state.
    const auto plug = [&](const char* verb, const char* serial, int count) {
        Camsim::tell({verb, serial});
        ASSERT_TRUE(eventually([&] { return cameras.cameraSize() == count; }));
    };
    plug("unplug", "B001", 2);
    EXPECT_EQ(activeSerial(), "A001");
    plug("unplug", "A001", 1);
    plug("plug", "A001", 2);
    EXPECT_EQ(activeSerial(), "A001");
    plug("plug", "B001", 3);
    EXPECT_EQ(activeSerial(), "B001") << "the others only stood in for it";

    plug("unplug", "B001", 2);
    cameras.keepCamera();
    plug("plug", "B001", 3);
    EXPECT_EQ(activeSerial(), "A001") << "it is in use now";

    plug("unplug", "A001", 2);
    std::vector<korva::vcam::CameraId> call{{.sn = "B001"}};
    // The list gets a function rather than a copy, so clearing call further down is enough to end
    // the call.
    cameras.setCall([&] { return call; });
    plug("plug", "A001", 3);
    EXPECT_EQ(activeSerial(), "B001") << "the call keeps it";
    call.clear();
    cameras.followCall();
    EXPECT_EQ(activeSerial(), "B001") << "the window doesn't change by itself when the call is over";
}

// B001 appears only after the list has begun to read A001. It still has to become active at once,
// without A001 being shown in between.
TEST_F(ConnectedCameras, WaitForTheOneThatWasUsedLastWhenADockBringsItALittleLater) {
    const Camsim camsim({"--camera", "4c06:A001", "--camera", "4c04:B001", "delay=20"});
    Camsim::tell({"unplug", "B001"});
    haveUsed("B001");
    QObject::connect(&cameras, &CameraZeruzezera::cameraExpected, &cameras, [](const CameraLink& camera) {
        if (camera.serial == "A001") Camsim::tell({"plug", "B001"});  // The rest of A001 takes a second.
    });
    QStringList active;
    // Notes each change, so a short visit to A001 would be seen even if B001 were active in the
    // end.
    QObject::connect(&cameras, &CameraZeruzezera::cameraChanged, &cameras, [&] { active += activeSerial(); });
    lookFor(2);
    EXPECT_EQ(active, QStringList("B001")) << "a call would change twice";
}

// The camera that will be active is announced while the list is still connecting, so that its
// picture can be opened early. B001 is not announced, as it doesn't become active.
TEST_F(ConnectedCameras, SayWhoTheyAreBeforeTheyAreRead) {
    const Camsim camsim({"--camera", "4c06:B001", "--camera", "4c04:A001"});
    QStringList expected;
    QObject::connect(&cameras, &CameraZeruzezera::cameraExpected, &cameras, [&](const CameraLink& camera) {
        expected.append(camera.serial);
        EXPECT_TRUE(cameras.connecting() && !cameras.camera());
    });
    EXPECT_FALSE(cameras.connecting());
    lookFor(2);
    EXPECT_EQ(expected, QStringList("A001"));
    EXPECT_FALSE(cameras.connecting());
}

TEST_F(ConnectedCameras, KeepTheirPlaceWhileTheyRestart) {
    const Camsim camsim({"--camera", "4c06:A001", "--camera", "4c04:B001"});
    lookFor(2);
    // The restart is announced before the camera goes. That is why no other one takes its place:
    // one camera is still listed, but none is active.
    const auto restart = [&] {
        emit cameras.cameraRestart();
        Camsim::tell({"unplug", "A001"});
        ASSERT_TRUE(eventually([&] { return cameras.cameraSize() == 1; }));
        EXPECT_TRUE(cameras.restarting() && !cameras.camera());
    };
    const auto comeBack = [&] {
        Camsim::tell({"plug", "A001"});
        ASSERT_TRUE(eventually([&] { return cameras.cameraSize() == 2; }));
    };
    restart();
    comeBack();
    EXPECT_EQ(activeSerial(), "A001");
    EXPECT_FALSE(cameras.restarting());

    restart();
    // While A001 is away, B001 has place 0. Choosing it ends the waiting, and the return of A001
    // no longer changes the active camera.
    cameras.setCameraIdx(0);
    comeBack();
    EXPECT_EQ(activeSerial(), "B001") << "the user has chosen another one";

    // Both are listed again, so place 0 is A001 once more.
    cameras.setCameraIdx(0);
    restart();
    // Gives up waiting without a return, and the camera that is left becomes active.
    cameras.endRestart();
    EXPECT_EQ(activeSerial(), "B001") << "nobody waits for ever";
}

// A camera that fails in part is listed all the same, and the failure is told only after about
// three seconds. It is forgotten when that camera is unplugged.
TEST_F(ConnectedCameras, ReportAFailureAfterAWhile) {
    const Camsim camsim({"--camera", "4c06:A001", "--camera", "4c06:B001"});
    Camsim::tell({"set", "B001", "fail.A12=1"});
    QElapsedTimer clock;
    clock.start();
    lookFor(2);
    ASSERT_TRUE(eventually([&] { return cameras.cameraInitFailed(); }));
    EXPECT_GE(clock.elapsed(), 2900);
    RecordProperty("milliseconds_to_the_report", static_cast<int>(clock.elapsed()));
    EXPECT_EQ(cameras.cameraSize(), 2) << "it is used as far as it works";

    Camsim::tell({"unplug", "B001"});
    ASSERT_TRUE(eventually([&] { return cameras.cameraSize() == 1; }));
    EXPECT_FALSE(cameras.cameraInitFailed());
    // Sent by hand, to show that a connection lost later counts as a failure too.
    emit cameras.camera()->uvcConnectionFailed("A001");
    EXPECT_TRUE(cameras.cameraInitFailed());
}

// The silent camera was used last, but B001 becomes active without waiting for it. A001 joins the
// list later, doesn't take over and is reported as a failure.
TEST_F(ConnectedCameras, DontWaitForOneThatIsSilent) {
    const Camsim camsim({"--camera", "4c06:A001", "--camera", "4c06:B001"});
    Camsim::tell({"set", "A001", "hang.A=1", "hang.B=1", "hang.C=1"});
    haveUsed("A001");
    lookFor(1);
    EXPECT_TRUE(eventually([&] { return activeSerial() == "B001"; }));
    ASSERT_TRUE(eventually([&] { return cameras.cameraSize() == 2; }));
    EXPECT_EQ(activeSerial(), "B001");
    EXPECT_TRUE(eventually([&] { return cameras.cameraInitFailed(); }));
}

// A camera in the middle of an upgrade is left out of the list. It joins when the upgrade is over,
// without being plugged in again, and the active camera stays.
TEST_F(ConnectedCameras, ComeBackAfterAnUpgrade) {
    const Camsim camsim({"--camera", "4c06:A001", "--camera", "4c06:B001"});
    Camsim::tell({"set", "A001", "upgrading=1"});
    lookFor(1);
    EXPECT_EQ(activeSerial(), "B001");
    Camsim::tell({"set", "A001", "upgrading=0"});
    EXPECT_TRUE(eventually([&] { return cameras.cameraSize() == 2; }));
    EXPECT_EQ(activeSerial(), "B001");
}

TEST_F(ConnectedCameras, KnowTheMicrophonesOfTheirModel) {
    const Camsim camsim({"--camera", "4c06:A001", "--camera", "4c04:B001"});
    lookFor(2);
    uvc::VideoModeAuxiliaryData silent;
    silent.connect_flag = 1;
    // The camera is connected, but its microphone doesn't work.
    silent.audio_device_valid = false;
    QSignalSpy told(&cameras, &CameraZeruzezera::audioDeviceValidChanged);
    for (int report = 0; report < 2; ++report)  // The first one only connects.
        cameras.camera()->reports().take(VideoMode::Normal, silent);
    EXPECT_GE(told.count(), 1);
    // A report from one camera speaks for the microphone names of its model, here both Pro names.
    // The name of another model stays valid, and so does a device that belongs to no camera.
    EXPECT_FALSE(cameras.IsCameraAudioDeviceValid("Microphone (Korvel Ostrel 2 Pro)"));
    EXPECT_FALSE(cameras.IsCameraAudioDeviceValid("Microphone (Korvel Ostrel 2C Pro)"));
    EXPECT_TRUE(cameras.IsCameraAudioDeviceValid("Microphone (Korvel Ostrel 2)"));
    EXPECT_TRUE(cameras.IsCameraAudioDeviceValid("Headset"));
}

TEST_F(ConnectedCameras, AreRowsForTheViews) {
    const Camsim camsim({"--camera", "4c06:A001", "--camera", "4c05:B0010C"});
    lookFor(2);
    CameraDeviceInfo& rows = cameras.deviceInfo();
    const auto shown = [&](int row, const char* name) {
        // The views know the roles by name, so the number is looked up backwards from the name.
        return rows.index(row, 0).data(rows.roleNames().key(name));
    };
    ASSERT_EQ(rows.rowCount(), 2);
    EXPECT_EQ(shown(1, "cameraIndex"), 1);
    EXPECT_EQ(shown(1, "cameraSerial"), "B0010C");
    EXPECT_EQ(shown(1, "cameraVersion"), cameras.cameraList()[1]->version());
    EXPECT_EQ(shown(0, "cameratype"), int(CameraDeviceSupporter::VZT3PTZB));

    settings.setHotkeyDeviceName(0, "Stage");
    // Place 7 has no camera and must be passed over without harm.
    for (const int place : {0, 7})
        cameras.onUpdateCameraDisplayName(place);
    EXPECT_EQ(shown(0, "cameraName"), "Stage");
    // The row is found by its serial, so the offer shows up at B001 alone.
    rows.updateVersionInfo("B0010C", "v9", {"faster"}, true, false);
    EXPECT_TRUE(shown(1, "cameraUpdate").toBool() && !shown(0, "cameraUpdate").toBool());
    EXPECT_EQ(shown(1, "cameraNewVersion"), "v9");
}

TEST_F(ConnectedCameras, ResetOneAndCloseItsPicture) {
    const Camsim camsim({"--camera", "4c04:A001:v2.5.6.8_build6", "--camera", "4c06:B001"});
    lookFor(2);
    settings.setEnableHostAdjustMicrophoneVolume(true);
    cameras.setVerticalModeEnabled(true);
    EXPECT_TRUE(cameras.enableVerticalMode());
    QSignalSpy started(&cameras, &CameraZeruzezera::resetStarted);
    QSignalSpy finished(&cameras, &CameraZeruzezera::resetFinished);

    // There is no camera at place 2, but the setting of the PC is reset all the same.
    cameras.resetCameraSettings(2);
    EXPECT_FALSE(settings.enableHostAdjustMicrophoneVolume());
    EXPECT_EQ(started.count(), 0) << "there is no such camera";
    cameras.resetCameraSettings(0);
    EXPECT_TRUE(eventually([&] { return finished.count() == 1; }));
    // The reset of the active camera also turns off vertical mode for the whole list.
    EXPECT_FALSE(cameras.enableVerticalMode());

    // This one restarts to reset itself: nobody shows it before it is back.
    cameras.setCameraIdx(1);
    cameras.resetCameraSettings(1);
    EXPECT_EQ(started.count(), 2);
    Camsim::tell({"unplug", "B001"});
    ASSERT_TRUE(eventually([&] { return cameras.cameraSize() == 1; }));
    // Still the one from the first camera: this reset isn't finished while the camera is away.
    EXPECT_EQ(finished.count(), 1);
    EXPECT_EQ(cameras.camera(), nullptr) << "the other one doesn't take its place";
}

// The signals for start and end are meant for the picture that is shown. Resetting a camera that
// isn't active sends neither.
TEST_F(ConnectedCameras, ResetAnotherOneWithoutTouchingThePicture) {
    const Camsim camsim({"--camera", "4c06:A001", "--camera", "4c04:B001:v2.5.6.8_build6"});
    lookFor(2);
    CameraKorva& other = *cameras.cameraList()[1];
    other.setMirrorChecked(true);
    QSignalSpy started(&cameras, &CameraZeruzezera::resetStarted);
    QSignalSpy finished(&cameras, &CameraZeruzezera::resetFinished);
    cameras.resetCameraSettings(1);
    ASSERT_TRUE(eventually([&] { return !other.reset().running(); }));
    EXPECT_FALSE(other.mirrorChecked());
    // Runs the event loop for 100 ms, so that a late signal would still be caught.
    EXPECT_FALSE(finished.wait(100));
    EXPECT_EQ(started.count(), 0);
}

/// Repeat it for a minute under the address sanitizer: --gtest_filter=*AtOnce --gtest_repeat=20
TEST_F(ConnectedCameras, ArePluggedPolledAndSetAtOnce) {
    const Camsim camsim({"--camera", "4c06:A001", "--camera", "4c04:B001"});
    lookFor(2);
    QElapsedTimer clock;
    clock.start();
    std::thread user([&] {
        for (int i = 0; clock.elapsed() < 3000; ++i) {
            const char* const serial = i % 2 ? "A001" : "B001";
            Camsim::tell({"unplug", serial});
            // From 0 to 120 ms, so some cameras come back at once and others only after the list
            // may have noticed that they were gone.
            std::this_thread::sleep_for(std::chrono::milliseconds(i % 7 * 20));
            Camsim::tell({"plug", serial});
        }
    });
    for (int i = 0; clock.elapsed() < 3000; ++i) {
        cameras.setCameraIdx(i / 10 % 2);
        // Asked for again in each round. The qWait below runs the events that may remove a camera,
        // so the pointer must not be kept beyond it.
        if (CameraKorva* const camera = cameras.camera()) {
            camera->setZoom(1 + i % 30 / 10.0);
            camera->setMirrorChecked(i % 2);
            camera->setHdrChecked(i % 3 == 0);
        }
        QTest::qWait(5);
    }
    // Each unplug is followed by a plug, so both cameras are back once the thread has ended.
    user.join();
    EXPECT_TRUE(eventually([&] { return cameras.cameraSize() == 2; }));
}

}  // namespace

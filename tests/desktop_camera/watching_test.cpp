/*
 * These tests run a model against a simulated camera and check two things: that a change made at
 * the camera reaches the model, and that the monitor carries out its work in the right order.
 * Settings are changed on the simulated side, and the tests wait with eventually() for the
 * signals, events or values that follow. The steps of a series and the handlers connected directly
 * to gotReport run on the monitor's thread, so several tests use semaphores, atomics or a mutex to
 * meet it. Tests with kNoReports hand reports over themselves or do without them.
 */
#include <QElapsedTimer>
#include <QRandomGenerator>
#include <atomic>
#include <mutex>
#include <semaphore>
#include <thread>

#include "connected_camera.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/changed_settings.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/preview_situation.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/camera/sound/camera_sound.h"
#include "platform/system/clock.h"
#include "uvc/uvc_camera_extend.h"

using namespace Webcam;

namespace {

/// A camera that has told what it was at the start: from now on it is followed.
void settle(ConnectedCamera& camera) {
    // ASSERT_TRUE returns from the function it stands in, so this helper has to be void.
    ASSERT_TRUE(eventually([&] { return camera.events().contains("connect_camera"); }));
    // The first reports arrive during these intervals, so what they cause is already in the lists
    // when those are dropped below.
    QTest::qWait(3 * kPollInterval);
    // Both results are dropped on purpose. Later checks, such as the one for an empty list of
    // commands, then see only what the test itself has caused.
    camera.told();
    camera.commands();
}

}  // namespace

// One camera goes through all the cases in turn, so the changes add up: power_line=1 moves
// antiFlash to 1, and only from there does power_line=3 bring a signal for 0. A new case has to
// differ from what the earlier ones left behind.
TEST(ChangedSettings, FollowTheCameraWithoutACommandBack) {
    struct Case {
        const char* change;
        const char* told;
        // Read after the signal has come. The presetSceneUseRequested case has no value to read,
        // so its function returns a constant and only the signal counts.
        std::function<QVariant(const CameraKorva&)> value;
        QVariant expected;
    };
    // The model has its own scales: brightness=30 is read as 0.3, sharpness=100 as 1.0 and
    // white_balance=5349 as 5300, while focus=20 stays 20.0.
    const Case cases[] = {
        {"A18=02", "trackingSpeedChanged", [](auto& c) { return c.trackingSpeed(); }, 2},
        {"A19=03", "compositionTypeChanged", [](auto& c) { return c.compositionType(); }, 3},
        {"power_line=1", "antiFlashChanged", [](auto& c) { return c.antiFlash(); }, 1},
        {"power_line=3", "antiFlashChanged", [](auto& c) { return c.antiFlash(); }, 0},
        {"A27=9800", "mirrorCheckedChanged", [](auto& c) { return c.mirrorChecked(); }, true},
        {"A27=bc20", "verticalModeChanged",
         [](auto& c) { return c.enableVerticalMode() && c.lowResolution(); }, true},
        {"B28=01", "horizontalCorrectionCheckStateChanged",
         [](auto& c) { return c.horizontalCorrectionChecked(); }, true},
        {"B31=02", "audioDirectionModeChanged", [](auto& c) { return c.audioDirectionMode(); }, 2},
        {"brightness=30", "brightnessChanged",
         [](auto& c) { return c.settings().value(CameraSetting::Brightness); }, 0.3},
        {"sharpness=100", "sharpeningLevelChanged",
         [](auto& c) { return c.settings().value(CameraSetting::Sharpness); }, 1.0},
        {"white_balance=5349", "whiteBalanceChanged",
         [](auto& c) { return c.settings().number(CameraSetting::WhiteBalance); }, 5300},
        {"A9=3200", "compensationChanged",
         [](auto& c) { return c.settings().value(CameraSetting::Compensation); }, 0.5},
        {"A30=01", "autoExposureChanged",
         [](auto& c) { return c.settings().on(CameraSetting::AutoExposure); }, false},
        {"A25=2003", "isoChanged", [](auto& c) { return c.settings().iso(); }, 800},
        {"focus=20", "manualFocusValueChanged",
         [](auto& c) { return c.settings().value(CameraSetting::ManualFocus); }, 20.0},
        {"C27=03", "presetSceneUseRequested", [](auto&) { return true; }, true},
    };
    ConnectedCamera camera("4c06");
    settle(camera);
    for (const Case& changed : cases) {
        SCOPED_TRACE(changed.change);
        camera.set({changed.change});
        EXPECT_TRUE(eventually([&] { return camera.told().contains(changed.told); }));
        EXPECT_EQ(changed.value(*camera), changed.expected);
        // A setting that came from the camera must not be sent to it again; such an echo would
        // show up here.
        EXPECT_EQ(camera.commands(), QStringList());
    }
}

// With A5=01 only OK is left, and the master switch goes off although one gesture remains. A5=09
// brings V back, which is enough to turn it on, while L stays off.
TEST(ChangedSettings, GesturesTakeTheirMasterSwitchAlong) {
    ConnectedCamera camera("4c06");
    settle(camera);
    camera.set({"A5=01"});
    EXPECT_TRUE(eventually([&] { return !camera->enableAllGestures(); })) << "only OK is left";
    EXPECT_TRUE(eventually([&] { return camera.events().contains("adjust_camera_settings"); }));
    camera.set({"A5=09"});
    EXPECT_TRUE(eventually([&] { return camera->enableAllGestures(); }));
    EXPECT_TRUE(camera->useGestureV() && !camera->useGestureL());
}

// Without the regular reports, each take() here is exactly one report, so the test can say which
// one changes the model and which one is passed over.
TEST(ChangedSettings, SkipTheReportAfterAMousePress) {
    ConnectedCamera camera("4c06", {}, kNoReports);
    ChangedSettings::Flags tracking_speed{};
    // Only this flag is set, so the reports below speak of the tracking speed alone.
    tracking_speed[14] = true;
    camera.set({"A18=02"});
    for (const int expected : {1, 2}) {  // The very first report only tells how the camera began.
        camera->changedSettings().take(tracking_speed);
        // This is the method of ConnectedCamera, not the helper at the top of the file.
        camera.settle();
        EXPECT_EQ(camera->trackingSpeed(), expected);
    }
    camera.set({"A18=00"});
    // The camera already says 0, but the next report is passed over and the model stays at 2. The
    // one after it counts again and brings 0.
    camera->changedSettings().skipNext(true);
    for (const int expected : {2, 0}) {
        camera->changedSettings().take(tracking_speed);
        camera.settle();
        EXPECT_EQ(camera->trackingSpeed(), expected);
    }
}

// A step that refuses is tried again until it succeeds or is given up, and the series then goes on
// with the next one. Only the names of the steps given up reach ended.
TEST(CameraMonitor, TakesTheStepsOfASeriesInTheirOrder) {
    const platform::clock::Faster faster(10);
    ConnectedCamera camera("4c06");
    std::mutex mutex;  // Steps run on the monitor's thread.
    QStringList tries;
    const auto step = [&](const QString& name, int refusals) {
        // Each step keeps its own count, which is why the lambda is mutable. With two refusals,
        // left is 2, 1 and 0 at the three tries, so they return false, false and true.
        return Series::Step{name, [&, name, left = refusals]() mutable {
                                const std::lock_guard lock(mutex);
                                tries << name;
                                return left-- == 0;
                            }};
    };
    std::optional<QStringList> refused;
    const auto ended = [&](const QStringList& names) {
        // The steps run on the monitor's thread, but ended has to come back on the application's.
        // The check below it fails if ended is called a second time.
        EXPECT_EQ(QThread::currentThread(), QCoreApplication::instance()->thread());
        EXPECT_FALSE(refused);
        refused = names;
    };
    camera->monitor().perform(
        {.steps = {step("mode", 2), step("never", 1000), step("zoom", 0)}, .ended = ended});
    EXPECT_TRUE(eventually([&] { return refused.has_value(); }));
    EXPECT_EQ(refused, QStringList("never"));
    // A repeated step is listed once per try. Keeping the first of each name leaves just the order
    // in which the steps began. The series is over by now, so nothing adds to the list and no lock
    // is taken.
    tries.removeDuplicates();
    EXPECT_EQ(tries, QStringList({"mode", "never", "zoom"}));
}

// The first value holds the monitor's thread while newer values and presets pile up behind it. Of
// those waiting under one name only the newest is carried out, and the replaced ones are dropped
// without a call of their callbacks.
TEST(CameraMonitor, DropsWhatANewerValueReplaces) {
    ConnectedCamera camera("4c06");
    CameraMonitor& monitor = camera->monitor();
    std::binary_semaphore asked(0);
    std::binary_semaphore answer(0);
    QStringList told;
    const auto follow = [&](int value) {
        monitor.follow(
            "brightness",
            [&, value] {
                // Only the first value waits; the later ones must run through, as answer is
                // released just once.
                if (value == 1) {
                    asked.release();
                    answer.acquire();
                }
                return true;
            },
            [&, value](bool done) { told << QString::number(value) + (done ? " done" : " refused"); });
    };
    const auto preset = [&](const QString& name) {
        // The common subject is what lets the second preset replace the first.
        monitor.perform({.subject = "preset",
                         .steps = {{name, [] { return true; }}},
                         .ended = [&, name](const QStringList&) { told << name; }});
    };
    follow(1);
    // The first value has to be running already. If it were still waiting, a newer one could
    // replace it too and "1 done" would be missing.
    asked.acquire();
    for (int value = 2; value <= 4; ++value)
        follow(value);
    preset("first preset");
    preset("second preset");
    // Everything that is to be replaced must be queued before this.
    answer.release();
    EXPECT_TRUE(eventually([&] { return told.contains("second preset"); }));
    EXPECT_EQ(told, QStringList({"1 done", "4 done", "second preset"}));
}

// The first report is held up until a value has been handed over and the next report is due as
// well. When both are waiting, the value has to go first.
TEST(CameraMonitor, SendsANewValueBeforeItAsksForAReport) {
    ConnectedCamera camera("4c06");
    CameraMonitor& monitor = camera->monitor();
    QStringList order;  // Written by the monitor's thread only.
    std::binary_semaphore busy(0);
    std::binary_semaphore given(0);
    std::binary_semaphore sent(0);
    const auto onReport = [&] {
        order << "report";
        // Later reports must not wait, because given is released only once.
        if (order.size() > 1) return;
        busy.release();
        given.acquire();
        std::this_thread::sleep_for(std::chrono::milliseconds(2 * kPollInterval));  // Another one is due now.
    };
    const auto send = [&] {
        order << "value";
        sent.release();
        return true;
    };
    // The direct connection runs the handler on the thread that sends the signal, so its waiting
    // holds up the monitor. Queued, it would need this thread, which is blocked in busy.acquire()
    // below.
    QObject::connect(&monitor, &CameraMonitor::gotReport, &monitor, onReport, Qt::DirectConnection);
    busy.acquire();
    monitor.follow("tone curve", send, [](bool) {});
    given.release();
    sent.acquire();
    // Ends the monitor's work first, so that the list is read while nothing writes to it.
    camera.disconnect();
    // More reports may have come after the value, so only the first two entries are compared.
    EXPECT_EQ(order.mid(0, 2), QStringList({"report", "value"}));
}

// The series keeps the monitor busy for at least ten poll intervals. Reports have to come between
// its steps, not only after the last one.
TEST(CameraMonitor, AsksForReportsAlsoDuringALongDrag) {
    ConnectedCamera camera("4c06");
    CameraMonitor& monitor = camera->monitor();
    std::atomic<int> reports = 0;
    QObject::connect(
        &monitor, &CameraMonitor::gotReport, &monitor, [&] { ++reports; }, Qt::DirectConnection);
    int before = 0;
    const auto value = [] {
        std::this_thread::sleep_for(std::chrono::milliseconds(kPollInterval));
        return true;
    };
    // Takes the count on the monitor's thread as the series begins, so reports from before the
    // drag don't count.
    Series drag{.steps = {{"first", [&] {
                               before = reports;
                               return true;
                           }}}};
    drag.steps.insert(drag.steps.end(), 10, {"value", value});
    std::optional<int> during;
    drag.steps.push_back({"last", [&] {
                              during = reports - before;
                              return true;
                          }});
    bool ended = false;
    drag.ended = [&](const QStringList&) { ended = true; };
    monitor.perform(drag);
    ASSERT_TRUE(eventually([&] { return ended; }));
    // An empty optional compares as less than any number, so this also fails if the last step
    // never ran.
    EXPECT_GT(during, 1);
}

TEST(CameraMonitor, NoticesACameraThatIsGone) {
    ConnectedCamera camera("4c06");
    settle(camera);
    QElapsedTimer clock;
    clock.start();
    Camsim::tell({"unplug", camera.serial()});
    QStringList told;
    const auto heard = [&](const char* signal) {
        // The signals are gathered over all the calls, so one that arrives while another is
        // awaited isn't lost. A signal that doesn't come in time gives -1.
        return eventually([&] { return (told += camera.told()).contains(signal); }) ? clock.elapsed() : -1;
    };
    // Both times count from the unplugging, with two poll intervals of slack. The camera gets
    // about five seconds before a new search and about ten before it is given up.
    EXPECT_GE(heard("rescanDevice"), 5000 - 2 * kPollInterval);
    EXPECT_GE(heard("uvcConnectionFailed"), 10000 - 2 * kPollInterval);
    EXPECT_TRUE(camera.events().contains("disconnected_camera"));
}

// One request that times out is enough: after it, setters send nothing and the model keeps its old
// value until the camera has answered again.
TEST(CameraMonitor, ASilentCameraIsLeftAloneUntilItAnswersAgain) {
    ConnectedCamera camera("4c06");
    camera.set({"hang.A=1"});
    EXPECT_FALSE(camera->sound().UpdateAudioVolumeSetting());  // Times out.
    camera->setPrivacyModeChecked(true);
    EXPECT_EQ(camera.commands(), QStringList()) << "not even a control that would have answered is asked";
    EXPECT_FALSE(camera->privacyModeChecked());

    camera.set({"hang.A=0"});
    // The setter is called again at each try, as the calls made before the camera has answered
    // have no effect.
    EXPECT_TRUE(eventually([&] {
        camera->setPrivacyModeChecked(true);
        return camera->privacyModeChecked();
    }));
}

// The pan and tilt requests hang, and so does zoom. Disconnecting must give up what is still
// waiting instead of trying it to the end.
TEST(CameraMonitor, EndsAtOnceWhenTheCameraDoesNotAnswer) {
    ConnectedCamera camera("4c06");
    camera.set({"hang.A2=1", "hang.A22=1", "hang.zoom=1"});
    for (int i = 0; i < 20; ++i)
        camera->monitor().MovePanTilt(1, 1);
    // Gives the monitor time to get into a request that hangs, so that disconnecting meets it at
    // work.
    QTest::qWait(2 * kPollInterval);
    QElapsedTimer clock;
    clock.start();
    camera.disconnect();
    EXPECT_LT(clock.elapsed(), 5000) << "all its tries would take most of a minute";
    RecordProperty("milliseconds", static_cast<int>(clock.elapsed()));
}

/// Plugging, polling and setting at once. CAMERA_LOAD_SECONDS makes it longer, for a build with sanitizers.
TEST(CameraMonitor, LivesThroughPluggingUnderLoad) {
    // A variable that is unset or no number reads as 0, which becomes one second.
    const int seconds = std::max(1, qEnvironmentVariableIntValue("CAMERA_LOAD_SECONDS"));
    ConnectedCamera camera("4c06", {"people=0.2,0.1,0.2,0.4;0.5,0.1,0.2,0.4"});
    camera->preview() = {.previewing = true};
    camera->people().setUserSeesPeople([] { return true; });
    std::atomic<bool> done = false;
    std::jthread plugging([&] {
        for (int i = 0; !done; ++i) {
            Camsim::tell({i % 2 == 0 ? "unplug" : "plug", camera.serial()});
            std::this_thread::sleep_for(std::chrono::milliseconds(150));
            // The gestures change every second round, while plugging changes every round. So
            // rounds 1 and 3, in which the camera is plugged in, have different settings.
            Camsim::tell({"set", camera.serial(), i % 4 < 2 ? "A5=01" : "A5=1f", "streaming=1"});
        }
        // The loop may stop after an unplug, so the camera is always plugged in at the end.
        Camsim::tell({"plug", camera.serial()});
    });

    QElapsedTimer clock;
    clock.start();
    for (int i = 0; clock.elapsed() < seconds * 1000; ++i) {
        // Runs from 1.0 to 3.9 in steps of 0.1, then starts again.
        camera->setZoom(1 + i % 30 / 10.0);
        camera->ptz().dragMovePanTilt(i % 9 - 4, i % 7 - 3);
        if (i % 10 == 0) camera->setMirrorChecked(!camera->mirrorChecked());
        if (i % 16 == 0) camera->autoTrackClicked(CameraKorva::App);
        if (i % 50 == 0) camera->whiteBoardClicked(CameraKorva::App);
        // First reached in round 299. At 5 ms or more a round that is after about 1.5 seconds, so
        // only a longer run gets here.
        if (i % 300 == 299) camera->resetCameraSettings();
        QTest::qWait(5);
    }
    done = true;
    // The last plug happens on that thread, so the check below has to wait for it.
    plugging.join();
    EXPECT_TRUE(eventually([&] {
        // Changes between 1 and 2, so that each try is a real change and can bring the signal.
        camera->setAntiFlash(camera->antiFlash() == 1 ? 2 : 1);
        return camera.told().contains("antiFlashChanged");
    })) << "it works again as soon as the camera is back";
}

// This model doesn't know C27. The value is refused after a single try, where other refusals are
// tried again, and the callback still hears of it.
TEST(CameraMonitor, RepeatsNothingThatTheModelDoesNotHave) {
    ConnectedCamera camera("4c01", {}, kNoReports);
    int tries = 0;
    const auto send = [&, &vendor = *camera->link().vendor] {
        ++tries;
        return vendor.SetCurrentPresetId(0);
    };
    std::optional<bool> taken;
    camera->monitor().follow("preset in use", send, [&](bool done) { taken = done; });
    EXPECT_TRUE(eventually([&] { return taken.has_value(); }));
    EXPECT_EQ(taken, false);
    EXPECT_EQ(tries, 1);
    // The request did reach the camera, which noted it as unknown.
    EXPECT_EQ(camera.takeUnknown(), QStringList("C27"));
}

// The first step uses up all its time. The second needs two tries, so it would be missing as well
// if it had to share that time.
TEST(CameraMonitor, AStepThatIsGivenUpLeavesTheNextItsOwnTime) {
    const platform::clock::Faster faster(100);
    ConnectedCamera camera("4c06", {}, kNoReports);
    int tries = 0;
    std::optional<QStringList> missing;
    camera->monitor().perform(
        {.steps = {{"never", [] { return false; }}, {"second time", [&] { return ++tries == 2; }}},
         .ended = [&](const QStringList& refused) { missing = refused; }});
    EXPECT_TRUE(eventually([&] { return missing.has_value(); }));
    EXPECT_EQ(missing, QStringList("never"));
}

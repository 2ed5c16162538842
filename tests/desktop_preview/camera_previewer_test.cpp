/*
 * Drives a CameraPreviewer with a simulated camera and checks its state, its texts, the frame in
 * the sink, the format, the photos and the recordings. The fixture's activate() connects the found
 * camera, its stored record and the sink to the previewer; after that a test calls the previewer
 * as the window would, changes the device through Camsim::tell(), or plays the virtual camera's
 * service with hear(). What the device does arrives later, so tests wait with eventually(),
 * reaches() or shows(), while effects of a direct call are often checked at once. The record is
 * shared between test and previewer, so a change on one side is seen on the other.
 */
#include "desktop/preview/camera_previewer.h"

#include <QDir>
#include <QImage>
#include <QQmlEngine>
#include <QRegularExpression>
#include <QSignalSpy>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/preview_situation.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/kor_translator.h"
#include "foundation/files.h"
#include "platform/system/clock.h"
#include "preview_fixture.h"
#include "support/full_disk.h"
#include "uvc/camera_list.h"

using namespace Webcam;

namespace {

// The size differs from the 1920x1080 in which the preview opens, so a test can tell whether the
// call's format or the camera's own is in force.
const ServiceStatus kCall{.running = true, .inCall = true, .picture = makeViewData(1280, 720, 30)};

/// The preview with one simulated camera, which is active when activate() was called.
struct CameraPreviewerTest : testing::Test {
    // The order of the members matters: they are destroyed in reverse, so the previewer goes
    // first, while the records, microphones, sink and service status that it was given still
    // exist.
    ScratchPc pc;
    AppSettings settings;
    EventTracker events;
    KorTranslator translator;
    Camsim camsim{{"--camera", "4c06"}};
    std::shared_ptr<CameraKorva> camera;
    VirtualCamParams records;
    std::shared_ptr<VirtualCamParam> record;
    bool closedBefore = false;  ///< The user has closed the camera's preview at an earlier time.
    AudioZeruzezera microphones{{.hasActive = [] { return true; }, .isMicrophoneValid = {}}};
    QVideoSink sink;
    ServiceStatus service;
    std::unique_ptr<CameraPreviewer> previewer = std::make_unique<CameraPreviewer>(records, microphones);

    // The record's switch has to be set before setCamera(), since the previewer reads it there to
    // decide whether to open. A failing ASSERT leaves only this function, not the test that called
    // it.
    void activate() {
        std::vector<uvc::UVCCameraInfo> found;
        bool hasVirtual = false;
        uvc::GetCameraList(found, hasVirtual);
        ASSERT_EQ(found.size(), 1U);
        camera = std::make_shared<CameraKorva>(found[0]);
        camera->Init();
        record = records.GetParam(camera->devicePath(), camera->serialNum());
        record->previewSwitch = closedBefore;
        previewer->setVideoSurface(&sink);
        previewer->setCamera(camera);
    }
    // The service callback reads the member anew at each call, so hear() can change the status
    // without installing anything again.
    void installVirtualCamera() {
        previewer->setVirtualCamera(
            {.service = [this] { return service; }, .installed = [] { return true; }});
    }
    /// The virtual camera's service tells this.
    void hear(const ServiceStatus& status) {
        // Stored first, because followService() gets the status through the installed callback and
        // would otherwise act on the old one.
        service = status;
        previewer->followService();
    }
    void set(const std::string& change) { Camsim::tell({"set", camsim.serial(), change}); }
    // Waits until the format list has been offered with upright mode on; before that a portrait
    // name can't be selected.
    void turnPortraitVideoOn() {
        camera->setVerticalModeEnabled(true);
        ASSERT_TRUE(eventually([&] { return previewer->formats().showRatio(); }));
    }
    bool reaches(PreviewState state) {
        return eventually([&] { return previewer->state() == state; });
    }
    // Both conditions are needed: during a switch the sink may still hold a frame of the old
    // format, and the end of a switch alone doesn't tell the size.
    bool shows(QSize size) {
        return eventually(
            [&] { return !previewer->resolutionSwitching() && sink.videoFrame().size() == size; });
    }
};

}  // namespace

// Taking away the sink or the camera closes the preview and clears the last frame within the call,
// so those checks don't wait. Opening needs a frame from the camera, so those checks do.
TEST_F(CameraPreviewerTest, ShowsTheActiveCameraWhileThereIsASinkAndAWindow) {
    activate();
    // Opening counts as switching too, until the first picture is there.
    EXPECT_TRUE(previewer->resolutionSwitching());
    EXPECT_TRUE(shows({1920, 1080}));
    EXPECT_FALSE(previewer->resolutionSwitching());
    EXPECT_TRUE(camera->preview().previewing);

    previewer->setVideoSurface(nullptr);
    EXPECT_EQ(previewer->state(), PreviewState::PreviewClosed);
    EXPECT_FALSE(sink.videoFrame().isValid());
    previewer->setVideoSurface(&sink);
    EXPECT_TRUE(shows({1920, 1080}));

    previewer->setCamera(nullptr);
    EXPECT_EQ(previewer->state(), PreviewState::PreviewClosed);
    EXPECT_FALSE(sink.videoFrame().isValid());
}

// The stored switch outranks startPreview(). Only openPreviewByUser() clears it here, while
// openVirtualCamera() opens the preview and leaves it set.
TEST_F(CameraPreviewerTest, StaysClosedUntilTheUserWantsIt) {
    closedBefore = true;
    activate();
    previewer->startPreview();
    EXPECT_EQ(previewer->state(), PreviewState::PreviewClosed);
    EXPECT_EQ(previewer->previewStreamMainDesc(), "camera_colose_preview");
    EXPECT_EQ(previewer->previewStreamUseDesc(), "select_third_app_stream_video");
    previewer->openPreviewByUser();
    EXPECT_TRUE(reaches(PreviewState::Previewing));
    EXPECT_EQ(previewer->previewStreamMainDesc(), "");
    EXPECT_FALSE(record->previewSwitch);

    record->previewSwitch = true;  // As for another camera, chosen while this one streams.
    // Handing over the same camera again makes the previewer read the record afresh. The check
    // asks stream(), because the stream itself has to end and not just the state shown to the
    // user.
    previewer->setCamera(camera);
    EXPECT_TRUE(eventually([&] { return previewer->stream().state() == PreviewState::PreviewClosed; }));

    // Closed again before any picture could arrive: the later wish wins and goes into the record.
    previewer->openPreviewByUser();
    previewer->closePreviewByUser();
    EXPECT_EQ(previewer->state(), PreviewState::PreviewClosed);
    EXPECT_TRUE(record->previewSwitch);

    // The call is refused while the former stream is still ending, so it is repeated until it
    // succeeds.
    ASSERT_TRUE(eventually([&] { return previewer->openVirtualCamera(); }))
        << "the camera has ended its stream";
    EXPECT_TRUE(reaches(PreviewState::Previewing));
    EXPECT_TRUE(previewer->closedByUser()) << "this once";
}

TEST_F(CameraPreviewerTest, SaysWhoHoldsTheCamera) {
    // Written before activate(), so that the names are there when the previewer looks for the
    // camera's users. The two come back joined by a comma, as the argument for %1.
    pc.write("pc/facts.json", R"({"cameraUsers": ["talk", "meet"]})");
    Camsim::tell({"busy", camsim.serial()});
    activate();
    ASSERT_TRUE(reaches(PreviewState::PreviewOccupied));
    EXPECT_EQ(previewer->previewStreamMainDesc(), "video_screen_occupy");
    // The state can be reached before the users are known, so this text is awaited separately.
    EXPECT_TRUE(eventually([&] { return previewer->previewStreamUseDesc() == "stream is ouccpied by %1"; }));
    EXPECT_EQ(previewer->previewStreamUseDescArg(), "talk,meet");
    EXPECT_FALSE(previewer->openVirtualCamera());
}

TEST_F(CameraPreviewerTest, GivesUpACameraThatSendsNoPicture) {
    const platform::clock::Faster clock(20);
    // Built anew under the faster clock, so that whatever the previewer times from its
    // construction on runs faster too and the test needn't sit through the full wait.
    previewer = std::make_unique<CameraPreviewer>(records, microphones);
    set("fail.stream=1");
    activate();
    EXPECT_TRUE(reaches(PreviewState::PreviewClosed));
    EXPECT_FALSE(previewer->resolutionSwitching());
    // Tells this closed state from one that the user asked for; the main text differs accordingly,
    // "preview_failed" instead of "camera_colose_preview".
    EXPECT_TRUE(previewer->streamFailed());
    EXPECT_EQ(previewer->previewStreamMainDesc(), "preview_failed");
}

// Nothing waits between unplugging and plugging, so the camera may be back before its loss is
// noticed. The preview still has to drop out once and then return without a call to
// startPreview().
TEST_F(CameraPreviewerTest, ComesBackWithACameraThatIsPluggedInAgainAtOnce) {
    activate();
    ASSERT_TRUE(shows({1920, 1080}));
    Camsim::tell({"unplug", camsim.serial()});
    Camsim::tell({"plug", camsim.serial()});
    ASSERT_TRUE(eventually([&] { return !previewer->previewing(); }));
    EXPECT_TRUE(eventually([&] { return previewer->previewing(); }));

    // Once more before its first picture.
    previewer->closePreview();
    set("hang.stream=1");
    previewer->startPreview();
    // A hung stream sends no picture, so previewing() can't tell that it has begun. The
    // simulator's own state is asked instead.
    ASSERT_TRUE(eventually([&] {
        return Camsim::tell({"state", camsim.serial()}).find("\"streaming\": true") != std::string::npos;
    }));
    Camsim::tell({"unplug", camsim.serial()});
    set("hang.stream=0");
    // The stream no longer hangs at this point, so the camera that returns can deliver the first
    // picture the former one never sent.
    Camsim::tell({"plug", camsim.serial()});
    EXPECT_TRUE(eventually([&] { return previewer->previewing(); }));
}

// A stream that hangs must lead to three things: streamLocked, the end of the recording with its
// own error, and an empty sink instead of the last picture standing still.
TEST_F(CameraPreviewerTest, ClosesAFrozenPictureWithItsRecordingAndTriesAgain) {
    activate();
    ASSERT_TRUE(shows({1920, 1080}));
    QSignalSpy locked(previewer.get(), &CameraPreviewer::streamLocked);
    QSignalSpy failed(previewer.get(), &CameraPreviewer::recordErrorOccurred);
    previewer->setRecordFormatIndex(0);
    previewer->startRecording();
    // Makes sure that the recording has some length; one that is stopped right after its start
    // ends as "recording_too_short" instead.
    ASSERT_TRUE(eventually([&] { return previewer->recordingTime() != "00:00"; }));
    {
        // The clock is fast only inside this block, which shortens the wait until the freeze is
        // noticed. The reopening below runs at normal speed.
        const platform::clock::Faster clock(10);
        set("hang.stream=1");
        ASSERT_TRUE(eventually([&] { return !locked.isEmpty() && !failed.isEmpty(); }));
    }
    EXPECT_TRUE(previewer->streamFailed());
    EXPECT_FALSE(sink.videoFrame().isValid());
    EXPECT_EQ(failed[0][0], "screen_stuttering");

    set("hang.stream=0");
    previewer->openPreviewByUser();
    EXPECT_TRUE(shows({1920, 1080}));
    EXPECT_FALSE(previewer->streamFailed());
}

TEST_F(CameraPreviewerTest, FollowsTheFormatOfAnotherProgramWhileTheUserKeepsItClosed) {
    Previewer otherProgram;
    // A bare Previewer plays the other program. It must be streaming before activate(), so that
    // the camera is in 1280x720 already when the tested previewer first meets it.
    otherProgram.startCapture(
        {.devicePath = platform::listVideoStreamDevices().at(0).path, .width = 1280, .height = 720});
    ASSERT_TRUE(eventually([&] { return otherProgram.state() == PreviewState::Previewing; }));
    closedBefore = true;
    activate();
    EXPECT_TRUE(eventually([&] { return previewer->selectShowName() == "720p30"; }));

    set("size=1088x1920");
    set("flag13=1");
    // An upright stream while portrait video is off is reported even though the preview is closed.
    // Back in landscape the state returns to PreviewClosed and not to Previewing, because the
    // user's switch still holds.
    ASSERT_TRUE(reaches(PreviewState::PreviewVirtualStreamNotSupport));
    set("size=1280x720");
    EXPECT_TRUE(reaches(PreviewState::PreviewClosed));
}

TEST_F(CameraPreviewerTest, TellsTheCameraOfAForcedOrientation) {
    activate();
    ASSERT_TRUE(shows({1920, 1080}));
    camera->setForcedVertical(true);
    // True at once, although the picture shown just before was 1920x1080 and no portrait format
    // was chosen. The camera's own preview data must give the same answer.
    EXPECT_TRUE(previewer->isVerticalResolution());
    EXPECT_TRUE(camera->preview().vertical);
}

TEST_F(CameraPreviewerTest, ChangesTheFormatAndRemembersIt) {
    activate();
    // activate() has only begun to open the stream, so this request doesn't take hold; the same
    // call is made again once the state is Previewing.
    previewer->setCurFormat("1280x720P30");
    EXPECT_EQ(previewer->curFormat(), kDefaultFormat) << "while the preview opens, its format stays";
    ASSERT_TRUE(reaches(PreviewState::Previewing));
    previewer->setCurFormat("1280x720P30");
    EXPECT_TRUE(previewer->resolutionSwitching());
    EXPECT_TRUE(shows({1280, 720}));
    EXPECT_EQ(record->format_id, "1280x720P30");
    EXPECT_EQ(previewer->selectShowName(), "720p30");

    // Writes the upright partner of the current format to the record and touches nothing else:
    // 1280x720P30 is stored as 736x1280P30 while curFormat() stays.
    previewer->saveCurrentFormatWithVertical();
    EXPECT_EQ(record->format_id, "736x1280P30");
    EXPECT_EQ(previewer->curFormat(), "1280x720P30") << "until the camera has restarted";
    // Puts the landscape name back by hand, since the next choice of the camera opens what the
    // record names.
    record->format_id = "1280x720P30";

    // The next time the camera is chosen.
    previewer->setCamera(nullptr);
    previewer->setCamera(camera);
    EXPECT_TRUE(shows({1280, 720}));

    turnPortraitVideoOn();
    previewer->setCurFormat("2176x3840P30");
    EXPECT_TRUE(previewer->is4kVertical());
    previewer->setCamera(nullptr);
    // Both answers belong to the chosen camera's format, so without a camera neither may keep its
    // last value.
    EXPECT_FALSE(previewer->is4kVertical() || previewer->isVerticalResolution());
}

TEST_F(CameraPreviewerTest, OpensAnUprightFormatOnceTheCameraHasIt) {
    activate();
    ASSERT_TRUE(shows({1920, 1080}));
    set("delay=50");
    // Stores 1088x1920P30, the partner of 1920x1080P30, before the camera offers it. The previewer
    // has to wait for the upright mode and open that format then, instead of falling back to
    // landscape.
    previewer->saveCurrentFormatWithVertical();
    camera->setVerticalModeEnabled(true);
    EXPECT_TRUE(shows({1088, 1920}));
}

TEST_F(CameraPreviewerTest, ShowsABackgroundThatWasTakenOverUntilTheUserSwitchesThatOff) {
    VirtualCamParam& before = *records.GetParam("the camera before", "SN0");
    records.chooseBackground(before, korva::vcam::blurred({}, korva::vcam::kUsualBlur));
    // A camera without a choice of its own takes over the background of the record used last. This
    // has to be set before activate(), which hands the camera over.
    records.SetLastUsed(before);
    installVirtualCamera();
    activate();
    // A copy from before the user's switch. Restoring it below makes the camera one without a
    // choice again, so the second half starts from the same point.
    const VirtualCamParam unused = *record;
    EXPECT_TRUE(previewer->isVirtual());
    previewer->setVirtual(false);
    EXPECT_FALSE(previewer->isVirtual());
    EXPECT_TRUE(records.backgroundOf(*record).hidesRoom()) << "a call keeps it";

    *record = unused;
    // With the background taken over, the virtual view is on even for a format of 60 frames.
    record->format_id = "1920x1080P60";
    previewer->setCamera(camera);
    EXPECT_TRUE(previewer->isVirtual());
    records.chooseBackground(*record, {});
    // Choosing an empty background changes only the records; the previewer draws the consequence
    // when it next follows the service.
    previewer->followService();
    EXPECT_FALSE(previewer->isVirtual()) << "his 60 frames a second come back";
}

// The call's format lies on top of the user's choice and doesn't replace it. 1920x1080P25, chosen
// during the call, stays hidden behind 1280x720P30 and appears when the call is over.
TEST_F(CameraPreviewerTest, HasTheFormatOfACallAsLongAsItLasts) {
    closedBefore = true;
    activate();
    installVirtualCamera();
    previewer->setVirtual(true);
    // The service has the application's size already, and hasn't heard its first heartbeat.
    hear({.running = true, .picture = makeViewData(1280, 720, 30)});
    // A picture size without inCall isn't a call yet, so the format must not move.
    EXPECT_EQ(previewer->curFormat(), kDefaultFormat);
    hear(kCall);
    EXPECT_EQ(previewer->curFormat(), "1280x720P30");
    previewer->setCurFormat("1920x1080P25");
    EXPECT_TRUE(previewer->followsCall());
    EXPECT_EQ(previewer->curFormat(), "1280x720P30") << "the button tells what the call has";
    hear({});
    EXPECT_FALSE(previewer->followsCall());
    EXPECT_EQ(previewer->curFormat(), "1920x1080P25");

    turnPortraitVideoOn();
    previewer->setCurFormat("1088x1920P30");
    // The landscape call covers the portrait choice, so the resolution counts as horizontal until
    // the call ends.
    hear(kCall);
    EXPECT_FALSE(previewer->isVerticalResolution());
    // Desk view is switched on while the call's landscape format rules. The return to 1088x1920P30
    // has to switch it off again.
    camera->deskViewClicked(CameraKorva::App);
    ASSERT_TRUE(eventually([&] { return camera->deskViewMode(); }));
    hear({});
    EXPECT_TRUE(previewer->isVerticalResolution());
    EXPECT_TRUE(eventually([&] { return !camera->deskViewMode(); })) << "there is none in portrait";
}

// When the service disappears during a recording, the effects and the call's format are held until
// the recording is over.
TEST_F(CameraPreviewerTest, GoesOnRecordingACallWithItsEffectsWhenTheServiceIsGone) {
    activate();
    installVirtualCamera();
    hear(kCall);
    ASSERT_TRUE(previewer->isVirtual());
    previewer->startRecording();
    hear({});  // The next one starts in a moment.
    EXPECT_TRUE(previewer->isVirtual()) << "else the file gets the bare room";
    EXPECT_EQ(previewer->curFormat(), "1280x720P30") << "another format would end some recordings";
    previewer->recording().finish(FinishRecordReason::Default);
    // The same empty status as before, but with no recording to protect it now ends the virtual
    // view.
    hear({});
    EXPECT_FALSE(previewer->isVirtual());
}

TEST_F(CameraPreviewerTest, GoesOnRecordingAfterACallUnlessItsPictureWasTurned) {
    // Unlike an empty status, this one has the service still running and reporting the end of the
    // call, so the format goes back at once even during a recording.
    const ServiceStatus ended{.running = true, .callEnded = true};
    activate();
    installVirtualCamera();
    settings.setRecordFormat("avi");
    hear(kCall);
    QSignalSpy told(previewer.get(), &CameraPreviewer::recordErrorOccurred);
    previewer->startRecording();
    hear(ended);
    EXPECT_EQ(previewer->curFormat(), kDefaultFormat);
    // From 1280x720 to the default format the picture stays landscape, so the recording goes on
    // and nothing is told.
    EXPECT_TRUE(previewer->recording().isActive() && told.isEmpty());
    previewer->recording().finish(FinishRecordReason::Default);
    hear({});
    ASSERT_TRUE(shows({1920, 1080}));

    turnPortraitVideoOn();
    previewer->setCurFormat("1088x1920P30");
    hear(kCall);
    // Drops whatever the end of the first recording reported, since the comparison below expects
    // exactly one signal.
    told.clear();
    previewer->startRecording();
    hear(ended);
    // The call was landscape and the user's format is 1088x1920, so the end of the call turns the
    // picture and the recording can't go on.
    EXPECT_EQ(told, QList<QVariantList>{{"recording_stop_tip_because_call"}});
}

TEST_F(CameraPreviewerTest, SaysThatTheVirtualCameraEndsARecording) {
    activate();
    installVirtualCamera();
    ASSERT_TRUE(shows({1920, 1080}));
    QSignalSpy told(previewer.get(), &CameraPreviewer::recordErrorOccurred);
    previewer->startRecording();
    ASSERT_TRUE(eventually([&] { return previewer->recordingTime() != "00:00"; }));
    previewer->setVirtual(true);
    // Compared without waiting, because the signal comes from within setVirtual().
    EXPECT_EQ(told, QList<QVariantList>{{"recording_stop_tip_because_virtual_camera"}});
    // Closing the file takes longer than the signal. The second switch must find an idle recorder
    // to show that it reports nothing.
    ASSERT_TRUE(eventually([&] { return previewer->recorderIdle(); }));
    previewer->setVirtual(false);
    EXPECT_EQ(told.size(), 1) << "there is no recording any more";
}

TEST_F(CameraPreviewerTest, FollowsACameraThatAnotherProgramSetUp) {
    activate();
    ASSERT_TRUE(shows({1920, 1080}));
    QSignalSpy saved(previewer.get(), &CameraPreviewer::recordFinished);
    QSignalSpy told(previewer.get(), &CameraPreviewer::recordErrorOccurred);
    previewer->startRecording();
    // Once some time has been recorded, the interrupted recording is saved as well as reported;
    // the wait below relies on recordFinished.
    ASSERT_TRUE(eventually([&] { return previewer->recordingTime() != "00:00"; }));
    set("size=1280x720");
    set("flag13=1");
    ASSERT_TRUE(eventually([&] { return !saved.isEmpty(); }));
    ASSERT_EQ(told.size(), 1);
    EXPECT_EQ(told[0][0], "recording_stop_tip_because_format");
    EXPECT_TRUE(eventually([&] { return previewer->curFormat() == "1280x720P30"; }));
    ASSERT_TRUE(shows({1280, 720}));

    set("size=1088x1920");
    EXPECT_TRUE(reaches(PreviewState::PreviewVirtualStreamNotSupport));
    EXPECT_EQ(previewer->previewStreamMainDesc(), "camera_not_open_vectical_setting");
    // The answer follows what the camera streams, though the user never chose a portrait format.
    EXPECT_TRUE(previewer->isVerticalResolution());
    set("size=1280x720");
    // Back in a landscape size the preview recovers without any call to the previewer.
    EXPECT_TRUE(shows({1280, 720}));
}

TEST_F(CameraPreviewerTest, ReportsThatTheCameraWasPulledOut) {
    settings.setEnableReportData(true);
    QVariantMap told;
    // The queued connection runs the handler later from the event loop, so the test has to wait
    // for the report instead of reading it right after the calls.
    QObject::connect(
        &events, &EventTracker::reported, &events,
        [&](const QString& event, const QVariantMap& properties) {
            if (event == "preview_off") told = properties;
        },
        Qt::QueuedConnection);
    activate();
    ASSERT_TRUE(shows({1920, 1080}));
    Camsim::tell({"unplug", camsim.serial()});
    ASSERT_TRUE(reaches(PreviewState::PreviewClosed));
    // Taking the camera away after the unplugging must not change the reason in the report.
    previewer->setCamera(nullptr);
    ASSERT_TRUE(eventually([&] { return !told.isEmpty(); }));
    EXPECT_EQ(told["reason"], "camera_disconnected");
    EXPECT_EQ(told["camera_serial_number"].toString().toStdString(), camsim.serial());
}

TEST_F(CameraPreviewerTest, SavesEachPhotoInAFileOfItsOwn) {
    activate();
    ASSERT_TRUE(shows({1920, 1080}));
    QSignalSpy finished(previewer.get(), &CameraPreviewer::captureFinished);
    // The photos are asked for without a pause, so their names must differ even within the same
    // moment.
    for (int i = 0; i < 3; ++i)
        previewer->capturePic();
    ASSERT_TRUE(eventually([&] { return finished.size() == 3; }));
    EXPECT_TRUE(finished[0][0].toBool());
    EXPECT_EQ(previewer->toastDesc(), settings.capturePath());
    {
        // The fourth photo is taken on a full disk: it is reported with false and leaves no file,
        // so three remain in the folder.
        const FullDisk full(1000);
        previewer->capturePic();
        ASSERT_TRUE(eventually([&] { return finished.size() == 4; }));
    }
    EXPECT_FALSE(finished[3][0].toBool());
    const QFileInfoList photos = QDir(settings.capturePath()).entryInfoList({"*.JPG"});
    EXPECT_EQ(photos.size(), 3);
    // Reading each file back shows that it is a complete picture in the stream's full size.
    for (const QFileInfo& photo : photos)
        EXPECT_EQ(QImage(photo.filePath()).size(), QSize(1920, 1080));
}

TEST_F(CameraPreviewerTest, EndsARecordingThatIsStillStartingAndSparesEarlierFiles) {
    activate();
    ASSERT_TRUE(shows({1920, 1080}));
    const QDir folder(settings.recordingPath());
    // Recordings are named after the second in which they start. Occupying the names of the next
    // 30 seconds makes sure that the recordings below run into an existing file.
    for (int second = 0; second < 30; ++second) {
        const QString name =
            QDateTime::currentDateTime().addSecs(second).toString("yyyyMMdd-hhmmss") + ".mp4";
        ASSERT_TRUE(files::replace(folder.filePath(name).toStdString(), "earlier"));
    }
    const QStringList earlier = folder.entryList(QDir::Files);
    QSignalSpy failed(previewer.get(), &CameraPreviewer::recordErrorOccurred);
    for (const auto reason : {FinishRecordReason::MainWindowClicked, FinishRecordReason::SwitchToolbar}) {
        previewer->startRecording();
        previewer->stopRecording(reason);
        ASSERT_TRUE(eventually([&] { return !failed.isEmpty(); }));
        // takeFirst() also empties the spy, so the next round waits for its own signal. Both
        // reasons must lead to the same text.
        EXPECT_EQ(failed.takeFirst()[0], "recording_too_short") << "the camera is fine";
    }
    previewer->startRecording();
    previewer->setCamera(nullptr);
    ASSERT_TRUE(eventually([&] { return !failed.isEmpty(); }));
    EXPECT_EQ(failed.takeFirst()[0], "screen_stuttering") << "the camera was unplugged";
    // None of the three recordings that were cut short may leave a file behind or remove an
    // earlier one.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), earlier);

    previewer->setCamera(camera);
    ASSERT_TRUE(shows({1920, 1080}));
    previewer->startRecording();
    ASSERT_TRUE(eventually([&] { return previewer->recordingTime() != "00:00"; }));
    // With true the call returns only when the file is complete, so the folder can be read without
    // waiting.
    previewer->closePreview(true);
    // The name of that second is taken, so the recording gets the same name with "-2" added.
    EXPECT_EQ(QDir(folder.path()).entryList({"*-2.mp4"}).size(), 1);
    for (const QString& name : earlier)
        EXPECT_EQ(files::read(folder.filePath(name).toStdString()), "earlier");

    previewer->startRecording();
    previewer->closePreview(true);
    EXPECT_TRUE(failed.isEmpty()) << "no window is to come up for it while the program ends";
}

/// The main window's way: the buttons, the clock, the notice and the file.
TEST_F(CameraPreviewerTest, RecordsWithTheSelectedMicrophone) {
    // The spy is there before the detection starts, so its signal can't be missed. It is awaited
    // further down, before the recording needs a microphone.
    QSignalSpy found(&microphones, &AudioZeruzezera::audioDevicesChanged);
    microphones.detectAudioDevice();
    activate();
    ASSERT_TRUE(shows({1920, 1080}));
    previewer->setCurFormat("1280x720P30");
    ASSERT_TRUE(shows({1280, 720}));
    ASSERT_TRUE(eventually([&] { return !found.isEmpty(); }));
    settings.setEnableReportData(true);
    QVariantMap told;
    QObject::connect(&events, &EventTracker::reported,
                     [&](const QString& event, const QVariantMap& properties) {
                         if (event == "finish_recording") told = properties;
                     });
    QSignalSpy saved(previewer.get(), &CameraPreviewer::recordFinished);
    QSignalSpy failed(previewer.get(), &CameraPreviewer::recordErrorOccurred);

    // Nothing is being recorded, so this must have no effect: the report below has to give the
    // reason of the real stop and not AppClosed.
    previewer->stopRecording(FinishRecordReason::AppClosed);
    previewer->setRecordFormatIndex(0);
    previewer->startRecording();
    // A second start during the first must not begin another recording; exactly one file is
    // expected at the end.
    previewer->startRecording();
    ASSERT_TRUE(eventually([&] { return previewer->recordingTime() != "00:00"; }));
    previewer->pauseRecording();
    ASSERT_TRUE(eventually([&] { return previewer->recorderState() == RecorderState::Paused; }));
    previewer->continueRecording();
    QQmlEngine views;
    // The previewer belongs to the unique_ptr. Without this the JavaScript engine would own the
    // object handed to newQObject() and could delete it.
    QQmlEngine::setObjectOwnership(previewer.get(), QQmlEngine::CppOwnership);
    views.globalObject().setProperty("Previewer", views.newQObject(previewer.get()));
    // Called by way of the engine as the window does, so the check also covers that the method can
    // be invoked there and that a plain number is accepted for the enum.
    EXPECT_FALSE(views.evaluate("Previewer.stopRecording(1)").isError());  // MainWindowClicked
    ASSERT_TRUE(eventually([&] { return !saved.isEmpty(); }));
    EXPECT_EQ(previewer->toastDesc(), settings.recordingPath());
    EXPECT_EQ(previewer->recordingTime(), "00:00");
    EXPECT_EQ(told["ending_reason"], "main_window_clicked");
    EXPECT_GT(told["file_size"].toFloat(), 0.5);
    const QStringList files = QDir(settings.recordingPath()).entryList({"*.avi"});
    ASSERT_EQ(files.size(), 1);
    // The pattern is anchored at both ends, so a name with an addition such as "-2" would fail.
    EXPECT_TRUE(QRegularExpression("^\\d{8}-\\d{6}\\.avi$").match(files[0]).hasMatch());

    // The reason of the recording before doesn't stay, and no file isn't a saved one.
    previewer->setRecordFormatIndex(1);
    set("hang.stream=1");
    previewer->startRecording();
    // Without frames the recorder can't leave Starting, which gives the test time to close the
    // preview in exactly this state.
    ASSERT_TRUE(eventually([&] { return previewer->recorderState() == RecorderState::Starting; }));
    previewer->closePreview();
    ASSERT_TRUE(eventually([&] { return !failed.isEmpty(); }));
    EXPECT_EQ(saved.size(), 1);
    EXPECT_EQ(failed[0][0], "screen_stuttering");
    EXPECT_EQ(told["ending_reason"], "camera_disconnected");
    EXPECT_TRUE(QDir(settings.recordingPath()).entryList({"*.mp4"}).isEmpty());
}

TEST_F(CameraPreviewerTest, TellsOfARecordingThatACrashCutOffAndOfOneThatIsGone) {
    activate();
    ASSERT_TRUE(shows({1920, 1080}));
    QSignalSpy saved(previewer.get(), &CameraPreviewer::recordFinished);
    QSignalSpy failed(previewer.get(), &CameraPreviewer::recordErrorOccurred);
    previewer->startRecording();
    const QDir folder(settings.recordingPath());
    // Lists the folder again at each call. While there is no file, value(0) gives an empty entry
    // of size 0, so the wait below just goes on.
    const auto file = [&] { return folder.entryInfoList({"*.mp4"}).value(0); };
    ASSERT_TRUE(eventually([&] { return file().size() > 100'000; }));
    // What the next start would find if this program ended now.
    VideoRecording next(microphones, {});
    EXPECT_EQ(next.takeCutOff(), file().filePath());
    // The path is handed out once; asking again gives an empty one.
    EXPECT_EQ(next.takeCutOff(), "");

    // The file disappears while it is still being recorded. Stopping must then report an error and
    // not a saved recording.
    QFile::remove(file().filePath());
    previewer->stopRecording(FinishRecordReason::MainWindowClicked);
    ASSERT_TRUE(eventually([&] { return !failed.isEmpty(); }));
    EXPECT_EQ(failed[0][0], "recording_is_gone");
    EXPECT_TRUE(saved.isEmpty());

    previewer->startRecording();
    ASSERT_TRUE(eventually([&] { return previewer->recordingTime() != "00:00"; }));
    previewer->closePreview(true);
    EXPECT_EQ(next.takeCutOff(), "") << "this one has its end";
}

TEST_F(CameraPreviewerTest, EndsARecordingWhoseMicrophoneIsGoneThoughItsNamesakeIsThere) {
    activate();
    ASSERT_TRUE(shows({1920, 1080}));
    // The same model as the fixture's camera, so the two microphones have equal names and only the
    // id, which contains the serial number, tells them apart.
    const Camsim other({"--camera", "4c06"});
    microphones.detectAudioDevice();
    ASSERT_TRUE(eventually([&] { return microphones.audioDevices().size() == 2; }));
    ASSERT_EQ(microphones.audioDevices()[0], microphones.audioDevices()[1]);
    microphones.setAudioDeviceIndex(0);
    // The order of the two devices isn't relied on: if the first one's id lacks the other camera's
    // serial number, the second must be the one wanted.
    if (microphones.selectedDevice().id.find(other.serial()) == std::string::npos)
        microphones.setAudioDeviceIndex(1);
    QSignalSpy failed(previewer.get(), &CameraPreviewer::recordErrorOccurred);
    QSignalSpy saved(previewer.get(), &CameraPreviewer::recordFinished);
    previewer->startRecording();
    ASSERT_TRUE(eventually([&] { return previewer->recordingTime() != "00:00"; }));
    // The previewed camera stays, and so does its microphone of the same name. The recording has
    // to go by the id to notice that its own is gone.
    Camsim::tell({"unplug", other.serial()});
    microphones.detectAudioDevice();
    ASSERT_TRUE(eventually([&] { return !failed.isEmpty(); }));
    EXPECT_EQ(failed[0][0], "recording_stop_tip_because_mic_disconnect");
    EXPECT_EQ(saved.size(), 1) << "the user keeps what he has";
}

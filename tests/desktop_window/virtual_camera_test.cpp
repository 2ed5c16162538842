/*
 * Drives the whole desktop program with simulated cameras and checks what the user sees, what
 * another application receives and what a recording holds while virtual camera effects and calls
 * come and go. Most tests share a fixture that starts with a running preview in 1280x720 at 30
 * frames. They take a look at the bare room first and measure later pictures against it, as
 * blurred, sharp or equally bright. A call is played by the vcamhost tool, whose killing ends it.
 * Because the program, the service and the tools run side by side, a state is waited for before
 * the next step relies on it. The last two tests start their own program with damaged settings or
 * a missing driver.
 */
#include "support/virtual_camera.h"

#include <QSignalSpy>
#include <QTemporaryDir>

#include <opencv2/core.hpp>

#include "controls_fixture.h"
#include "desktop/common/path_helper.h"
#include "desktop/preview/video_frames.h"
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"
#include "effects/system_contex.h"
#include "foundation/paths.h"
#include "support/ffmpeg_tool.h"
#include "support/tool_process.h"
#include "support/video_call.h"
#include "vcam/call.h"

using namespace Webcam;

namespace {

/// A new user's program, which has installed the virtual camera and shows the effects.
class VirtualCameraWindow : public testing::Test {
protected:
    // The format can be chosen once the preview runs, and the switch must be over before a test
    // starts, or its first looks and clicks would fall into a changing stream.
    void SetUp() override {
        ASSERT_TRUE(eventually([&] { return effects().hasVirtualCamera() && app->previewer.previewing(); }));
        app->previewer.setCurFormat("1280x720P30");
        ASSERT_TRUE(eventually([&] { return !app->previewer.resolutionSwitching(); }));
        scrollTo("backgroundPanel");
    }
    void TearDown() override { endPreview(app); }

    VirtualCameraZeruzezera& effects() { return app->virtualCamera; }
    /// Clicks a tile that starts the virtual camera, and closes the notice about it.
    void startWith(const QString& tile) {
        // The notice comes with the first use only, so a test calls this once and later clicks the
        // tile directly.
        app.click(tile);
        app.click("FirstBacngroundVirPop/Got it");
    }
    void scrollTo(const QString& view) { app.scrollTo(view, "Effects"); }
    /// The pictures of the recording that was saved last, which is taken away.
    std::vector<Look> recorded() {
        // This takes the first entry of the folder, which is the right one as long as there is
        // just one recording. That is why the file is removed below, before a test makes the next.
        const QFileInfo video = QDir(app->settings.recordingPath()).entryInfoList({"*.mp4"}).value(0);
        const QTemporaryDir pictures;
        // Each picture becomes a file, 001.jpg, 002.jpg and so on. The leading zeros make the
        // order by name, in which the folder is listed, the order in time.
        madeByFfmpeg(pictures.filePath("%03d.jpg").toStdString(),
                     "-i '" + video.filePath().toStdString() + "' -vf scale=640:360:flags=area -q:v 2");
        QFile::remove(video.filePath());
        std::vector<Look> looks;
        for (const QFileInfo& file : QDir(pictures.path()).entryInfoList(QDir::Files))
            looks.push_back(lookOf(QImage(file.filePath())));
        return looks;
    }

    // Two cameras let a test switch from index 0 to index 1, or unplug one and go on with the
    // other.
    ControlledProgram app{{"--camera", "4c06:SN1", "--camera", "4c05:SN2"}};
};

TEST_F(VirtualCameraWindow, TheBlurTileBlursThePreviewAndEveryApplicationAlsoWithoutTheProgram) {
    Look room;
    // The reference must be taken before an effect is on. A detail above 0 tells that a picture
    // with content has arrived, and the assignment inside the condition keeps that very look.
    ASSERT_TRUE(eventually([&] { return (room = previewed(app)).detail > 0; }));
    startWith("blurTile");
    EXPECT_TRUE(eventually([&] { return previewed(app).isBlurred(room); }));
    EXPECT_TRUE(lookOf(seenByAnApplication(app)).isBlurred(room));

    // The service must have ended before the application asks again. Otherwise the one still
    // running would answer from its memory, and the stored settings would not be tested.
    app->previewer.closePreview();
    ASSERT_TRUE(eventually([] { return !serviceRuns(); }));
    // A new service has only the file to go by. On a busy machine it needs longer for its first picture.
    EXPECT_TRUE(lookOf(seenByAnApplication(app, 3)).isBlurred(room) ||
                lookOf(seenByAnApplication(app, 15)).isBlurred(room));

    app.restart();
    EXPECT_TRUE(eventually([&] { return previewed(app).isBlurred(room); }));
    scrollTo("backgroundPanel");
    // A drag to the left lowers the radius, which shows that the slider still works on the effect
    // restored after the restart.
    app.drag("blurSlider/CustomSlider", {-60, 0});
    EXPECT_LT(effects().blurRadius(), 40);
    app.click("noEffectTile");
    EXPECT_TRUE(eventually([&] { return previewed(app).isSharp(room); }));
}

TEST_F(VirtualCameraWindow, ThePreviewMakesWayForAnApplicationUnlessTheUserSaidNo) {
    ToolProcess host("vcamhost", {"open", "1280x720@30", "--seconds", "100"});
    EXPECT_TRUE(eventually([&] { return app->previewer.isVirtual() && app->previewer.previewing(); }));
    EXPECT_TRUE(app->previewer.property("virtualStatus").toBool());

    // The user says no while the call is going on, so the preview has to leave the virtual camera
    // although the application still has it open.
    app.click("virtualCameraButton");
    app.click("virtualCameraSwitch");
    // That the preview stays away cannot be waited for directly. Two further signals of the client
    // must pass first, so that the program has had occasion to go back to the virtual camera if it
    // wanted to.
    int statuses = 0;
    // Declared after the number that the lambda changes, and so destroyed before it. That ends the
    // connection while the reference is still valid.
    const QObject counter;
    QObject::connect(&effects().client(), &VcamClient::requestOpenVirtualCamera, &counter,
                     [&] { ++statuses; });
    EXPECT_TRUE(eventually([&] { return statuses == 2; }));
    EXPECT_FALSE(app->previewer.isVirtual());
    host.end(SIGKILL);
    EXPECT_TRUE(eventually([&] { return !serviceRuns() && app->previewer.previewing(); }))
        << "the camera is the preview's again";
}

TEST_F(VirtualCameraWindow, TheEffectIsMarkedThatOthersSeeInACall) {
    startWith("blurTile");
    ToolProcess host("vcamhost", {"open", "1280x720@30", "--seconds", "100"});
    ASSERT_TRUE(eventually([&] { return effects().client().inCall() && app->previewer.previewing(); }));
    const auto marked = [&](const char* tile) { return app.item(tile).property("chosen").toBool(); };
    // Both tiles are asked, because a mark on the blur is of no use if "no effect" is marked too.
    const auto blurIsMarked = [&] { return marked("blurTile") && !marked("noEffectTile"); };

    // The preview now shows the plain camera, but the call still has the blur. The mark follows
    // the call, also while the virtual camera is removed and installed again below.
    app->previewer.setVirtual(false);
    EXPECT_TRUE(blurIsMarked());
    VirtualCamInstallZeruzezera& installation = effects().virtualCamInstallZeruzezera();
    installation.unInstallVcam();
    ASSERT_TRUE(eventually([&] { return !effects().hasVirtualCamera(); }));
    EXPECT_TRUE(blurIsMarked());
    installation.installVcam();
    ASSERT_TRUE(eventually([&] { return effects().hasVirtualCamera(); }));
    EXPECT_TRUE(blurIsMarked());

    host.end(SIGKILL);
    // With the call over, the mark describes the preview again, which was taken off the virtual
    // camera above.
    EXPECT_TRUE(eventually([&] { return marked("noEffectTile") && !marked("blurTile"); }));

    ASSERT_TRUE(eventually([&] { return !app->previewer.virtualStatus(); })) << "until then he has left it";
    ToolProcess next("vcamhost", {"open", "1280x720@30", "--seconds", "100"});
    ASSERT_TRUE(eventually([&] { return app->previewer.isVirtual() && app->previewer.previewing(); }));
    // Choosing the blur anew during the call makes it the user's latest wish. The reset of the
    // camera's settings that follows must not take it from him, even after this call has ended.
    app.click("noEffectTile");
    app.click("blurTile");
    app->cameras.resetCameraSettings(0);
    ASSERT_TRUE(eventually([&] { return app->cameras.camera() && app->previewer.previewing(); }));
    next.end(SIGKILL);
    ASSERT_TRUE(eventually([&] { return !effects().client().inCall(); }));
    EXPECT_TRUE(blurIsMarked()) << "the next call has it";
}

TEST_F(VirtualCameraWindow, ACallGoesOnWithAnotherCameraAndKeepsHidingTheRoom) {
    Look room;
    ASSERT_TRUE(eventually([&] { return (room = previewed(app)).detail > 0; }));
    startWith("blurTile");
    ASSERT_TRUE(eventually([&] { return previewed(app).isBlurred(room); }));
    app->cameras.setCameraIdx(1);
    EXPECT_TRUE(effects().isBlurred()) << "until he chooses there";
    // The second camera shows the first one's blur until it gets settings of its own. From here on
    // it has them, without a blur, so a blur seen on it later can only come from the call.
    effects().setUseVirtualParam(true);
    EXPECT_FALSE(effects().isBlurred());
    app->cameras.setCameraIdx(0);

    ToolProcess host("vcamhost", {"open", "1280x720@30", "--seconds", "100"});
    // Being in a call is not enough: the service must also report the blur that it keeps, or the
    // switch of cameras below could come before there is anything to carry over.
    const auto callHidesRoom = [&](const ServiceStatus& call) { return call.inCall && call.keptBlur > 0; };
    ASSERT_TRUE(eventually([&] { return callHidesRoom(effects().client().status()); }));
    ASSERT_TRUE(eventually([&] { return previewed(app).isBlurred(room); }));

    // Camera 1 has no blur of its own by now, so this is the moment at which the room could become
    // visible to the others.
    app->cameras.setCameraIdx(1);
    EXPECT_TRUE(eventually([&] { return app->previewer.isVirtual() && app->previewer.previewing(); }));
    EXPECT_TRUE(eventually([&] { return previewed(app).isBlurred(room); }));
    EXPECT_TRUE(eventually([&] { return effects().isBlurred(); })) << "the window shows what others see";
    host.end(SIGKILL);
    ASSERT_TRUE(eventually([&] { return !effects().client().inCall(); }));
    EXPECT_TRUE(eventually([&] { return app->previewer.isVirtual() && previewed(app).isBlurred(room); }));
    // Reads the stored file itself and looks up the second camera by its serial number. A service
    // that starts without the window has these settings to go by, so the blur taken over from the
    // call must have reached them.
    EXPECT_TRUE(eventually([&] {
        const auto stored = korva::vcam::ReadStoredCameras(korva::vcam::VirtualCamParamsFile());
        return backgroundOf(korva::vcam::entryOf({.sn = app.serial(1)}, stored)).hidesRoom();
    })) << "also when the window is closed before the next call";
}

TEST_F(VirtualCameraWindow, AResetOfOneCameraShowsTheRoomByNoOther) {
    Look room;
    ASSERT_TRUE(eventually([&] { return (room = previewed(app)).detail > 0; }));
    startWith("blurTile");
    ASSERT_TRUE(eventually([&] { return previewed(app).isBlurred(room); }));
    app->cameras.setCameraIdx(1);
    ASSERT_TRUE(eventually([&] { return app->previewer.previewing() && previewed(app).isBlurred(room); }));
    // The spy has to exist before the recording starts, as it counts only the signals sent after
    // its creation.
    const QSignalSpy saved(&app->previewer, &CameraPreviewer::recordFinished);
    app->previewer.startRecording();
    // The times are compared as text, which works because their digits have fixed places: "00:03"
    // comes after "00:01" just as it does in time.
    ASSERT_TRUE(eventually([&] { return app->previewer.recordingTime() >= "00:01"; }));
    // The reset hits camera 0 while camera 1 is being recorded. Waiting from second 1 to second 3
    // puts pictures from before and after it into the same file.
    app->cameras.resetCameraSettings(0);
    EXPECT_TRUE(eventually([&] { return app->previewer.recordingTime() >= "00:03"; }));
    app->previewer.stopRecording();
    EXPECT_TRUE(eventually([&] { return saved.size() == 1; }));
    const std::vector<Look> looks = recorded();
    // Asked separately, because all_of is true for an empty list and a recording without pictures
    // would pass.
    EXPECT_FALSE(looks.empty());
    EXPECT_TRUE(std::ranges::all_of(looks, [&](const Look& look) { return look.isBlurred(room); }));
    // With the preview closed, the application gets its picture without the window's help, so this
    // looks at what the reset left for the next call.
    endPreview(app);
    EXPECT_TRUE(lookOf(seenByAnApplication(app, 5)).isBlurred(room)) << "the next call";
}

TEST_F(VirtualCameraWindow, ACallStaysBlackWithoutItsPrivateCameraUntilTheUserShowsAnother) {
    Look room;
    ASSERT_TRUE(eventually([&] { return (room = previewed(app)).detail > 0; }));
    // Privacy mode is switched on before the call begins, so the call starts with a camera that
    // must not show anything.
    Camsim::tell({"set", "SN1", "privacy=1"});
    ToolProcess host("vcamhost", {"open", "1280x720@30", "--seconds", "100"});
    ASSERT_TRUE(eventually([&] { return app->previewer.isVirtual() && app->previewer.previewing(); }));
    // The other camera is still plugged in and could take over. The preview must nevertheless turn
    // black, here a brightness below 20, until the user agrees to show it.
    Camsim::tell({"unplug", "SN1"});
    ASSERT_TRUE(app.shows("privacyKeptNotice"));
    EXPECT_TRUE(eventually([&] { return app->previewer.previewing() && previewed(app).brightness < 20; }));
    app.screenshot("privacy_kept");
    app.click("privacyKeptNotice/Show this camera");
    EXPECT_TRUE(eventually([&] { return previewed(app).isSharp(room); }));
    EXPECT_TRUE(app.hides("privacyKeptNotice"));
    host.end(SIGKILL);
}

TEST_F(VirtualCameraWindow, ACallIsNotBlackAfterACameraThatLeftPrivacyModeBetweenCalls) {
    Look room;
    ASSERT_TRUE(eventually([&] { return (room = previewed(app)).detail > 0; }));
    Camsim::tell({"set", "SN1", "privacy=1"});
    ToolProcess host("vcamhost", {"open", "1280x720@30", "--seconds", "100"});
    // Waits until the call's file says that a camera is awaited. Killing the host earlier would
    // leave no such note behind, and the test would prove nothing.
    ASSERT_TRUE(eventually([] {
        const auto call = korva::vcam::CallFile::read({});
        return call && call->awaited;
    }));
    host.end(SIGKILL);
    ASSERT_TRUE(eventually([] { return !serviceRuns(); }));
    const auto call = WinPathUtil::GetAppDataDirectory() / "call.json";
    // Makes the call a minute old without waiting for a minute. It is done after the service has
    // ended, so that a last write by it cannot make the file new again.
    last_write_time(call, std::filesystem::last_write_time(call) - std::chrono::minutes(1));
    // Leaving privacy mode here, between the calls, is what has to outweigh the note of the
    // earlier call. When the camera is then unplugged, the next application must get the other
    // camera's sharp picture and not black.
    app.click("PrivacyPlaceholder/Leave privacy mode");
    ASSERT_TRUE(eventually([&] { return previewed(app).isSharp(room); }));

    Camsim::tell({"unplug", "SN1"});
    ASSERT_TRUE(eventually([&] { return app->cameras.cameraSize() == 1; }));
    EXPECT_TRUE(lookOf(seenByAnApplication(app, 5)).isSharp(room));
}

TEST_F(VirtualCameraWindow, AfterACallThePreviewIsAsBeforeAndARecordingGoesOn) {
    // A size and a rate that both differ from the call's 1280x720 at 30 frames, so that each can
    // be seen to change and to come back.
    app->previewer.setCurFormat("1920x1080P60");
    ASSERT_TRUE(eventually([&] { return app->previewer.previewing(); }));
    Look room;
    ASSERT_TRUE(eventually([&] { return (room = previewed(app)).detail > 0; }));
    app->previewer.startRecording();
    ASSERT_TRUE(eventually([&] { return app->previewer.recordingTime() >= "00:01"; }));
    QSignalSpy saved(&app->previewer, &CameraPreviewer::recordFinished);
    int dark = 0;
    const QObject viewer;
    QObject::connect(&app->previewer, &CameraPreviewer::updateVideoFrame, &viewer,
                     [&](const QVideoFrame& frame) {
                         // Counts the dark pictures among those sent to the window. A mean of 12
                         // in the middle channel adds one and a mean of 90 adds nothing; an empty
                         // picture is left out, as it has no mean to judge.
                         const cv::Mat picture = convertQVideoFrameToMat(frame, {16, 9});
                         dark += !picture.empty() && cv::mean(picture)[1] < 20;
                     });
    ToolProcess host("vcamhost", {"open", "1280x720@30", "--seconds", "100"});
    ASSERT_TRUE(eventually([&] { return app->previewer.isVirtual() && app->previewer.previewing(); }));
    EXPECT_EQ(app->previewer.curFormat(), "1280x720P30") << "the application's, which it mustn't lose";
    // A later time than this one shows that the recording has gone on in the call. The same is
    // asked again after the call's end.
    const QString sinceCall = app->previewer.recordingTime();
    EXPECT_TRUE(eventually([&] { return app->previewer.recordingTime() > sinceCall; }));
    host.end(SIGKILL);
    // Looks at the size of the frame that has really arrived. The name of the format alone would
    // not show that the stream has changed.
    EXPECT_TRUE(eventually([&] { return app->previewer.stream().latestFrame().size() == QSize(1920, 1080); }))
        << "the recording and photos would have the call's size";
    // The size is back but not yet the rate: the recording keeps the preview on the virtual
    // camera, so 60 frames return only after the recording has stopped.
    EXPECT_EQ(app->previewer.curFormat(), "1920x1080P30");
    EXPECT_TRUE(app->previewer.isVirtual()) << "a recording keeps its effects";
    const QString sinceEnd = app->previewer.recordingTime();
    EXPECT_TRUE(eventually([&] { return app->previewer.recordingTime() > sinceEnd; }));
    // No file may have been finished so far. One would mean that the start or the end of the call
    // had cut the recording in two.
    EXPECT_TRUE(saved.isEmpty());

    app->previewer.stopRecording();
    EXPECT_TRUE(eventually([&] { return saved.size() == 1; }));
    EXPECT_TRUE(eventually([&] { return !app->previewer.isVirtual() && app->previewer.previewing(); }));
    EXPECT_EQ(app->previewer.curFormat(), "1920x1080P60");
    EXPECT_EQ(dark, 0) << "the window flickers, and a photo may be black";
    EXPECT_TRUE(std::ranges::all_of(recorded(), [&](const Look& look) { return look.isAsBrightAs(room); }))
        << "each stream of the virtual camera begins with a black picture";
}

TEST_F(VirtualCameraWindow, ACallTakesThePreviewAlongWithoutAWordThatTheCameraIsMissing) {
    Look room;
    ASSERT_TRUE(eventually([&] { return (room = previewed(app)).detail > 0; }));
    int others = 0;
    const QObject viewer;
    // Each valid picture that is not as bright as the room is counted, even if it shows for a
    // moment only. A check from time to time could miss it.
    QObject::connect(&app->previewer, &CameraPreviewer::updateVideoFrame, &viewer,
                     [&] { others += app.previewed().isValid() && !previewed(app).isAsBrightAs(room); });
    std::optional<korva::vcam::FrameBlockReader> loopback;  // It reads on between two calls.
    for (int call = 0; call < 2; ++call) {
        ToolProcess host("vcamhost", {"open", "1280x720@30", "--seconds", "100"});
        ASSERT_TRUE(eventually([&] { return app->previewer.isVirtual() && app->previewer.previewing(); }));
        EXPECT_TRUE(eventually([&] { return previewed(app).isAsBrightAs(room); }));
        // On the second round this replaces the reader of the first call, which has thus stayed
        // open over that call's end and the next one's start.
        loopback = korva::vcam::FrameBlockReader::open();
        host.end(SIGKILL);
        ASSERT_TRUE(eventually([&] { return !serviceRuns() && app->previewer.previewing(); }));
        // The number is never set back, so a wrong picture in the first call fails here at once,
        // and the message tells the round.
        EXPECT_EQ(others, 0) << call;
    }
}

TEST_F(VirtualCameraWindow, ACameraThatComesBackShowsItsPictureAndNotThatItIsMissing) {
    Look room;
    ASSERT_TRUE(eventually([&] { return (room = previewed(app)).detail > 0; }));
    startWith("blurTile");
    ASSERT_TRUE(eventually([&] { return previewed(app).isBlurred(room); }));
    // Camera 1 goes first. The other way round, the program could move on to it when the camera in
    // use disappears.
    for (const std::size_t camera : {1, 0})
        Camsim::tell({"unplug", app.serial(camera)});
    ASSERT_TRUE(eventually([&] { return !app->cameras.camera() && !serviceRuns(); }));

    int shown = 0, others = 0;
    const QObject viewer;
    QObject::connect(&app->previewer, &CameraPreviewer::updateVideoFrame, &viewer, [&] {
        // Counted as well, since no wrong pictures would also be the result if no picture had come
        // at all.
        shown += app.previewed().isValid();
        others += app.previewed().isValid() && !previewed(app).isAsBrightAs(room);
    });
    Camsim::tell({"plug", app.serial()});
    EXPECT_TRUE(eventually([&] { return shown > 0 && previewed(app).isBlurred(room); }));
    EXPECT_EQ(others, 0);
}

TEST_F(VirtualCameraWindow, ARecordingHasNoPictureWithoutTheBackgroundThatWasChosenJustBefore) {
    Look room;
    ASSERT_TRUE(eventually([&] { return (room = previewed(app)).detail > 0; }));
    // Returns right after the last click and does not wait for the blur. The recording can thus
    // begin while the latest picture is still the sharp room.
    const auto showRoomAndBlurAgain = [&] {
        app.click("noEffectTile");
        ASSERT_TRUE(eventually([&] { return previewed(app).isSharp(room); }));
        app.click("blurTile");
    };
    // Records for at least a second and tells whether the file has pictures and each is blurred. A
    // function given for the pause runs between pausing and continuing, and another second follows
    // so that the file also holds pictures from after it. Without one, the recording is not
    // paused.
    const auto hasOnlyBlurredPictures = [&](const std::function<void()>& inPause = {}) {
        CameraPreviewer& previewer = app->previewer;
        const QSignalSpy saved(&previewer, &CameraPreviewer::recordFinished);
        EXPECT_TRUE(eventually([&] { return previewer.previewing(); }));
        previewer.startRecording();
        // EXPECT and not ASSERT, because ASSERT leaves with a plain return, which a lambda with a
        // result cannot have.
        EXPECT_TRUE(eventually([&] { return previewer.recordingTime() >= "00:01"; }));
        if (inPause) {
            previewer.pauseRecording();
            inPause();
            previewer.continueRecording();
            EXPECT_TRUE(eventually([&] { return previewer.recordingTime() >= "00:02"; }));
        }
        previewer.stopRecording();
        EXPECT_TRUE(eventually([&] { return saved.size() == 1; }));
        const std::vector<Look> looks = recorded();
        return !looks.empty() &&
               std::ranges::all_of(looks, [&](const Look& look) { return look.isBlurred(room); });
    };
    startWith("blurTile");
    EXPECT_TRUE(hasOnlyBlurredPictures()) << "the virtual camera begins with a black picture";
    showRoomAndBlurAgain();
    EXPECT_TRUE(hasOnlyBlurredPictures()) << "its last picture still shows the room";
    // Here the room is shown and blurred again during the pause, so the first picture after it is
    // the one at risk.
    EXPECT_TRUE(hasOnlyBlurredPictures(showRoomAndBlurAgain));
}

TEST_F(VirtualCameraWindow, AnEffectSaysThatItTakesTheHighFrameRateAndGivesItBack) {
    app->previewer.setCurFormat("1280x720P60");
    startWith("blurTile");
    EXPECT_TRUE(
        app.shows("The virtual camera shows at most 30 frames a second. Your 60 come back when it is off."));
    EXPECT_TRUE(eventually([&] { return app->previewer.isVirtual() && app->previewer.previewing(); }));
    EXPECT_EQ(app->previewer.curFormat(), "1280x720P30");
    // Without an effect the virtual camera is not needed, so the preview goes back to the camera
    // and to the rate that the user had chosen.
    app.click("noEffectTile");
    EXPECT_TRUE(eventually([&] { return !app->previewer.isVirtual() && app->previewer.previewing(); }));
    EXPECT_EQ(app->previewer.curFormat(), "1280x720P60");

    app.click("blurTile");
    EXPECT_TRUE(eventually([&] { return app->previewer.isVirtual() && app->previewer.previewing(); }));
    EXPECT_FALSE(app.find("FirstBacngroundVirPop")) << "its first use was explained before";
}

TEST_F(VirtualCameraWindow, ANoticeThatAPopUpCoversHasItsTimeAfterwards) {
    app.click("blurTile");
    app.item("FirstBacngroundVirPop/Got it");
    // A millisecond would be long over by the time the notice is looked for. It is still there
    // because its time does not run while the pop-up covers it.
    app.evaluate("Views.notify('green', { milliseconds: 1 })");
    app.item("FirstBacngroundVirPop/Got it");
    EXPECT_TRUE(app.find("Green"));
    app.click("FirstBacngroundVirPop/Got it");
    EXPECT_TRUE(app.hides("Green"));
}

TEST_F(VirtualCameraWindow, TheStandardBlurIsMarkedWhereItStandsInForTheLensBlur) {
    const QFileInfo results(PathHelper::GetBokehTestResultFile());
    // The folder is made first because a copy does not create it. The result is then copied if the
    // program looks for it in another place than the one written to, and the restart below makes
    // the program start with it.
    QDir().mkpath(results.path());
    Util::SystemContex::WriteBokehTestResult(0, Util::SystemContex::kMinimumBokehFps);
    const auto written = QString::fromStdString(Util::SystemContex::bokehTestFile().string());
    ASSERT_TRUE(written == results.filePath() || QFile::copy(written, results.filePath()));
    app.restart();
    ASSERT_TRUE(eventually([&] { return app->previewer.previewing(); }));
    scrollTo("backgroundPanel");
    startWith("proBlurTile");
    const auto marked = [&](const char* tile) { return app.item(tile).property("chosen").toBool(); };
    EXPECT_FALSE(marked("blurTile"));
    ASSERT_TRUE(
        eventually([&] { return app->previewer.previewing() && !app->previewer.resolutionSwitching(); }));
    // In this size the lens blur gives way to the standard one. The check above that "blurTile" is
    // not marked shows that the mark really moves.
    app->previewer.setCurFormat("3840x2160P30");
    EXPECT_TRUE(eventually([&] { return marked("blurTile"); }));
}

TEST_F(VirtualCameraWindow, TheHighFrameRateComesBackHoweverTheLastEffectEnds) {
    app->previewer.setCurFormat("1280x720P60");
    BeautyModel& beauty = effects().beautyInfoViewModel();
    // Each entry takes away the last effect in another way. The loop puts the blur on before each,
    // sees 60 frames become 30, and expects 60 again afterwards.
    const std::pair<const char*, std::function<void()>> ends[] = {
        {"a preset without effects", [&] { effects().UseVirtualCameraInfo({}, false); }},
        {"another effect that goes on, and then that",
         [&] {
             // The second effect is on before the blur goes off, so there is no moment without an
             // effect. The high rate may return only when the second one ends too.
             beauty.setSelectId(1);
             effects().setEnableBlurred(false);
             beauty.setSelectId(BeautyModel::kNone);
         }},
        {"a recording", [&] {
             app->previewer.startRecording();
             EXPECT_TRUE(eventually([&] { return app->previewer.recordingTime() >= "00:01"; }));
             // The blur ends during the recording, which keeps running for another second. The
             // preview leaves the virtual camera after the recording has stopped.
             effects().setEnableBlurred(false);
             EXPECT_TRUE(eventually([&] { return app->previewer.recordingTime() >= "00:02"; }));
             app->previewer.stopRecording();
         }}};
    for (const auto& [name, end] : ends) {
        effects().setEnableBlurred(true);
        app->previewer.setVirtual(true);
        ASSERT_TRUE(eventually([&] { return app->previewer.previewing(); })) << name;
        EXPECT_EQ(app->previewer.curFormat(), "1280x720P30");
        end();
        EXPECT_TRUE(eventually([&] { return !app->previewer.isVirtual() && app->previewer.previewing(); }))
            << name;
        EXPECT_EQ(app->previewer.curFormat(), "1280x720P60") << name;
    }
}

TEST_F(VirtualCameraWindow, ASwitchOfTheStreamEndsTheRecordingFirst) {
    app->previewer.startRecording();
    ASSERT_TRUE(eventually([&] { return app->previewer.recordingTime() >= "00:01"; }));
    QSignalSpy saved(&app->previewer, &CameraPreviewer::recordFinished),
        started(&app->previewer, &CameraPreviewer::previewStartedResync);
    // The test does not stop the recording itself. The switch has to do so, which gives one
    // finished file before the new stream counts as started.
    app->previewer.setVirtual(true);
    EXPECT_TRUE(eventually([&] { return saved.size() == 1 && !started.isEmpty() && serviceRuns(); }));
}

TEST_F(VirtualCameraWindow, TheWhiteboardPausesTheBackgroundAndRefusesAnother) {
    startWith("background3");
    app.camera().setVideoModeToCamera(VideoMode::WhiteBoard);
    // The background is paused and not dropped: number 3 must be current again at the end, after
    // the whiteboard is left.
    ASSERT_TRUE(eventually([&] { return effects().pauseBackRed(); }));
    EXPECT_TRUE(app.shows(app->translator.translateText("toast_whireboard_use_back")));
    app.click("blurTile");
    EXPECT_TRUE(app.shows(app->translator.translateText("toast_whireboard_exit_blur")));
    EXPECT_FALSE(effects().isBlurred());
    scrollTo("greenScreenBox");
    app.hover("greenScreenBox");
    EXPECT_TRUE(app.shows(app->translator.translateText("toast_whireboard_exit_back")));
    app.camera().exitAllMode();
    EXPECT_TRUE(eventually([&] { return effects().backgroundSingleton()->currentBackgroundId() == 3; }));
}

TEST_F(VirtualCameraWindow, TheUsersBackgroundsCanBeDeletedAndTheTwentyFirstIsRefused) {
    // Twenty pictures fill the user's places, so the click on the tile for adding is answered with
    // the notice about the limit.
    effects().appendFiles(QList<QUrl>(20, QUrl::fromLocalFile(builtinThumbnailFile(4))));
    app.click("addBackgroundTile");
    EXPECT_TRUE(app.shows(app->translator.translateText("background_count_exceed")));
    app.hover("background33");
    app.click("background33/delete");
    app.click("DeleteQuestion/Delete");
    // Of the twenty pictures nineteen are left, so 15 of these 34 are not the user's own.
    EXPECT_EQ(effects().imageBackgroundCount(), 34);
    EXPECT_FALSE(app->previewer.isVirtual()) << "the click went through to the tile";

    const QTemporaryDir folder;
    const QString picture = folder.filePath("deleted.png");
    ASSERT_TRUE(QFile::copy(builtinThumbnailFile(4), picture));
    // The earlier notice must be gone first, or the next check for the same text would find the
    // old one.
    ASSERT_TRUE(app.hides(app->translator.translateText("background_count_exceed")));
    // With nineteen pictures there, the first of these two takes the last place and the second is
    // refused.
    effects().appendFiles(QList<QUrl>(2, QUrl::fromLocalFile(picture)));
    EXPECT_TRUE(app.shows(app->translator.translateText("background_count_exceed")));
    // The user's original is deleted while its tile remains. The tile must then show a glyph in
    // place of the picture, and a click on it must explain what is wrong without starting the
    // virtual camera.
    ASSERT_TRUE(QFile::remove(picture));
    app.open("View");
    scrollTo("backgroundPanel");
    EXPECT_NE(app.item("background33").property("glyph").toString(), "") << "the tile is blank";
    app.click("background33");
    EXPECT_TRUE(app.shows(app->translator.translateText("background_file_missing")));
    EXPECT_FALSE(app->previewer.isVirtual());
}

TEST_F(VirtualCameraWindow, GreenScreenAndBeautyReachTheirSettings) {
    startWith("background4");
    scrollTo("greenScreenBox");
    app.click("greenScreenBox");
    // The click has only brought up a question. The box stays unchecked until "Turn on" is chosen
    // there.
    EXPECT_FALSE(app.item("greenScreenBox").property("checked").toBool());
    app.click("OpenGreenScreenCutoutPop/Turn on");
    app.click("greenScreenSettings");
    app.click("keyColor");
    app.click("Blue");
    // Choosing blue as the key colour also sets the similarity, with no slider moved.
    EXPECT_EQ(effects().similarity(), 33);
    app.drag("spill/CustomSlider", {40, 0});
    EXPECT_GT(effects().spill(), 50);
    app.click("greenScreenSettings");
    EXPECT_TRUE(app.hides("GreenScreenSet"));

    scrollTo("beautyTemplate1");
    app.click("beautyTemplate1");
    scrollTo("selectIdSmooth");
    app.drag("selectIdSmooth/CustomSlider", {40, 0});
    EXPECT_GT(effects().beautyTemplateInfoViewModel().selectIdSmooth(), 50);
    app.click("resetTemplate");
    EXPECT_TRUE(app.hides("resetTemplate"));

    ASSERT_TRUE(eventually([&] { return !app->previewer.resolutionSwitching(); }));
    // The beauty template is on by now, and in 4K the user is told that it pauses.
    app->previewer.setCurFormat("3840x2160P30");
    EXPECT_TRUE(app.shows("Overlays, beauty and skin tone pause while the picture is 4K"));
}

TEST_F(VirtualCameraWindow, TheToolbarChoosesABackgroundWithoutOpeningThePreview) {
    app->cameras.ShowToolbar();
    app.click("toolbarBackground");
    app.click("ToolbarImageBackground/background7");
    app.click("FirstUseNotice/Got it");
    EXPECT_EQ(effects().backgroundSingleton()->currentBackgroundId(), 7);
    // Virtual here is what the preview will use once it opens. No stream is running yet, which the
    // check for the service confirms.
    EXPECT_TRUE(app->previewer.isVirtual());
    EXPECT_FALSE(serviceRuns());
}

TEST_F(VirtualCameraWindow, ARemovalBesideTheProgramIsNoticedWhenTheVirtualCameraIsNeeded) {
    startWith("blurTile");
    ASSERT_TRUE(eventually([&] { return app->previewer.isVirtual() && app->previewer.previewing(); }));
    // The tool answers 1 when it has done its work, both for removing and for installing, and not
    // the usual 0.
    EXPECT_EQ(runProgram("InstallVcam", {"{uninstall}"}), 1);
    // Going to the toolbar ends the preview. Coming back has to start it again, and that is when
    // the program finds the virtual camera gone and takes the plain camera.
    app->cameras.ShowToolbar();
    ASSERT_TRUE(eventually([&] { return !app->previewer.previewing(); }));
    app->cameras.ShowMainWindow();
    EXPECT_TRUE(eventually([&] { return !app->previewer.isVirtual() && app->previewer.previewing(); }));

    EXPECT_EQ(runProgram("InstallVcam", {"{install}"}), 1);
    app->previewer.setVirtual(true);
    EXPECT_TRUE(app->previewer.isVirtual());
    app->previewer.setVirtual(false);
    EXPECT_EQ(runProgram("InstallVcam", {"{uninstall}"}), 1);
    // This time the user asks for an effect himself, so he is offered the installation, while the
    // preview goes on without the virtual camera.
    app.click("blurTile");
    EXPECT_TRUE(app.shows("VirtualCameraInstallerPop/Install"));
    EXPECT_TRUE(eventually([&] { return !app->previewer.isVirtual() && app->previewer.previewing(); }));
}

TEST_F(VirtualCameraWindow, AfterARemovalAnEffectOffersToInstallAgain) {
    startWith("blurTile");
    app.evaluate("Views.softwareSettings.open()");
    app.click("MoreSettings/About");
    app.click("virtualCameraSetup");
    app.click("VirtualCameraUnInstallerPop/Remove");
    app.evaluate("Views.softwareSettings.close()");
    EXPECT_TRUE(app.shows(app->translator.translateText("virtualcamera_uninstall_ok")));
    EXPECT_TRUE(eventually([&] { return !app->previewer.isVirtual() && app->previewer.previewing(); }));
    app.click("blurTile");
    app.click("VirtualCameraInstallerPop/Install");
    // Installing must also clear the setting that says the user removed the virtual camera.
    EXPECT_TRUE(
        eventually([&] { return effects().hasVirtualCamera() && !app->settings.userUnInstallVcam(); }));
}

TEST(VirtualCameraWithDamagedSettings, SaysSoAndHidesTheRoomUntilTheUserChooses) {
    const QString kNotice = "The virtual camera's settings are lost";
    ControlledProgram app({.prepare = [](const ScratchPc& pc, AppSettings& settings) {
        settings.setDragGuideDisabled();
        // The text breaks off in the middle of a value, as after an interrupted write, so it
        // cannot be read as JSON. It must be in place before the program starts.
        pc.write(korva::vcam::VirtualCamParamsFile(), R"([{"sn": "SN1", "enable_bokeh": tr)");
    }});
    EXPECT_TRUE(app.shows(kNotice));
    app.screenshot("settings_lost");
    app.click("QuestionPop/Got it");
    app.scrollTo("backgroundPanel", "Effects");
    // With the settings unreadable it is unknown whether the room was hidden, so the program takes
    // the blur until the user decides.
    EXPECT_TRUE(eventually([&] { return app.item("blurTile").property("chosen").toBool(); }));
    app.click("noEffectTile");
    // The choice above must have replaced the damaged file, so the second start finds readable
    // settings and has nothing to report.
    app.restart();
    EXPECT_FALSE(app->virtualCamera.isBlurred());
    EXPECT_FALSE(app.find(kNotice));
}

/// Nothing that it says may promise what only a PC with the driver can do.
TEST(VirtualCameraWithoutItsDriver, IsPromisedNowhereAndTheUserIsToldWhatToDo) {
    constexpr const char* kToDo = "PreviewNotices/Notice";
    const QString kMissing = "sudo apt install v4l2loopback-dkms", kTaken = "sudo rmmod v4l2loopback";
    ControlledProgram app({.prepare = [](const ScratchPc& pc, AppSettings&) {
        // The program takes the state of the PC's driver from this file, so rewriting it plays a
        // driver that is missing, refused or taken.
        pc.write("pc/facts.json", R"({"loopbackCamera": "missing"})");
    }});
    // Searches within the text, because the notice says more than the command alone.
    const auto tells = [&](const QString& command) {
        return app.item(kToDo).property("text").toString().contains(command);
    };
    ASSERT_TRUE(
        eventually([&] { return app->virtualCamera.hasVirtualCamera() && app->previewer.previewing(); }));
    EXPECT_TRUE(tells(kMissing)) << "in place of the good news";
    app.screenshot("driver_missing");

    app.pc().write("pc/facts.json", R"({"loopbackUser": "Anna Berg"})");
    EXPECT_TRUE(
        eventually([&] { return tells("Another user of this PC has the virtual camera: Anna Berg."); }));
    app.screenshot("other_user");
    app.pc().write("pc/facts.json", "{}");
    // Waits until the program has seen that nothing is wrong any more. Without that, the next
    // state could follow the previous one directly and the recovery would go untested.
    EXPECT_TRUE(eventually([&] {
        return app->virtualCamera.virtualCamInstallZeruzezera().whyUnseen().isEmpty();
    })) << "the user has done it";

    app.pc().write("pc/facts.json", R"({"loopbackCamera": "refused"})");
    app->virtualCamera.virtualCamInstallZeruzezera().lookForDevice();
    app.evaluate("Views.explainVirtualCamera()");
    EXPECT_TRUE(eventually([&] { return tells("sudo mokutil --import /var/lib/dkms/mok.pub"); }));
    app.screenshot("driver_refused");
    app.click("TopBarWin/Menu");
    app.click("DefSoftwareSettingList/Help");
    EXPECT_TRUE(app.item("HelpPop/How to be seen in a call").isVisible());
    app.screenshot("help");
    app.click("HelpPop/Got it");

    app.pc().write("pc/facts.json", R"({"loopbackCamera": "taken"})");
    app.scrollTo("backgroundPanel", "Effects");
    app.click("blurTile");
    EXPECT_TRUE(eventually([&] { return tells(kTaken); })) << "in place of how to choose it";
    // The notice for the first use tells how to choose the virtual camera in other programs, which
    // would mislead while the driver is taken.
    EXPECT_FALSE(app.find("FirstBacngroundVirPop"));
    app.screenshot("driver_taken");
    app->previewer.closePreviewByUser();
    EXPECT_TRUE(app.shows("Video programs can still use the camera."));
    app.screenshot("driver_taken_preview_closed");

    app->previewer.openPreviewByUser();
    ASSERT_TRUE(eventually([&] { return app->previewer.previewing(); }));

    app->previewer.setVirtual(false);
    ASSERT_TRUE(eventually([&] { return !app->previewer.isVirtual() && app->previewer.previewing(); }));
    // With the driver in order again, the notice for the first use appears after all: it was held
    // back above and not used up.
    app.pc().write("pc/facts.json", "{}");
    app.click("blurTile");
    app.click("FirstBacngroundVirPop/Got it");
    endPreview(app);
}

}  // namespace

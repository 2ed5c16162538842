/*
 * Walks one user through the whole product in a single test, from the first start to a restart,
 * and checks after each step what the program, its files or another application show. The steps
 * share one program and build on each other: the look of the room taken at the start is the
 * measure for the blur later, and the preset, the effects and the meeting must still be there
 * after the restart. The log files are searched for errors at the very end, so they cover all
 * steps.
 */
#include <QDir>
#include <regex>

#include "foundation/log.h"
#include "product/user.h"
#include "support/cloudsim.h"
#include "support/ffmpeg_tool.h"
#include "support/sound_server.h"
#include "support/video_call.h"

using namespace Webcam;
using testing::IsEmpty;

namespace {

/// The lines of errors in the log files of all programs on this PC, but for those that tell of a camera which
/// is away while it starts its new firmware.
std::vector<std::string> errorsLogged(const ScratchPc& pc) {
    // A line matches when a bracketed stamp, two spaces and two numbers are followed by the letter
    // E. The lookahead then drops three source files: "[x]  1 2 E recorder.cpp" counts, "[x]  1 2
    // E camera_list.cpp" does not.
    const std::regex error(R"(^\[[^\]]*\]  \d+ \d+ E (?!camera_(list|connection|link)\.cpp))");
    std::vector<std::string> errors;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(pc.folder())) {
        if (entry.path().extension() != ".log") continue;
        std::ifstream log(entry.path());
        for (std::string line; std::getline(log, line);)
            if (std::regex_search(line, error)) errors.push_back(line);
    }
    return errors;
}

/// A new user's way through the product, on a PC with a sound card, a network and the maker's services.
class ProductWalk : public testing::Test {
protected:
    void startForTheFirstTime() {
        user.passTheGuide();
        // Each try stores the look anew, so room ends up with the first picture that has any
        // detail. It must be taken before the blur is switched on, because isAsChosen() compares
        // with it.
        EXPECT_TRUE(eventually([&] { return (room = previewed(app)).detail > 0; }));
        EXPECT_TRUE(eventually([&] { return app->virtualCamera.hasVirtualCamera(); }));
    }
    void keepAView() {
        // This turn comes ahead of the user's own, so that the drag guide is out of the way by
        // then.
        app.click("Turn right");
        app.click("DragGuide/Got it");
        user.turnAndZoom();
        EXPECT_TRUE(eventually([&] { return app.number("yaw") > 0 && app.number("zoom") == 110; }));
        // The angle is read only after the camera has come to rest. Read during the turn, it would
        // differ from the one the preset keeps.
        EXPECT_TRUE(eventually([&] { return !app.turning(); }));
        const int yaw = app.number("yaw");
        user.savePreset();
        // Away from the saved view first, or the check after usePreset() would pass without any
        // movement.
        turnBack();
        user.usePreset();
        EXPECT_TRUE(eventually([&] { return app.number("yaw") == yaw && app.number("zoom") == 110; }));
        turnBack();
    }
    void joinACall() {
        user.blurTheRoom();
        app.click("FirstBacngroundVirPop/Got it");
        user.writeMagentaTitle();
        EXPECT_TRUE(eventually([&] { return isAsChosen(seenByAnApplication(app)); }));
    }
    void recordAVideo() {
        user.recordVideo();
        EXPECT_TRUE(app.shows("savedNotice"));
        const QFileInfoList videos = QDir(app->settings.recordingPath()).entryInfoList({"*.mp4"});
        // Exactly one, as videos[0] is read next. A failure leaves this step only; the walk goes
        // on with the next one.
        ASSERT_EQ(videos.size(), 1);
        // The first picture alone is taken out, so the effects must be in the video from its
        // beginning.
        const std::string picture = madeByFfmpeg(
            app.pc().folder() / "video.png", "-i '" + videos[0].filePath().toStdString() + "' -frames:v 1");
        EXPECT_TRUE(isAsChosen(QImage(QString::fromStdString(picture))));
    }
    void takeThePhone() {
        user.connectPhone();
        user.zoomByPhone();
        EXPECT_TRUE(eventually([&] { return app.number("zoom") == 300; }));
    }
    void recordAMeeting() {
        user.startMeeting();
        app.click("QuestionPop/Record meeting");
        EXPECT_TRUE(eventually([&] { return app->meetings.current.duration().count() > 400; }));
        user.markAndEndMeeting();
        app.click("MessageBoxBody/Close");
        EXPECT_TRUE(listsTheMeeting());
    }
    void updateTheCamera() {
        user.updateCamera();
        EXPECT_EQ(app.state()["firmware"].toString().toStdString(), kNewFirmware);
    }
    void findAllAsItWasLeft() {
        // The room's look dates from before the restart, so this shows that blur and title were
        // both restored.
        EXPECT_TRUE(eventually([&] { return isAsChosen(seenByAnApplication(app)); }));
        EXPECT_TRUE(app.shows("preset0"));
        EXPECT_FALSE(app.find("BeginnerGuide"));
        EXPECT_FALSE(app.find("TopBarWin/redDot"));
        EXPECT_TRUE(listsTheMeeting());
        app.click("teleprompterButton");
        EXPECT_TRUE(app.shows("TeleprompterScriptList/Script 1"));
    }
    void leave() { endPreview(app); }

private:
    void turnBack() {
        // Waits for the neutral view, yaw 0 and zoom 100, so that the next step starts from a
        // known place.
        app.click("ptzPane/reset");
        EXPECT_TRUE(eventually([&] { return app.number("yaw") == 0 && app.number("zoom") == 100; }));
    }
    /// The person and the title stay sharp, and the virtual camera's picture has a little more detail than
    /// the preview: without the blur it is well above the whole of the room's.
    [[nodiscard]] bool isAsChosen(const QImage& picture) const {
        // Both signs are needed. With a room of detail 8 the limit is 6: a picture of 5 with
        // magenta in it passes, one of 7 or one without magenta fails.
        return lookOf(picture).detail < 0.75 * room.detail && !magentaIn(picture).isEmpty();
    }
    [[nodiscard]] bool listsTheMeeting() {
        app.click("meetingButton/modeMenu");
        app.click("My meetings");
        // The one mark is the note set in markAndEndMeeting(). The answer is kept until Escape has
        // closed the list, which would otherwise stay open for the next step.
        const bool listed = app.shows("meetingRow/1 mark");
        app.press(Qt::Key_Escape);
        return listed;
    }

    // These members stand before app because its prepare function uses them while app is being
    // built. They are also destroyed after it, so the services outlast the program.
    const std::string kNewFirmware = "v3.3.0.1_build1";
    std::optional<Cloudsim> cloud;
    std::optional<SoundServer> sound;
    Look room;

protected:
    ControlledProgram app{{.firstStart = true, .prepare = [this](const ScratchPc& pc, AppSettings& settings) {
                               qelog::OpenLogFile(pc.folder() / "desktop_program.log", false);
                               withRemoteControl().prepare(pc, settings);
                               cloud.emplace(std::vector{"firmware=" + kNewFirmware});
                               sound.emplace(pc);
                           }}};
    // Holds a reference to app and so has to follow it.
    User user{app};
};

TEST_F(ProductWalk, GoesFromTheFirstStartToTheNext) {
    startForTheFirstTime();
    keepAView();
    joinACall();
    recordAVideo();
    takeThePhone();
    recordAMeeting();
    user.readScript();
    updateTheCamera();

    app.restart();
    findAllAsItWasLeft();
    leave();
    EXPECT_THAT(errorsLogged(app.pc()), IsEmpty());
}

}  // namespace

/*
 * Runs the real service with two simulated cameras and checks that viewers get no sharp view of a
 * room that should be hidden, and do get it where it should show. The fixture stores the camera
 * settings, Camsim changes what the cameras do, and RunningService sends the control messages.
 * Meanwhile the Viewer's own thread keeps reading the shared block and sorts each live picture by
 * its stripes into counters, which the tests compare or wait on. It watches from before the
 * service starts, so a zero at the end of a test speaks for its whole length.
 */
#include <atomic>
#include <regex>

#include "effects/system_contex.h"
#include "foundation/files.h"
#include "foundation/paths.h"
#include "service/running_service.h"
#include "service/service_files.h"
#include "service_effects/scene.h"
#include "support/camsim.h"
#include "support/ffmpeg_tool.h"
#include "support/scratch_pc.h"
#include "uvc/camera_list.h"
#include "vcam/frame_block.h"
#include "vcam/virtual_cam_param.h"
#include "vcam/virtual_camera_mode.h"
#include "vcam/whiteboard_file.h"

using namespace korva::vcam;
using namespace std::chrono_literals;

namespace {

/// How many lines of the picture in a block there are, and whether the room in it is sharp, or the face.
struct Look {
    explicit Look(std::span<const std::byte> block) {
        int width = 0;
        float rate = 0;
        GetVirtualCameraModeByIndex(std::to_integer<int>(block[frame_block::kModeAt]), width, height, rate);
        const cv::Mat yuy2(height, width, CV_8UC2, const_cast<std::byte*>(block.data()));
        const auto isSharp = [](const cv::Mat& part) {
            cv::Mat luma;
            cv::extractChannel(part, luma, 0);
            return scene::isSharp(luma);
        };
        // While a camera turns home, the person passes the first of these places.
        room = isSharp(scene::room(yuy2)) && isSharp(scene::edgeOfRoom(yuy2));
        face = isSharp(scene::face(yuy2));
        black = cv::mean(yuy2)[0] < 20;  // But for the number that the simulated camera writes into it.
    }
    int height = 0;
    bool room = false;
    bool face = false;
    bool black = false;
};

bool grows(const std::atomic<int>& count) {
    // The old count is taken when grows is called, so only what is counted after that can fulfil
    // it.
    return eventually([&count, before = count.load()] { return count > before; });
}

/// Looks at the shared block far more often than pictures come, from the moment it exists.
class Viewer {
public:
    // Written by the thread and read by the tests, hence atomic. Both count looks and not
    // pictures, since one picture can be read several times. What is not sharp counts as blurred,
    // also a black picture or the plain board.
    std::atomic<int> sharpRooms = 0;
    std::atomic<int> blurredRooms = 0;

    /// Waits for a picture of this height with the person in it.
    bool seesFace(int height) {
        // Forgets the faces seen so far, or a picture from before a switch would already be the
        // answer.
        heightWithFace_ = 0;
        return eventually([&] { return heightWithFace_ == height; });
    }

    bool seesBlack() { return grows(blackPictures_); }

private:
    void watch(std::stop_token stop) {
        std::optional<FrameBlockReader> reader;
        for (; !stop.stop_requested(); std::this_thread::sleep_for(3ms)) {
            if (!reader) reader = FrameBlockReader::open();
            if (reader) reader->read(5s, [this](auto block) { look(block); });
        }
    }

    void look(std::span<const std::byte> block) {
        // Blocks without the live marker stay out of all counters. Counted, they could pass for a
        // blurred room or a black picture.
        if (block[frame_block::kMarkerAt] != frame_block::kLiveMarker) return;
        const Look look(block);
        ++(look.room ? sharpRooms : blurredRooms);
        if (look.face) heightWithFace_ = look.height;
        blackPictures_ += look.black;
    }

    std::atomic<int> heightWithFace_ = 0;
    std::atomic<int> blackPictures_ = 0;
    // Stands last, so that the counters exist before the thread starts and until its destructor
    // has stopped and joined it.
    std::jthread thread_{[this](std::stop_token stop) { watch(stop); }};
};

/// Two cameras that show the scene, with blur stored for both.
class ServiceWithBlur : public testing::Test {
protected:
    void SetUp() override {
        std::vector<uvc::UVCCameraInfo> cameras;
        bool ignored = false;
        // The order of this list gives the index for useCamera. The tests rely on SN1 coming first
        // and SN2 second.
        uvc::GetCameraList(cameras, ignored);
        for (const uvc::UVCCameraInfo& one : cameras)
            stored.push_back({.name = one.display_name});
        cv::imwrite(room, scene::picture({1280, 720}));
        cv::imwrite(board, cv::Mat(720, 1280, CV_8UC3, cv::Scalar::all(200)));
        for (const char* serial : {"SN1", "SN2"})
            Camsim::tell({"set", serial, "scene=" + room});
        useCamera(0);
    }

    /// The user chooses a camera, and what is behind him there if that is something else. Returns its name.
    std::string useCamera(std::size_t index, bool blurred = true) {
        VirtualCamParam& used = stored.at(index);
        used.camera_chosen = ++choices;
        // One counter numbers both kinds of choice, so the file tells which came later. SetUp
        // gives camera 0 the numbers 1 for itself and 2 for its background. A useCamera(1, false)
        // after it takes 3 and 4, and a return to camera 0 with blur takes 5 but leaves its
        // background at 2, since nothing about that has changed.
        if (used.background_chosen == 0 || used.enable_bokeh != blurred) used.background_chosen = ++choices;
        used.enable_bokeh = blurred;
        // Only the file changes here. Tests that want a running service to act on it send a
        // control message next.
        EXPECT_TRUE(WriteVirtualCamParams(VirtualCamParamsFile(), stored));
        return used.name;
    }

    // Walks through a start, a larger size, another camera and the first size again. The waits for
    // a face make sure that pictures have come at each size before the count is read.
    void neverShowsTheRoom() {
        RunningService service(start);
        service.beat();
        ASSERT_TRUE(viewer.seesFace(720));
        RunningService::changeResolution(1920, 1080, 30);
        ASSERT_TRUE(viewer.seesFace(1080));
        const std::string other = useCamera(1);
        RunningService::control(USE_BACKGROUND_BLUR);
        ASSERT_TRUE(eventually([&] { return RunningService::status().device_name() == other; }));
        RunningService::changeResolution(1280, 720, 30);
        ASSERT_TRUE(viewer.seesFace(720));
        EXPECT_EQ(viewer.sharpRooms, 0);
        EXPECT_EQ(RunningService::status().type(), USE_BACKGROUND_BLUR);

        // Again and again: a camera that is slow to open lets the service read the stored blur once more.
        EXPECT_TRUE(eventually([&] {
            // A sharp room must show in the end. Without that, the zero above could also come from
            // a viewer that finds no room sharp.
            RunningService::control(USE_NORMAL);
            return viewer.sharpRooms > 0;
        }));
    }

    const std::vector<std::string> start{"1280", "720", "30"};
    std::vector<VirtualCamParam> stored;
    int choices = 0;
    ScratchPc pc;
    const std::string room = (pc.folder() / "scene.png").string();
    const std::string board = (pc.folder() / "board.png").string();  ///< Nothing on it is sharp.
    Camsim cameras{{"--camera", "4c06:SN1", "--camera", "4c04:SN2"}};
    // The last member, so it watches before a test starts its service, and stops before the
    // cameras and the folder go.
    Viewer viewer;
};

TEST_F(ServiceWithBlur, NeverShowsTheRoomOnTheProcessor) {
    pc.write("pc/facts.json", R"({"graphicsAdapters": []})");
    neverShowsTheRoom();
}

TEST_F(ServiceWithBlur, NeverShowsTheRoomOnAGraphicsCard) {
    pc.write("pc/facts.json", R"({"graphicsAdapters": [{"description": "Some card"}]})");
    neverShowsTheRoom();
    // The room would stay hidden on the processor as well, so only the log tells whether the
    // service has kept to the graphics card.
    EXPECT_EQ(linesWith(PrepareLogFile(), "the processor takes over"), 0);
}

TEST_F(ServiceWithBlur, DoesNotShowTheRoomWhenPrivacyModeEnds) {
    // It ends because the user has tapped the camera, for its gimbal to return.
    Camsim::tell({"set", "SN1", "privacy=1", "click=2"});
    RunningService service(start);
    service.beat();
    ASSERT_TRUE(eventually([] { return RunningService::status().alg_fps() > 0; }));
    Camsim::tell({"set", "SN1", "privacy=0"});
    ASSERT_TRUE(viewer.seesFace(720));
    EXPECT_EQ(viewer.sharpRooms, 0);
}

TEST_F(ServiceWithBlur, ShowsNoPictureOfTheRoomAfterAWhiteboardAndDoesNotWaitForTheDesktopProgram) {
    RunningService service(start);
    service.beat();
    ASSERT_TRUE(viewer.seesFace(720));
    struct Case {
        const char* mode;
        const char* atItsEnd;  ///< The camera answers at once, slowly, late or never.
    };
    const Case cases[] = {{"mode=4", "settling=0"},
                          {"mode=6", "delay.A2=50"},
                          {"mode=6", "settling=2000"},
                          {"mode=8", "fail.A2=1"}};
    for (const auto& [mode, atItsEnd] : cases) {
        Camsim::tell({"set", "SN1", "settling=0", mode});
        if (mode == std::string("mode=8")) RunningService::showBoard();
        ASSERT_TRUE(grows(viewer.sharpRooms));
        // The whiteboard mode may show the room, so sharpRooms grows until here. The plain board
        // then takes the room's place while the mode still lasts, and once blurredRooms grows the
        // count stands still and can be noted. The room comes back in the same message that ends
        // the mode, so one more sharp look means that a picture got out without its blur.
        Camsim::tell({"set", "SN1", "scene=" + board});
        ASSERT_TRUE(grows(viewer.blurredRooms));
        const int before = viewer.sharpRooms;
        Camsim::tell({"set", "SN1", atItsEnd, "mode=0", "scene=" + room});
        ASSERT_TRUE(viewer.seesFace(720));
        EXPECT_EQ(viewer.sharpRooms, before) << atItsEnd;
    }
}

TEST_F(ServiceWithBlur, ShowsAWhiteboardFluentlyHoweverSlowlyTheCameraAnswers) {
    Camsim::tell({"set", "SN1", "mode=4", "delay.A2=400"});
    RunningService service(start);
    service.beat();
    ASSERT_TRUE(grows(viewer.sharpRooms));
    RunningService::picturesASecond(2s);  // There are pictures from before in its first counts.
    // A service that waited for the camera's answer before each picture could not come to this
    // rate.
    EXPECT_GT(RunningService::picturesASecond(2s), 5);
}

TEST_F(ServiceWithBlur, BlursTheRoomWhereItsBackgroundIsGone) {
    const std::string image = (pc.folder() / "beach.png").string();
    // Hides the fixture's list of the same name. The file written from it holds this one camera
    // alone.
    VirtualCamParam stored = ReadStoredCameras(VirtualCamParamsFile()).front();
    stored.enable_backgroup_replace = stored.enable_image_replace = true;
    stored.image_replace_path = image;
    ASSERT_TRUE(WriteVirtualCamParams(VirtualCamParamsFile(), {&stored, 1}));
    RunningService service(start);
    service.beat();
    ASSERT_TRUE(viewer.seesFace(720));
    EXPECT_TRUE(eventually([] { return RunningService::status().type() == USE_BACKGROUND_BLUR; }));
    EXPECT_GT(linesWith(PrepareLogFile(), "image not loaded: " + image), 0);
    // No message tells the running service of the image. It has to find the file by itself and
    // change over from the blur.
    cv::imwrite(image, cv::Mat(720, 1280, CV_8UC3, cv::Scalar::all(200)));
    EXPECT_TRUE(eventually([] { return RunningService::status().type() == USE_BACKGROUND_REPLACE_IMAGE; }));

    // A video goes while it plays. Only another size needs its file again.
    const std::string video =
        madeByFfmpeg(pc.folder() / "sea.mp4", "-f lavfi -i color=blue:size=160x120:duration=0.2");
    stored.enable_image_replace = false;
    stored.enable_video_replace = true;
    stored.video_replace_path = video;
    ASSERT_TRUE(WriteVirtualCamParams(VirtualCamParamsFile(), {&stored, 1}));
    RunningService::control(USE_BACKGROUND_REPLACE_VIDEO, IMAGE_VIDEO_PATH, video);
    ASSERT_TRUE(eventually([] { return RunningService::status().type() == USE_BACKGROUND_REPLACE_VIDEO; }));
    std::filesystem::remove(video);
    RunningService::changeResolution(1920, 1080, 30);  // A busy machine answers before the picture comes.
    EXPECT_TRUE(viewer.seesFace(1080));
    // The grey image and the blue video have no stripes, so a sharp room could only be the real
    // one.
    EXPECT_EQ(viewer.sharpRooms, 0);
}

TEST_F(ServiceWithBlur, BlursTheRoomWhereItsSettingsAreDamaged) {
    // The stored choice is to show the room. So the blur expected below can't come from what is
    // left of the file, only from how the service treats damage.
    useCamera(0, false);
    const std::string whole = files::read(VirtualCamParamsFile()).value();
    // The dot stops at the end of a line, so this cuts from the member's name to there, wherever
    // the name occurs.
    const std::string withoutMember = std::regex_replace(whole, std::regex(R"("keyColor".*)"), "");
    for (const std::string& damaged : {whole.substr(0, 100), withoutMember}) {
        ASSERT_TRUE(files::replace(VirtualCamParamsFile(), damaged));
        RunningService service(start);
        service.beat();
        EXPECT_TRUE(viewer.seesFace(720));
        EXPECT_EQ(viewer.sharpRooms, 0);
        EXPECT_EQ(RunningService::status().kept_blur(), kUsualBlur) << damaged;
    }
}

TEST_F(ServiceWithBlur, HidesTheRoomUntilTheCameraHasFoundItsWhiteboard) {
    RunningService service(start);
    service.beat();
    Camsim::tell({"set", "SN1", "mode=4", "status=1"});
    ASSERT_TRUE(viewer.seesFace(720));
    EXPECT_EQ(viewer.sharpRooms, 0);
    Camsim::tell({"set", "SN1", "status=2"});
    EXPECT_TRUE(grows(viewer.sharpRooms));
}

TEST_F(ServiceWithBlur, TakesNoSmartWhiteboardAlongToTheNextCamera) {
    ASSERT_TRUE(
        WriteWhiteboardFile(WhiteboardFileOf(""), {.rectangles = {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}}}));
    Camsim::tell({"set", "SN1", "mode=8", "delay.A2=200"});  // An answer is always on its way.
    RunningService service(start);
    service.beat();
    ASSERT_TRUE(eventually([] { return RunningService::status().type() == USE_SMART_WHITEBOARD; }));
    const std::string next = useCamera(1);
    RunningService::control(USE_BACKGROUND_BLUR, None, {}, next);
    ASSERT_TRUE(eventually([&] { return RunningService::status().device_name() == next; }));
    EXPECT_TRUE(viewer.seesFace(720));
    EXPECT_EQ(Camsim::tell({"commands", "SN2"}), "") << "nobody has asked it for a board";
}

TEST_F(ServiceWithBlur, KeepsThePausedEffectThroughTheSmartWhiteboard) {
    RunningService service(start);
    service.beat();
    ASSERT_TRUE(viewer.seesFace(720));
    Camsim::tell({"set", "SN1", "mode=10"});
    Camsim::tell({"set", "SN1", "mode=8"});
    const auto shows = [](ControlType type) {
        return eventually([type] { return RunningService::status().type() == type; });
    };
    RunningService::showBoard();
    ASSERT_TRUE(shows(USE_SMART_WHITEBOARD));
    RunningService::control(USE_NORMAL);  // For a second scan, which only one process may see.
    // USE_NORMAL ends the board here and not the blur: the effect from before the board has to be
    // the one that returns.
    ASSERT_TRUE(shows(USE_BACKGROUND_BLUR));
    RunningService::showBoard();
    ASSERT_TRUE(grows(viewer.sharpRooms));
    const int shown = viewer.sharpRooms;
    RunningService::control(USE_BACKGROUND_BLUR, ADJUST_BLUR_RADIUS, "90");
    // The Viewer sleeps 3 ms between two looks, so more than 200 further sharp ones take at least
    // 0.6 seconds. For that long the new radius must not have ended the board.
    EXPECT_TRUE(eventually([&] { return viewer.sharpRooms > shown + 200; })) << "it waits for the room";
    Camsim::tell({"set", "SN1", "mode=0"});
    ASSERT_TRUE(grows(viewer.blurredRooms));

    // It is this camera's, and doesn't come back on another.
    Camsim::tell({"set", "SN1", "mode=8"});
    RunningService::showBoard();
    ASSERT_TRUE(grows(viewer.sharpRooms));
    // The plain board marks the change of cameras. The first camera's pictures are sharp at this
    // moment, so blurredRooms grows only when those of the second arrive. Then the room returns on
    // the second camera, and must be sharp, as the paused blur belonged to the first.
    Camsim::tell({"set", "SN2", "scene=" + board});
    useCamera(1, false);
    RunningService::control(USE_NORMAL);
    ASSERT_TRUE(grows(viewer.blurredRooms));
    Camsim::tell({"set", "SN2", "scene=" + room});
    EXPECT_TRUE(grows(viewer.sharpRooms));
}

/// A video application, beside the program that asks for the status.
class OtherViewer {
    // Each beat carries a pid of its own, so the service counts a second viewer beside the test.
    // The call lasts as long as this object: its destructor stops and joins the thread, after
    // which no beat follows.
    std::jthread beats_{[](const std::stop_token& stop) {
        CameraMessageRequest beat = RunningService::request(HEART_BEAT);
        beat.set_pid("7");
        for (CameraMessageResponse reply; !stop.stop_requested(); std::this_thread::sleep_for(100ms))
            std::ignore = Exchange(kControlPipe, beat, reply);
    }};
};

TEST_F(ServiceWithBlur, ShowsNoMoreOfTheUserInACallByACameraThatHeHasNotChosen) {
    const auto usesCamera = [](const std::string& name) {
        return eventually([&] { return RunningService::status().device_name() == name; });
    };
    const std::string second = useCamera(1, false);
    const std::string first = useCamera(0);
    RunningService service(start);
    service.beat();
    std::optional<OtherViewer> call(std::in_place);
    ASSERT_TRUE(viewer.seesFace(720));
    ASSERT_TRUE(eventually([] { return RunningService::status().used_by_others(); }));
    Camsim::tell({"unplug", "SN1"});
    ASSERT_TRUE(usesCamera(second));
    ASSERT_TRUE(viewer.seesFace(720));
    EXPECT_EQ(RunningService::status().kept_blur(), kUsualBlur);
    Camsim::tell({"plug", "SN1"});
    EXPECT_TRUE(usesCamera(first)) << "the second one only stood in";

    // It goes before it has told of its privacy mode.
    Camsim::tell({"set", "SN1", "fail.A2=1", "privacy=1"});
    ASSERT_TRUE(viewer.seesBlack());
    Camsim::tell({"unplug", "SN1"});
    ASSERT_TRUE(eventually([] { return RunningService::status().privacy_kept(); }));
    const auto asked = std::chrono::steady_clock::now();
    // Multiplying first keeps the integer division exact: 1080 * 16 / 9 is 1920, and 720 * 16 / 9
    // is 1280.
    for (const int height : {1080, 720})
        RunningService::changeResolution(height * 16 / 9, height, 30);
    EXPECT_LT(std::chrono::steady_clock::now() - asked, 8s) << "who comes now sees black at once";
    useCamera(1, false);
    // Without CHOSEN_BY_USER the switch doesn't count as the user's own, so the black picture and
    // the first camera must stay.
    RunningService::control(SWITCH_DEVICE, None, {}, second);  // For a recording.
    EXPECT_TRUE(viewer.seesBlack());
    EXPECT_EQ(RunningService::status().device_name(), first);
    stored.push_back({.name = "pulled out", .camera_chosen = ++choices});
    ASSERT_TRUE(WriteVirtualCamParams(VirtualCamParamsFile(), stored));
    // Even the user's choice doesn't end the black picture while the camera he has chosen isn't
    // there.
    RunningService::control(SWITCH_DEVICE, CHOSEN_BY_USER, {}, "pulled out");
    EXPECT_TRUE(viewer.seesBlack());
    service.kill();
    RunningService next(start);
    next.beat();
    EXPECT_TRUE(viewer.seesBlack()) << "the next service knows";
    useCamera(1, false);
    // The user's choice of a camera that is there ends the black picture, yet not the blur of this
    // call, although this camera is stored without one.
    RunningService::control(SWITCH_DEVICE, CHOSEN_BY_USER, {}, second);
    EXPECT_TRUE(viewer.seesFace(720));
    EXPECT_EQ(viewer.sharpRooms, 0);
    RunningService::control(USE_NORMAL, END_BACKGROUND);
    EXPECT_TRUE(grows(viewer.sharpRooms));
}

TEST_F(ServiceWithBlur, HidesTheRoomFromTheCallsBeginningUntilTheWindowChangesAfterIt) {
    const std::string second = useCamera(1, false);
    useCamera(0);
    Camsim::tell({"busy", "SN1"});
    RunningService service(start);
    service.beat();
    std::optional<OtherViewer> call(std::in_place);
    ASSERT_TRUE(eventually([] {
        const CameraStatus status = RunningService::status();
        return status.used_by_others() && status.device_occupied();
    }));
    // The second camera steps in, stored without blur. It must hide the room all the same, because
    // the call began with a camera whose room is hidden.
    Camsim::tell({"unplug", "SN1"});
    ASSERT_TRUE(viewer.seesFace(720)) << "others have seen no picture of the first one";

    call.reset();
    ASSERT_TRUE(eventually([] { return !RunningService::status().used_by_others(); }));
    const auto file = WinPathUtil::GetAppDataDirectory() / "call.json";
    // Sets the file's time back by a minute instead of waiting until half a minute is over.
    last_write_time(file, std::filesystem::last_write_time(file) - 1min);
    ASSERT_TRUE(eventually([&] { return RunningService::status().call_camera() == second; }))
        << "half a minute has passed, and the window stays with it";
    EXPECT_EQ(RunningService::status().kept_blur(), kUsualBlur);
    EXPECT_TRUE(grows(viewer.blurredRooms));
    EXPECT_EQ(viewer.sharpRooms, 0);
}

TEST_F(ServiceWithBlur, HidesTheRoomByAChosenCameraInACallUntilTheUserShowsItThere) {
    const OtherViewer call;
    // The order matters: the choice is stored before the message that makes the service use it,
    // and the type is read only after ALL_TAKE_EFFECT has answered. Read earlier, it could still
    // be that of the camera before.
    const auto choose = [this](std::size_t index, bool blurred) {
        const std::string camera = useCamera(index, blurred);
        RunningService::control(SWITCH_DEVICE, CHOSEN_BY_USER, {}, camera);
        EXPECT_TRUE(eventually([&] { return RunningService::status().device_name() == camera; }));
        EXPECT_EQ(RunningService::control(ALL_TAKE_EFFECT), CODE_SUCCESS);
        return RunningService::status().type();
    };
    useCamera(0, false);
    RunningService service(start);
    service.beat();
    ASSERT_TRUE(viewer.seesFace(720));
    ASSERT_TRUE(RunningService::status().used_by_others());
    EXPECT_EQ(choose(1, false), USE_NORMAL) << "nothing was hidden";
    EXPECT_EQ(choose(0, true), USE_BACKGROUND_BLUR);
    // The same choice as the first one, with another result: camera 0 has hidden the room in this
    // call, so camera 1 hides it too until END_BACKGROUND.
    EXPECT_EQ(choose(1, false), USE_BACKGROUND_BLUR);
    EXPECT_EQ(RunningService::control(USE_NORMAL, END_BACKGROUND), CODE_SUCCESS);
    EXPECT_EQ(RunningService::control(ALL_TAKE_EFFECT), CODE_SUCCESS);
    EXPECT_EQ(RunningService::status().type(), USE_NORMAL);
}

TEST_F(ServiceWithBlur, EndsPrivacyModeByAChoiceAlsoWhileTheCameraCannotBeOpened) {
    const std::string second = useCamera(1, false);
    useCamera(0);
    RunningService service(start);
    service.beat();
    ASSERT_TRUE(viewer.seesFace(720));
    Camsim::tell({"set", "SN1", "privacy=1"});
    ASSERT_TRUE(viewer.seesBlack());
    // Set before the camera is plugged in again, so that the service finds it but can't open it.
    Camsim::tell({"busy", "SN1"});
    Camsim::tell({"unplug", "SN1"});
    Camsim::tell({"plug", "SN1"});
    ASSERT_TRUE(eventually([] { return RunningService::status().device_occupied(); }));
    useCamera(1, false);
    RunningService::control(SWITCH_DEVICE, CHOSEN_BY_USER, {}, second);
    EXPECT_TRUE(eventually([&] { return RunningService::status().device_name() == second; }, 10s));
}

TEST_F(ServiceWithBlur, ShowsTheBareRoomOnlyToTheProcessThatAsksForIt) {
    RunningService service(start);
    service.beat();
    ASSERT_TRUE(viewer.seesFace(720));
    // The first round ends the plain picture by a message. The second sends none and waits until
    // it lapses. The check at the top of the second round also shows that the first has left
    // nothing open.
    for (const bool endIt : {true, false}) {
        EXPECT_FALSE(FrameBlockReader::openPlain());
        EXPECT_EQ(RunningService::control(PAUSE_APPLY_EFFECT), CODE_SUCCESS);
        auto plain = FrameBlockReader::openPlain();
        ASSERT_TRUE(plain) << "it is there with the answer";
        EXPECT_TRUE(plain->read(5s, [](auto block) { EXPECT_TRUE(Look(block).room); }));
        RunningService::control(USE_BACKGROUND_BLUR);
        plain = FrameBlockReader::openPlain();
        EXPECT_TRUE(plain) << "an effect doesn't end it";
        plain.reset();
        EXPECT_TRUE(grows(viewer.blurredRooms)) << "all others go on";
        if (endIt) RunningService::control(PAUSE_APPLY_EFFECT, END_PLAIN_PICTURE);
        EXPECT_TRUE(eventually([] { return !FrameBlockReader::openPlain(); })) << "nobody renews it";
    }
    EXPECT_EQ(viewer.sharpRooms, 0);

    EXPECT_EQ(RunningService::control(PAUSE_APPLY_EFFECT), CODE_SUCCESS);
    Camsim::tell({"unplug", "SN1"});
    Camsim::tell({"unplug", "SN2"});
    EXPECT_TRUE(eventually([] { return !FrameBlockReader::openPlain(); })) << "nobody renews it";
    EXPECT_TRUE(eventually([] { return RunningService::control(PAUSE_APPLY_EFFECT) == CODE_ERROR; }))
        << "there is no picture";
}

TEST_F(ServiceWithBlur, AnswersWhenThePictureShowsWhatWasAskedFor) {
    RunningService service(start);
    service.beat();
    ASSERT_TRUE(viewer.seesFace(720));
    // The service starts with blur, so each of the four requests asks for a change. A request for
    // what already shows would be answered rightly even without waiting.
    for (const ControlType asked : {USE_NORMAL, USE_BACKGROUND_BLUR, USE_NORMAL, USE_BACKGROUND_BLUR}) {
        RunningService::control(asked);
        EXPECT_EQ(RunningService::control(ALL_TAKE_EFFECT), CODE_SUCCESS);
        // A single look without any waiting: once ALL_TAKE_EFFECT is answered, the block must
        // already hold what was asked for.
        EXPECT_TRUE(FrameBlockReader::open()->read(
            5s, [&](auto block) { EXPECT_EQ(Look(block).room, asked == USE_NORMAL); }));
    }
}

TEST_F(ServiceWithBlur, WaitsQuietlyForAModelThatIsDamaged) {
    namespace fs = std::filesystem;
    const fs::path installed = platform::folders::program(), copy = pc.folder() / "program";
    fs::create_directories(copy / "models");
    fs::copy(installed / "VcamService", copy);
    for (const auto& entry : fs::directory_iterator(installed)) {
        if (entry.path().string().find(".so") != std::string::npos)
            fs::create_symlink(entry, copy / entry.path().filename());
    }
    // The libraries are only linked, but the models have to be real copies. Shortening a model
    // through a link would cut the installed one.
    fs::copy(installed / "models", copy / "models", fs::copy_options::recursive);
    const fs::path model = "models/4eadeda7.kor";
    fs::resize_file(copy / model, 5000);

    RunningService service(start, copy);
    service.beat();
    const auto errors = [] { return linesWith(PrepareLogFile(), "failed to create segment model"); };
    ASSERT_TRUE(eventually([&] { return errors() > 0; }));
    const auto since = std::chrono::steady_clock::now();
    // Whoever reads this leaves a parsing error in the log, which is counted below.
    ASSERT_TRUE(files::replace(Util::SystemContex::bokehTestFile(), "no JSON"));
    std::this_thread::sleep_for(500ms);  // For some more pictures to fail.
    const int written = errors();
    // Allows one line for every ten seconds and one more. The division of durations gives a whole
    // number: after 0.5 seconds, 5.5 s / 10 s is 0 and one line may be there; after 6 seconds, 11
    // s / 10 s is 1 and there may be two. The added 5 seconds make room for errors from before the
    // clock was read.
    EXPECT_LE(written, 1 + (std::chrono::steady_clock::now() - since + 5s) / 10s);
    EXPECT_EQ(linesWith(PrepareLogFile(), "parsing JSON"), 0) << "only a new choice reads the result";

    fs::copy(installed / model, copy / "whole");
    // The rename puts the finished copy in place in one step, so the service can't open a
    // half-written model. Nothing else is sent: it has to try again by itself.
    fs::rename(copy / "whole", copy / model);
    EXPECT_TRUE(viewer.seesFace(720));
    EXPECT_EQ(viewer.sharpRooms, 0);
    EXPECT_EQ(linesWith(PrepareLogFile(), "is_use_cpu: 1"), 1);
}

}  // namespace

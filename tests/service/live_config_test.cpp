#include "service/session/live_config.h"

#include <gtest/gtest.h>

#include "service/session/doubtful_pictures.h"
#include "support/scratch_pc.h"
#include "vcam/virtual_cam_param.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace korva::vcam;
using namespace std::chrono_literals;

namespace {

using uvc::VideoMode;
using Time = platform::clock::Duration;

/// What clients ask for and what the camera answers, in any order.
class LiveConfigTest : public testing::Test {
protected:
    void ask(ControlType type, ControlParamType paramType = None) {
        if (type == USE_SMART_WHITEBOARD) return askForBoard(board);
        CameraControl control;
        control.set_type(type);
        control.set_param_type(paramType);
        config.apply(control);
    }
    void askForBoard(const std::string& file) {
        CameraControl control;
        control.set_type(USE_SMART_WHITEBOARD);
        control.set_param_type(WHITEBOARD_JSON_PATH);
        control.set_param(file);
        config.apply(control);
    }
    void answer(VideoMode mode, Time asked = platform::clock::now()) {
        config.follow({.videoMode = mode, .asked = asked});
    }
    /// The kind of what lies over the picture; USE_NORMAL while an effect rests.
    ControlType shown() const {
        PipelineFrame frame;
        config.describe(frame, platform::clock::now());
        return frame.pauseBlurReplace ? USE_NORMAL : frame.config.background.kind;
    }

    const ScratchPc pc;
    const std::string board = WhiteboardFileOf("any");
    const bool written = WriteWhiteboardFile(board, {.rectangles = {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}}});
    LiveConfig config;
};

TEST_F(LiveConfigTest, ShowsTheSameInWhateverOrderItIsTold) {
    const std::function<void()> deeds[] = {[this] { ask(USE_BACKGROUND_BLUR); },
                                           [this] { ask(USE_SMART_WHITEBOARD); },
                                           [this] { answer(VideoMode::SmartWhiteBoard); }};
    std::array order{0, 1, 2};
    do {
        config = {};
        for (const int deed : order)
            deeds[deed]();
        EXPECT_EQ(shown(), USE_SMART_WHITEBOARD) << testing::PrintToString(order);
    } while (std::ranges::next_permutation(order).found);

    ask(USE_NORMAL, END_BACKGROUND);
    EXPECT_EQ(shown(), USE_SMART_WHITEBOARD);
    ask(USE_NORMAL, END_SMART_WHITEBOARD);
    EXPECT_EQ(shown(), USE_NORMAL);
    ask(USE_BACKGROUND_BLUR);
    ask(USE_SMART_WHITEBOARD);
    ask(USE_NORMAL, END_SMART_WHITEBOARD);
    EXPECT_EQ(shown(), USE_BACKGROUND_BLUR);
}

TEST_F(LiveConfigTest, EndsTheBoardBeforeTheBackgroundForOlderPrograms) {
    ask(USE_BACKGROUND_BLUR);
    ask(USE_SMART_WHITEBOARD);
    answer(VideoMode::SmartWhiteBoard);
    ask(USE_NORMAL);
    EXPECT_EQ(shown(), USE_BACKGROUND_BLUR);
    answer(VideoMode::Normal);
    ask(USE_NORMAL);
    EXPECT_EQ(shown(), USE_NORMAL);
}

TEST_F(LiveConfigTest, KeepsTheBoardAsLongAsTheCameraLooksAtIt) {
    config.restore({.sn = "SN1"}, {});
    ask(USE_BACKGROUND_BLUR);
    answer(VideoMode::SmartWhiteBoard);
    EXPECT_EQ(shown(), USE_BACKGROUND_BLUR) << "where no board was chosen, all of the room would pass for it";
    ASSERT_TRUE(
        WriteWhiteboardFile(WhiteboardFileOf("SN1"), {.rectangles = {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}}}));
    for (const ControlType background : {USE_NORMAL, USE_BACKGROUND_BLUR}) {
        config = {};
        config.restore({.sn = "SN1"}, {});
        ask(background);
        const Time before = platform::clock::now() - 1ms;
        ask(USE_SMART_WHITEBOARD);
        answer(VideoMode::Normal, before);
        answer(VideoMode::Normal);
        // It turns to the board only now. Until then nobody sees the room who didn't before.
        EXPECT_EQ(shown(), background == USE_NORMAL ? USE_SMART_WHITEBOARD : background);
        answer(VideoMode::SmartWhiteBoard);
        EXPECT_EQ(shown(), USE_SMART_WHITEBOARD);
        answer(VideoMode::Normal);
        EXPECT_EQ(shown(), background) << "it has left the board";
        answer(VideoMode::SmartWhiteBoard);
        EXPECT_EQ(shown(), USE_SMART_WHITEBOARD) << "nobody needs to tell a service that starts now";
        ask(USE_NORMAL, END_SMART_WHITEBOARD);
        answer(VideoMode::SmartWhiteBoard);
        EXPECT_EQ(shown(), background) << "another one is looked for";
    }
}

TEST_F(LiveConfigTest, ShowsTheChosenBackgroundInPlaceOfABoardWithoutCorners) {
    for (const char* content : {"", "{damaged", R"({"select": 1, "rectangles": []})"}) {
        pc.write("board.json", content);
        for (const ControlType background : {USE_NORMAL, USE_BACKGROUND_BLUR}) {
            config = {};
            ask(background);
            answer(VideoMode::SmartWhiteBoard);
            askForBoard(pc.folder() / "board.json");
            EXPECT_EQ(shown(), background == USE_NORMAL ? USE_SMART_WHITEBOARD : background) << content;
        }
    }
}

TEST_F(LiveConfigTest, EndsABoardThatTheCameraLeavesWithoutAnAnswerBetween) {
    answer(VideoMode::SmartWhiteBoardQuery);
    ask(USE_SMART_WHITEBOARD);
    answer(VideoMode::Normal);
    EXPECT_EQ(shown(), USE_NORMAL);
}

TEST_F(LiveConfigTest, EndsTheBoardWithATapThatTurnsTheCameraHome) {
    config.restore({.sn = "any"}, {});
    ask(USE_BACKGROUND_BLUR);
    const auto tell = [this](PrivacyMonitor::State camera) {
        camera.asked = platform::clock::now();
        config.follow(camera);
        return shown();
    };
    constexpr auto kMode = VideoMode::SmartWhiteBoard;
    EXPECT_EQ(tell({.videoMode = kMode}), USE_SMART_WHITEBOARD);
    tell({.privacyOn = true, .videoMode = kMode});
    EXPECT_EQ(tell({.videoMode = kMode}), USE_SMART_WHITEBOARD) << "it looks at the board again";
    EXPECT_EQ(tell({.state = 2, .videoMode = kMode}), USE_BACKGROUND_BLUR);
    tell({.privacyOn = true, .videoMode = kMode});
    EXPECT_EQ(tell({.videoMode = kMode}), USE_BACKGROUND_BLUR) << "it is slow to leave its mode";
    tell({.videoMode = VideoMode::Normal});
    EXPECT_EQ(tell({.videoMode = kMode}), USE_SMART_WHITEBOARD);
}

TEST_F(LiveConfigTest, LeavesTheBoardToItsCamera) {
    config.useCamera({.name = "first"});
    ask(USE_SMART_WHITEBOARD);
    config.useCamera({.name = "first"});
    EXPECT_EQ(shown(), USE_SMART_WHITEBOARD) << "it was only opened anew";
    config.useCamera({.name = "second"});
    EXPECT_EQ(shown(), USE_NORMAL);
    ask(USE_SMART_WHITEBOARD);
    config.useCamera({.name = "second"});
    EXPECT_EQ(shown(), USE_SMART_WHITEBOARD) << "it came before its camera had opened";
}

TEST_F(LiveConfigTest, HidesTheRoomInACallByEachCameraUntilAClientShowsIt) {
    const Background bare, blur{.kind = USE_BACKGROUND_BLUR}, picture{.kind = USE_BACKGROUND_REPLACE_IMAGE};
    const struct {
        const Background &before, &next;
        bool othersSee;
        ControlType shown;
    } cases[] = {{blur, bare, true, USE_BACKGROUND_BLUR},
                 {blur, bare, false, USE_NORMAL},
                 {picture, bare, true, USE_BACKGROUND_BLUR},
                 {blur, picture, true, USE_BACKGROUND_REPLACE_IMAGE},
                 {bare, bare, true, USE_NORMAL}};
    for (const auto& one : cases) {
        config = {};
        config.useCamera({.name = "port", .sn = "SN1"});
        config.restore({}, one.before);
        if (one.othersSee) config.beginCall(0, /*isCertain=*/true);
        config.useCamera({.name = "port", .sn = "SN2"});
        config.restore({}, one.next);
        EXPECT_EQ(shown(), one.shown) << &one - cases;
        EXPECT_EQ(config.keptBlur() > 0, one.othersSee && one.before.hidesRoom()) << &one - cases;
        ask(USE_NORMAL, END_BACKGROUND);
        EXPECT_EQ(shown(), USE_NORMAL) << &one - cases;
    }
}

TEST_F(LiveConfigTest, KeepsWhatAClientHasChosenForACameraThatOpensAgain) {
    const VirtualCamParam old{.enable_bokeh = true};
    const auto open = [&](const char* serial) {
        config.useCamera({.name = serial, .sn = serial});
        config.restore(old, backgroundOf(old));
        return shown();
    };
    EXPECT_EQ(open("SN1"), USE_BACKGROUND_BLUR);
    ask(USE_NORMAL, END_BACKGROUND);
    EXPECT_EQ(open("SN1"), USE_NORMAL) << "the file is still being written";
    EXPECT_EQ(open("SN2"), USE_BACKGROUND_BLUR);
    EXPECT_EQ(open("SN1"), USE_BACKGROUND_BLUR);
}

TEST_F(LiveConfigTest, HidesTheRoomWhereTheCameraFindsNeitherWhiteboardNorDesk) {
    ask(USE_BACKGROUND_BLUR);
    const std::tuple<VideoMode, int, ControlType> cases[] = {
        {VideoMode::WhiteBoard, uvc::kDetectingWhiteBoard, USE_BACKGROUND_BLUR},
        {VideoMode::WhiteBoard, uvc::kWhiteBoardEntered, USE_NORMAL},
        {VideoMode::WhiteBoard, uvc::kWhiteBoardFailed, USE_BACKGROUND_BLUR},
        {VideoMode::DeskView, 0, USE_NORMAL},
        {VideoMode::DeskView, uvc::kDeskViewFailed, USE_BACKGROUND_BLUR}};
    for (const auto& [mode, status, expected] : cases) {
        config.follow({.videoMode = mode, .status = status, .asked = platform::clock::now() - 1s});
        EXPECT_EQ(shown(), expected) << static_cast<int>(mode) << ", " << status;
    }
}

TEST_F(LiveConfigTest, HidesTheDeskOfACameraThatOnlyStandsIn) {
    const CameraId own{.name = "own", .sn = "SN1"}, other{.name = "other", .sn = "SN2"};
    config.useCamera(own);
    ask(USE_BACKGROUND_BLUR);
    config.beginCall(0, /*isCertain=*/true);
    const auto showsDeskOf = [&](const CameraId& camera) {
        config.useCamera(camera);
        answer(VideoMode::DeskView, platform::clock::now() - 1s);
        return shown() == USE_NORMAL;
    };
    EXPECT_TRUE(showsDeskOf(own));
    EXPECT_FALSE(showsDeskOf(other)) << "it was left so, and may look anywhere";
    config.hear(std::vector<VirtualCamParam>{{.name = "other", .sn = "SN2", .camera_chosen = 1}},
                /*shows=*/true);
    EXPECT_TRUE(showsDeskOf(other));
}

TEST_F(LiveConfigTest, TakesASilentCameraForOneThatLooksIntoTheRoom) {
    ask(USE_BACKGROUND_BLUR);
    answer(VideoMode::DeskView);
    EXPECT_EQ(shown(), USE_BACKGROUND_BLUR) << "pictures of the room are still on their way";
    config = {};
    ask(USE_BACKGROUND_BLUR);
    answer(VideoMode::DeskView, platform::clock::now() - 1s);
    EXPECT_EQ(shown(), USE_NORMAL);
    EXPECT_LT(config.knownUntil(), platform::clock::now());
    answer(VideoMode::DeskView, platform::clock::now() - 4s);
    EXPECT_EQ(shown(), USE_BACKGROUND_BLUR);
    EXPECT_GT(config.knownUntil(), platform::clock::now()) << "the blur hides it";
}

TEST_F(LiveConfigTest, DoesNotTakeAPictureThatHasWaitedForOneOfTheMirroredBoard) {
    ask(USE_SMART_WHITEBOARD);
    answer(VideoMode::SmartWhiteBoard);
    const Time turn = platform::clock::now();
    config.follow({.videoMode = VideoMode::SmartWhiteBoard, .asked = turn, .mirroring = {.across = true}});
    for (const auto& [came, isKnown] : {std::pair(turn - 1ms, false), std::pair(turn + 1s, true)}) {
        PipelineFrame frame;
        config.describe(frame, came);
        EXPECT_EQ(frame.mirroring.has_value(), isKnown);
    }
}

TEST(DoubtfulPictures, AllPassEvenlyOnceALaterAnswerIsThere) {
    constexpr Time kInterval = 33ms;
    constexpr int kPictures = 300;
    for (const Time answering : {1ms, 20ms, 50ms, 100ms}) {
        DoubtfulPictures pictures;
        int passed = 0, pause = 0, longestPause = 0;
        for (int i = 1; i <= kPictures; ++i) {
            const Time now = i * kInterval;
            // The camera is asked without a pause, but refuses all for the first second.
            const Time known = now < 1s ? 0ms : now / answering * answering - answering;
            const auto next = pictures.pass({.came = now}, known);
            pause = next ? 0 : pause + 1;
            if (now > 1500ms) longestPause = std::max(longestPause, pause);
            if (!next) continue;
            ++passed;
            EXPECT_LE(next->came, known);
            if (now > 2s) {
                EXPECT_LT(now - next->came, 2 * answering + 2 * kInterval);
            }
        }
        EXPECT_LE(longestPause, 1) << answering.count();
        EXPECT_GT(passed, kPictures - 1s / kInterval - 8);
    }
}

}  // namespace

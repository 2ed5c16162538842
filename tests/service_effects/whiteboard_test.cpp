/*
 * Checks how the smart whiteboard cuts a board out of the picture, first with the effect alone and
 * then in a running service. The fixture names a JSON file in the effect's configuration, sends
 * one small picture of two plain halves through it, and tells from two pixels which board came
 * out, or that the picture was dropped. The last test keeps the darkest picture that viewers get,
 * so that a single one showing the dark room around the board fails it.
 */
#include <gtest/gtest.h>

#include "foundation/files.h"
#include "foundation/log.h"
#include "service/effects/effect_set.h"
#include "service/running_service.h"
#include "service/stages/shared_fx_context.h"
#include "service_effects/scene.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"
#include "uvc/camera_list.h"
#include "uvc/uvc_camera_extend.h"
#include "vcam/frame_block.h"
#include "vcam/virtual_cam_param.h"
#include "vcam/virtual_camera_message.pb.h"
#include "vcam/virtual_camera_mode.h"

using namespace korva::vcam;

namespace {

constexpr int kBlack = 16;
constexpr int kLeft = 80;
constexpr int kRight = 200;
constexpr int kDropped = -1;

/// Two square boards, each inside one half of the picture.
const std::string kBoards =
    R"("rectangles": [{"points": [{"x": 0.1, "y": 0}, {"x": 0.35, "y": 0}, {"x": 0.35, "y": 0.5}, {"x": 0.1, "y": 0.5}]},
                      {"points": [{"x": 0.6, "y": 0}, {"x": 0.85, "y": 0}, {"x": 0.85, "y": 0.5}, {"x": 0.6, "y": 0.5}]}])";

class SmartWhiteboard : public testing::Test {
protected:
    SmartWhiteboard() { qelog::OpenLogFile(log.string(), false); }

    void name(const std::string& content) {
        ASSERT_TRUE(files::replace(file, content));
        nameAgain();
    }
    void nameAgain() {
        config.background.file = file.string();
        // The effect goes by this number and not by the file's content, so a changed file counts
        // only after it has been raised.
        ++config.fileRevision;
    }

    /// The luma that comes out at the left edge and in the middle of a picture of two plain halves.
    std::pair<int, int> next() {
        // I420 puts 200 rows of luma above 100 rows' worth of colour, which makes 300. The 128
        // left in the lower part is neutral colour.
        cv::Mat work(300, 400, CV_8U, cv::Scalar(128));
        work(cv::Rect(0, 0, 200, 200)) = kLeft;
        work(cv::Rect(200, 0, 200, 200)) = kRight;
        PipelineFrame frame{.frame = FrameUtil::NewAVFrameWithBuffer(400, 200, AV_PIX_FMT_YUV420P),
                            .config = config,
                            .mirroring = mirroring};
        EXPECT_TRUE(context.StoreI420(frame, work));
        if (effect->Apply(context, frame) == IEffect::Result::Drop) return {kDropped, kDropped};
        EXPECT_TRUE(context.PackI420(frame, work));
        const auto nearest = [](int luma) {
            for (const int known : {kBlack, kLeft, kRight}) {
                if (std::abs(luma - known) <= 2) return known;
            }
            return luma;
        };
        // A board spans 0.25 * 400 by 0.5 * 200, which is 100 by 100 pixels. Fitted to the height
        // it becomes 200 by 200 and lies between columns 100 and 300, so column 90 is in the black
        // bar and column 210 on the board. In the plain picture the same columns lie in the left
        // and the right half.
        return {nearest(work.at<std::uint8_t>(100, 90)), nearest(work.at<std::uint8_t>(100, 210))};
    }

    ScratchPc pc;
    std::filesystem::path log = pc.folder() / "log";
    std::filesystem::path file = pc.folder() / "täfel.json";
    SharedFxContext context;
    std::unique_ptr<IEffect> effect = CreateEffect(USE_SMART_WHITEBOARD);
    CameraConfig config;
    // Holds a value while it is known whether the camera mirrors. An empty one means that nobody
    // knows yet.
    std::optional<WhiteboardFile::Mirroring> mirroring = WhiteboardFile::Mirroring();
};

TEST_F(SmartWhiteboard, ShowsTheSelectedBoardAndElseThePlainPicture) {
    const std::pair plain(kLeft, kRight), first(kBlack, kLeft), second(kBlack, kRight);
    // A number is cut to a whole one, so 1.9 selects board 1, and true counts as 1. 4294967296 is
    // 2 to the 32nd, which would become board 0 if it were cut to 32 bits.
    const std::pair<std::string, std::pair<int, int>> selections[] = {
        {"0", first},    {"true", second},      {"1.9", second},  {"2", plain}, {"-1", plain},
        {"1e99", plain}, {"4294967296", plain}, {"\"0\"", plain}, {"", plain}};
    for (const auto& [select, shown] : selections) {
        name("{" + kBoards + ", \"select\": " + select + "}");
        EXPECT_EQ(next(), shown) << select;
    }
    name("{" + kBoards + "}");
    EXPECT_EQ(next(), plain);
    // From the text "0" in quotes and from the missing value. A number out of range, or no select
    // at all, shows the plain picture without a line in the log.
    EXPECT_EQ(linesWith(log, "failed to parse whiteboard json: "), 2);
    EXPECT_EQ(linesWith(log, "type must be number, but is string"), 1);
}

TEST_F(SmartWhiteboard, ReadsItsFileAgainOnlyWhenItIsNamedAgain) {
    name("{" + kBoards + ", \"select\": 0}");
    EXPECT_EQ(next().second, kLeft);
    ASSERT_TRUE(files::replace(file, "{" + kBoards + ", \"select\": 1}"));
    EXPECT_EQ(next().second, kLeft);
    nameAgain();
    EXPECT_EQ(next().second, kRight);
}

TEST_F(SmartWhiteboard, DropsThePictureOfABoardThatIsNone) {
    const std::string point = R"({"x": 0.5, "y": 0.5})";
    // All corners lie on one point: three are too few for a board, and four enclose no area.
    const std::string three = point + "," + point + "," + point;
    for (const auto& [points, code] : {std::pair(three, "43"), std::pair(three + "," + point, "149")}) {
        name(R"({"select": 0, "rectangles": [{"points": [)" + points + "]}]}");
        EXPECT_EQ(next().first, kDropped);
        EXPECT_EQ(linesWith(log, std::string("failed to process white board,error: ") + code), 1);
    }
}

TEST_F(SmartWhiteboard, ShowsNoPictureThatItsCornersDontFit) {
    const auto found = [&](int width, bool mirrored) {
        return "{" + kBoards + R"(, "select": 0, "picture": {"width": )" + std::to_string(width) +
               R"(, "height": 720, "flipped": false, "mirrored": )" + (mirrored ? "true}}" : "false}}");
    };
    name(found(1280, false));
    EXPECT_EQ(next().second, kLeft);
    // The board was found in an unmirrored picture at 0.1 to 0.35. Mirrored, it lies at 0.65 to
    // 0.9, columns 260 to 360, and so in the right half. The file isn't named again, so the effect
    // must heed this for each picture.
    mirroring = {.across = true};
    EXPECT_EQ(next().second, kRight);
    mirroring.reset();
    EXPECT_EQ(next().second, kDropped) << "it may be mirrored or not";
    mirroring = {.across = true};
    name(found(1280, true));
    EXPECT_EQ(next().second, kLeft);
    name(found(405, true));
    EXPECT_EQ(next().second, kDropped) << "the boards were found in an upright picture";
}

/// The darkest picture that viewers have got.
class Darkest {
public:
    /// After some more pictures. Then it begins anew.
    int take() {
        for (int i = 0; i < 20; ++i)
            EXPECT_EQ(RunningService::control(ALL_TAKE_EFFECT), CODE_SUCCESS);
        return luma_.exchange(255);
    }

private:
    void watch(const std::stop_token& stop) {
        std::optional<FrameBlockReader> reader;
        for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(3))) {
            if (!reader) reader = FrameBlockReader::open();
            if (reader) reader->read(std::chrono::seconds(5), [this](auto block) { look(block); });
        }
    }
    void look(std::span<const std::byte> block) {
        VirtualCameraMode mode;
        const int index = std::to_integer<int>(block[frame_block::kModeAt]);
        if (block[frame_block::kMarkerAt] != frame_block::kLiveMarker ||
            !GetVirtualCameraModeByIndex(index, mode.width, mode.height, mode.framerate))
            return;
        const cv::Mat yuy2(mode.height, mode.width, CV_8UC2, const_cast<std::byte*>(block.data()));
        luma_ = std::min(luma_.load(), static_cast<int>(cv::mean(yuy2)[0]));
    }

    std::atomic<int> luma_ = 255;
    std::jthread thread_{[this](const std::stop_token& stop) { watch(stop); }};
};

TEST(SmartWhiteboardInACall, OutlastsTheServiceATurnOfThePictureAndACallOfAnotherShape) {
    const ScratchPc pc;
    const Camsim cameras({"--camera", "4c06:SN1"});
    cv::Mat darkRoom(720, 1280, CV_8UC3, cv::Scalar::all(40));
    // The bright board covers 0.05 to 0.45 of both sides, and the corners stored below lie just
    // inside it. The cut-out board is bright all over, while the whole room has a mean of about
    // 70, far below kBoard.
    darkRoom(cv::Rect(64, 36, 512, 288)) = cv::Scalar::all(220);
    const std::string scene = (pc.folder() / "board.png").string();
    cv::imwrite(scene, darkRoom);
    ASSERT_TRUE(WriteWhiteboardFile(WhiteboardFileOf("SN1"),
                                    {.rectangles = {{{0.06, 0.06}, {0.44, 0.06}, {0.44, 0.44}, {0.06, 0.44}}},
                                     .picture = WhiteboardFile::Picture{.width = 1280, .height = 720}}));
    std::vector<uvc::UVCCameraInfo> list;
    bool ignored = false;
    uvc::GetCameraList(list, ignored);
    uvc::UVCCameraExtendZeruzezera camera(list.at(0));
    ASSERT_TRUE(camera.SetVerticalMode(true));
    Camsim::tell({"set", "SN1", "scene=" + scene, "mode=8", "delay=50"});
    const VirtualCamParam blurred{
        .name = list[0].display_name, .sn = "SN1", .enable_bokeh = true, .camera_chosen = 1};
    ASSERT_TRUE(WriteVirtualCamParams(VirtualCamParamsFile(), {&blurred, 1}));

    std::optional<RunningService> service(std::in_place, std::vector<std::string>{"1280", "720", "30"});
    service->beat();
    ASSERT_TRUE(eventually([] { return RunningService::status().type() == USE_SMART_WHITEBOARD; }));
    Darkest darkest;
    constexpr int kBoard = 150;
    // Each take begins anew, so dark pictures from before the board spoil only the tries they fall
    // into.
    ASSERT_TRUE(eventually([&] { return darkest.take() > kBoard; }));
    const std::pair<const char*, std::function<void()>> deeds[] = {
        {"mirror", [&] { EXPECT_TRUE(camera.SetExtendFuncStatus(uvc::ExtendFunc::Mirror, true)); }},
        {"flip", [&] { EXPECT_TRUE(camera.SetExtendFuncStatus(uvc::ExtendFunc::VerticalMirror, true)); }},
        {"an upright call", [] { RunningService::changeResolution(736, 1280, 30); }}};
    for (const auto& [name, deed] : deeds) {
        deed();
        EXPECT_GT(darkest.take(), kBoard) << name;
    }

    // A new service hears of the board while it opens the camera for an upright call.
    Camsim::tell({"set", "SN1", "delay.stream=500"});
    // emplace destroys the old service before it makes the new one, so the two don't run side by
    // side.
    service.emplace(std::vector<std::string>{"736", "1280", "30"});
    service->beat();
    EXPECT_TRUE(eventually([] {
        // The call is 1280 high, but while the board shows, the picture keeps the 720 of the lying
        // format in which its corners were found. Both values come from one answer and so belong
        // together.
        const CameraStatus status = RunningService::status();
        return status.type() == USE_SMART_WHITEBOARD && status.picture_height() == 720;
    }));
    RunningService::control(USE_NORMAL, END_SMART_WHITEBOARD);
    EXPECT_TRUE(eventually([] { return RunningService::status().picture_height() == 1280; }));
}

}  // namespace

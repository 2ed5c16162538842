#include <gtest/gtest.h>

#include "foundation/files.h"
#include "foundation/log.h"
#include "service/effects/effect_set.h"
#include "service/stages/shared_fx_context.h"
#include "service_effects/scene.h"
#include "support/scratch_pc.h"
#include "vcam/virtual_camera_message.pb.h"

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
        ++config.fileRevision;
    }

    /// The luma that comes out at the left edge and in the middle of a picture of two plain halves.
    std::pair<int, int> next() {
        cv::Mat work(300, 400, CV_8U, cv::Scalar(128));
        work(cv::Rect(0, 0, 200, 200)) = kLeft;
        work(cv::Rect(200, 0, 200, 200)) = kRight;
        PipelineFrame frame{.frame = FrameUtil::NewAVFrameWithBuffer(400, 200, AV_PIX_FMT_YUV420P),
                            .config = config};
        EXPECT_TRUE(context.StoreI420(frame, work));
        if (effect->Apply(context, frame) == IEffect::Result::Drop) return {kDropped, kDropped};
        EXPECT_TRUE(context.PackI420(frame, work));
        const auto nearest = [](int luma) {
            for (const int known : {kBlack, kLeft, kRight}) {
                if (std::abs(luma - known) <= 2) return known;
            }
            return luma;
        };
        return {nearest(work.at<std::uint8_t>(100, 90)), nearest(work.at<std::uint8_t>(100, 210))};
    }

    ScratchPc pc;
    std::filesystem::path log = pc.folder() / "log";
    std::filesystem::path file = pc.folder() / "täfel.json";
    SharedFxContext context;
    std::unique_ptr<IEffect> effect = CreateEffect(USE_SMART_WHITEBOARD);
    CameraConfig config;
};

TEST_F(SmartWhiteboard, ShowsTheSelectedBoardAndElseThePlainPicture) {
    const std::pair plain(kLeft, kRight), first(kBlack, kLeft), second(kBlack, kRight);
    const std::pair<std::string, std::pair<int, int>> selections[] = {
        {"0", first},    {"true", second},      {"1.9", second},  {"2", plain}, {"-1", plain},
        {"1e99", plain}, {"4294967296", plain}, {"\"0\"", plain}, {"", plain}};
    for (const auto& [select, shown] : selections) {
        name("{" + kBoards + ", \"select\": " + select + "}");
        EXPECT_EQ(next(), shown) << select;
    }
    name("{" + kBoards + "}");
    EXPECT_EQ(next(), plain);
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
    const std::string three = point + "," + point + "," + point;
    for (const auto& [points, code] : {std::pair(three, "43"), std::pair(three + "," + point, "149")}) {
        name(R"({"select": 0, "rectangles": [{"points": [)" + points + "]}]}");
        EXPECT_EQ(next().first, kDropped);
        EXPECT_EQ(linesWith(log, std::string("failed to process white board,error: ") + code), 1);
    }
}

}  // namespace

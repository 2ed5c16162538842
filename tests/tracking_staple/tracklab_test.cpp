#include <cstdio>
#include <sstream>

#include <gmock/gmock.h>
#include <opencv2/videoio.hpp>

#include "foundation/paths.h"
#include "support/command_output.h"
#include "support/drawn_scenes.h"
#include "support/scratch_pc.h"
#include "tracking_siamese/colour_networks.h"

namespace {

TEST(Tracklab, FollowsATargetThroughAVideo) {
    const ScratchPc pc;
    const std::string video = pc.folder() / "in.avi";
    const std::string marked = pc.folder() / "out.mp4";
    const drawn_scenes::Scene scene = drawn_scenes::all().front();
    constexpr int kFrames = 10;
    {
        cv::VideoWriter writer(video, cv::CAP_FFMPEG, cv::VideoWriter::fourcc('M', 'J', 'P', 'G'), 25,
                               drawn_scenes::kSize);
        for (int frame = 0; frame < kFrames; ++frame)
            writer.write(scene.image(frame));
    }

    const std::string program = WinPathUtil::GetExecDirectory() / "tracklab follow ";
    const std::string networks =
        " --networks " + colourNetwork("fear_template") + "," + colourNetwork("fear_search");
    for (const std::string& algorithm : {std::string("staple"), "fear" + networks, std::string("10")}) {
        std::istringstream lines(
            commandOutput(program + algorithm + " " + video + " 60,200,60,80 --out " + marked));
        int frames = 0;
        for (std::string line; std::getline(lines, line); ++frames) {
            int frame = -1;
            int result = -1;
            cv::Rect2d box;
            std::sscanf(line.c_str(), "%d,%d,%lf,%lf,%lf,%lf", &frame, &result, &box.x, &box.y, &box.width,
                        &box.height);
            EXPECT_EQ(frame, frames) << line;
            EXPECT_EQ(result, 0) << line;
            EXPECT_GT(vexa::util::BoxIoU(box, scene.truth(frame)), 0.8) << line;
        }
        EXPECT_EQ(frames, kFrames) << algorithm;
    }
    EXPECT_EQ(cv::VideoCapture(marked, cv::CAP_FFMPEG).get(cv::CAP_PROP_FRAME_COUNT), kFrames);

    for (const std::string box : {"60,200,60", "60,200,60,80,9"})
        EXPECT_THAT(commandOutput(program + "staple " + video + " " + box),
                    testing::HasSubstr("is not a box"));
    EXPECT_THAT(commandOutput(program + "nobody " + video + " 60,200,60,80"),
                testing::HasSubstr("no tracker"));
    EXPECT_THAT(commandOutput(program + "light " + video + " 60,200,60,80" + networks),
                testing::HasSubstr("needs 3 networks"));
    for (const auto& [id, reason] :
         {std::pair("15", "can't track"), {"26", "SetParameterFromObject"}, {"28", "not configured"}})
        EXPECT_THAT(commandOutput("(" + program + id + " " + video + " 60,200,60,80; echo ended with $?)"),
                    testing::AllOf(testing::HasSubstr(reason), testing::HasSubstr("ended with 1")));
}

}  // namespace

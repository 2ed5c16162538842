/*
 * Runs the tracklab program as a user would: it writes a short video of one portrait, has the
 * crowd command track it, and reads the printed lines of frame, id and box. The output video must
 * have as many frames as the input, and a missing input must be reported.
 */
#include <cstdio>
#include <sstream>

#include <gmock/gmock.h>
#include <opencv2/imgcodecs.hpp>
#include <opencv2/videoio.hpp>

#include "foundation/paths.h"
#include "support/command_output.h"
#include "support/networks.h"
#include "support/scratch_pc.h"

namespace {

TEST(Tracklab, GivesEverybodyInAVideoAnId) {
    const ScratchPc pc;
    const std::filesystem::path programs = WinPathUtil::GetExecDirectory();
    const cv::Mat portrait = cv::imread(programs / "Resources/test/bokeh_test.jpg");
    const std::string video = pc.folder() / "in.avi";
    constexpr int kFrames = 3;
    {
        // The block ends the writer's life, which completes the file before tracklab opens it.
        cv::VideoWriter writer(video, cv::CAP_FFMPEG, cv::VideoWriter::fourcc('M', 'J', 'P', 'G'), 25,
                               portrait.size());
        for (int frame = 0; frame < kFrames; ++frame)
            writer.write(portrait);
    }
    const std::string command = (programs / "tracklab crowd ").string();
    std::istringstream lines(commandOutput(command + video + " --out " + (pc.folder() / "out.mp4").string()));
    int found = 0;
    for (std::string line; std::getline(lines, line);) {
        int frame = -1;
        int id = -1;
        cv::Rect2d box;
        std::sscanf(line.c_str(), "%d,%d,%lf,%lf,%lf,%lf", &frame, &id, &box.x, &box.y, &box.width,
                    &box.height);
        // Frames count only in the order 0, 1, 2, with id 0 and a box that contains the whole
        // face. A line that can't be parsed leaves frame at -1 and is passed over.
        if (id == 0 && frame == found && (cv::Rect(box) & kPortraitFace) == kPortraitFace) ++found;
    }
    EXPECT_EQ(found, kFrames) << lines.str();
    EXPECT_EQ(cv::VideoCapture(pc.folder() / "out.mp4").get(cv::CAP_PROP_FRAME_COUNT), kFrames);
    EXPECT_THAT(commandOutput(command + "missing.avi"), testing::HasSubstr("can't be read"));
}

}  // namespace

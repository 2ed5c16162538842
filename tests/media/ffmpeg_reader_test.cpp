/*
 * Plays short videos made with FFmpeg through the reader and checks which picture comes out at
 * which clock time. Each generated picture carries its number as brightness, so a test can read
 * the number back from the first pixel. Decoding may lag behind a call, so the tests ask
 * repeatedly until a first picture arrives and then step the clock themselves.
 */
#include "media/ffmpeg_reader.h"

#include <gmock/gmock.h>
#include <opencv2/core.hpp>

#include "foundation/log.h"
#include "media/looping_video.h"
#include "support/eventually.h"
#include "support/ffmpeg_tool.h"
#include "support/scratch_pc.h"

using namespace std::chrono_literals;
using media::FFmpegReader;

namespace {

class VideoReader : public testing::Test {
protected:
    /// 25 pictures a second, whose brightness tells their number.
    std::string clip(int pictures, const std::string& name = "clip:ü.mp4", const std::string& options = "") {
        return madeByFfmpeg(
            pc.folder() / name,
            "-f lavfi -i 'color=size=128x72:rate=25,format=yuv420p,geq=20+8*N:128:128' -frames:v " +
                std::to_string(pictures) + " " + options);
    }
    // Inverts the formula in clip(): a brightness of 36 gives (36 - 20) / 8 = 2. Rounding absorbs
    // coding errors below half a step, which is 4 levels.
    int number() const { return cvRound((picture.at<uchar>(0, 0) - 20) / 8.0); }
    bool begins(FFmpegReader::Time now) {
        return eventually([&] { return reader.GetAVFrame(now, picture); });
    }

    ScratchPc pc;
    FFmpegReader reader;
    cv::Mat picture;
};

TEST_F(VideoReader, PlaysEachPictureInTurnAndLoops) {
    for (const int pictures : {12, 2}) {
        ASSERT_TRUE(reader.Open(clip(pictures), {.size = {128, 72}}));
        ASSERT_TRUE(begins(5000ms));
        EXPECT_EQ(number(), 0);
        ASSERT_TRUE(reader.GetAVFrame(5040ms, picture));
        EXPECT_EQ(number(), 0);
        // Where the decoder lags behind, the video goes on with the next picture all the same.
        auto now = 5001ms;
        for (int shown = 1; shown < 70; ++shown) {
            // The first step lands on 5041, 41 ms after the start, because picture 0 still holds
            // at 5040.
            now += 40ms;
            if (!reader.GetAVFrame(now, picture)) {
                // Starting again 1 ms early keeps the next step 41 ms away, as from 5000 to 5041.
                ASSERT_TRUE(begins(now - 1ms));
            }
            ASSERT_EQ(number(), shown % pictures) << shown;
        }
    }
}

TEST_F(VideoReader, LoopsAVideoThatWasTrimmedBetweenKeyFrames) {
    // At 40 ms a picture, 0.2 s cuts off five of twelve, so seven remain. Copying can't make a new
    // key frame, so the file still holds the pictures before the cut, and no loop may show them.
    const std::string trimmed =
        madeByFfmpeg(pc.folder() / "trimmed.mp4", "-ss 0.2 -i '" + clip(12, "whole.mp4") + "' -c copy");
    const auto video = media::LoopingVideo::open(trimmed);
    ASSERT_TRUE(video);
    for (int shown = 0; shown < 30; ++shown) {
        const auto frame = video->nextFrame({});
        ASSERT_TRUE(frame) << shown;
        ASSERT_EQ(video->timeOf(*frame), shown % 7 * 40ms) << shown;
    }
}

TEST_F(VideoReader, GoesOnAtItsOwnPaceAfterTheClockHasJumped) {
    ASSERT_TRUE(reader.Open(clip(12), {.size = {128, 72}}));
    ASSERT_TRUE(begins(1h));
    for (const FFmpegReader::Time now : {0h, 5h}) {
        // Emptied so that a picture found after the refused call must come from that call.
        picture.release();
        EXPECT_FALSE(reader.GetAVFrame(now, picture));
        EXPECT_FALSE(picture.empty());
        ASSERT_TRUE(begins(now));
        const int first = number();
        EXPECT_TRUE(reader.GetAVFrame(now + 30ms, picture));
        EXPECT_EQ(number(), first);
    }
}

TEST_F(VideoReader, FitsAndConvertsItsPictures) {
    using enum FrameUtil::Fit;
    using enum FFmpegReader::Pixels;
    const std::string usual = clip(3), tenBits = clip(3, "deep.mkv", "-pix_fmt yuv444p10le");
    // An I420 matrix has one channel and half as many rows again: 200 become 300. CropOnly cuts
    // 128x72 to a 72x72 square without scaling, hence 72x108.
    const struct {
        const std::string& file;
        FFmpegReader::Target target;
        cv::Size matrix;
        int channels;
    } cases[] = {{usual, {{128, 72}, CropAndScale, Rgba}, {128, 72}, 4},
                 {usual, {{200, 200}, CropAndScale, I420}, {200, 300}, 1},
                 {usual, {{200, 200}, CropOnly, I420}, {72, 108}, 1},
                 {tenBits, {{64, 36}, CropAndScale, I420}, {64, 54}, 1}};
    for (const auto& one : cases) {
        ASSERT_TRUE(reader.Open(one.file, one.target));
        ASSERT_TRUE(begins(0ms));
        EXPECT_EQ(picture.size(), one.matrix);
        EXPECT_EQ(picture.channels(), one.channels);
    }
}

TEST_F(VideoReader, RefusesWhatIsNoVideo) {
    pc.write("text.mp4", "no video");
    // With its prefix the last name would make FFmpeg's concat protocol open the clip; the reader
    // has to refuse it.
    for (const std::string& file :
         {madeByFfmpeg(pc.folder() / "sound.wav", "-f lavfi -i sine=duration=0.1"),
          (pc.folder() / "text.mp4").string(), (pc.folder() / "missing.mp4").string(), "concat:" + clip(3)}) {
        EXPECT_FALSE(reader.Open(file, {.size = {128, 72}})) << file;
        EXPECT_FALSE(reader.GetAVFrame(0ms, picture));
        EXPECT_TRUE(picture.empty());
    }
}

TEST_F(VideoReader, GivesUpOnAVideoWithoutAPicture) {
    // Removes the H.264 units that hold picture data but keeps the headers, so Open() succeeds and
    // the failure only shows while decoding.
    const std::string file = clip(12, "no key frame.mkv", "-bsf:v filter_units=remove_types=1-5");
    qelog::OpenLogFile((pc.folder() / "log").string(), false);
    ASSERT_TRUE(reader.Open(file, {.size = {128, 72}}));
    EXPECT_TRUE(eventually([&] {
        std::ifstream log(pc.folder() / "log");
        return std::string(std::istreambuf_iterator<char>(log), {}).find(" E ") != std::string::npos;
    }));
    EXPECT_FALSE(reader.GetAVFrame(0ms, picture));
}

}  // namespace

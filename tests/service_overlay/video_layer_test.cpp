/*
 * Plays short videos made by ffmpeg through the compositor and tells from pixels which picture
 * shows at a given time. The clock is just the number passed to render, while decoding goes on at
 * its own pace, so a test repeats a render at a fixed time until the expected picture arrives.
 * Each render also hands over the item's current flags, so a change such as a pause takes effect
 * only with the next render.
 */
#include <gmock/gmock.h>

#include "foundation/files.h"
#include "service_overlay/studio.h"
#include "support/eventually.h"

using namespace korva::vcam;

namespace {

class VideoOverlay : public Studio {
protected:
    /// Twenty pictures, 40 ms apart; each is brighter than the one before.
    Item counting(const std::string& name = "count.mp4", const std::string& options = "-bf 0 -qp 0") const {
        return item(VIDEO, madeByFfmpeg(pc.folder() / name,
                                        "-f lavfi -i color=size=64x32:rate=25:duration=0.8 "
                                        "-vf 'geq=lum=36+10*N:cb=128:cr=128' -c:v libx264 " +
                                            options));
    }
    /// The number of the picture that shows; below 0 while there is none.
    int shown(const Item& video, int time) {
        // Turns the full range green value back into video luma and then into N. Picture 3 has
        // luma 66, which renders as 58; 58 * 219 / 255 + 16 is 65.8, and that rounds to 3. Black
        // has luma 16 and gives -2.
        const double luma = render({video}, time).at<cv::Vec4b>(9, 9)[1] * 219.0 / 255 + 16;
        return cvRound((luma - 36) / 10);
    }
    /// The clock stands still until the decoder has come so far.
    bool comesTo(int picture, const Item& video, int time) {
        return eventually([&] { return shown(video, time) == picture; });
    }
    // at throws when the last frame left no layer.
    bool finished() const { return compositor.CollectLayerStatus().at(0).second; }
};

TEST_F(VideoOverlay, FollowsTheClockAndLoopsWithoutAGap) {
    // The times of the second file don't begin at 0, and the pictures of the third have none.
    for (const Item& video : {counting(), counting("late.mkv", "-bf 0 -qp 0 -output_ts_offset 5"),
                              counting("timeless.avi", "-bf 2 -qp 1")}) {
        SCOPED_TRACE(video.content);
        // Makes each video begin anew, though the clock goes back from 2800 to 1000.
        compositor.ReleaseResources();
        ASSERT_TRUE(comesTo(0, video, 1000));
        EXPECT_EQ(shown(video, 1039), 0);
        EXPECT_TRUE(comesTo(1, video, 1040));
        EXPECT_TRUE(comesTo(17, video, 1700));
        if (video.content.ends_with(".avi")) continue;  // Its decoder keeps the last two pictures.
        EXPECT_TRUE(comesTo(19, video, 1799));
        // Twenty pictures last 800 ms, so 1800 begins the second round. At 2800 another 1000 ms
        // have passed: one round and 200 ms, which is picture 5.
        EXPECT_TRUE(comesTo(0, video, 1800));
        EXPECT_TRUE(comesTo(5, video, 2800));
        EXPECT_FALSE(finished());
    }
}

TEST_F(VideoOverlay, GoesOnFromItsPictureAfterAPauseOrAGapAndWhenTheClockGoesBack) {
    Item video = counting();
    ASSERT_TRUE(comesTo(0, video, 0));
    ASSERT_TRUE(comesTo(3, video, 120));
    video.paused = true;
    EXPECT_EQ(shown(video, 400), 3);
    video.paused = false;
    // A jump of 9600 ms counts as a gap and the video stays at 120 ms. The next 280 ms lead to 400
    // ms, picture 10.
    EXPECT_EQ(shown(video, 10'000), 3);
    EXPECT_TRUE(comesTo(10, video, 10'280));
    // When the clock goes back the picture stays, and time counts on from 10'100.
    EXPECT_EQ(shown(video, 10'100), 10);
    EXPECT_TRUE(comesTo(11, video, 10'140));
    EXPECT_EQ(shown(video, 600'000), 11);
    EXPECT_TRUE(comesTo(12, video, 600'040));

    video.paused = true;
    size = {200, 100};  // Another one has joined the call.
    // The kept picture must be drawn again for the new size, though the pause brings no new one.
    EXPECT_EQ(shown(video, 600'080), 12);
}

TEST_F(VideoOverlay, PlayedOnceStaysAtItsLastPictureUntilItIsAskedAgain) {
    Item video = counting();
    video.no_loop = true;
    ASSERT_TRUE(comesTo(0, video, 0));
    ASSERT_TRUE(comesTo(18, video, 720));
    EXPECT_FALSE(finished());
    ASSERT_TRUE(comesTo(19, video, 2000));
    // The end may be noticed later than the last picture shows, so this waits too.
    EXPECT_TRUE(eventually([&] { return finished(); }));

    video.paused = true;
    // This render is what tells the layer of the pause. Lifting the pause after the end starts the
    // video again, as clearing no_loop does below.
    EXPECT_EQ(shown(video, 6000), 19);
    video.paused = false;
    EXPECT_TRUE(comesTo(0, video, 7000));
    EXPECT_FALSE(finished());

    ASSERT_TRUE(eventually([&] { return shown(video, 9000) == 19 && finished(); }));
    video.no_loop = false;
    EXPECT_TRUE(comesTo(0, video, 9000));
}

TEST_F(VideoOverlay, FollowsAFileThatChangesItsSizeAndFormat) {
    const auto part = [&](const std::string& source, const std::string& format) {
        // Each part is read before the next one overwrites the file.
        return *files::read(
            madeByFfmpeg(pc.folder() / "part.h264",
                         "-f lavfi -i color=duration=0.2:" + source + " -bf 0 -pix_fmt " + format));
    };
    // Each part lasts 200 ms, so 280 falls into the second and 480 into the third. Lime is
    // ffmpeg's name for full green; its green is darker.
    pc.write("changing.h264", part("size=640x480:color=red", "yuv422p") +
                                  part("size=32x16:color=blue", "yuv444p") +
                                  part("size=320x240:color=lime", "yuv420p"));
    const Item video = item(VIDEO, (pc.folder() / "changing.h264").string());
    for (const auto& [time, color] : {std::pair(0, kRed), {280, kBlue}, {480, kGreen}})
        EXPECT_TRUE(eventually([&] { return shows(render({video}, time), {390, 190}, color); })) << time;
}

TEST_F(VideoOverlay, TurnsAPhonesVideoUpright) {
    const std::string lying =
        madeByFfmpeg(pc.folder() / "lying.mp4",
                     "-f lavfi -i color=blue:size=32x64:duration=0.2,drawbox=w=16:h=16:c=red:t=fill");
    const Item video = item(
        VIDEO, madeByFfmpeg(pc.folder() / "turned.mp4", "-i " + lying + " -c copy -metadata:s:v rotate=90"));
    // Turned, the video is 64 x 32 and fills the picture uncropped, with the red block at the
    // bottom left. Unturned, the crop to the middle would cut the red off.
    EXPECT_TRUE(eventually([&] { return shows(render({video}), {20, 180}, kRed, 20); }));
}

TEST_F(VideoOverlay, ChoosesItsColoursByTagOrHeight) {
    // The first form has few rows but a BT.709 tag, which must win. The second has no tag and 720
    // rows, which must also give BT.709. The start of each form completes the scale filter of the
    // input.
    for (const char* form : {"640x360 -vf scale=out_color_matrix=bt709 -colorspace bt709",
                             "1280x720 -vf scale=out_color_matrix=bt709 -colorspace unknown", "640x480"}) {
        compositor.ReleaseResources();
        const Item video =
            item(VIDEO, madeByFfmpeg(pc.folder() / "colour.mp4",
                                     "-f lavfi -i color=0x30C060:duration=0.2,format=rgb24,scale=" +
                                         std::string(form) + " -pix_fmt yuv420p -bf 0"));
        EXPECT_TRUE(eventually([&] {
            return shows(render({video}), {9, 9}, {0x60, 0xC0, 0x30, 255}, 5);
        })) << form;
    }
}

}  // namespace

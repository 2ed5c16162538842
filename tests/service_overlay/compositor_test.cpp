/*
 * Renders overlay items into small pictures and compares pixels with places and colours worked out
 * by hand, by OpenCV or by the font engine. A test writes its files to the scratch folder,
 * describes them as items and sends them through the compositor one frame at a time. The fixture's
 * compositor keeps its layers between frames, so the order of the renders within a test matters
 * for playback, layer status and recovery after a bad file.
 */
#include <limits>

#include <gmock/gmock.h>
#include <opencv2/imgproc.hpp>

#include "foundation/files.h"
#include "foundation/log.h"
#include "media/text/font.h"
#include "service_overlay/studio.h"
#include "support/named_pipe.h"

using namespace korva::vcam;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::Pair;

namespace {

class Compositor : public Studio {
protected:
    std::string plain(const std::string& name, cv::Scalar color) const {
        return image(name, cv::Mat(8, 8, CV_8UC4, color));
    }
    // Full blue has a grey of 29, red 76 and green 150, so white and green count as covered, red
    // and blue don't. The rectangle is empty when nothing is bright enough.
    static cv::Rect covered(const cv::Mat& picture) {
        cv::Mat grey;
        cv::cvtColor(picture, grey, cv::COLOR_BGRA2GRAY);
        return cv::boundingRect(grey > 127);
    }
    /// A GIF of red, green and blue with these delays in hundredths of a second.
    std::string gif(const std::string& name, const std::vector<char>& delays) const {
        using namespace std::string_literals;
        std::string bytes = "GIF89a\1\0\1\0\x81\0\0"s + "\xFF\0\0\0\xFF\0\0\0\xFF\0\0\0"s;
        for (std::size_t i = 0; i < delays.size(); ++i) {
            // i << 3 puts the number of the picture into its one pixel and so picks the colour: 0
            // is red, 1 green, 2 blue.
            bytes += "\x21\xF9\4\0"s + delays[i] + "\0\0\0"s + "\x2C\0\0\0\0\1\0\1\0\0\2\2"s +
                     static_cast<char>(0x44 | i << 3) + "\1\0"s;
        }
        pc.write(name, bytes + ";");
        return (pc.folder() / name).string();
    }
};

TEST_F(Compositor, PutsTheBoxWhereItsNumbersSay) {
    Item box = item(IMAGE, plain("white.png", kWhite));
    box.width = box.height = 0.125;
    box.scale = 2;
    // 0.125 of 400 x 200 is 50 x 25, doubled by the scale; centred on (200, 100) it begins at
    // (150, 75).
    EXPECT_EQ(covered(render({box})), cv::Rect(150, 75, 100, 50));
    box.anchor_x = 0;
    box.rotation = 90;
    // The left edge now stands at x = 200 and the box turns clockwise about that anchor, so its
    // 100 pixels go down from y = 100.
    EXPECT_EQ(covered(render({box})), cv::Rect(175, 100, 50, 100));
    box.rotation = 0;
    box.x = -0.1F;
    box.y = 1;
    // The left edge is at -40, which leaves 60 columns; the middle is at y = 200, which leaves 25
    // rows.
    EXPECT_EQ(covered(render({box})), cv::Rect(0, 175, 60, 25));
    box.scale = 5000;
    box.anchor_x = 0.5;
    EXPECT_EQ(covered(render({box})), cv::Rect({}, size));

    using Limits = std::numeric_limits<float>;
    // Such a scale draws nothing, yet the frame must still come out as BGRA, or render would
    // throw.
    for (const float none : {0.0F, -1.0F, 1e30F, Limits::infinity(), Limits::quiet_NaN()}) {
        box.scale = none;
        EXPECT_TRUE(covered(render({box})).empty()) << none;
    }
}

TEST_F(Compositor, CropsToTheMiddleAndMirrorsBeforeItTurns) {
    cv::Mat wide(100, 400, CV_8UC4, kWhite);
    wide(cv::Rect(100, 0, 200, 100)) = kBlue;
    wide(cv::Rect(100, 0, 100, 50)) = kRed;
    // The file is 4:1 and the picture 2:1, so the white sides are cut off and the middle 200 x 100
    // is doubled, with red as its top left quarter.
    Item picture = item(IMAGE, image("wide.png", wide));
    EXPECT_TRUE(shows(render({picture}), {1, 1}, kRed));
    EXPECT_TRUE(shows(render({picture}), {398, 198}, kBlue));
    picture.mirror_h = true;
    EXPECT_TRUE(shows(render({picture}), {398, 1}, kRed));
    // Mirrored first, red is at the top right, and the turn brings it to x 200 to 300 below the
    // middle. Turned first, it would end above the middle and miss (280, 180).
    picture.rotation = 90;
    EXPECT_TRUE(shows(render({picture}), {280, 180}, kRed));
    picture.mirror_v = true;
    EXPECT_TRUE(shows(render({picture}), {120, 180}, kRed));
}

TEST_F(Compositor, TurnsAPhotographUprightAsOpenCvDoes) {
    using namespace std::string_literals;
    size = {64, 64};
    cv::Mat stored(size, CV_8UC3, kBlack);
    // The corner and the 2:1 shape give each of the eight orientations a rectangle of its own.
    stored(cv::Rect(0, 0, 32, 16)) = kWhite;
    const std::string jpeg = *files::read(image("stored.jpg", stored));
    for (char orientation = 1; orientation <= 8; ++orientation) {
        const std::string exif = "\xFF\xE1\0\x22"s + "Exif\0\0MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0"s +
                                 orientation + std::string(6, '\0');
        const std::string name = std::to_string(orientation) + ".jpg";
        // The segment goes right after the two bytes that open a JPEG. imread turns by it too,
        // which gives the expected result.
        pc.write(name, jpeg.substr(0, 2) + exif + jpeg.substr(2));
        const std::string file = (pc.folder() / name).string();
        EXPECT_EQ(covered(render({item(IMAGE, file)})), covered(cv::imread(file))) << name;
    }
}

TEST_F(Compositor, BlendsByOrderAlphaAndOpacity) {
    Item top = item(IMAGE, plain("half %d.png", {0, 0, 255, 128}), 1);
    Item bottom = item(IMAGE, plain("blue.jpg", kBlue), 2);
    bottom.z_index = -1;
    // z_index decides, not the order of the list. Red with alpha 128 leaves 127 of the blue;
    // opacity 0.5 then halves that alpha to 64.
    EXPECT_TRUE(shows(render({top, bottom}), {9, 9}, {127, 0, 128, 255}));
    top.opacity = 0.5;
    EXPECT_TRUE(shows(render({top, bottom}), {9, 9}, {191, 0, 64, 255}));
    bottom.z_index = 1;
    EXPECT_TRUE(shows(render({top, bottom}), {9, 9}, kBlue));
    bottom.visible = false;
    EXPECT_TRUE(shows(render({top, bottom}), {9, 9}, {0, 0, 64, 255}));
    // A hidden layer is still listed, but one that is missing from the next frame's items is
    // dropped.
    EXPECT_THAT(compositor.CollectLayerStatus(), ElementsAre(Pair(1, false), Pair(2, false)));
    render({bottom});
    EXPECT_THAT(compositor.CollectLayerStatus(), ElementsAre(Pair(2, false)));
}

TEST_F(Compositor, GivesBgraWithTheTimesOfItsInputWhichOutlivesIt) {
    size = {202, 100};  // Its rows are padded.
    Item dot = item(IMAGE, plain("red.png", kRed));
    dot.scale = 0.1F;
    PipelineFrame frame = frameWith({dot});
    frame.frame = FrameUtil::NewAVFrameWithBuffer(size.width, size.height, AV_PIX_FMT_BGRA);
    cv::Mat(size, CV_8UC4, frame.frame->data[0], frame.frame->linesize[0]) = kGreen;
    frame.frame->pts = 7;
    frame.frame->pkt_dts = 5;
    // This compositor is gone at the end of the line, so the pixels read below can't belong to it.
    OverlayCompositor().Process(frame, 0);
    const cv::Mat picture(size, CV_8UC4, frame.frame->data[0], frame.frame->linesize[0]);
    EXPECT_TRUE(shows(picture, {101, 50}, kRed));
    EXPECT_TRUE(shows(picture, {201, 99}, kGreen));
    EXPECT_EQ(std::pair(frame.frame->pts, frame.frame->pkt_dts), std::pair(7L, 5L));
}

TEST_F(Compositor, PassesWhatItDoesNotDrawOn) {
    const Item red = item(IMAGE, plain("red.png", kRed));
    // The render first gives the compositor a layer, so an empty status afterwards shows that
    // passing a frame on clears it. The same frame pointer means that nothing was drawn.
    const auto passes = [&](PipelineFrame frame) {
        render({red});
        const auto before = frame.frame;
        compositor.Process(frame, 0);
        return frame.frame == before;
    };
    PipelineFrame frame = frameWith({red});
    frame.config.overlayEnabled = false;
    EXPECT_TRUE(passes(frame));
    EXPECT_THAT(compositor.CollectLayerStatus(), IsEmpty());
    EXPECT_TRUE(passes(frameWith({})));

    frame = frameWith({red});
    frame.frame = FrameUtil::NewAVFrameWithBuffer(400, 200, AV_PIX_FMT_NV12);
    EXPECT_TRUE(passes(frame));
    frame.frame = FrameUtil::NewAVFrameWithBuffer(64, 3840, AV_PIX_FMT_YUV420P);
    EXPECT_TRUE(passes(frame));
    EXPECT_THAT(compositor.CollectLayerStatus(), IsEmpty());
    frame.frame = FrameUtil::NewAVFrameWithBuffer(4096, 64, AV_PIX_FMT_YUV420P);
    EXPECT_FALSE(passes(frame));
}

TEST_F(Compositor, PlaysAGifAtItsOwnPace) {
    const Item animation = item(IMAGE, gif("logo.GIF", {10, 20, 30}));
    // The first render, at 1000, starts the animation. The delays add up to 600 ms, so 1600 is red
    // again. At 550 the clock has gone back; red shows there and lasts its 100 ms until 650.
    const std::pair<int, cv::Scalar> moments[] = {{1000, kRed},  {1099, kRed}, {1100, kGreen}, {1299, kGreen},
                                                  {1300, kBlue}, {1600, kRed}, {550, kRed},    {650, kGreen}};
    for (const auto& [time, color] : moments)
        EXPECT_TRUE(shows(render({animation}, time), {9, 9}, color)) << time;

    // A picture without a delay is skipped if another has one. If none has, nothing is drawn,
    // except for a file with a single picture.
    EXPECT_TRUE(shows(render({item(IMAGE, gif("skips.gif", {0, 10}))}), {9, 9}, kGreen));
    EXPECT_TRUE(shows(render({item(IMAGE, gif("hasty.gif", {0, 0}))}), {9, 9}, kBlack));
    EXPECT_TRUE(shows(render({item(IMAGE, gif("single.gif", {0}))}), {9, 9}, kRed));
}

TEST_F(Compositor, GoesOnBesideFilesThatCannotBeShownAndLogsNoNames) {
    qelog::OpenLogFile(pc.folder() / "log", false);
    const Item good = item(IMAGE, plain("green.png", kGreen), 1);
    pc.write("damaged.png", "\x89PNG\r\n\x1A\nrubbish");
    pc.write("empty.gif", "");
    image("huge.png", cv::Mat(8200, 8200, CV_8U, 255));
    // Opening a pipe for reading waits for a writer, and none comes here: a layer that did so
    // would hang the test.
    makeNamedPipe(pc.folder() / "pipe.png");
    for (const char* name : {"missing.png", "damaged.png", "empty.gif", "huge.png", "pipe.png", ""}) {
        const std::string file = (pc.folder() / name).string();
        EXPECT_TRUE(shows(render({good, item(IMAGE, file, 2), item(VIDEO, file, 3)}), {9, 9}, kGreen))
            << name;
    }
    EXPECT_TRUE(shows(render({good, item(IMAGE, plain("red.png", kRed), 2)}), {9, 9}, kRed));
    EXPECT_THAT(files::read(pc.folder() / "log").value(),
                AllOf(HasSubstr("ImageLayer: IMG_Load failed: id=2"), HasSubstr("VideoLayer decode failed"),
                      Not(HasSubstr(".png")), Not(HasSubstr(".gif"))));
}

TEST_F(Compositor, DrawsATextAsTheEngineDoesWhenItsBoxIsTheMeasuredOne) {
    Item text = item(TEXT, "Hello 世界");
    text.font_path = ResolveOverlayFontPath("Roboto-Regular.ttf");
    text.font_size = 48.6F;
    text.mirror_h = true;
    media::FontCache fonts;
    cv::Mat ink, drawn;
    // The item's 48.6 counts as 48, and its default style as bold. This ink isn't mirrored, so the
    // text has to ignore mirror_h.
    cv::extractChannel(fonts.Get(text.font_path, 48)->draw(text.content, {.bold = true}, {}), ink, 3);
    text.x = text.y = text.anchor_x = text.anchor_y = 0;
    // With a box of exactly the ink's pixels nothing is rescaled, and white on black makes the
    // green channel equal to the ink's alpha.
    text.width = static_cast<float>(ink.cols) / 400;
    text.height = static_cast<float>(ink.rows) / 200;
    cv::extractChannel(render({text})(cv::Rect({}, ink.size())), drawn, 1);
    EXPECT_LE(cv::norm(drawn, ink, cv::NORM_INF), 1);

    const cv::Rect natural = covered(render({text}));
    text.height *= 2;
    EXPECT_NEAR(covered(render({text})).height, 2 * natural.height, 2);
    EXPECT_NEAR(covered(render({text})).width, natural.width, 1);

    Item broken = text;
    broken.font_path += ".missing";
    EXPECT_TRUE(covered(render({broken})).empty());
    EXPECT_FALSE(covered(render({text})).empty());
}

}  // namespace

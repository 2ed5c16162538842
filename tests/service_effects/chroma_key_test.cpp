/*
 * Feeds painted pictures of a person before a green screen to the chroma key effect and measures
 * the colours that come out, on the processor and on Vulkan. The fixture's next() sends one
 * picture through StoreI420, Apply and PackI420; comesToShow() and comesTo() repeat that until the
 * background or the working effect is the expected one. Tests change config, screen and
 * besideScreen between calls, and the effect keeps its state from call to call, so the order of
 * steps matters. The last fixture-free test runs the whole service with a simulated camera.
 */
#include <random>

#include <gtest/gtest.h>

#include "chroma_key/studio.h"
#include "foundation/log.h"
#include "service/effects/chroma_key_effect.h"
#include "service/running_service.h"
#include "service/stages/shared_fx_context.h"
#include "service_effects/scene.h"
#include "support/camsim.h"
#include "support/ffmpeg_tool.h"
#include "support/scratch_pc.h"
#include "support/validated_vulkan.h"
#include "vcam/virtual_camera_message.pb.h"
#include "vision/matting/seg_validation.h"

using namespace korva::vcam;
using namespace studio;

namespace {

const cv::Size kSize(96, 54);
// Red comes first, as in what ParseKeyColor() returns. OpenCV's pictures have blue first, hence
// bgra() wherever a colour is painted.
const cv::Scalar kRed(255, 0, 0);

TEST(KeyColor, IsGreenForAnyTextThatIsNoColour) {
    // Upper and lower case may mix: 10 is 16, aB is 171 and 0F is 15. The texts below have a wrong
    // length, no leading #, or a character that is no hex digit, such as the minus sign a lenient
    // number parser would take.
    EXPECT_EQ(ParseKeyColor("#10aB0F"), cv::Scalar(16, 171, 15));
    for (const char* text : {"", "#GGGGGG", "0000FF", "#000FF", "#-10000", "x0000FF", "#ff0000ff"})
        EXPECT_EQ(ParseKeyColor(text), kGreen) << text;
}

/// Somebody in the right half, with the screen beside and above them.
cv::Mat before(const cv::Scalar& screen, const cv::Scalar& person, cv::Size size) {
    cv::Mat picture = halves(size, screen, person);
    picture.rowRange(0, size.height / 4) = bgra(screen);
    return picture;
}
cv::Mat personIn(const cv::Mat& picture) {
    // Starts 6 rows below the screen above the person, so that the soft edge of the cut-out is not
    // measured. At a height of 54 these are the rows from 13 + 6 = 19 down.
    return right(picture).rowRange(picture.rows / 4 + 6, picture.rows);
}

/// The effect on the processor or (true) on Vulkan.
class GreenScreen : public testing::TestWithParam<bool> {
protected:
    void SetUp() override {
        qelog::OpenLogFile(log.string(), false);
        qelog::SetLowestLevel(qelog::Level::Warning);
        // The capabilities are detected in the background. The tests must not start before it is
        // known whether Vulkan may be used.
        ASSERT_TRUE(eventually([&] { return context.capabilityDone(); }));
        if (GetParam()) vulkan.emplace();
        config.background.file = picture("blue.png", kBlue);
    }

    std::string picture(const char* name, const cv::Scalar& color) const {
        const std::string file = (pc.folder() / name).string();
        // The size is unlike that of any frame, so the effect has to scale the picture; one plain
        // colour makes the result independent of how.
        cv::imwrite(file, cv::Mat(31, 17, CV_8UC3, bgra(color)));
        return file;
    }
    std::string redThenBlueVideo() const {
        // The effect is told only a path, and capital letters in the extension must not keep it
        // from playing the video.
        return madeByFfmpeg(pc.folder() / "video.MP4",
                            "-f lavfi -i 'color=red:size=160x120:duration=0.2[a];"
                            "color=blue:size=160x120:duration=0.2[b];[a][b]concat'");
    }

    /// What comes out for the next picture, as BGRA; empty when it is dropped.
    cv::Mat next(cv::Size size = kSize, const cv::Scalar& person = kSkin) {
        cv::Mat picture = before(screen, person, size);
        // Red stands for the room where the screen ends. With besideScreen at 0 the range is empty
        // and nothing is painted.
        picture.colRange(0, besideScreen) = bgra(kRed);
        return next(picture);
    }
    cv::Mat next(const cv::Mat& picture) {
        PipelineFrame frame{
            .frame = FrameUtil::NewAVFrameWithBuffer(picture.cols, picture.rows, AV_PIX_FMT_YUVJ420P),
            .config = config};
        // 33 ms later with each call, as from a camera with about 30 pictures per second.
        frame.frame->pts = time += 33;
        EXPECT_TRUE(context.StoreI420(frame, i420Of(picture)));
        cv::Mat work;
        if (effect.Apply(context, frame) == IEffect::Result::Drop || !context.PackI420(frame, work))
            return {};
        // On Vulkan the content may be that of the call before, but the time stamp has to be that
        // of the picture just sent.
        EXPECT_EQ(frame.frame->pts, time);
        return bgraOf(work);
    }
    /// Goes on until the background has this colour.
    bool comesToShow(const cv::Scalar& background, cv::Size size = kSize) {
        return eventually([&] {
            const cv::Mat shown = next(size);
            if (shown.empty()) return false;
            EXPECT_EQ(shown.size(), size);
            // This and the check of the person hold for each picture that comes out, also while
            // the background is still another one. Only the background's colour is waited for.
            EXPECT_GT(farthestFrom(kScreen, left(shown)), 50) << "the screen was shown";
            EXPECT_LE(farthestFrom(kSkin, personIn(shown)), 2);
            return farthestFrom(background, left(shown)) <= 5;
        });
    }

    /// Goes on until this effect does the work. The room is never shown.
    bool comesTo(ControlType type) {
        return eventually([&] {
            const cv::Mat shown = next();
            if (shown.empty()) return false;
            EXPECT_LE(farthestFrom(kBlue, left(shown)), 5) << "the room was shown";
            return effect.AppliedType() == type;
        });
    }

    // The order matters: log and the pictures need the folder of pc, and at the end the effect
    // goes before the context, the context before Vulkan, and the folder last.
    ScratchPc pc;
    std::optional<ValidatedVulkan> vulkan;
    std::filesystem::path log = pc.folder() / "log";
    SharedFxContext context{
        [onVulkan = GetParam()](std::stop_token) { return Capabilities{.vulkan_ok = onVulkan}; }};
    ChromaKeyEffect effect;
    CameraConfig config;
    cv::Scalar screen = kScreen;
    int besideScreen = 0;  ///< Columns at the left.
    std::int64_t time = 0;
};

TEST_P(GreenScreen, ShowsNeitherAnUnkeyedPictureNorOneFromBeforeAPause) {
    // No valid colour, so green is keyed, which is the screen's colour.
    config.background.key.keyColor = "#GGGGGG";
    const bool delayed = GetParam();
    EXPECT_EQ(next().empty(), delayed);
    EXPECT_LE(farthestFrom(kBlue, left(next())), 2);
    // The card gives out the picture of the call before, so it still shows skin here and keeps the
    // red person back. The processor shows red at once.
    EXPECT_LE(farthestFrom(delayed ? kSkin : kRed, personIn(next(kSize, kRed))), 2);
    effect.OnInterruption();
    // comesToShow() expects skin in each picture, so the red person held back before the pause
    // would be noticed.
    EXPECT_TRUE(comesToShow(kBlue));
}

TEST_P(GreenScreen, ShowsNothingFromBeforeAPauseEitherWhereItHasToBlur) {
    // A screen in the colour of skin leaves nothing to key, and without a picture there is nothing
    // to put behind the person, so blurring is all that remains.
    screen = kSkin;
    config.background.file = "missing.png";
    ASSERT_TRUE(eventually([&] { return !next().empty(); }));
    effect.OnInterruption();
    EXPECT_EQ(next().empty(), GetParam()) << "only the graphics card holds a picture back";
}

TEST_P(GreenScreen, CutsThePersonOutWhereThereIsNoneAndIsKeyedAgainWhenItIsBack) {
    ASSERT_TRUE(comesTo(USE_CHROMA_KEY));
    screen = kSkin;
    ASSERT_TRUE(comesTo(USE_BACKGROUND_REPLACE_IMAGE));
    screen = kScreen;
    ASSERT_TRUE(comesTo(USE_CHROMA_KEY));
    // Blue is nowhere in the camera's picture, so with this key no screen can be found.
    config.background.key.keyColor = "#0000ff";
    EXPECT_TRUE(comesTo(USE_BACKGROUND_REPLACE_IMAGE));
}

TEST_P(GreenScreen, ShowsNoRoomWhereItEndsAndAllThatStandsBeforeIt) {
    ASSERT_TRUE(comesToShow(kBlue));
    // Widths of 1, 6 and so on up to 31. The person begins at column 48, so at least 17 columns of
    // screen stay between the room and them.
    for (besideScreen = 1; besideScreen < kSize.width / 3; besideScreen += 5) {
        // Its result is ignored, since on the card it still belongs to the width before.
        next();
        const cv::Mat shown = next();
        EXPECT_LE(farthestFrom(kBlue, left(shown)), 5) << besideScreen;
        EXPECT_LE(farthestFrom(kSkin, personIn(shown)), 2) << besideScreen;
    }
    EXPECT_EQ(effect.AppliedType(), USE_CHROMA_KEY);
}

TEST_P(GreenScreen, KeepsWhoStepsBesideItUntilTheyLeave) {
    const cv::Mat matte = cv::imdecode(vexa::kSegValidationMask, cv::IMREAD_GRAYSCALE);
    cv::Mat person = cv::imdecode(vexa::kSegValidationImage, cv::IMREAD_COLOR);
    cv::cvtColor(person, person, cv::COLOR_BGR2BGRA);
    cv::Mat room(360, 640, CV_8UC4, bgra(kScreen)), scene, shown;
    room.colRange(400, room.cols) = bgra({190, 180, 170});
    const cv::Rect corner({room.cols - person.cols, room.rows - person.rows}, person.size());
    // The person walks 300 pixels to the right in steps of 20. At 0, -20 and -40 they stand still
    // in the corner, so a picture that comes out one call late equals the last scene too.
    for (int way = 300; way > -60; way -= 20) {
        scene = room.clone();
        person.copyTo(scene(corner - cv::Point(std::max(way, 0), 0)), matte > 127);
        shown = next(scene);
    }
    const cv::Rect face = cv::Rect(95, 45, 30, 30) + corner.tl();
    // The differences of all channels are added up, so 100 is the mean sum for one pixel.
    EXPECT_LE(cv::norm(shown(face), scene(face), cv::NORM_L1) / face.area(), 100);
    // The person has left. After three empty pictures the wall beside the screen has to be
    // replaced as well.
    for (int count = 0; count < 3; ++count)
        shown = next(room);
    EXPECT_LE(farthestFrom(kBlue, shown), 5);
}

TEST_P(GreenScreen, IsKeyedWithoutAPauseWhateverTheValues) {
    ASSERT_TRUE(comesToShow(kBlue));
    for (int similarity = 77; similarity >= 0; --similarity) {
        config.background.key.similarity = similarity;
        // Each new value has to act without a dropped picture. The wait above has taken care of
        // the one that the card holds back at the start.
        ASSERT_FALSE(next().empty()) << similarity;
    }
    EXPECT_EQ(effect.AppliedType(), USE_CHROMA_KEY);
}

TEST_P(GreenScreen, KeepsItsBackgroundUntilTheNextOneCanBeLoaded) {
    ASSERT_TRUE(comesToShow(kBlue));
    for (const char* missing : {"gone.mkv", "late.png"}) {
        config.background.file = (pc.folder() / missing).string();
        next();
        EXPECT_LE(farthestFrom(kBlue, left(next())), 2);
    }
    // The settings still name this file from the loop above, so the effect has to look for it
    // again without being told of a change.
    picture("late.png", kRed);
    EXPECT_TRUE(comesToShow(kRed));
    config.background.file = redThenBlueVideo();
    // Red was there before, so only blue proves that the video plays, and the red after it that
    // the video begins again.
    EXPECT_TRUE(comesToShow(kBlue));
    config.background.key.spill = 11;
    EXPECT_TRUE(comesToShow(kRed));
    effect.ReleaseResources(context);
}

TEST_P(GreenScreen, Survives200ChangesOfSizeBackgroundAndEffect) {
    const std::pair<std::string, cv::Scalar> backgrounds[] = {
        {config.background.file, kBlue}, {picture("red.png", kRed), kRed}, {redThenBlueVideo(), kRed}};
    const cv::Size sizes[] = {kSize, {54, 96}, {64, 48}};
    std::mt19937 random(1);
    for (int change = 0; change < 200; ++change) {
        const auto& [path, color] = backgrounds[random() % std::size(backgrounds)];
        const cv::Size size = sizes[random() % std::size(sizes)];
        config.background.file = path;
        // At change 0 this comes before anything has been loaded, which has to be harmless too.
        if (change % 20 == 0) effect.ReleaseResources(context);
        // Mostly the next change comes while the graphics card is still at work.
        if (change % 10 == 9) {
            ASSERT_TRUE(comesToShow(color, size)) << change;
        } else {
            next(size);
        }
    }
    EXPECT_EQ(linesWith(log, "failed"), 0);
}

using GreenScreenOnVulkan = GreenScreen;

TEST_P(GreenScreenOnVulkan, HandsOverToTheProcessorWhenTheCardFails) {
    ASSERT_TRUE(comesToShow(kBlue));
    // From here on each submission fails as if the card were gone. The picture it happens to is
    // dropped, and the next ones come from the processor.
    qorm::vk.vkQueueSubmit = [](VkQueue, std::uint32_t, const VkSubmitInfo*, VkFence) {
        return VK_ERROR_DEVICE_LOST;
    };
    EXPECT_TRUE(next().empty());
    EXPECT_TRUE(comesToShow(kBlue));
    EXPECT_EQ(linesWith(log, "the processor takes over"), 1);
}

TEST(GreenScreenInTheRoom, HidesAllOfItThoughTheWallIsNearlyGreen) {
    const cv::Size size(1280, 720);
    const ScratchPc pc;
    const std::string background = (pc.folder() / "red.png").string();
    cv::imwrite(background, cv::Mat(size, CV_8UC3, bgra(kRed)));
    const Camsim camera;
    RunningService service({"1280", "720", "30"});
    service.beat();
    ASSERT_TRUE(eventually([] { return RunningService::status().alg_fps() > 0; }));
    RunningService::control(USE_CHROMA_KEY, CHROMA_KEY_BACKGROUD_IMAGE, background);
    auto reader = FrameBlockReader::open().value();
    int red = 0;  // Pixels in the first picture with the background.
    ASSERT_TRUE(eventually([&] {
        cv::Mat isRed;
        cv::inRange(scene::shownBy(reader, size), cv::Scalar(0, 0, 230), cv::Scalar(25, 25, 255), isRed);
        // Ends at the first picture with more than 46080 red pixels, a twentieth. That same
        // picture must have more than half red, so one with only the wall replaced fails the test
        // instead of being waited out.
        return (red = cv::countNonZero(isRed)) > size.area() / 20;
    }));
    EXPECT_GT(red, size.area() / 2) << "only the wall was replaced";
}

INSTANTIATE_TEST_SUITE_P(Roads, GreenScreen, testing::Bool(),
                         [](const auto& info) { return info.param ? "Vulkan" : "Processor"; });
INSTANTIATE_TEST_SUITE_P(Roads, GreenScreenOnVulkan, testing::Values(true));

}  // namespace
